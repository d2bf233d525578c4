/*
 * Describes a guild's scheduled events as a collection and puts two of them in the kitchen guild.
 * EVENT_LIST holds the paths, permissions, defaults and dispatch names, and its complete hook
 * checks an event and adds what the server decides. The furnished events don't pass through
 * complete, so they call planned themselves and have to be valid as written.
 */
#include "base/json/parse.h"
#include "discord/testing/collection.h"
#include "discord/testing/furniture.h"

namespace discord::testing {
namespace {

using json::Value;

// The values of entity_type. The first two need a channel of the matching type, the last a
// location and an end time.
constexpr uint64_t IN_STAGE = 1, IN_VOICE = 2, ELSEWHERE = 3;
constexpr uint64_t VOICE_CHANNEL = 2, STAGE_CHANNEL = 13;

// These defaults don't make an empty request valid: the empty name and the null privacy_level,
// entity_type and scheduled_start_time are refused in complete.
constexpr std::string_view NEW_EVENT = R"({"name": "", "description": null, "image": null, "status": 1,
  "privacy_level": null, "entity_type": null, "channel_id": null, "entity_metadata": null,
  "scheduled_start_time": null, "scheduled_end_time": null, "recurrence_rule": null})";

// The server's fields are merged over the event, so they win over a guild_id or creator_id that
// came with it.
Value planned(const Value& event, const Guild& guild, const Person& creator) {
  return merged(
      event,
      json::object({{"guild_id", guild.id}, {"creator_id", creator.id}, {"entity_id", nullptr}, {"user_count", 1}}));
}

void check_place(const World& world, const Guild& guild, const Value& event) {
  // A null type gives no integer, equals none of the three places and is refused below.
  const auto place = event["entity_type"].integer();
  if (place == ELSEWHERE) {
    require_text(event["entity_metadata"], "location", 1, 100);
    if (event["scheduled_end_time"].text().empty()) refuse_field("scheduled_end_time", "This field is required");
    return;
  }
  if (place != IN_STAGE && place != IN_VOICE) refuse_field("entity_type", "Value is not a valid enum value.");
  const auto channel = world.channels.find(id_of(event["channel_id"]));
  // A channel of another guild gets the same answer as one that doesn't exist.
  if (channel == world.channels.end() || channel->second.guild != guild.id) refuse(404, "Unknown Channel", 10003);
  // A stage event needs a channel of type 13 and a voice event one of type 2, so a stage event in
  // a voice channel is refused.
  if (channel->second.record["type"].integer() != (place == IN_STAGE ? STAGE_CHANNEL : VOICE_CHANNEL))
    refuse(400, "Cannot execute action on this channel type", 50024);
}

void complete(Call& call, Guild& guild, Value& event, bool is_new) {
  require_text(event, "name", 1, 100);
  if (!event["description"].is_null()) require_text(event, "description", 0, 1000);
  if (event["privacy_level"].integer() != 2u) refuse_field("privacy_level", "Value is not a valid enum value.");
  if (event["scheduled_start_time"].text().empty()) refuse_field("scheduled_start_time", "This field is required");
  check_place(call.world, guild, event);
  // The path contains the event's id, so the event must have one by now. This comes after the
  // checks, so that no picture is kept for an event they refuse.
  keep_picture(call.world, event, "image", "guild-events/" + std::string(event["id"].text()));
  // Not for an edit: planned would set user_count back to 1 and make the editor the creator.
  if (is_new) event = planned(event, guild, *call.me);
}

constexpr Collection EVENT_LIST{
    .name = "guild_scheduled_events",
    .path = "/guilds/:/scheduled-events",
    .record_path = "/guilds/:/scheduled-events/:",
    .needs = model::MANAGE_EVENTS,
    .creating_needs = model::CREATE_EVENTS,
    .every_member_reads = true,
    .is_in_guild_record = true,
    .defaults = NEW_EVENT,
    .complete = complete,
    .dispatch = {"GUILD_SCHEDULED_EVENT_CREATE", "GUILD_SCHEDULED_EVENT_UPDATE", "GUILD_SCHEDULED_EVENT_DELETE"},
    .audit = {100, 101, 102},
    .unknown = "Unknown Guild Scheduled Event",
    .unknown_code = 10070,
};

void furnish_events(World& world) {
  // Offsets in seconds from now, so the events keep their distance from the present whenever the
  // world is built. The market starts 259200 seconds ahead and lasts 7200, and the baking began an
  // hour ago.
  constexpr int64_t HOUR = 3600, DAY = 24 * HOUR;
  Guild& kitchen = world.guilds.at(KITCHEN);
  // The given fields are merged last and so win: the market's user_count of 4 replaces the 1 from
  // planned. The privacy level is set here because its default is null.
  const auto add = [&](const Value& fields) {
    const Value event = merged(*json::parse(NEW_EVENT), json::object({{"id", new_id()}, {"privacy_level", 2}}));
    kitchen.collections[EVENT_LIST.name].push_back(
        merged(planned(event, kitchen, *world.person_by_name("ana")), fields));
  };
  add(json::object({{"name", "Market morning"},
                    {"description", "Bring a basket. We start at the cheese stall and end wherever the coffee is."},
                    {"entity_type", ELSEWHERE},
                    {"entity_metadata", json::object({{"location", "The square by the old well"}})},
                    {"scheduled_start_time", timestamp(3 * DAY)},
                    {"scheduled_end_time", timestamp(3 * DAY + 2 * HOUR)},
                    {"user_count", 4}}));
  add(json::object({{"name", "Bake along"},
                    {"status", 2},
                    {"entity_type", IN_VOICE},
                    {"channel_id", LOUNGE},
                    {"scheduled_start_time", timestamp(-HOUR)},
                    {"user_count", 2}}));
}

}

extern const Subject SCHEDULED_EVENTS{.collections = {&EVENT_LIST}, .furnish = furnish_events};

}
