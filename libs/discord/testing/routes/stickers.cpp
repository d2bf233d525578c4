#include "discord/testing/collection.h"
#include "discord/testing/furniture.h"
#include "discord/testing/records.h"

namespace discord::testing {
namespace {

using json::object, json::Value;

constexpr int PNG = 1, GIF = 4;

Value uploaded(const Value& sticker, const Guild& guild, const Person& user, int format) {
  constexpr int FROM_SERVER = 2;
  return merged(sticker, object({{"type", FROM_SERVER},
                                 {"format_type", format},
                                 {"available", true},
                                 {"guild_id", guild.id},
                                 {"user", user_record(user)}}));
}

void complete(Call& call, Guild& guild, Value& sticker, bool is_new) {
  constexpr size_t LARGEST = 512 * 1024;
  require_text(sticker, "name", 2, 30);
  require_text(sticker, "tags", 1, 200);
  if (!sticker["description"].text().empty()) require_text(sticker, "description", 2, 100);
  if (!is_new) return;
  if (call.files.empty() || call.files.front().field != "file") refuse_field("file", "This field is required");
  const std::string& picture = call.files.front().bytes;
  if (picture.size() > LARGEST) refuse(400, "Asset exceeds maximum size", 50045);
  sticker = uploaded(sticker, guild, *call.me, picture.starts_with("GIF8") ? GIF : PNG);
  call.world.files["stickers/" + std::string(sticker["id"].text())] = picture;
}

constexpr Collection STICKER_LIST{
    .name = "stickers",
    .path = "/guilds/:/stickers",
    .record_path = "/guilds/:/stickers/:",
    .needs = model::MANAGE_GUILD_EXPRESSIONS,
    .own_needs = model::CREATE_GUILD_EXPRESSIONS,
    .every_member_reads = true,
    .is_in_guild_record = true,
    .defaults = R"({"name": "", "tags": "", "description": null})",
    .complete = complete,
    .created_status = 201,
    .list_dispatch = "GUILD_STICKERS_UPDATE",
    .audit = {90, 91, 92},
    .unknown = "Unknown Sticker",
    .unknown_code = 10060,
};

Answer get_sticker(Call& call) {
  for (auto& [id, guild] : call.world.guilds)
    for (const Value& sticker : guild.collections[STICKER_LIST.name])
      if (id_of(sticker["id"]) == call.id(0)) return ok(sticker);
  return error(404, STICKER_LIST.unknown, STICKER_LIST.unknown_code);
}

constexpr Route ROUTES[] = {{"GET", "/stickers/:", get_sticker}};

void furnish_stickers(World& world) {
  Guild& kitchen = world.guilds.at(KITCHEN);
  for (const auto& [name, tags] : {std::pair{"Fresh Loaf", "bread,yum"}, {"Too Hot", "fire"}}) {
    const Value sticker = object({{"id", new_id()}, {"name", name}, {"tags", tags}, {"description", ""}});
    kitchen.collections[STICKER_LIST.name].push_back(uploaded(sticker, kitchen, *world.person_by_name("ana"), PNG));
  }
}

}

extern const Subject STICKERS{.routes = ROUTES, .collections = {&STICKER_LIST}, .furnish = furnish_stickers};

}
