#pragma once

#include <string>

#include "platform/screen_reader/tree.h"
#include "testing/signed_in.h"

namespace testing {

// Somebody hears that client from now on.
void listen(SignedIn&);

// What a screen reader is told of its window, as the last frame left it.
screen_reader::Tree heard_window(SignedIn&);

// All of it in one text, a line for each object.
std::string heard(SignedIn&);

// Controls side by side that say the same: nobody who only hears them could tell which is which. Empty: none.
std::string alike_controls(SignedIn&);

}
