#pragma once

#include <string>

#include "platform/screen_reader/tree.h"
#include "testing/signed_in.h"

namespace testing {

// From now on, the client behaves as if a screen reader was running.
void listen(SignedIn&);

// What a screen reader is told about the window after the last frame.
screen_reader::Tree heard_window(SignedIn&);

// The same as one text, with a line for each object.
std::string heard(SignedIn&);

// Finds controls side by side that sound the same, so that a blind user couldn't tell them apart. Empty: none.
std::string alike_controls(SignedIn&);

}
