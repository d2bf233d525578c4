#include "ui/chat/message/message_row.h"

#include <algorithm>
#include <cmath>

#include "local/prefs/switches.h"
#include "media/image_addresses.h"
#include "store/store.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "text/format/time_texts.h"
#include "ui/chat/message/author.h"
#include "ui/chat/message/message_header.h"
#include "ui/chat/message/system_lines.h"
#include "ui/widgets/avatar.h"
#include "ui/widgets/name_tags.h"
#include "ui/widgets/remote_image.h"

namespace ui::chat {
namespace {

constexpr float LEFT_MARGIN = 16, AVATAR = 40, GAP = 16, RIGHT_MARGIN = 24;
constexpr float NARROWEST_BODY = 100;
constexpr float BLOCK_SPACING = 3;
constexpr float LINE = 1.375f;  // of the text's size

std::optional<Snowflake> my_id(App& app) {
  return app.store()->me ? std::optional(app.store()->me->id) : std::nullopt;
}

void paint_person(Ui& ui, const Rect& rect, const User& author, bool moving) {
  paint_avatar(ui, rect, author, {.moving = moving});
  if (const auto decoration = media::avatar_decoration_url(author, moving))
    Image{.uri = *decoration, .spinner = false}.paint(ui, rect.grown(rect.width() / 10));
}

void draw_avatar_column(App& app, Ui& ui, const Message& message, const RowLook& look, CozyRow& row) {
  if (look.continued) {
    row.avatar_x = ui.allocate({AVATAR, 1}).rect.center().x;
  } else if (is_system_message(message)) {
    const Rect cell = ui.allocate({AVATAR, 22}).rect;
    paint_system_icon(ui, cell, message, my_id(app));
  } else {
    const Response avatar = ui.allocate({AVATAR, AVATAR}, Sense::clicks());
    row.avatar = avatar.rect;
    row.avatar_x = avatar.rect.center().x;
    paint_person(ui, avatar.rect, message.author, look.hovered);
    react_to_author(app, message, avatar);
  }
}

// A column of its own at the right of what stands in the row.
void draw_column(Ui& ui, float left, float width, Body body) {
  const Vec2 at{left, ui.max_rect().min.y};
  const ChildOptions column{.rect = Rect::from_size(at, {width, std::numeric_limits<float>::infinity()}),
                            .layout = Layout::column()};
  const Response drawn = ui.child(column, [&](Ui& ui) {
    ui.spacing().y = BLOCK_SPACING;
    body(ui);
  });
  ui.allocate_rect(drawn.rect);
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
  const Rect place = Rect::from_size({left + AVATAR + GAP, start.y}, {width, std::numeric_limits<float>::infinity()});
  const Response column = ui.child({.rect = place, .layout = Layout::column()}, [&](Ui& ui) {
    ui.spacing().y = BLOCK_SPACING;
    if (!look.continued && !is_system_message(message)) {
      const float line = std::round(fonts::chat_size() * LINE);
      ui.sized({ui.available_width(), line}, Layout::row(), [&](Ui& ui) { draw_message_header(app, ui, message); });
      ui.space(-2);
    }
    row.thread = draw_message_body(app, ui, message, look.body);
  });
  ui.allocate_rect(picture.rect.united(column.rect));
  return row;
}

void draw_compact_row(App& app, Ui& ui, const Message& message, const RowLook& look) {
  const float height = std::round(fonts::chat_size() * LINE);
  ui.row([&](Ui& ui) {
    ui.spacing().x = 6;
    ui.space(8);
    const Rect time = ui.allocate({54, height}).rect;
    ui.painter().text({time.max.x, time.center().y}, RIGHT_CENTER, format::time_of_day(message.timestamp),
                      fonts::plain(11), palette::current().text_muted);
    if (is_system_message(message)) {
      paint_system_icon(ui, ui.allocate({20, height}).rect, message, my_id(app));
    } else {
      if (prefs::switches().compact_avatars) {
        const Response avatar = ui.allocate({16, height}, Sense::clicks());
        paint_avatar(ui, Rect::around(avatar.rect.center(), {16, 16}), message.author);
        react_to_author(app, message, avatar);
      }
      draw_author_label(app, ui, message);
      bot_tag(ui, message.author);
    }
    draw_column(ui, ui.cursor().x, std::max(ui.available_width() - RIGHT_MARGIN, NARROWEST_BODY),
                [&](Ui& ui) { draw_message_body(app, ui, message, look.body); });
  });
}

}
