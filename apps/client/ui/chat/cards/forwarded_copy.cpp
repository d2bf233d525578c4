/*
 * Draws the snapshots inside a forwarding message, each under a "Forwarded" label, indented, with
 * a bar at its left. A snapshot is first given the ids of the forwarding message and then goes
 * through the same text and card drawing as any other message. A last line tells where and when it
 * was written.
 */
#include "ui/chat/cards/forwarded_copy.h"

#include <algorithm>

#include "store/channels.h"
#include "store/message_rights.h"
#include "store/names.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "text/format/time_texts.h"
#include "ui/chat/cards/cards.h"
#include "ui/chat/list/row_grouping.h"
#include "ui/rich_text/markdown_blocks.h"
#include "ui/widgets/icons.h"

namespace ui::chat {
namespace {

void draw_label(Ui& ui) {
  const Colour muted = palette::current().text_muted;
  ui.row([&](Ui& ui) {
    ui.spacing().x = 4;
    ui.label(Text(icons::FORWARD_MESSAGE).font(fonts::icons(14)).colour(muted));
    ui.label(Text(i18n::translate("Forwarded")).font({14, fonts::emphasis_font_family(false, true)}).colour(muted));
  });
}

// The place comes from the reference and the time from the copy. message_reference is read
// unchecked, so the message must have one. If the channel isn't given or isn't in the store, only
// the time is shown.
std::string origin_of(App& app, const Message& forward, const Message& copy) {
  const std::string time = format::message_time(copy.timestamp);
  const auto id = forward.message_reference->channel_id;
  const Channel* channel = id ? store::channel(app.store(), *id) : nullptr;
  if (!channel) return time;
  // Only channels of a guild get the "#".
  return fmt::format("{}{} • {}", channel->guild_id ? "#" : "", store::channel_display_name(app.store(), *channel),
                     time);
}

// A snapshot has no ids, so its spoilers, roles and nicknames use those of the forwarding message.
Message placed_copy(const store::Store& store, const Message& forward, Message copy) {
  // The copy was taken by value, so the snapshot in the message keeps its own fields.
  copy.id = forward.id;
  copy.channel_id = forward.channel_id;
  copy.guild_id = store::guild_of(store, forward);
  return copy;
}

void draw_copy(App& app, Ui& ui, const Message& forward, const Message& copy) {
  constexpr float WIDEST = 560;
  ui.set_max_width(std::min(ui.available_width(), WIDEST));
  if (!copy.content.empty())
    rich_text::draw_markdown(app, ui, copy, copy.content, {.colour = palette::current().text_normal});
  // The copy now has the forwarding message's channel, so draw_cards() judges a message request by
  // where the forward arrived.
  draw_cards(app, ui, copy);
  ui.label(Text(origin_of(app, forward, copy)).font(fonts::plain(12)).colour(palette::current().text_muted));
}

}

void draw_forwarded_copies(App& app, Ui& ui, const Message& message) {
  if (!store::is_forward(message)) return;
  for (const MessageSnapshot& snapshot : message.message_snapshots) {
    draw_label(ui);
    const Response copy = ui.indent(
        12, [&](Ui& ui) { draw_copy(app, ui, message, placed_copy(app.store(), message, snapshot.message)); });
    // Painted after the body, whose height isn't known before. The bar takes 4 of the 12 points of
    // indent, which leaves a gap of 8.
    const float left = ui.max_rect().min.x;
    ui.painter().rect({{left, copy.rect.min.y}, {left + 4, copy.rect.max.y}}, CornerRadii::same(2),
                      palette::current().interactive_muted);
  }
}

}
