#include <array>

#include <fmt/format.h>

#include "discord/testing/edits.h"
#include "discord/testing/records.h"
#include "discord/testing/voice_states.h"
#include "testing/convergence/steps.h"

// What ana, who owns the server KITCHEN, does there with another device or program.
namespace testing::convergence {
namespace {

using namespace discord::testing;
using json::object, json::Value;

std::vector<Snowflake> roles_of(Stage& stage) {
  std::vector<Snowflake> roles;
  for (const auto& [id, role] : stage.server.guild(KITCHEN).roles)
    if (id != KITCHEN) roles.push_back(id);
  return roles;
}

std::string a_role_moves(Stage& stage, Dice& dice) {
  const auto roles = roles_of(stage);
  if (roles.empty()) return "";
  const Value place = object({{"id", dice.one_of(roles)}, {"position", 1 + dice.below(roles.size())}});
  stage.server.ask("ana", "PATCH", "/guilds/100/roles", json::list({place}));
  return "a role moves: " + to_text(place);
}

std::string a_role_looks_different(Stage& stage, Dice& dice) {
  const auto roles = roles_of(stage);
  if (roles.empty()) return "";
  const Snowflake role = dice.one_of(roles);
  const Value look = object({{"color", dice.below(0xFFFFFF)}, {"name", stage.new_text("role")}});
  stage.server.ask("ana", "PATCH", "/guilds/100/roles/" + to_string(role), look);
  return fmt::format("role {} changes: {}", role.value, to_text(look));
}

std::string ben_has_a_timeout(Stage& stage, Dice& dice) {
  constexpr int AN_HOUR = 3600;
  if (!stage.server.guild(KITCHEN).members.contains(stage.server.person("ben").id)) return "";
  const bool begins = dice.once_in(2);
  stage.server.ask("ana", "PATCH", "/guilds/100/members/" + to_string(stage.server.person("ben").id),
                   object({{"communication_disabled_until", begins ? Value(timestamp(AN_HOUR)) : Value()}}));
  return begins ? "ben has a timeout of an hour" : "ben's timeout ends";
}

std::string ben_is_called_something(Stage& stage, Dice& dice) {
  const Snowflake ben = stage.server.person("ben").id;
  if (!stage.server.guild(KITCHEN).members.contains(ben)) return "";
  const std::string nick = dice.once_in(3) ? "" : stage.new_text("Benny");
  stage.server.ask("ana", "PATCH", "/guilds/100/members/" + to_string(ben), object({{"nick", nick}}));
  return fmt::format("ben is called \"{}\" in the kitchen", nick);
}

std::string a_channel_is_slowed(Stage& stage, Dice& dice) {
  std::vector<Channel*> all;
  for (auto& [id, channel] : stage.world().channels)
    if (channel.guild == KITCHEN && holds_text(channel)) all.push_back(&channel);
  if (all.empty()) return "";
  Channel& channel = *dice.one_of(all);
  const int seconds = dice.one_of(std::array{0, 5, 3600});
  change_channel(stage.world(), channel, object({{"rate_limit_per_user", seconds}}));
  return fmt::format("in {} one may write every {} s", name_of(channel), seconds);
}

std::string an_expression_changes(Stage& stage, Dice& dice) {
  const bool is_emoji = dice.once_in(2);
  const auto& all = stage.server.guild(KITCHEN).collections[is_emoji ? "emojis" : "stickers"];
  if (all.empty()) return "";
  const std::string path =
      fmt::format("/guilds/100/{}/{}", is_emoji ? "emojis" : "stickers", dice.one_of(all)["id"].text());
  const bool goes = dice.once_in(3);
  const std::string name = fmt::format("picture_{}", dice.below(1000));
  stage.server.ask("ana", goes ? "DELETE" : "PATCH", path, object({{"name", name}}));
  return fmt::format("{} {}", path, goes ? "goes" : "is called " + name);
}

std::string somebody_is_silenced_in_voice(Stage& stage, Dice& dice) {
  const Person& person = stage.server.person(dice.one_of(std::array{"ben", "cleo", "dan", "eve"}));
  if (!stage.server.guild(KITCHEN).members.contains(person.id) || !voice_state_of(stage.world(), person.id)) return "";
  const char* what = dice.once_in(2) ? "mute" : "deaf";
  const bool is_on = !dice.once_in(3);
  stage.server.ask("ana", "PATCH", "/guilds/100/members/" + to_string(person.id), object({{what, is_on}}));
  return fmt::format("{}: {} is {}", person.name, what, is_on);
}

std::string somebody_leaves_or_joins(Stage& stage, Dice& dice) {
  Guild& kitchen = stage.server.guild(KITCHEN);
  const Person& person = stage.server.person(dice.once_in(2) ? "eve" : "finn");
  const bool leaves = kitchen.members.contains(person.id);
  leaves ? remove_member(stage.world(), kitchen, person.id) : add_member(stage.world(), kitchen, person.id);
  return fmt::format("{} {} the kitchen", person.name, leaves ? "leaves" : "joins");
}

constexpr Happening HAPPENINGS[] = {
    {10, a_role_moves},
    {10, a_role_looks_different},
    {10, ben_has_a_timeout},
    {8, ben_is_called_something},
    {8, a_channel_is_slowed},
    {10, an_expression_changes},
    {8, somebody_is_silenced_in_voice},
    {8, somebody_leaves_or_joins},
};

}

std::span<const Happening> happenings_by_moderators() {
  return HAPPENINGS;
}

}
