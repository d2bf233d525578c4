#pragma once

#include <string>

#include "testing/signed_in.h"

namespace testing {

// The controls in sight that a blind user couldn't use: without a name, or out of the keyboard's reach. Empty: none.
std::string nameless_controls(SignedIn&);

}
