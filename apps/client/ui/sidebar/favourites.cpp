/*
 * Draws the favourites from the store's flat list in several passes: first the entries without a
 * parent, then for each category its header and, unless it is folded, the entries that name it as
 * their parent. Within a pass the store's order is kept. Folding is remembered in ListMemory,
 * which both the header and the pass over its entries consult through is_collapsed().
 */
#include "ui/sidebar/favourites.h"

#include <string>

#include "app/navigation.h"
#include "app/remembered_place.h"
#include "store/channels.h"
#include "store/guilds.h"
#include "store/names.h"
#include "store/notification_settings.h"
#include "store/read_states.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "ui/sidebar/channel_rows.h"
#include "ui/sidebar/open_on_click.h"
#include "ui/widgets/channel_icon.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/shades.h"
#include "ui/widgets/tooltips.h"

namespace ui::sidebar {
namespace {

// A fold or unfold made here wins over the category's own flag. If the store says collapsed and
// the map holds false, the category is open; without an entry in the map the store decides.
bool is_collapsed(App& app, const store::Favourite& category) {
  const auto& changed = app.state<app::ListMemory>().collapsed;
  const auto change = changed.find(category.channel);
  return change != changed.end() ? change->second : category.collapsed;
}

// The result is a view of the name inside the store's guild, so it must not be kept. It is empty
// for a channel without a guild and for a guild that the store does not have.
std::string_view server_name(const store::Store& store, const Channel& channel) {
  const Guild* guild = channel.guild_id ? store::guild(store, *channel.guild_id) : nullptr;
  return guild ? std::string_view(guild->name) : std::string_view();
}

void draw_row(App& app, Ui& ui, const store::Favourite& favourite) {
  const store::Store& store = app.store();
  const Snowflake id = favourite.channel;
  const Channel* channel = store::channel(store, id);
  // A favourite can name a channel that the store does not know. Returning before the allocation
  // leaves no gap for it.
  if (!channel) return;
  const std::string name = favourite.nickname.value_or(std::string(store::channel_display_name(store, *channel)));
  const RowState state{.name = name,
                       .kind = channel_kind(channel->type),
                       .mentions = store::mention_count(store, id),
                       .selected = app::place(app).channel == id,
                       .unread = store::channel_unread(store, id),
                       .muted = store::channel_muted(store, id)};

  const Rect rect = ui.allocate({ui.available_width(), channel_row_height()}).rect;
  const Response row = channel_row(ui, rect, channel_row_id(id), state, channel_icon(channel->type));
  // Favourites of several servers stand side by side, so the tooltip tells which one this channel
  // is from.
  tooltip(row.hand(), server_name(store, *channel));
  open_on_click(app, row, id, state.selected);
}

void draw_header(App& app, Ui& ui, const store::Favourite& category) {
  constexpr float HEIGHT = 22;
  const auto& colours = palette::current();
  const std::string name = category.nickname.value_or(std::string(i18n::translate("Favourites")));
  const Rect rect = ui.allocate({ui.available_width(), HEIGHT}).rect;
  const Response row = ui.interact(rect, Id::of("favourite_category", category.channel), Sense::clicks());
  const bool collapsed = is_collapsed(app, category);
  row.hand().describe(WidgetNode::Button, name, collapsed ? "folded" : "open");

  const Colour colour = is_lit(row) ? colours.interactive_hover : colours.text_muted;
  const float left = rect.min.x + 16, middle = rect.center().y;
  // The 36 at the right leaves room for the chevron. In a row from 0 to 240 the name gets 240 - 36
  // - 16 = 188.
  const Rect text = paint_line(ui, {left, middle}, name, fonts::bold(14), colour, rect.max.x - 36 - left);
  paint_icon(ui.painter(), {text.max.x + 10, middle}, collapsed ? icons::CHEVRON_RIGHT : icons::CHEVRON_DOWN, 8,
             colour);
  // Stores the opposite of the state that was drawn, so the click does what the chevron showed.
  if (row.clicked())
    app.later([=, id = category.channel](App& app) { app.state<app::ListMemory>().collapsed[id] = !collapsed; });
}

// Two empty optionals compare equal, so an empty category selects the favourites that have no
// parent.
void draw_rows_in(App& app, Ui& ui, std::optional<Snowflake> category) {
  for (const store::Favourite& favourite : app.store()->favourites)
    if (!favourite.is_category && favourite.parent == category) draw_row(app, ui, favourite);
}

}

void draw_favourites(App& app, Ui& ui) {
  constexpr float ABOVE_CATEGORY = 14;
  draw_rows_in(app, ui, {});
  for (const store::Favourite& category : app.store()->favourites) {
    if (!category.is_category) continue;
    ui.space(ABOVE_CATEGORY);
    draw_header(app, ui, category);
    if (!is_collapsed(app, category)) draw_rows_in(app, ui, category.channel);
  }
}

}
