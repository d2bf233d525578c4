#pragma once

#include "discord/testing/world.h"

namespace discord::testing {

// A thread of the forum with its first message, which has the thread's id. As in edits.h, both are fields of the wire.
Channel& add_post(World&, const Channel& forum, Person& author, const json::Value& thread, const json::Value& message);

}
