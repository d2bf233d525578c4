#include <array>
#include <set>

#include <fmt/format.h>

#include "discord/testing/edits.h"
#include "testing/convergence/steps.h"

namespace testing::convergence {
namespace {

using discord::testing::Fate, discord::testing::Seen, discord::testing::id_of, discord::testing::post_message;

// How many of a hundred requests suffer each fate; the rest get through.
struct Climate {
  const char* name;
  unsigned late_answer, late_request, lost_answer, lost_request, refused, rate_limited;
};
constexpr Climate CLIMATES[] = {
    {"slow", 40, 20, 0, 0, 0, 0},
    {"lossy", 0, 0, 15, 10, 10, 10},
    {"mixed", 30, 10, 8, 0, 7, 0},
};

Fate fate_in(const Climate& climate, unsigned lot) {
  const std::pair<unsigned, Fate> shares[] = {
      {climate.late_answer, Fate::LateAnswer}, {climate.late_request, Fate::LateRequest},
      {climate.lost_answer, Fate::LostAnswer}, {climate.lost_request, Fate::LostRequest},
      {climate.refused, Fate::Refused},        {climate.rate_limited, Fate::RateLimited}};
  for (const auto& [share, fate] : shares) {
    if (lot < share) return fate;
    lot -= share;
  }
  return Fate::Fine;
}

std::string it_turns_bad(Stage& stage, Dice& dice) {
  const Climate& climate = dice.one_of(CLIMATES);
  stage.server.weather = [&stage, &climate, own = Dice(unsigned(dice.below(1 << 20)))](const Seen& seen) mutable {
    constexpr const char* NAMES[] = {"", "late request", "late answer", "lost request", "lost answer", "500", "429"};
    const Fate fate = fate_in(climate, unsigned(own.below(100)));
    if (fate != Fate::Fine) stage.tell(fmt::format("  [{}: {} {}]", NAMES[int(fate)], seen.method, seen.path));
    return fate;
  };
  return fmt::format("the network is {}", climate.name);
}

// As in a tunnel: the gateway's connection still seems to be open.
std::string the_line_dies_in_silence(Stage& stage, Dice& dice) {
  stage.server.weather = [](const Seen&) { return Fate::LostRequest; };
  stage.server.gateway.hold(true);
  stage.server.fault("/gateway", {.status = 502, .times = int(dice.below(5))});
  return "the line dies in silence";
}

std::string it_clears_up(Stage& stage, Dice&) {
  stage.server.weather = {};
  return "the network is fine";
}

std::string something_late_arrives(Stage& stage, Dice& dice) {
  if (!stage.server.held_back()) return "";
  const size_t which = dice.below(stage.server.held_back());
  stage.server.release(which);
  return fmt::format("what was held back goes on, number {}", which);
}

std::string all_that_is_late_arrives(Stage& stage, Dice&) {
  if (!stage.server.held_back()) return "";
  stage.server.release();
  return "all that was held back goes on";
}

std::string the_gateway_is_cut(Stage& stage, Dice& dice) {
  stage.server.gateway.told_again = dice.once_in(2) ? 0 : dice.below(20);
  const int failures = int(dice.below(5));
  stage.server.fault("/gateway", {.status = 502, .times = failures});
  stage.server.gateway.drop({});
  return fmt::format("the gateway is cut, for {} tries, and will tell {} things again", failures,
                     stage.server.gateway.told_again);
}

std::string the_gateway_forgets(Stage& stage, Dice&) {
  stage.server.gateway.forget();
  return "the gateway loses its sessions";
}

std::string dispatches_wait(Stage& stage, Dice&) {
  stage.server.gateway.hold(true);
  return "dispatches wait";
}

std::string dispatches_go_on(Stage& stage, Dice&) {
  stage.server.gateway.hold(false);
  return "dispatches go on";
}

std::string time_passes(Stage& stage, Dice& dice) {
  const double seconds = dice.one_of(std::array{0.1, 1.0, 3.0, 10.0});
  stage.pass(seconds);
  return fmt::format("{} s pass", seconds);
}

std::string the_machines_sleep(Stage& stage, Dice& dice) {
  const bool is_forgotten = dice.once_in(2);
  if (is_forgotten) stage.server.gateway.forget();
  stage.pass(8 * 3600);
  return fmt::format("the machines sleep for eight hours{}", is_forgotten ? ", and the gateway forgets them" : "");
}

// Nobody uses the clients for a while. Messages that arrive meanwhile must stay unread, though the windows show them.
std::string everybody_leaves(Stage& stage, Dice& dice) {
  const bool is_cut = dice.once_in(2);
  if (is_cut) stage.server.gateway.drop({});
  if (!is_cut || dice.once_in(2)) stage.pass(700);
  std::set<Snowflake> missed;
  std::vector<std::pair<std::string, Snowflake>> mentioned;  // who, and where
  for (const auto& actor : stage.actors) {
    const auto open = actor->open_channel();
    if (!open || !stage.sees(actor->id, *open) || !holds_text(stage.server.channel(*open))) continue;
    uint64_t& mentions = stage.server.person(actor->name).mentions[*open];
    const uint64_t before = mentions;
    const json::Value text = json::object({{"content", fmt::format("<@{}>?", actor->id.value)}});
    missed.insert(
        id_of(post_message(stage.world(), stage.server.channel(*open), stage.server.person("eve"), text)["id"]));
    if (mentions > before) mentioned.emplace_back(actor->name, *open);
  }
  for (int i = 0; i < 20; ++i) {
    stage.pass(1);
    stage.server.settle();
  }
  for (const auto& [name, channel] : mentioned)
    if (missed.contains(stage.server.person(name).last_read[channel]))
      stage.found("a message is read by nobody", fmt::format("{} in {}", name, channel.value));
  return fmt::format("everybody leaves for a while{}", is_cut ? ", and the line is cut" : "");
}

constexpr Happening HAPPENINGS[] = {
    {30, it_turns_bad},       {20, it_clears_up},        {20, something_late_arrives},
    {10, the_gateway_is_cut}, {10, the_gateway_forgets}, {10, all_that_is_late_arrives},
    {5, dispatches_wait},     {5, dispatches_go_on},     {9, time_passes},
    {1, the_machines_sleep},  {5, everybody_leaves},     {5, the_line_dies_in_silence},
};

}

std::span<const Happening> happenings_in_weather() {
  return HAPPENINGS;
}

}
