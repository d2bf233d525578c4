#pragma once

#include "discord/testing/world.h"

namespace discord::testing {

// Makes a furnished server worth looking at, with things that tests don't need: drawn pictures for people and servers,
// a talk about bread in #general, and friends with whom ana has written.
void decorate(World&);

}
