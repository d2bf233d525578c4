#pragma once

#include <string>

#include "testing/signed_in.h"

namespace testing {

// Finds visible texts that are cut off at an edge, overlap each other, or have a contrast below 3:1. The contrast of
// disabled controls doesn't count. Empty: none.
std::string unreadable_texts(SignedIn&);

}
