#include "ui/sidebar/dm_list.h"

#include "app/awaited_channels.h"
#include "app/navigation.h"
#include "local/prefs/applied.h"
#include "store/channels.h"
#include "store/relationships.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "toolkit/rows.h"
#include "ui/group_dm/invite_dialog.h"
#include "ui/message_requests/message_requests.h"
#include "ui/sidebar/channel_rows.h"
#include "ui/sidebar/dm_row.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/list_rows.h"

namespace ui::sidebar {
namespace {

struct HomeEntry {
  const char* icon;
  Caption label;
  uint32_t count = 0;
  bool selected = false;
};

constexpr struct {
  const char *icon, *label;
  app::HomePage page;
} SHOP_PAGES[] = {{icons::NITRO, "Nitro", app::HomePage::Nitro},
                  {icons::SHOP, "Shop", app::HomePage::Shop},
                  {icons::QUESTS, "Quests", app::HomePage::Quests}};

Response draw_home_entry(Ui& ui, const HomeEntry& entry) {
  constexpr float HEIGHTS[] = {34, 40, 46};
  const auto& colours = palette::current();
  const float height = HEIGHTS[size_t(prefs::applied().appearance.ui_density)];
  const Response row = list_row(ui, {.name = entry.label.shown(),
                                     .id = Id::of("home_entry", entry.icon),
                                     .height = height,
                                     .selected = entry.selected,
                                     .radius = 8,
                                     .inset = {8, 1}});
  const bool lit = is_lit(row);
  const Rect inside = row.rect.grown(-8, -1);
  const Colour colour = entry.selected ? colours.text_normal : lit ? colours.interactive_hover : colours.text_muted;
  const float middle = inside.center().y;
  paint_icon(ui.painter(), {inside.min.x + 18, middle}, entry.icon, 20, colour);
  constexpr float TO_TEXT = 40, FOR_COUNT = 44;
  paint_line(ui, {inside.min.x + TO_TEXT, middle}, entry.label.shown(), fonts::medium(16), colour,
             inside.width() - TO_TEXT - (entry.count ? FOR_COUNT : 8));
  paint_mention_pill(ui.painter(), {inside.max.x - 24, middle}, entry.count);
  return row;
}

void draw_home_entries(App& app, Ui& ui) {
  const app::Place& place = app::place(app);
  const HomeEntry friends{.icon = icons::FRIENDS,
                          .label = "Friends",
                          .count = store::count_relationships(app.store(), RelationshipType::Incoming),
                          .selected = place.home && place.page == app::HomePage::Friends};
  if (draw_home_entry(ui, friends).clicked())
    app.later([](App& app) { app::open_home_page(app, app::HomePage::Friends); });

  const HomeEntry requests{.icon = icons::MARK_UNREAD,
                           .label = "Message Requests",
                           .count = message_requests::count_message_requests(app.store()),
                           .selected = place.home && place.page == app::HomePage::MessageRequests};
  if (draw_home_entry(ui, requests).clicked())
    app.later([](App& app) { app::open_home_page(app, app::HomePage::MessageRequests); });

  for (const auto& [icon, label, page] : SHOP_PAGES)
    if (draw_home_entry(ui, {.icon = icon, .label = label, .selected = place.home && place.page == page}).clicked())
      app.later([page](App& app) { app::open_home_page(app, page); });
}

void draw_line(Ui& ui) {
  ui.space(12);
  const Vec2 start = ui.cursor();
  ui.painter().segment({start.x + 8, start.y + 0.5f}, {start.x + ui.available_width() - 8, start.y + 0.5f},
                       {1, palette::current().border});
  ui.space(13);
}

void draw_header(App& app, Ui& ui) {
  const auto& colours = palette::current();
  const Rect rect = ui.allocate({ui.available_width(), 24}).rect;
  ui.painter().text({rect.min.x + 16, rect.center().y}, LEFT_CENTER, i18n::translate("Direct Messages"),
                    fonts::medium(14), colours.text_faint);

  const Rect plus = Rect::around({rect.max.x - 24, rect.center().y}, {18, 18});
  const IconLook look{.glyph = 12,
                      .tooltip = "Create Message",
                      .fill = NO_FILL,
                      .ink = Shades{colours.text_faint, colours.header_primary}};
  if (icon_button_at(ui, plus, Id::of("dm_plus"), icons::ADD, look).clicked()) app.later(group_dm::open_new_message);
}

void draw_conversations(App& app, Ui& ui, Rows& rows) {
  const Vec2 size{ui.available_width(), dm_row_height()};
  Rect place = Rect::from_size(ui.cursor(), size);
  for (const Snowflake id : store::conversations(app.store())) {
    const Channel* channel = store::channel(app.store(), id);
    if (channel && !rows.leaves_out(channel_row_id(id), place)) draw_dm_row(app, ui, place, *channel);
    place = place.moved({0, size.y});
  }
  ui.allocate({size.x, place.min.y - ui.cursor().y});
}

}

void draw_dm_list(App& app, Ui& ui, Rows& rows) {
  draw_home_entries(app, ui);
  draw_line(ui);
  draw_header(app, ui);
  draw_conversations(app, ui, rows);
}

void close_dm(App& app, Snowflake channel) {
  const app::Place& place = app::place(app);
  const bool was_open = !place.home && place.channel == channel;
  if (was_open) app::open_home_page(app, app::HomePage::Friends);
  app::close_conversation(app, channel);
}

}
