#include "base/json/parse.h"
#include "discord/testing/collection.h"
#include "discord/testing/furniture.h"
#include "discord/testing/records.h"

namespace discord::testing {
namespace {

using json::Value;

constexpr std::string_view NEW_EMOJI = R"({"name": "", "roles": []})";

Value uploaded(const Value& emoji, const Person& user, bool is_animated) {
  return merged(emoji, json::object({{"user", user_record(user)},
                                     {"animated", is_animated},
                                     {"require_colons", true},
                                     {"managed", false},
                                     {"available", true}}));
}

void complete(Call& call, Guild&, Value& emoji, bool is_new) {
  constexpr size_t LARGEST = 256 * 1024;
  require_text(emoji, "name", 2, 32);
  if (!is_new) return;
  std::string picture = bytes_in_data_address(call.body, "image");
  if (picture.size() > LARGEST) refuse_field("image", "File cannot be larger than 256.0 kb.");
  emoji = uploaded(emoji, *call.me, picture.starts_with("GIF8"));
  call.world.files["emojis/" + std::string(emoji["id"].text())] = std::move(picture);
}

constexpr Collection EMOJI_LIST{
    .name = "emojis",
    .path = "/guilds/:/emojis",
    .record_path = "/guilds/:/emojis/:",
    .needs = model::MANAGE_GUILD_EXPRESSIONS,
    .own_needs = model::CREATE_GUILD_EXPRESSIONS,
    .every_member_reads = true,
    .is_in_guild_record = true,
    .defaults = NEW_EMOJI,
    .complete = complete,
    .created_status = 201,
    .list_dispatch = "GUILD_EMOJIS_UPDATE",
    .audit = {60, 61, 62},
    .unknown = "Unknown Emoji",
    .unknown_code = 10014,
};

void furnish_emoji(World& world) {
  for (const char* name : {"teapot", "crumbs"}) {
    const Value emoji = merged(*json::parse(NEW_EMOJI), json::object({{"id", new_id()}, {"name", name}}));
    world.guilds.at(KITCHEN).collections[EMOJI_LIST.name].push_back(
        uploaded(emoji, *world.person_by_name("ana"), false));
  }
}

}

extern const Subject EMOJI{.collections = {&EMOJI_LIST}, .furnish = furnish_emoji};

}
