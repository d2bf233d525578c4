#pragma once

#include "discord/testing/world.h"

// What a client sends with a message, as the service then tells it.
namespace discord::testing {

json::Value attachment_records(const World&, const json::Value& uploaded);
json::Value poll_record(const json::Value& sent);  // refuses one without a question or an answer

}
