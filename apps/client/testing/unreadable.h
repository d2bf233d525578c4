#pragma once

#include <string>

#include "testing/signed_in.h"

namespace testing {

// The texts in sight that are cut off at an edge, lie on each other, or have less than 3:1 on their ground.
// Colours of disabled controls don't count. Empty: none.
std::string unreadable_texts(SignedIn&);

}
