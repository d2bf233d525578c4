#pragma once

#include "testing/convergence/stage.h"

namespace testing::convergence {

// Everything that must hold once the clients have come to rest. What doesn't is a finding of the stage.
void compare(Stage&);

}
