#include "ui/chat/message/message_row.h"

#include <algorithm>
#include <cmath>

#include "local/prefs/applied.h"
#include "media/image_addresses.h"
#include "store/users.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "text/format/time_texts.h"
#include "ui/chat/message/author.h"
#include "ui/chat/message/message_header.h"
#include "ui/chat/notices/system_lines.h"
#include "ui/widgets/avatar.h"
#include "ui/widgets/name_tags.h"

namespace ui::chat {
namespace {

constexpr float LEFT_MARGIN = 16, AVATAR = 40, GAP = 16, RIGHT_MARGIN = 24;
constexpr float NARROWEST_BODY = 100;
constexpr float BLOCK_SPACING = 3;
constexpr float LINE = 1.375f;  // of the text's size

std::optional<Snowflake> my_id(App& app) {
  return app.store()->me ? std::optional(app.store()->me->id) : std::nullopt;
}

void draw_avatar_column(App& app, Ui& ui, const Message& message, const RowLook& look, CozyRow& row) {
  if (look.continued) {
    row.avatar_x = ui.allocate({AVATAR, 1}).rect.center().x;
  } else if (is_system_message(message)) {
    const Rect cell = ui.allocate({AVATAR, 22}).rect;
    paint_system_icon(ui, cell, message, my_id(app));
  } else {
    const Response avatar = ui.allocate({AVATAR, AVATAR}, {.click = true});  // Tab stops at the name instead
    row.avatar = avatar.rect;
    row.avatar_x = avatar.rect.center().x;
    const User& author = store::author(app.store(), message);
    paint_avatar(ui, avatar.rect, author, {.moving = look.hovered});
    paint_avatar_decoration(ui, avatar.rect, author, look.hovered);
    react_to_author(app, message, avatar);
  }
}

// A column that begins at `at` and is as high as its contents.
Response draw_column(Ui& ui, Vec2 at, float width, Body body) {
  const ChildOptions column{.rect = Rect::from_size(at, {width, std::numeric_limits<float>::infinity()}),
                            .layout = Layout::column()};
  return ui.child(column, [&](Ui& ui) {
    ui.spacing().y = BLOCK_SPACING;
    body(ui);
  });
}

// In a narrow list the time gets a line of its own.
Layout header_layout(float width) {
  constexpr float NARROW = 320;
  Layout layout = Layout::row();
  layout.wrap = width < NARROW;
  return layout;
}

void draw_compact_head(App& app, Ui& ui, const Message& message) {
  const float height = ui.max_rect().height();
  ui.spacing().x = 6;
  const Rect time = ui.allocate({54, height}).rect;
  ui.painter().text({time.max.x, time.center().y}, RIGHT_CENTER, format::time_of_day(message.timestamp),
                    fonts::plain(11), palette::current().text_muted);
  if (is_system_message(message)) return paint_system_icon(ui, ui.allocate({20, height}).rect, message, my_id(app));
  if (prefs::applied().chat.compact_avatars) {
    const Response avatar = ui.allocate({16, height}, {.click = true});
    paint_avatar(ui, Rect::around(avatar.rect.center(), {16, 16}), store::author(app.store(), message));
    react_to_author(app, message, avatar);
  }
  // The texts of all authors are aligned, so a long name is cut.
  ui.with_layout(Layout::row_from_right(), [&](Ui& ui) {
    ui.spacing().x = 6;
    draw_author_devices(app, ui, message);
    bot_tag(ui, message.author);
    ui.with_layout(Layout::row(), [&](Ui& ui) { draw_author_label(app, ui, message); });
  });
}

}

CozyRow draw_cozy_row(App& app, Ui& ui, const Message& message, const RowLook& look) {
  CozyRow row;
  const Rect room = ui.max_rect();
  const Vec2 start = ui.cursor();
  const float left = room.min.x + LEFT_MARGIN;
  const Response picture =
      ui.child({.rect = Rect::from_size({left, start.y}, {AVATAR, AVATAR}), .layout = Layout::column()},
               [&](Ui& ui) { draw_avatar_column(app, ui, message, look, row); });
  const float width = std::max(room.width() - LEFT_MARGIN - AVATAR - GAP - RIGHT_MARGIN, NARROWEST_BODY);
  const Response column = draw_column(ui, {left + AVATAR + GAP, start.y}, width, [&](Ui& ui) {
    if (!look.continued && !is_system_message(message)) {
      const float line = std::round(fonts::chat_size() * LINE);
      ui.sized({ui.available_width(), line}, header_layout(width),
               [&](Ui& ui) { draw_message_header(app, ui, message); });
      ui.space(-2);
    }
    row.thread = draw_message_body(app, ui, message, look.body);
  });
  ui.allocate_rect(picture.rect.united(column.rect));
  return row;
}

void draw_compact_row(App& app, Ui& ui, const Message& message, const RowLook& look) {
  constexpr float LEFT = 8, GAP_TO_TEXT = 8;
  const Rect room = ui.max_rect();
  const Vec2 start = ui.cursor();
  const float width = std::round(std::clamp(room.width() * 0.3f, 140.f, 230.f));
  const Rect line = Rect::from_size(start + Vec2{LEFT, 0}, {width, std::round(fonts::chat_size() * LINE)});
  const Response head =
      ui.child({.rect = line, .layout = Layout::row()}, [&](Ui& ui) { draw_compact_head(app, ui, message); });
  const float left = line.max.x + GAP_TO_TEXT;
  const Response body = draw_column(ui, {left, start.y}, std::max(room.max.x - left - RIGHT_MARGIN, NARROWEST_BODY),
                                    [&](Ui& ui) { draw_message_body(app, ui, message, look.body); });
  ui.allocate_rect(head.rect.united(body.rect));
}

}
