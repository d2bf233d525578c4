/*
 * Offers a few commands of a bot as buttons on its popout and beside a conversation. Names come
 * first from the index of the server or private channel, then from the user's own commands. A
 * click is queued, and start_command then looks up the open channel, resets the popout and starts
 * the command there.
 */
#include "ui/profile/sections/command_chips.h"

#include <algorithm>

#include "app/navigation.h"
#include "app/pages.h"
#include "app/wishes/composer.h"
#include "discord/routes/interactions.h"
#include "style/fonts.h"
#include "ui/profile/popout_host.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/label.h"

namespace ui::profile {
namespace {

constexpr size_t MOST_CHIPS = 4;

const CommandIndex* load_local_commands(App& app, std::optional<Snowflake> guild) {
  const app::Place& place = app::place(app);
  // The guild of the profile decides first. The open channel counts only when it lies outside a
  // server; in a server channel, a profile without a guild gets no local index.
  if (guild) return app::load(app, routes::guild_commands(*guild)).value;
  if (place.channel && !place.guild) return app::load(app, routes::conversation_commands(*place.channel)).value;
  return nullptr;
}

std::vector<std::string> command_names(App& app, const ShownPerson& bot) {
  std::vector<std::string> names;
  const CommandIndex* indexes[] = {load_local_commands(app, bot.guild), app::find_loaded(app, routes::own_commands())};
  for (const CommandIndex* index : indexes) {
    if (!index) continue;
    for (const auto& command : index->commands) {
      // A command found in both indexes gets one chip, at the place where the local index put it.
      // The limit of four spans both indexes.
      const bool is_new = std::ranges::find(names, command->name) == names.end();
      if (command->application.id == bot.id() && is_new && names.size() < MOST_CHIPS) names.push_back(command->name);
    }
  }
  return names;
}

void start_command(App& app, const std::string& name) {
  const auto channel = app::place(app).channel;
  // Without an open channel the click does nothing, and the popout stays as it is.
  if (!channel) return;
  app.state<UserPopout>() = {};
  app::wishes::StartCommand{*channel, name}(app);
}

Response draw_chip(Ui& ui, const std::string& name, float room, Colour ink) {
  // The caption may take the row's width less 32, which leaves room for the rest of the button, so
  // a long name is cut.
  const std::string caption = cut_to_width(ui, "/" + name, fonts::medium(14), room - 32);
  return button(ui, caption,
                {.min_size = {0, 32},
                 .bold = false,
                 .fill = Shades{palette::faint(31), palette::faint(51)},
                 .ink = ink,
                 .line = {1, palette::current().border}});
}

}

void draw_command_chips(App& app, Ui& ui, const ShownPerson& shown) {
  if (!shown.user.bot || (shown.surface != Surface::Popout && shown.surface != Surface::Conversation)) return;
  const std::vector<std::string> names = command_names(app, shown);
  if (names.empty()) return;
  ui.space(12);
  label(ui, "Commands", fonts::bold(12), shown.colours.header_primary);
  ui.space(8);
  const float room = ui.available_width();
  ui.wrapping_row([&](Ui& ui) {
    ui.spacing() = {8, 8};
    for (const std::string& name : names)
      if (draw_chip(ui, name, room, shown.colours.header_primary).clicked())
        app.later([name](App& app) { start_command(app, name); });
  });
}

}
