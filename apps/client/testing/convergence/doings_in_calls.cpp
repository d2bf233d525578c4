#include <algorithm>

#include <fmt/format.h>

#include "app/people/voice_moderation.h"
#include "calls/connection.h"
#include "discord/testing/voice_states.h"
#include "store/permissions.h"
#include "testing/convergence/steps.h"

namespace testing::convergence {
namespace {

using namespace discord::testing;

std::vector<Snowflake> voice_channels(Stage& stage, const Actor& actor) {
  std::vector<Snowflake> all;
  for (const auto& [id, channel] : stage.world().channels)
    if (channel.guild && type_of(channel) == discord::model::ChannelType::Voice && stage.sees(actor.id, id))
      all.push_back(id);
  return all;
}

std::string joins_a_call(Stage& stage, Actor& actor, Dice& dice) {
  auto all = voice_channels(stage, actor);
  std::erase_if(all, [&](Snowflake id) {
    return voice_call::is_in(actor.app(), id) || !store::can_view_channel(actor.store(), id);
  });
  if (all.empty()) return "";
  const Snowflake channel = dice.one_of(all);
  voice_call::join_voice(actor.app(), channel);
  actor.is_on_phone = false;
  return fmt::format("joins the call in {}", name_of(stage.server.channel(channel)));
}

std::string hangs_up(Stage&, Actor& actor, Dice&) {
  if (!voice_call::current(actor.app())) return "";
  voice_call::leave_voice(actor.app());
  return "hangs up";
}

std::string is_moved(Stage& stage, Actor& actor, Dice& dice) {
  const VoiceState* seat = voice_state_of(stage.world(), actor.id);
  const auto all = voice_channels(stage, actor);
  if (!seat || !seat->guild || all.empty()) return "";
  const Channel& channel = stage.server.channel(dice.one_of(all));
  if (channel.guild != seat->guild) return "";
  join_voice(stage.world(), channel, actor.id, seat->session);
  return fmt::format("is moved to {} by a moderator", name_of(channel));
}

std::string silences_somebody(Stage&, Actor& actor, Dice& dice) {
  const auto channels = store::guild_voice_summary(actor.store(), KITCHEN);
  if (actor.name != "ana" || channels.empty()) return "";
  const auto people = store::voice_members(actor.store(), dice.one_of(channels));
  const Snowflake user = dice.one_of(people);
  const auto what = dice.once_in(2) ? store::Imposed::Mute : store::Imposed::Deafen;
  const bool is_on = !dice.once_in(3);
  app::impose(actor.app(), KITCHEN, user, what, is_on);
  return fmt::format("{} {} {} in voice", is_on ? "imposes" : "ends", what == store::Imposed::Mute ? "mute" : "deafen",
                     user.value);
}

std::string switches_off_or_on(Stage&, Actor& actor, Dice& dice) {
  if (!voice_call::current(actor.app())) return "";
  const bool is_mute = dice.once_in(2);
  is_mute ? voice_call::toggle_mute(actor.app()) : voice_call::toggle_deafen(actor.app());
  return is_mute ? "presses Mute" : "presses Deafen";
}

std::string goes_on_with_the_phone(Stage& stage, Actor& actor, Dice& dice) {
  const VoiceState* seat = voice_state_of(stage.world(), actor.id);
  const auto all = voice_channels(stage, actor);
  if (!seat || all.empty() || !voice_call::is_connected(actor.app())) return "";
  const Channel& channel = stage.server.channel(dice.once_in(2) ? seat->channel : dice.one_of(all));
  join_voice(stage.world(), channel, actor.id, "phone");
  actor.is_on_phone = true;
  return fmt::format("goes on with the phone in {}", name_of(channel));
}

constexpr Doing DOINGS[] = {
    {6, silences_somebody}, {10, joins_a_call},      {5, hangs_up},
    {4, is_moved},          {8, switches_off_or_on}, {4, goes_on_with_the_phone},
};

}

std::span<const Doing> doings_in_calls() {
  return DOINGS;
}

}
