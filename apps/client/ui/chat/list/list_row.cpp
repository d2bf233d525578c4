#include "ui/chat/list/list_row.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "discord/model/message_type.h"
#include "local/prefs/applied.h"
#include "store/channels.h"
#include "store/members.h"
#include "style/fonts.h"
#include "style/legible.h"
#include "style/palette.h"
#include "text/format/local_time.h"
#include "text/format/time_texts.h"
#include "toolkit/context.h"
#include "toolkit/hand.h"
#include "ui/chat/actions/hover_toolbar.h"
#include "ui/chat/actions/message_menu.h"
#include "ui/chat/list/selection.h"
#include "ui/chat/message/message_row.h"
#include "ui/chat/message/reply_preview.h"
#include "ui/chat/message/spoken_message.h"
#include "ui/moderation/member_menu.h"

namespace ui::chat {
namespace {

constexpr Colour MENTION_BAR{240, 178, 50, 255};
constexpr float AVATAR_COLUMN = 36;  // the middle of the column

struct Hovered {
  std::optional<Snowflake> message;
  uint64_t pass = 0;
  static constexpr auto lives = app::Lives::Channel;
};

// The message under the pointer; none in the frame after the pointer left it.
std::optional<Snowflake> hovered_message(App& app) {
  const Hovered& hovered = app.state<Hovered>();
  return hovered.pass + 2 >= app.ctx().frame_nr() ? hovered.message : std::nullopt;
}

// The red end of the "NEW" line, with an arrow to the left.
void paint_new_marker(Painter& painter, Vec2 right) {
  const GalleyRef text = painter.layout(i18n::translate("NEW"), fonts::bold(10), palette::WHITE);
  const float left = right.x - text->rect.width() - 5, top = right.y - 7;
  painter.rect({{left, top}, {right.x, right.y + 6}}, {.ne = 4, .se = 4}, palette::MENTION_RED);
  std::vector<Vec2> arrow;
  for (const Vec2 at :
       {Vec2{0.5f, 0}, {-1.1f, 0.3f}, {-2.6f, 1.2f}, {-7.8f, 6.5f}, {-2.6f, 11.8f}, {-1.1f, 12.7f}, {0.5f, 13}})
    arrow.push_back(Vec2{left, top} + at);
  painter.polygon(std::move(arrow), palette::MENTION_RED);
  painter.galley({left + 1, right.y - 0.5f - text->rect.height() / 2}, text, palette::WHITE);
}

void draw_day(Ui& ui, const ListRow& row) {
  ui.space(16);
  const Rect line = Rect::from_size(ui.cursor(), {ui.available_width(), 16});
  ui.space(line.height());
  const float left = line.min.x + 16, right = line.max.x - 14, middle = line.min.y + 8;
  const Colour red = palette::MENTION_RED;
  const Colour ink = row.first_unread ? red : palette::current().text_muted;
  const Colour band = row.first_unread ? red : palette::current().bg_hover;

  const auto sent = format::unix_ms_of(row.message.timestamp);
  const Rect text = ui.painter().text({(left + right) / 2, middle + 0.5f}, CENTER,
                                      format::date(sent.value_or(0), format::DateLength::Long), fonts::bold(12), ink);
  ui.painter().rect({{left, middle}, {text.min.x - 4, middle + 1}}, {}, band);
  ui.painter().rect({{text.max.x + 4, middle}, {right, middle + 1}}, {}, band);
  if (row.first_unread) paint_new_marker(ui.painter(), {right, middle});
  ui.space(4);
}

void draw_unread_line(Ui& ui, const Rect& place) {
  const float y = place.min.y + 8, right = place.max.x - 14;
  ui.painter().rect({{place.min.x + 16, y}, {right, y + 1}}, {}, palette::MENTION_RED);
  paint_new_marker(ui.painter(), {right, y});
}

// A line from an avatar up or down and around a corner: to the reply's preview, or to the thread's card.
std::vector<Vec2> bent_line(Vec2 from, Vec2 to) {
  constexpr float RADIUS = 6;
  const float turn = from.y < to.y ? 1 : -1;
  std::vector<Vec2> points{from, {from.x, to.y - turn * RADIUS}};
  for (int i = 1; i <= 6; ++i) {
    const float angle = float(i) * std::numbers::pi_v<float> / 12;
    points.push_back({from.x + RADIUS - RADIUS * std::cos(angle), to.y - turn * (RADIUS - RADIUS * std::sin(angle))});
  }
  points.push_back(to);
  return points;
}

void draw_thread_line(Ui& ui, const CozyRow& row) {
  if (!row.thread) return;
  const float middle = row.thread->card.center().y;
  float top = row.thread->top;
  if (row.avatar) top = std::max(top, row.avatar->max.y + 4);
  ui.painter().polyline(bent_line({row.avatar_x, std::min(top, middle - 6)}, {row.thread->card.min.x - 4, middle}),
                        {2, palette::current().interactive_muted});
}

// Whether a message mentions the user; their own messages count, too. In notices, mentions only say who came or left.
bool names_me(const store::Store& store, const Message& message) {
  if (!store->me || !message_type::is_written_by_people(message.type)) return false;
  const auto is_mine = [&](const User& user) { return user.id == store->me->id; };
  if (message.mention_everyone || std::ranges::any_of(message.mentions, is_mine)) return true;
  if (message.mention_roles.empty()) return false;
  const store::Member* me = store::member(store, store::guild_of(store, message), store->me->id);
  return me && std::ranges::find_first_of(me->roles, message.mention_roles) != me->roles.end();
}

RowLook row_look(App& app, const ListRow& row) {
  const Message& message = row.message;
  const auto& colours = palette::current();
  const bool faded = message.pending || message.failed;
  const bool struck = message.deleted && !message.deleted_overlay;
  return {.continued = row.continued,
          .hovered = hovered_message(app) == message.id,
          .body = {.colour = struck  ? palette::legible(colours.danger)
                             : faded ? colours.text_muted
                                     : colours.text_normal,
                   .one_colour = struck || (faded && !message.deleted)}};
}

Colour row_fill(const Message& message, bool selected, bool mentions_me, bool hovered) {
  const auto& colours = palette::current();
  if (selected) return colours.accent.scaled(0.12f);
  if (message.deleted && message.deleted_overlay) return colours.danger.scaled(0.15f);
  if (mentions_me) return colours.bg_mentioned;
  return hovered ? colours.bg_message_hover : Colour{};
}

void draw_answered(App& app, Ui& ui, const Message& reply) {
  const float left = ui.max_rect().min.x;
  const Rect preview = draw_reply_preview(app, ui, reply);
  if (prefs::applied().chat.compact) return;
  ui.painter().polyline(
      bent_line({left + AVATAR_COLUMN, preview.max.y + 4}, {left + AVATAR_COLUMN + 32, preview.center().y}),
      {2, palette::current().interactive_muted});
}

void draw_message(App& app, Ui& ui, const ListRow& row) {
  if (row.message.type == message_type::REPLY) draw_answered(app, ui, row.message);
  const RowLook look = row_look(app, row);
  if (prefs::applied().chat.compact) return draw_compact_row(app, ui, row.message, look);
  draw_thread_line(ui, draw_cozy_row(app, ui, row.message, look));
}

// While the pointer is on a hover toolbar, only the toolbar's own row counts as hovered.
bool is_hovered(App& app, const Ui& ui, const ListRow& row, const Rect& place) {
  if (row.moving || is_message_menu_open(app)) return false;
  if (const auto owner = toolbar_under_pointer(app, ui)) return *owner == row.message.id;
  return ui.pointer_over(place) && ui.input().pointer.latest_pos->y < place.max.y;  // the next row begins there
}

void open_menu_on_click(App& app, const Ui& ui, const Message& message, const Rect& place) {
  if (!ui.input().pointer.clicked(PointerButton::Secondary)) return;
  const Vec2 at = at_hand(ui.ctx(), ui.input().pointer.interact_pos.value_or(place.center()));
  app.later([=, channel = message.channel_id, id = message.id](App& app) {
    if (!moderation::member_menu::is_open(app)) open_message_menu(app, channel, id, at);  // else the author was clicked
  });
}

}

Rect draw_list_row(App& app, Ui& ui, const ListRow& row) {
  const bool compact = prefs::applied().chat.compact;
  const Rect slot = Rect::from_size(ui.cursor(), {ui.available_width(), 0});
  if (row.new_day) draw_day(ui, row);

  const float top = ui.cursor().y;
  const size_t background = ui.painter().reserve();
  ui.space((compact ? 1 : 2) + (row.continued ? 0 : prefs::applied().chat.group_spacing));
  draw_message(app, ui, row);

  const Rect place{{slot.min.x, top}, {slot.max.x, ui.cursor().y}};
  ui.interact(place, Id::of("message_place", ui.id()), {});  // so that a pointer at rest moves along with the row
  const bool hovered = is_hovered(app, ui, row, place);
  const bool selected = is_selected(app, row.message.id);
  const bool mentions_me = names_me(app.store(), row.message);
  ui.painter().set(background, {drawcore::shape::RectangleSpec{
                                   .rect = place, .fill = row_fill(row.message, selected, mentions_me, hovered)}});
  if (mentions_me) ui.painter().rect({place.min, {place.min.x + 2, place.max.y}}, {}, MENTION_BAR);
  if (row.first_unread && !row.new_day) draw_unread_line(ui, slot);
  const bool selects = selected || is_selecting(app, ui.input());
  if (selects) draw_selection_mark(app, ui, row.message.id, place, row.continued && !compact);
  if (!hovered) return place;

  app.state<Hovered>() = {row.message.id, ui.ctx().frame_nr()};
  if (row.continued && !compact)
    ui.painter().text({place.min.x + AVATAR_COLUMN, place.min.y + 12}, CENTER,
                      format::time_of_day(row.message.timestamp), fonts::plain(10.5f), palette::current().text_muted);
  if (!selects) draw_hover_toolbar(app, ui, row.message, place);
  open_menu_on_click(app, ui, row.message, place);
  return place;
}

std::string spoken_row(App& app, const ListRow& row) {
  std::string said;
  if (row.new_day)
    said += format::date(format::unix_ms_of(row.message.timestamp).value_or(0), format::DateLength::Long) + ", ";
  if (row.first_unread) said.append(i18n::translate("NEW")).append(", ");
  return said + spoken_message(app, row.message);
}

}
