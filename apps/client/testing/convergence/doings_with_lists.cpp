#include <array>

#include <fmt/format.h>

#include "app/account/own_status.h"
#include "app/awaited_channels.h"
#include "app/messages/message_requests.h"
#include "app/people/friend_changes.h"
#include "app/requests.h"
#include "app/settings/notification_settings.h"
#include "discord/routes/channels.h"
#include "store/channel_tree.h"
#include "store/channels.h"
#include "store/notification_settings.h"
#include "testing/convergence/steps.h"
#include "ui/guild_menu/mark_read.h"
#include "ui/guild_menu/notification_choices.h"
#include "ui/guild_menu/server_moves.h"

namespace testing::convergence {
namespace {

namespace routes = discord::routes;
using discord::testing::KITCHEN, discord::testing::WORKSHOP;
using ui::guild_menu::mute_for;

std::string moves_a_server(Stage&, Actor& actor, Dice& dice) {
  using ui::guild_menu::Placement;
  const auto& order = actor.store()->guild_order;
  if (order.size() < 2) return "";
  const Snowflake guild = dice.one_of(order), target = dice.one_of(order);
  const Placement place = dice.one_of(std::array{Placement::Top, Placement::End, Placement::BeforeGuild});
  ui::guild_menu::move_server(actor.app(), guild, place, target.value);
  return fmt::format("moves server {}: {} {}", guild.value, int(place), target.value);
}

std::string changes_a_channels_notifications(Stage&, Actor& actor, Dice& dice) {
  const auto tree = store::guild_channel_tree(actor.store(), KITCHEN);
  if (tree.empty()) return "";
  const Snowflake channel = dice.one_of(tree).id;
  routes::GuildNotificationChanges changes;
  if (dice.once_in(6))
    changes.hide_muted_channels = dice.once_in(2);
  else if (dice.once_in(2))
    changes.channels[channel].mute = dice.one_of(std::array{routes::Mute{}, mute_for(-1), mute_for(60), mute_for(900)});
  else
    changes.channels[channel].level = uint8_t(dice.below(4));
  app::change_server_notifications(actor.app(), KITCHEN, changes);
  return fmt::format("changes the notifications of {}", channel.value);
}

std::string folds_a_category(Stage&, Actor& actor, Dice& dice) {
  std::vector<Snowflake> categories;
  for (const auto& entry : store::guild_channel_tree(actor.store(), KITCHEN))
    if (entry.kind == store::ChannelTreeEntry::Category) categories.push_back(entry.id);
  if (categories.empty()) return "";
  const Snowflake category = dice.one_of(categories);
  const bool folds = !app::is_collapsed(actor.app(), category);
  app::set_collapsed(actor.app(), category, folds);
  return fmt::format("{} category {}", folds ? "folds" : "unfolds", category.value);
}

std::string marks_a_server_read(Stage&, Actor& actor, Dice& dice) {
  const std::array guilds{dice.once_in(3) ? WORKSHOP : KITCHEN};
  if (!actor.store()->guilds.contains(guilds[0])) return "";
  ui::guild_menu::mark_servers_read(actor.app(), guilds);
  return fmt::format("marks server {} read", guilds[0].value);
}

std::string chooses_a_status(Stage&, Actor& actor, Dice& dice) {
  const char* status = dice.one_of(std::array{"online", "idle", "dnd", "invisible"});
  app::set_status(actor.app(), status);
  return fmt::format("chooses the status {}", status);
}

std::string ignores_somebody(Stage& stage, Actor& actor, Dice& dice) {
  const Snowflake other = stage.server.person(dice.once_in(2) ? "eve" : "finn").id;
  const bool ignores = !dice.once_in(3);
  app::set_ignored(actor.app(), other, ignores);
  return fmt::format("{} {}", ignores ? "ignores" : "no longer ignores", other.value);
}

std::string asks_for_a_friendship_by_name(Stage&, Actor& actor, Dice& dice) {
  const char* name = dice.one_of(std::array{"finn", "eve", "nobody"});
  app::request_friend(actor.app(), name);
  return fmt::format("asks {} for a friendship by name", name);
}

std::string answers_a_message_request(Stage&, Actor& actor, Dice& dice) {
  const auto requests = store::message_requests(actor.store());
  if (requests.empty()) return "";
  const Snowflake channel = dice.one_of(requests);
  const bool accepts = dice.once_in(2);
  app::answer_message_request(actor.app(), channel, accepts);
  if (actor.open_channel() == channel) actor.may_be_moved = true;
  return fmt::format("{} the message request {}", accepts ? "accepts" : "declines", channel.value);
}

// Closes a direct conversation until its next message, or leaves a group for good.
std::string closes_a_conversation(Stage&, Actor& actor, Dice& dice) {
  const auto conversations = store::conversations(actor.store());
  if (conversations.empty()) return "";
  const Snowflake channel = dice.one_of(conversations);
  if (actor.open_channel() == channel) actor.may_be_moved = true;
  if (store::channel(actor.store(), channel)->type == discord::model::ChannelType::GroupDm)
    app::request(actor.app(), routes::close_conversation(channel, dice.once_in(2)), "Couldn't close: {e}");
  else
    app::close_conversation(actor.app(), channel);
  return fmt::format("closes or leaves the conversation {}", channel.value);
}

std::string invites_into_a_group(Stage& stage, Actor& actor, Dice& dice) {
  std::vector<Snowflake> groups;
  for (const Snowflake id : store::conversations(actor.store()))
    if (store::channel(actor.store(), id)->type == discord::model::ChannelType::GroupDm) groups.push_back(id);
  const Snowflake other = stage.server.person(dice.one_of(std::array{"cleo", "dan", "eve"})).id;
  if (groups.empty() || other == actor.id) return "";
  const Snowflake group = dice.one_of(groups);
  app::request(actor.app(), routes::add_recipient(group, other), "Couldn't add them: {e}");
  return fmt::format("takes {} into the group {}", other.value, group.value);
}

constexpr Doing DOINGS[] = {
    {10, moves_a_server},
    {10, changes_a_channels_notifications},
    {10, folds_a_category},
    {10, marks_a_server_read},
    {5, chooses_a_status},
    {5, ignores_somebody},
    {5, asks_for_a_friendship_by_name},
    {10, answers_a_message_request},
    {8, closes_a_conversation},
    {8, invites_into_a_group},
};

}

std::span<const Doing> doings_with_lists() {
  return DOINGS;
}

}
