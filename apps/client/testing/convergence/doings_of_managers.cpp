#include <fmt/format.h>

#include "app/requests.h"
#include "base/json/reader.h"
#include "discord/model/guild_settings.h"
#include "discord/routes/channel_settings.h"
#include "discord/routes/guild_settings.h"
#include "discord/routes/members.h"
#include "discord/routes/roles.h"
#include "discord/testing/furniture.h"
#include "store/channels.h"
#include "store/guilds.h"
#include "store/members.h"
#include "store/roles.h"
#include "testing/convergence/steps.h"
#include "ui/server/rights_guard.h"

// Saves what the settings windows would save, while others change the same things.
namespace testing::convergence {
namespace {

namespace routes = discord::routes;
using discord::testing::KITCHEN;

constexpr const char* FAILURE = "Couldn't save the server setting: {e}";

void save(Actor& actor, const routes::Route<json::Value>& route,
          void (*take_answer)(store::Store&, json::Reader&, store::AsOf)) {
  app::request(actor.app(), route, [=](app::App& app, const ApiResult<json::Value>& answer, store::AsOf as_of) {
    if (app::failed(app, answer, FAILURE)) return;
    json::Reader reader = json::lenient(*answer);
    take_answer(app.store(), reader, as_of);
  });
}

bool manages_the_kitchen(const Actor& actor) {
  return actor.name == "ana" && actor.store()->guilds.contains(KITCHEN);
}

std::string changes_a_topic(Stage& stage, Actor& actor, Dice&) {
  const auto open = actor.open_channel();
  const store::Channel* channel = open ? store::channel(actor.store(), *open) : nullptr;
  if (!channel || channel->guild_id != KITCHEN || is_thread(channel->type) || !manages_the_kitchen(actor)) return "";
  const routes::ChannelEdit saved = routes::edit_of(*channel);
  routes::ChannelEdit edited = saved;
  edited.topic = stage.new_text("topic");
  save(actor, routes::modify_channel(*open, saved, edited),
       [](store::Store& store, json::Reader& channel, store::AsOf as_of) {
         store::apply_channel_update(store, channel, as_of);
       });
  return fmt::format("changes the topic of {} to \"{}\"", open->value, edited.topic);
}

std::string renames_the_kitchen(Stage& stage, Actor& actor, Dice&) {
  if (!manages_the_kitchen(actor)) return "";
  const discord::model::GuildSettings saved, edited{.name = stage.new_text("Kitchen")};
  save(actor, routes::change_guild(KITCHEN, saved, edited), store::apply_guild_update);
  return fmt::format("renames the kitchen to \"{}\"", edited.name);
}

std::string changes_their_nickname(Stage& stage, Actor& actor, Dice&) {
  if (!manages_the_kitchen(actor)) return "";  // others may be kicked, and a new client couldn't know their nickname
  const std::string nick = stage.new_text("nick");
  save(actor, routes::set_nickname(KITCHEN, {}, nick),
       [](store::Store& store, json::Reader& member, store::AsOf as_of) {
         store::apply_member_update(store, KITCHEN, member, as_of);
       });
  return fmt::format("is called \"{}\" in the kitchen", nick);
}

std::string renames_a_role(Stage& stage, Actor& actor, Dice& dice) {
  const store::Guild* kitchen = manages_the_kitchen(actor) ? store::guild(actor.store(), KITCHEN) : nullptr;
  if (!kitchen || kitchen->roles.empty()) return "";
  const store::Role& role = dice.one_of(kitchen->roles);
  if (role.id == KITCHEN) return "";
  const routes::RoleEdit saved = routes::edit_of(role);
  routes::RoleEdit edited = saved;
  edited.name = stage.new_text("role");
  const auto checked = ui::server::check_rights(actor.app(), {}, {});  // a new name takes no rights from anybody
  app::request(actor.app(), routes::modify_role(KITCHEN, saved, edited, *checked),
               [](app::App& app, ApiResult<discord::model::Role> role, store::AsOf as_of) {
                 if (!app::failed(app, role, FAILURE)) store::set_role(app.store(), KITCHEN, std::move(*role), as_of);
               });
  return fmt::format("renames role {} to \"{}\"", saved.id.value, edited.name);
}

constexpr Doing DOINGS[] = {
    {10, changes_a_topic},
    {5, renames_the_kitchen},
    {5, renames_a_role},
    {5, changes_their_nickname},
};

}

std::span<const Doing> doings_of_managers() {
  return DOINGS;
}

}
