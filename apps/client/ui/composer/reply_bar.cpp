/*
 * Draws the bar of a message that is a reply, from the `reply` in the channel's draft, and lets
 * its two buttons change that same `reply`. `draw_reply_bar` also refreshes the author's name
 * stored there, which `spoken_reply` reads to say the same in words. Without a `reply.message`
 * there is neither a bar nor anything to say.
 */
#include "ui/composer/reply_bar.h"

#include <fmt/format.h>

#include "app/messages/drafts.h"
#include "store/messages.h"
#include "store/users.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "ui/widgets/author_look.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/named_sentence.h"
#include "ui/widgets/shades.h"
#include "ui/widgets/tooltips.h"

namespace ui::composer {
namespace {

constexpr float HEIGHT = 32;

bool draw_close_button(Ui& ui, const Rect& bar) {
  const palette::Palette& colours = palette::current();
  // The clickable area is 40 wide and as high as the bar, much larger than the circle of radius 8
  // in its middle.
  const Rect box{{bar.max.x - 44, bar.min.y}, {bar.max.x - 4, bar.max.y}};
  const Response button = ui.interact(box, Id::of("reply_close"), Sense::clicks());
  const Vec2 c = box.center();
  ui.painter().circle(c, 8, is_lit(button) ? colours.interactive_hover : colours.header_secondary);
  ui.painter().segment(c + Vec2{-3, -3}, c + Vec2{3, 3}, {1.6f, colours.bg_secondary});
  ui.painter().segment(c + Vec2{-3, 3}, c + Vec2{3, -3}, {1.6f, colours.bg_secondary});
  tooltip(button.hand(), "Cancel reply");
  return button.describe(WidgetNode::Button, i18n::translate("Cancel reply")).clicked();
}

std::string_view mention_text(bool mention) {
  return i18n::translate(mention ? "@ ON" : "@ OFF");
}

void draw_mention_toggle(Ui& ui, const Rect& bar, bool& mention) {
  const palette::Palette& colours = palette::current();
  const FontSpec font = fonts::bold(14);
  const std::string_view text = mention_text(mention);
  // The close button's area begins 44 from the right edge. Both numbers have to change together,
  // or the two areas overlap or drift apart.
  const float right = bar.max.x - 44;
  // 24 more than the text, so 12 on each side. The width follows the text, which differs between
  // on and off.
  const Rect box{{right - text_width(ui, text, font) - 24, bar.min.y}, {right, bar.max.y}};
  const Response toggle = ui.interact(box, Id::of("reply_mention"), Sense::clicks());
  ui.painter().text(box.center(), CENTER, text, font, mention ? colours.text_link : colours.text_muted);
  ui.painter().rect({{box.max.x - 1, bar.min.y + 8}, {box.max.x, bar.max.y - 8}}, {}, colours.border);
  const Caption next = mention ? Caption("Click to disable pinging the original author.")
                               : Caption("Click to enable pinging the original author.");
  tooltip(toggle.hand(), next);
  // The text was painted before the click is looked at, so the new state shows from the next frame
  // on.
  if (toggle.describe(WidgetNode::Button, text, next.shown()).clicked()) mention = !mention;
}

}

bool draw_reply_bar(App& app, Ui& ui, Snowflake channel) {
  auto& reply = app::draft(app, channel).reply;
  if (!reply.message) return false;
  const palette::Palette& colours = palette::current();
  const store::Store& store = app.store();
  const Message* message = store::message(store, channel, *reply.message);

  const Rect bar = ui.allocate({ui.available_width(), HEIGHT}).rect;
  ui.painter().rect(bar, {.nw = 8, .ne = 8}, colours.bg_secondary);
  // A reference into the draft: the name is renewed while the store has the message, and the last
  // known one serves when it doesn't.
  std::string& name = reply.author;
  if (message) name = author_name(store, *message);
  // Room kept free for the toggle and the cross together. In a bar 600 wide the text gets 600 - 16
  // - 130 = 454.
  constexpr float BUTTONS = 130;
  paint_named_line(ui, {bar.min.x + 16, bar.center().y}, i18n::translate("Replying to {name}"),
                   {fonts::plain(14), colours.text_normal}, name,
                   {fonts::bold(14), message ? author_colour(store, *message) : colours.header_primary},
                   bar.width() - 16 - BUTTONS);
  // Replying to oneself needs no ping, so the toggle is left out. If the message isn't in the
  // store, its author can't be compared and the toggle stays.
  const bool is_mine = message && store::is_me(store, message->author.id);
  if (!is_mine) draw_mention_toggle(ui, bar, reply.mention);
  // Clears the name and the ping setting, too. The bar has already been painted, so the result is
  // still true for this frame.
  if (draw_close_button(ui, bar)) reply = {};
  return true;
}

std::string spoken_reply(App& app, Snowflake channel) {
  const auto& reply = app::draft(app, channel).reply;
  if (!reply.message) return {};
  return fmt::format("{}, {}", i18n::translate_format("Replying to {name}", {{"name", reply.author}}),
                     mention_text(reply.mention));
}

}
