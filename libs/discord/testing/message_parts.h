#pragma once

#include "discord/testing/world.h"

// Turns what a client sends with a message into the records that the service sends.
namespace discord::testing {

json::Value attachment_records(const World&, const json::Value& uploaded);
json::Value poll_record(const json::Value& sent);  // refuses one without a question or an answer

}
