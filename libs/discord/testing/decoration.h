#pragma once

#include "discord/testing/world.h"

namespace discord::testing {

// After furnish: what makes the server worth looking at, and tests do without. People and servers get drawn pictures,
// #general a talk about bread, and ana friends with whom she has written.
void decorate(World&);

}
