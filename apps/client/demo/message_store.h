#pragma once

#include <optional>
#include <string_view>
#include <vector>

#include "demo/world.h"

namespace demo {

void record_message(World&, const json::Value& message);  // a message without an id isn't kept
std::optional<json::Value> stored_message(const World&, Snowflake);
void forget_message(World&, Snowflake channel, Snowflake message);

// Removes deleted messages from a prepared page, and replaces the others by their stored, changed versions.
void bring_up_to_date(const World&, std::vector<json::Value>& page);

// A channel's pinned messages, newest pin first. At first, these are the two oldest messages of its newest page.
std::vector<json::Value> pinned_messages(World&, Snowflake channel);
void set_message_pinned(World&, Snowflake channel, Snowflake message, bool pinned);

std::vector<json::Value> messages_after(const World&, Snowflake channel, Snowflake message);  // newest first
std::vector<json::Value> find_messages(const World&, std::string_view lower_case_text);
std::vector<json::Value> find_mentions(const World&);  // of the demo's own user or of everybody
bool mentions_user(const json::Value& message);

}
