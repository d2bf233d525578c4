/*
 * Fills a row from the left with a sign or picture, a thread's parent, the name, the partner's
 * activity and the topic. The parts take their width from the same row one after the other, so the
 * order of the calls decides who gets room when it is short, and the later parts are cut or left
 * out. The parent is the exception, as it gives way early for the name's sake.
 */
#include "ui/chat/header/header_title.h"

#include <algorithm>
#include <string>

#include "app/navigation.h"
#include "media/image_addresses.h"
#include "store/channels.h"
#include "store/names.h"
#include "store/permissions.h"
#include "store/presences.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "ui/rich_text/spoken_text.h"
#include "ui/widgets/activity_summary.h"
#include "ui/widgets/avatar.h"
#include "ui/widgets/channel_icon.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/shades.h"

namespace ui::chat {
namespace {

constexpr float LINE = 24;
constexpr float LEAST_FOR_WORDS = 32;  // with less, only dots would fit, under the search field

// Null for all but a Dm with at least one recipient, so callers have to test it. The pointer goes
// into the channel's own list and must not outlive it.
const User* partner(const Channel& channel) {
  return channel.type == ChannelType::Dm && !channel.recipients.empty() ? &channel.recipients[0] : nullptr;
}

void draw_channel_sign(App& app, Ui& ui, const Channel& channel) {
  const Rect place = ui.allocate({21, LINE}).rect;
  const bool is_private = store::is_hidden_from_everyone(app.store(), channel);
  paint_icon(ui.painter(), {place.min.x + 10, place.center().y}, channel_icon(channel.type, is_private), 20,
             palette::current().text_faint);
}

void draw_conversation_picture(App& app, Ui& ui, const Channel& channel) {
  constexpr float AVATAR = 20;
  ui.space(1);
  // The row gives 20 by 24, and the square picture is centred in that with 2 free above and below.
  const Rect picture = Rect::around(ui.allocate({AVATAR, LINE}).rect.center(), {AVATAR, AVATAR});
  if (const User* person = partner(channel)) {
    paint_avatar(ui, picture, *person,
                 {.status = store::status_with_mobile(app.store(), person->id), .ring = palette::current().bg_primary});
  } else {
    // Also reached by a Dm without recipients, since partner gives null for it.
    paint_avatar(ui, picture, media::group_icon_url(channel, 64), store::channel_display_name(app.store(), channel));
  }
}

// A thread shows the channel that it belongs to, which opens with a click.
void draw_parent(App& app, Ui& ui, const Channel& thread) {
  // Having a parent is not enough, because an ordinary channel can have one too: its category.
  if (!thread.parent_id || !is_thread(thread.type)) return;
  const Channel* parent = store::channel(app.store(), *thread.parent_id);
  if (!parent) return;
  const auto& colours = palette::current();
  const std::string_view name = store::channel_display_name(app.store(), *parent);
  const float width = text_width(ui, name, fonts::medium(16));
  // A parent's name 100 wide needs 100 + 64 = 164 free, so that the chevron and the start of the
  // thread's name still fit after it.
  if (ui.available_width() < width + 2 * LEAST_FOR_WORDS) return;  // the thread's own name is more important
  const Response link = ui.allocate({width, LINE}, Sense::clicks());
  link.describe(WidgetNode::Link, name);
  const Colour colour = is_lit(link) ? colours.header_primary : colours.text_muted;
  const Rect text = paint_line(ui, {link.rect.min.x, link.rect.center().y}, name, fonts::medium(16), colour);
  if (is_lit(link)) ui.painter().segment({text.min.x, text.max.y - 1}, {text.max.x, text.max.y - 1}, {1, colour});
  // Captures the id and not the pointer, as the store may have changed by the time this runs.
  if (link.hand().clicked()) app.later([id = parent->id](App& app) { app::open_channel(app, id); });

  paint_icon(ui.painter(), ui.allocate({9, LINE}).rect.center(), icons::CHEVRON_RIGHT, 9, colours.text_muted);
}

void draw_name(App& app, Ui& ui, const Channel& channel) {
  if (ui.available_width() < LEAST_FOR_WORDS) return;
  const std::string_view name = store::channel_display_name(app.store(), channel);
  const float width = std::min(text_width(ui, name, fonts::medium(16)), ui.available_width());
  const Rect place = ui.allocate({width, LINE}).rect;
  paint_line(ui, {place.min.x, place.center().y}, name, fonts::medium(16), palette::current().header_primary,
             width + 1);
}

void draw_activity(App& app, Ui& ui, const User& person) {
  constexpr float HEIGHT = 22, SIGN = 22, AFTER = 4;
  const auto summary = activity_summary(store::activities(app.store(), person.id));
  if (summary.empty()) return;
  // Relies on a summary that isn't empty having a custom status whenever it has no activity.
  const std::string& text = summary.activity ? summary.activity->text : summary.custom->text;
  const float text_from = summary.activity || summary.custom->emoji ? SIGN : AFTER;
  const auto& colours = palette::current();
  ui.space(16);
  // A text 80 wide needs 80 + 22 + 4 = 106 with a sign before it, and 80 + 4 + 4 = 88 without one.
  const float needed = text_width(ui, text, fonts::medium(14)) + text_from + AFTER;
  // The pill shrinks to the room that is left. The lower bound of 0 matters because the space
  // before it may have used up the row.
  const Response pill = ui.allocate({std::clamp(ui.available_width(), 0.f, needed), HEIGHT});
  const float y = pill.rect.center().y;
  if (pill.contains_pointer()) ui.painter().rect(pill.rect, CornerRadii::same(8), colours.bg_hover);
  Painter inside = ui.painter_at(pill.rect);
  const Rect sign = Rect::around({pill.rect.min.x + SIGN / 2, y}, {14, 14});
  // The icon goes through the pill's own painter, but the emoji is painted through ui, so it is
  // shown only if its whole square lies in the pill. The square spans 4 to 18 from the left, so a
  // pill narrower than 18 has no emoji.
  if (summary.activity)
    paint_icon(inside, sign.center(), summary.activity->icon, 14, colours.text_normal);
  else if (summary.custom->emoji && pill.rect.contains(sign))
    Image{.uri = *summary.custom->emoji}.paint(ui, sign);
  paint_line(ui, {pill.rect.min.x + text_from, y}, text, fonts::medium(14), colours.text_normal,
             pill.rect.width() - text_from);
}

// Shows the topic in one line, even if it has several.
void draw_topic(Ui& ui, std::string topic) {
  if (ui.available_width() < LEAST_FOR_WORDS) return;
  // Changes only this function's copy, as the topic is passed by value.
  std::ranges::replace(topic, '\n', ' ');
  const auto& colours = palette::current();
  ui.space(6);
  const Rect bar = ui.allocate({1, LINE}).rect;
  ui.painter().segment(bar.center() - Vec2{0, 6}, bar.center() + Vec2{0, 6}, {1, colours.text_faint});
  // Takes the whole rest of the row, so the topic has to be the last part of the title.
  const Response line = ui.allocate({ui.available_width(), LINE});
  paint_line(ui, {line.rect.min.x, line.rect.center().y}, topic, fonts::plain(13), colours.text_muted,
             line.rect.width());
}

}

void draw_header_title(App& app, Ui& ui, const Channel& channel) {
  if (channel.guild_id)
    draw_channel_sign(app, ui, channel);
  else
    draw_conversation_picture(app, ui, channel);
  draw_parent(app, ui, channel);
  draw_name(app, ui, channel);
  if (const User* person = partner(channel)) draw_activity(app, ui, *person);
  if (channel.topic)
    draw_topic(ui,
               rich_text::spoken_text(app, {.channel_id = channel.id, .guild_id = channel.guild_id}, *channel.topic));
}

}
