#include "ui/rich_text/spoilers.h"

#include "app/navigation.h"
#include "app/settings/spoiler_mode.h"
#include "discord/model/permissions.h"
#include "store/permissions.h"
#include "style/colour_math.h"
#include "style/palette.h"
#include "text/i18n.h"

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

std::string without_spoilers(std::string_view text) {
  std::string shown;
  for (size_t open; (open = std::min(text.find("||"), text.find('`'))) != text.npos;) {
    shown += text.substr(0, open);
    text.remove_prefix(open);
    const bool is_code = text.starts_with('`');  // whose bars mean "or"
    const std::string_view mark = text.substr(0, is_code ? text.find_first_not_of('`') : 2);
    const size_t close = text.find(mark, mark.size());
    const size_t end = close == text.npos ? mark.size() : close + mark.size();
    if (is_code || close == text.npos)
      shown += text.substr(0, end);
    else
      shown += "[" + std::string(i18n::translate("SPOILER")) + "]";
    text.remove_prefix(end);
  }
  return shown.append(text);
}

}
