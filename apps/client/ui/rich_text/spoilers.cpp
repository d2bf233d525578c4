#include "ui/rich_text/spoilers.h"

#include "app/navigation.h"
#include "app/settings/spoiler_mode.h"
#include "discord/model/permissions.h"
#include "store/permissions.h"
#include "style/colour_math.h"
#include "style/palette.h"

namespace ui::rich_text {
namespace {

struct Revealed {
  std::set<std::pair<discord::model::Snowflake, uint64_t>> spoilers;
};

bool moderates_open_guild(App& app) {
  const auto guild = app::place(app).guild;
  return guild && store::guild_permissions(app.store(), *guild).has(discord::model::MANAGE_MESSAGES);
}

}

Colour cover_colour(bool hovered) {
  const Colour grey = hovered ? Colour{132, 133, 141, 255} : Colour{103, 102, 112, 255};
  const palette::Palette& colours = palette::current();
  return colours.gradient ? colour_math::mix(grey, colours.dim, 0.4f) : grey;
}

bool shows_all_spoilers(App& app) {
  const auto mode = app.state<app::SpoilerMode>();
  return mode == app::SpoilerMode::Always || (mode == app::SpoilerMode::IfModerator && moderates_open_guild(app));
}

bool is_revealed(App& app, discord::model::Snowflake message, uint64_t spoiler) {
  return shows_all_spoilers(app) || app.state<Revealed>().spoilers.contains({message, spoiler});
}

void reveal_spoiler(App& app, discord::model::Snowflake message, uint64_t spoiler) {
  app.state<Revealed>().spoilers.emplace(message, spoiler);
}

}
