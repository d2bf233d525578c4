/*
 * Measures and paints the small tags beside a name: the server tag a user wears, and the mark of
 * an app or official account. The paint functions take the middle of the tag's left edge and
 * return the x where it ends, or the x they were given if they paint nothing, so that a caller can
 * go on from there. server_tag_chip and bot_tag first allocate the measured room and then paint in
 * it.
 */
#include "ui/widgets/name_tags.h"

#include "discord/model/flags.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/icons.h"

namespace ui {

namespace {

struct BotTag {
  // The key for translation, not the text shown. Empty means that there is no tag.
  const char* text = "";
  bool checked = false;
};

BotTag bot_tag_of(const User& user) {
  // Comes first, so a system account that is also a bot is OFFICIAL.
  if (user.system) return {"OFFICIAL", true};
  if (user.bot) return {"APP", (user.public_flags & discord::model::user_flag::VERIFIED_APP) != 0};
  return {};
}

}

float server_tag_width(const Painter& painter, const WornTag& tag) {
  // 9 is a margin of 4 before the text and 5 after it. A badge adds 15, as in paint_server_tag: 12
  // for itself and 3 for the gap.
  return caption_size(painter, tag.text, fonts::bold(11)).x + (tag.badge_url.empty() ? 9 : 24);
}

float bot_tag_width(const Painter& painter, const User& user) {
  const BotTag tag = bot_tag_of(user);
  return *tag.text ? caption_size(painter, i18n::translate(tag.text), fonts::bold(10)).x + (tag.checked ? 20 : 8) : 0;
}

float paint_server_tag(Ui& ui, Vec2 at, const WornTag& tag) {
  if (tag.text.empty() && tag.badge_url.empty()) return at.x;
  const float badge_room = tag.badge_url.empty() ? 0 : 15;
  const Rect pill = Rect::from_size({at.x, at.y - 9}, {server_tag_width(ui.painter(), tag), 18});
  ui.painter().rect(pill, CornerRadii::same(4), palette::faint(41));
  const Rect badge = Rect::from_size({at.x + 4, at.y - 6}, {12, 12});
  if (badge_room > 0 && ui.clip_rect().contains(badge)) Image{.uri = tag.badge_url}.paint(ui, badge);
  ui.painter().text({at.x + 4 + badge_room, at.y}, LEFT_CENTER, tag.text, fonts::bold(11),
                    palette::current().header_primary);
  return pill.max.x;
}

float paint_worn_tag(Ui& ui, Vec2 at, const User& user, float right) {
  const auto tag = discord::model::guild_tag(user);
  // The tag is painted whole or not at all. At x = 100 with a width of 40, a `right` of 139 leaves
  // it out and 100 is returned.
  return tag && at.x + server_tag_width(ui.painter(), *tag) <= right ? paint_server_tag(ui, at, *tag) : at.x;
}

float paint_bot_tag(Ui& ui, Vec2 at, const User& user) {
  const BotTag tag = bot_tag_of(user);
  if (!*tag.text) return at.x;
  const std::string_view text = i18n::translate(tag.text);
  const float check_room = tag.checked ? 12 : 0;
  const float right = at.x + bot_tag_width(ui.painter(), user);
  ui.painter().rect({{at.x, at.y - 8}, {right, at.y + 8}}, CornerRadii::same(4), palette::current().accent);
  if (tag.checked) paint_icon(ui.painter(), {at.x + 9, at.y}, icons::CHECK, 9, palette::WHITE);
  ui.painter().text({at.x + 4 + check_room, at.y}, LEFT_CENTER, text, fonts::bold(10), palette::WHITE);
  return right;
}

Response server_tag_chip(Ui& ui, const WornTag& tag, Id id) {
  const Rect rect = ui.allocate({server_tag_width(ui.painter(), tag), 18}).rect;
  const Response response = ui.interact(rect, id, Sense::clicks());
  paint_server_tag(ui, {rect.min.x, rect.center().y}, tag);
  response.hand().describe(WidgetNode::Button, tag.text);
  return response;
}

void bot_tag(Ui& ui, const User& user) {
  const float width = bot_tag_width(ui.painter(), user);
  // Returns before allocating, so a user without a tag leaves no gap in the layout.
  if (width == 0) return;
  const Rect rect = ui.allocate({width, 16}).rect;
  paint_bot_tag(ui, {rect.min.x, rect.center().y}, user);
}

}
