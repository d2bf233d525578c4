#include "discord/testing/audit.h"
#include "discord/testing/edits.h"
#include "discord/testing/routes.h"

namespace discord::testing {
namespace {

using json::object, json::Value;

constexpr int AUDIT_CHANNEL_UPDATE = 11;
constexpr size_t MOST_TAGS = 20;

Answer list_regions(Call&) {
  constexpr std::pair<const char*, const char*> REGIONS[] = {{"brazil", "Brazil"},
                                                             {"japan", "Japan"},
                                                             {"london", "London"},
                                                             {"rotterdam", "Rotterdam"},
                                                             {"us-east", "US East"}};
  Value regions = json::list();
  for (const auto& [id, name] : REGIONS)
    regions.push(object({{"id", id},
                         {"name", name},
                         {"custom", false},
                         {"deprecated", id == std::string_view("london")},
                         {"optimal", id == std::string_view("rotterdam")}}));
  return ok(regions);
}

Value tag_in_body(const Call& call, Snowflake id) {
  require_text(call.body, "name", 1, 20);
  return merged(only(call.body, {"name", "moderated", "emoji_id", "emoji_name"}), object({{"id", id}}));
}

Answer set_tags(Call& call, Channel& forum, const Value& tags) {
  if (!forum.record.has("available_tags")) return error(400, "Cannot execute action on this channel type", 50024);
  const Value before = forum.record;
  change_channel(call.world, forum, object({{"available_tags", tags}}));
  audit(call, call.world.guilds.at(*forum.guild), {AUDIT_CHANNEL_UPDATE, forum.id, before, forum.record});
  return ok(forum.record);
}

Answer create_tag(Call& call) {
  Channel& forum = call.channel(model::MANAGE_CHANNELS);
  Value tags = forum.record["available_tags"];
  if (tags.items().size() >= MOST_TAGS) return error(400, "Maximum number of forum tags reached", 30048);
  tags.push(tag_in_body(call, new_id()));
  return set_tags(call, forum, tags);
}

// PUT and DELETE
Answer change_tag(Call& call) {
  Channel& forum = call.channel(model::MANAGE_CHANNELS);
  Value tags = json::list();
  bool is_known = false;
  for (const Value& tag : forum.record["available_tags"].items()) {
    const bool is_it = id_of(tag["id"]) == call.id(1);
    is_known |= is_it;
    if (!is_it || call.request.method == "PUT") tags.push(is_it ? tag_in_body(call, call.id(1)) : tag);
  }
  return is_known ? set_tags(call, forum, tags) : error(404, "Unknown Tag", 10087);
}

// clang-format off
constexpr Route ROUTES[] = {
    {"GET", "/voice/regions", list_regions},
    {"POST", "/channels/:/tags", create_tag},
    {"PUT", "/channels/:/tags/:", change_tag},
    {"DELETE", "/channels/:/tags/:", change_tag},
};
// clang-format on

}

extern const Subject CHANNEL_SETTINGS{.routes = ROUTES};

}
