#include "ui/chat/message/preview_rows.h"

#include "media/fairness/owner.h"
#include "store/message_words.h"
#include "store/users.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "text/format/system_messages.h"
#include "text/format/time_texts.h"
#include "ui/chat/cards/attachments.h"
#include "ui/chat/cards/cards.h"
#include "ui/chat/cards/stickers.h"
#include "ui/chat/message/author.h"
#include "ui/chat/message/link_rules.h"
#include "ui/chat/message/message_header.h"
#include "ui/embeds/card_text.h"
#include "ui/embeds/components.h"
#include "ui/embeds/embed_list.h"
#include "ui/rich_text/markdown_blocks.h"
#include "ui/widgets/avatar.h"
#include "ui/widgets/label.h"

namespace ui::chat {
namespace {

struct Sizes {
  float avatar, to_text, text, emoji, note;
};
constexpr Sizes LARGE{40, 16, 16, 21, 14}, SMALL{32, 8, 14, 18, 12};

// The picture is at the left, everything else in a column beside it. Returns the picture's rectangle.
Rect draw_row(App& app, Ui& ui, const Message& message, const Sizes& sizes, Body body) {
  const media::PostedBy author(message.author.id);
  const Id id = ui.layer().id.with("preview", message.id);  // a search result may also be in the list of pins above it
  const Rect room = ui.max_rect();
  const float left = ui.cursor().x, top = ui.cursor().y;
  const Rect picture = Rect::from_size({left, top + 2}, {sizes.avatar, sizes.avatar});
  paint_avatar(ui, picture, store::author(app.store(), message));
  react_to_author(app, message, ui.interact(picture, id.with("avatar"), {.click = true}));

  const Rect column{{picture.max.x + sizes.to_text, top}, room.max};
  const Response text = ui.child({.rect = column, .layout = Layout::column(), .id = id}, body);
  ui.allocate_rect({{left, top}, {room.max.x, std::max(text.rect.max.y, picture.max.y)}});
  return picture;
}

void draw_author_line(App& app, Ui& ui, const Message& message) {
  ui.spacing() = {8, 3};
  ui.wrapping_row([&](Ui& ui) { draw_message_header(app, ui, message); });
  ui.space(-2);
}

void draw_text(App& app, Ui& ui, const Message& message, std::string_view words, const Sizes& sizes) {
  // The text of a notice wasn't written by its author: it may be a group's new name.
  if (const auto notice = format::system_message_text(message, author_name(app.store(), message)))
    return void(label(ui, *notice, fonts::plain(sizes.text), palette::current().text_muted));
  if (!words.empty())
    rich_text::draw_markdown(app, ui, message, words, {.size = sizes.text, .emoji_size = sizes.emoji});
}

// Applications write into cards what people would write into the message. Only the texts of cards show here.
void draw_text_and_cards(App& app, Ui& ui, const Message& message, const Sizes& sizes) {
  const std::string_view first = store::words_of(message);
  draw_text(app, ui, message, first, sizes);
  for (const std::string_view text : embeds::texts_in_sight(app, message))
    if (text.data() != first.data()) draw_text(app, ui, message, text, sizes);
  for (const Embed& embed : message.embeds)
    if (message.author.bot && embed.type == "rich") embeds::draw_card_text(app, ui, message, embed, 0);
}

}

void draw_pinned_message(App& app, Ui& ui, const Message& message) {
  const auto& colours = palette::current();
  const Frame card{.inner = Margin::same(16),
                   .corners = CornerRadii::same(8),
                   .fill = colours.bg_window,
                   .line = {1, colours.border}};
  card.show(ui, [&](Ui& ui) {
    const Rect picture = draw_row(app, ui, message, LARGE, [&](Ui& ui) {
      draw_author_line(app, ui, message);
      if (!is_bare_picture_link(message)) draw_text(app, ui, message, store::words_of(message), LARGE);
      draw_attachments(app, ui, message);
      draw_stickers(app, ui, message);
      embeds::draw_embeds(app, ui, message);
    });
    paint_avatar_decoration(ui, picture, store::author(app.store(), message));
  });
}

void draw_mention(App& app, Ui& ui, const Message& message) {
  draw_row(app, ui, message, LARGE, [&](Ui& ui) {
    draw_author_line(app, ui, message);
    draw_text_and_cards(app, ui, message, LARGE);
    draw_attachment_count(ui, message, LARGE.note);
  });
}

void draw_search_hit(App& app, Ui& ui, const Message& message) {
  const auto& colours = palette::current();
  draw_row(app, ui, message, SMALL, [&](Ui& ui) {
    ui.spacing() = {8, 3};
    ui.wrapping_row([&](Ui& ui) {
      ui.label(Text(author_name(app.store(), message))
                   .font(fonts::medium(15))
                   .colour(colours.header_primary)
                   .own_direction());
      ui.label(Text(format::timestamp_label(message.timestamp)).size(11.5f).colour(colours.text_muted));
    });
    draw_text_and_cards(app, ui, message, SMALL);
    draw_attachment_count(ui, message, SMALL.note);
  });
}

}
