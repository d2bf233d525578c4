#include <array>

#include <fmt/format.h>

#include "app/messages/outbox.h"
#include "app/messages/send_message.h"
#include "app/requests.h"
#include "calls/voice_call.h"
#include "discord/model/type_numbers.h"
#include "discord/routes/members.h"
#include "discord/routes/relationships.h"
#include "store/channels.h"
#include "store/members.h"
#include "store/messages.h"
#include "store/permissions.h"
#include "store/relationships.h"
#include "testing/convergence/steps.h"
#include "text/format/local_time.h"
#include "ui/moderation/requests.h"
#include "ui/profile/sections/note.h"

namespace testing::convergence {
namespace {

namespace routes = discord::routes;
using discord::testing::KITCHEN;

Snowflake somebody(Stage& stage, Dice& dice) {
  return stage.server.person(dice.one_of(std::array{"ben", "cleo", "dan", "eve", "finn"})).id;
}

std::string gives_a_friend_a_nickname(Stage& stage, Actor& actor, Dice& dice) {
  const Snowflake other = somebody(stage, dice);
  if (store::relationship_type(actor.store(), other) != store::RelationshipType::Friend) return "";
  const std::string name = dice.once_in(4) ? "" : stage.new_text("Pal");
  app::request(actor.app(), routes::set_friend_nickname(other, name),
               [=](app::App& app, const ApiResult<void>& answer, store::AsOf as_of) {
                 if (answer) store::set_friend_nickname(app.store(), other, name, as_of);
               });
  return fmt::format("calls {} \"{}\"", other.value, name);
}

std::string times_somebody_out(Stage& stage, Actor& actor, Dice& dice) {
  constexpr int64_t AN_HOUR = 3'600'000;
  const Snowflake other = somebody(stage, dice);
  if (actor.name != "ana" || !store::member(actor.store(), KITCHEN, other)) return "";
  const bool begins = dice.once_in(2);
  const std::string until = format::timestamp_of(format::now_ms() + AN_HOUR);
  ui::moderation::edit_member(
      actor.app(), KITCHEN, begins ? routes::time_out(KITCHEN, other, until, "") : routes::end_timeout(KITCHEN, other),
      "Couldn't save the server setting: {e}", "");
  return fmt::format("{} the timeout of {}", begins ? "begins" : "ends", other.value);
}

std::string forwards_a_message(Stage&, Actor& actor, Dice& dice) {
  const auto open = actor.open_channel();
  const store::HistoryState* history = open ? store::history(actor.store(), *open) : nullptr;
  if (!history || history->messages.empty() || !store::can_send_messages(actor.store(), *open)) return "";
  const store::Message& message = dice.one_of(history->messages);
  if (message.pending || message.failed) return "";
  discord::model::OutgoingMessage forward{.channel_id = *open, .nonce = to_string(app::make_nonce())};
  forward.message_reference = {store::guild_of(actor.store(), *open), message.id, *open,
                               discord::model::reference_type::FORWARD};
  app::post(actor.app(), std::move(forward));
  return fmt::format("forwards {} within {}", message.id.value, open->value);
}

std::string turns_the_microphone(Stage&, Actor& actor, Dice& dice) {
  if (!voice_call::current(actor.app())) return "";
  const bool is_deafening = dice.once_in(3);
  is_deafening ? voice_call::toggle_deafen(actor.app()) : voice_call::toggle_mute(actor.app());
  return is_deafening ? "deafens or undeafens" : "mutes or unmutes";
}

std::string notes_something(Stage& stage, Actor& actor, Dice& dice) {
  const Snowflake other = stage.server.person(dice.once_in(2) ? "dan" : "eve").id;
  const std::string text = dice.once_in(3) ? "" : stage.new_text("note");
  ui::profile::save_note(actor.app(), other, text);
  return fmt::format("notes \"{}\" about {}", text, other.value);
}

constexpr Doing DOINGS[] = {
    {6, notes_something},     {10, gives_a_friend_a_nickname}, {6, times_somebody_out},
    {10, forwards_a_message}, {10, turns_the_microphone},
};

}

std::span<const Doing> doings_with_people() {
  return DOINGS;
}

}
