#include "ui/sidebar/rail_tooltip.h"

#include <algorithm>

#include "app/settings/plugins.h"
#include "store/channels.h"
#include "store/guilds.h"
#include "store/users.h"
#include "store/voice_states.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "ui/sidebar/rail_tiles.h"
#include "ui/widgets/avatar.h"
#include "ui/widgets/channel_icon.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/member_counts.h"
#include "ui/widgets/tooltips.h"

namespace ui::sidebar {
namespace {

constexpr Colour BEHIND{17, 15, 14, 255};    // the tooltip itself
constexpr Colour QUIET{181, 186, 193, 255};  // a light theme's greys would vanish on it
constexpr float AVATAR = 24, STEP = 18, GLYPH_ROOM = 28;

void paint_more_pill(Ui& ui, const Rect& pill, const std::string& text, bool cuts_neighbour) {
  const auto& colours = palette::current();
  if (cuts_neighbour) ui.painter().rect(pill.grown(2), CornerRadii::same(14), BEHIND);
  ui.painter().rect(pill, CornerRadii::same(12), colours.bg_tertiary);
  ui.painter().text(pill.center(), CENTER, text, fonts::bold(12), colours.text_normal);
}

// A voice channel: its glyph, the people in it, and how many more there are.
void draw_voice_row(Ui& ui, const store::Store& store, const Channel& channel) {
  constexpr size_t MOST_SHOWN = 5;
  const auto members = store::voice_members(store, channel.id);
  const size_t shown = members.size() > MOST_SHOWN ? MOST_SHOWN - 1 : members.size();
  const size_t hidden = std::min<size_t>(members.size() - shown, 99);
  const std::string more = "+" + std::to_string(hidden);
  const float pill = std::max(caption_size(ui.painter(), more, fonts::bold(12)).x + 16, AVATAR);
  const float people = STEP * float(shown) + (hidden ? pill : 6);

  const Rect row = ui.allocate({people + GLYPH_ROOM, AVATAR}).rect;
  paint_icon(ui.painter(), {row.min.x + 10, row.center().y}, channel_icon(channel.type), 20, QUIET);
  const float left = row.min.x + GLYPH_ROOM;
  for (size_t i = 0; i < shown; ++i) {
    const Rect avatar = Rect::from_size({left + STEP * float(i), row.min.y}, {AVATAR, AVATAR});
    if (i > 0) ui.painter().circle(avatar.center(), AVATAR / 2 + 2, BEHIND);
    if (const User* user = store::user(store, members[i]))
      paint_avatar(ui, avatar, *user);
    else
      paint_avatar(ui, avatar, "", "");
  }
  if (hidden)
    paint_more_pill(ui, Rect::from_size({left + STEP * float(shown), row.min.y}, {pill, AVATAR}), more, shown > 0);
}

// The tooltip points at the middle of the tile, not of the place with its gap.
Response beside_tile(Response place) {
  const Rect tile = tile_of(place.rect);
  place.rect = {tile.min, {tile.max.x + 10, tile.max.y}};
  return place;
}

}

void rail_tooltip(Ui& ui, const Response& place, const Caption& text) {
  if (!text.empty()) side_tooltip(ui, beside_tile(place), popout::Side::Right, text);
}

void server_tooltip(App& app, Ui& ui, const Response& place, Snowflake id) {
  const store::Store& store = app.store();
  const Guild* guild = store::guild(store, id);
  if (!guild || !place.contains_pointer()) return;
  constexpr float WIDEST_NAME = 220;
  const std::string name = cut_to_width(ui, guild->name, fonts::bold(14), WIDEST_NAME);
  side_tooltip(ui, beside_tile(place), popout::Side::Right, name, [&](Ui& ui) {
    ui.spacing() = {0, 8};
    if (const auto* counts = app::plugin_settings(app, app::plugins::MEMBER_COUNT); counts && counts->is_on("toolTip"))
      draw_member_counts(ui, store::member_counts(store, id), QUIET);
    for (const Snowflake voice : store::guild_voice_summary(store, id))
      if (const Channel* channel = store::channel(store, voice)) draw_voice_row(ui, store, *channel);
  });
}

}
