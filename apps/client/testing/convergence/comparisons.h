#pragma once

#include "testing/convergence/stage.h"

namespace testing::convergence {

// Checks everything that must be true once the clients have come to rest. Whatever isn't becomes one of the stage's
// findings.
void compare(Stage&);

}
