#pragma once

#include <string>

#include "testing/signed_in.h"

namespace testing {

// Finds visible controls that a blind user couldn't use: they have no name, or the keyboard doesn't reach them. Empty:
// none.
std::string nameless_controls(SignedIn&);

}
