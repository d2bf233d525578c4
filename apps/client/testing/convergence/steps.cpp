#include "testing/convergence/steps.h"

#include <numeric>

#include <fmt/format.h>

namespace testing::convergence {
namespace {

template <class Row> const Row& drawn(std::span<const Row> rows, Dice& dice) {
  const auto add = [](unsigned sum, const Row& row) { return sum + row.weight; };
  size_t lot = dice.below(std::accumulate(rows.begin(), rows.end(), 0U, add));
  for (const Row& row : rows) {
    if (lot < row.weight) return row;
    lot -= row.weight;
  }
  return rows.back();
}

template <std::span<const Doing> (*TABLE)()> std::string user_does(Stage& stage, Dice& dice) {
  Actor& actor = *dice.one_of(stage.actors);
  const std::string told = drawn(TABLE(), dice).does(stage, actor, dice);
  return told.empty() ? "" : fmt::format("{} {}", actor.name, told);
}

template <std::span<const Happening> (*TABLE)()> std::string one_of(Stage& stage, Dice& dice) {
  return drawn(TABLE(), dice).happens(stage, dice);
}

std::string happens_on_another_device(Stage& stage, Dice& dice) {
  const std::string told = user_does<doings_on_other_devices>(stage, dice);
  return told.empty() ? "" : told + " on another device";
}

constexpr Happening ALL[] = {
    {37, user_does<doings_of_users>},    {25, user_does<doings_with_keys>},      {30, one_of<happenings_in_channels>},
    {20, one_of<happenings_in_servers>}, {13, one_of<happenings_in_weather>},    {5, user_does<doings_of_managers>},
    {8, user_does<doings_in_calls>},     {12, user_does<doings_with_pastes>},    {12, user_does<doings_with_lists>},
    {6, happens_on_another_device},      {10, one_of<happenings_by_moderators>}, {8, user_does<doings_with_people>},
};

}

std::string take_step(Stage& stage, unsigned seed) {
  Dice dice(seed);
  return drawn<Happening>(ALL, dice).happens(stage, dice);
}

}
