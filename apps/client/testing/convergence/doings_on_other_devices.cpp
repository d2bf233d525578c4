#include <algorithm>
#include <array>

#include <fmt/format.h>

#include "base/text/encodings.h"
#include "discord/settings_proto/fields.h"
#include "discord/settings_proto/settings.h"
#include "store/store.h"
#include "testing/convergence/steps.h"

// What the users do on their other devices.
namespace testing::convergence {
namespace {

namespace settings_proto = discord::settings_proto;
using discord::testing::KITCHEN;
using json::object, json::Value;

settings_proto::Fields settings_of(Stage& stage, const Actor& actor) {
  const auto known = settings_proto::parse_base64(stage.server.person(actor.name).settings[1]);
  return known.value_or(settings_proto::Fields());
}

void save_settings(Stage& stage, const Actor& actor, std::string_view base64) {
  stage.server.ask(actor.name, "PATCH", "/users/@me/settings-proto/1", object({{"settings", base64}}));
}

std::string moves_a_server(Stage& stage, Actor& actor, Dice& dice) {
  const auto& order = actor.store()->guild_order;
  if (order.empty()) return "";
  auto settings = settings_of(stage, actor);
  const Snowflake guild = dice.one_of(order);
  const auto moved = settings_proto::move_guild(settings, guild, int(dice.below(2)), 0);
  if (moved.what != settings_proto::Move::Done) return "";
  save_settings(stage, actor, text::base64(settings_proto::encode_fields(moved.changed)));
  return fmt::format("moves server {}", guild.value);
}

std::string chooses_a_status(Stage& stage, Actor& actor, Dice& dice) {
  const char* status = dice.one_of(std::array{"online", "idle", "dnd", "invisible"});
  save_settings(stage, actor, *settings_proto::status_update(settings_of(stage, actor), status, {}));
  return fmt::format("chooses the status {}", status);
}

std::string changes_a_relationship(Stage& stage, Actor& actor, Dice& dice) {
  constexpr int BLOCKED = 2;
  const Snowflake other = stage.server.person(dice.one_of(std::array{"dan", "eve", "finn"})).id;
  if (other == actor.id) return "";
  const std::string path = "/users/@me/relationships/" + to_string(other);
  const size_t lot = dice.below(4);
  if (lot == 0) stage.server.ask(actor.name, "PUT", path, object({{"type", BLOCKED}}));
  if (lot == 1) stage.server.ask(actor.name, "PUT", path + "/ignore");
  if (lot == 2) stage.server.ask(actor.name, "PATCH", path, object({{"nickname", stage.new_text("Pal")}}));
  if (lot == 3) stage.server.ask(actor.name, "DELETE", path);
  constexpr const char* WHAT[] = {"blocks", "ignores", "gives a nickname to", "parts with"};
  return fmt::format("{} {}", WHAT[lot], other.value);
}

std::string changes_notifications(Stage& stage, Actor& actor, Dice& dice) {
  if (!stage.server.guild(KITCHEN).members.contains(actor.id)) return "";
  Value channels = object({});
  for (const auto& [id, channel] : stage.world().channels)
    if (channel.guild == KITCHEN && !channel.record.has("thread_metadata") && dice.once_in(7))
      channels.set(to_string(id), object({{"muted", dice.once_in(2)}, {"message_notifications", dice.below(4)}}));
  const Value kitchen =
      object({{"muted", dice.once_in(5)}, {"message_notifications", dice.below(3)}, {"channel_overrides", channels}});
  stage.server.ask(actor.name, "PATCH", "/users/@me/guilds/settings", object({{"guilds", object({{"100", kitchen}})}}));
  return "changes notifications: " + to_text(kitchen);
}

std::string makes_a_folder(Stage& stage, Actor& actor, Dice& dice) {
  std::vector<settings_proto::GuildFolder> folders(1);
  if (!dice.once_in(3)) folders[0] = {.id = 7, .name = stage.new_text("folder")};
  for (const Snowflake guild : actor.store()->guild_order) folders[0].guild_ids.push_back(guild);
  if (folders[0].guild_ids.empty()) return "";
  const auto settings = settings_proto::UserSettings::from_parts(folders, "", {});
  save_settings(stage, actor, text::base64(settings_proto::encode_fields(settings.fields)));
  return fmt::format("puts all servers into \"{}\"", folders[0].name.value_or(""));
}

std::string writes_a_note(Stage& stage, Actor& actor, Dice& dice) {
  const Snowflake about = stage.server.person(dice.once_in(2) ? "dan" : "eve").id;
  const std::string text = dice.once_in(3) ? "" : stage.new_text("note");
  stage.server.ask(actor.name, "PUT", "/users/@me/notes/" + to_string(about), object({{"note", text}}));
  return fmt::format("notes \"{}\" about {}", text, about.value);
}

constexpr Doing DOINGS[] = {
    {5, makes_a_folder},  {5, writes_a_note},    {10, changes_notifications},
    {10, moves_a_server}, {5, chooses_a_status}, {10, changes_a_relationship},
};

}

std::span<const Doing> doings_on_other_devices() {
  return DOINGS;
}

}
