/*
 * Lays out the line under the name as a wrapping row: handle, pronouns, server tag, the tag button
 * on the user's own full profile, and badges. draw_name_header fixes the order and the spacing,
 * which differ by surface, and the helpers each allocate cells of the common height ROW so that
 * the pieces line up. Clicks lead to the full profile, a server preview or the tag picker, and are
 * passed to app.later with copied values.
 */
#include "ui/profile/header/name_header.h"

#include "app/messages/outgoing_mentions.h"
#include "base/text/characters.h"
#include "store/guilds.h"
#include "style/fonts.h"
#include "ui/badges/badge_row.h"
#include "ui/profile/full_profile_host.h"
#include "ui/profile/profile_body.h"
#include "ui/server/server_preview.h"
#include "ui/server_tag/tag_picker.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/name_tags.h"
#include "ui/widgets/tooltips.h"

namespace ui::profile {
namespace {

constexpr float ROW = 24;

std::string pronouns_of(const UserProfile* profile) {
  if (!profile) return {};
  // The profile for the current server comes before the general one. Pronouns that are blank after
  // trimming count as missing, so "  " on the server profile falls through to the general ones.
  for (const auto* meta : {&profile->guild_member_profile, &profile->user_profile})
    if (const auto words = *meta ? text::trim((*meta)->pronouns) : std::string_view(); !words.empty())
      return std::string(words);
  return {};
}

// `extra` is empty room after the text. It is subtracted before cutting and added again to the
// cell, so a long text with its extra room still fits the available width.
Response header_text(Ui& ui, const ShownPerson& shown, std::string_view text, float extra = 0) {
  const FontSpec font = fonts::plain(14);
  const std::string cut = cut_to_width(ui, text, font, ui.available_width() - extra);
  const Response cell = ui.allocate({text_width(ui, cut, font) + extra, ROW});
  paint_line(ui, {cell.rect.min.x, cell.rect.center().y}, cut, font, shown.colours.header_primary);
  return cell;
}

void draw_handle(App& app, Ui& ui, const ShownPerson& shown) {
  const std::string handle = shown.user.bot ? app::user_handle(shown.user) : shown.user.username;
  const Response text = header_text(ui, shown, handle);
  // On the other surfaces the handle is plain text. Only these two lead on to the full profile.
  if (shown.surface != Surface::Popout && shown.surface != Surface::Conversation) return;
  // The text cell was allocated without clicks, so a second interaction with its own id is laid
  // over the same rectangle.
  const Response link = ui.interact(text.rect, Id::of("profile_username", shown.id(), shown.surface), Sense::clicks());
  link.hand().describe(WidgetNode::Link, handle);
  if (link.clicked())
    app.later([user = shown.user, guild = shown.guild](App& app) { open_full_profile(app, user, guild); });
}

void draw_pronouns(Ui& ui, const ShownPerson& shown, std::string_view pronouns) {
  // A dot in a cell 6 wide separates the pronouns from the handle.
  ui.painter().circle(ui.allocate({6, ROW}).rect.center(), 2, shown.colours.header_primary);
  tooltip(header_text(ui, shown, pronouns, 2), "Pronouns");
}

void draw_server_tag(App& app, Ui& ui, const ShownPerson& shown, const WornTag& tag) {
  constexpr float PADDING = 9, BADGE = 14;
  const FontSpec font = fonts::plain(12);
  const float badge_room = tag.badge_url.empty() ? 0 : BADGE + 2;
  // The chip is the text plus padding on both sides, and 16 more for a badge: a text 30 wide takes
  // 48 without a badge and 64 with one.
  const float width = caption_size(ui.painter(), tag.text, font).x + badge_room + 2 * PADDING;
  const Response chip = ui.allocate({width, ROW}, Sense::clicks());
  const Rect& rect = chip.rect;
  ui.painter().rect(rect.grown(-0.5f), CornerRadii::same(8), palette::faint(31), {1, chip_line(shown)});
  const Vec2 left{rect.min.x + PADDING, rect.center().y};
  if (badge_room > 0) Image{.uri = tag.badge_url}.paint(ui, Rect::from_size(left - Vec2{0, BADGE / 2}, {BADGE, BADGE}));
  ui.painter().text(left + Vec2{badge_room, 0}, LEFT_CENTER, tag.text, font, shown.colours.header_primary);
  const auto guild = server_tag_guild(shown.user);
  // The tooltip needs the server's name from the store. The preview below needs only its id, so it
  // also opens for a server the store doesn't hold.
  if (const Guild* worn = guild ? store::guild(app.store(), *guild) : nullptr) tooltip(chip, Caption(worn->name));
  if (!chip.hand().describe(WidgetNode::Button, tag.text).clicked() || !guild) return;
  // Without a pointer position the preview is placed at the lower right corner of the chip.
  const Vec2 at = chip.pointer_pos().value_or(rect.max);
  app.later([at, guild = *guild](App& app) { server::server_preview::toggle(app, guild, at); });
}

// What follows in the wrapping row begins a new line.
void fill_line(Ui& ui) {
  // Stays 1 below the remaining width, so the filler fits on this line instead of wrapping itself.
  // With no more than that left, nothing is allocated.
  if (const float rest = ui.rest_of_line().width() - 1; rest > 0) ui.allocate({rest, ROW});
}

// Opens the server tag picker, on the user's own profile.
void draw_tag_button(App& app, Ui& ui, const ShownPerson& shown) {
  const Rect box = Rect::around(ui.allocate({22, ROW}).rect.center(), {22, 20});
  const Colour ink = shown.colours.interactive_normal;
  const IconLook look{.glyph = 10,
                      .tooltip = "Server tag",
                      .active = server_tag::tag_picker::is_open(app),
                      .fill = Shades{.lit = palette::faint(41)},
                      .ink = Shades{ink, ink},
                      .radius = 4};
  // A chevron if a tag is worn already, a plus if there is none yet.
  const char* icon = guild_tag(shown.user) ? icons::CHEVRON_DOWN : icons::ADD;
  if (icon_button_at(ui, box, ui.id().with("server_tag"), icon, look).clicked())
    app.later([box](App& app) { server_tag::tag_picker::toggle(app, box); });
}

}

void draw_name_header(App& app, Ui& ui, const ShownPerson& shown) {
  const std::string pronouns = pronouns_of(shown.profile);
  const bool is_own_popout = shown.surface == Surface::Own;
  if (shown.user.bot && !is_own_popout && shown.surface != Surface::Full) ui.space(8);
  ui.wrapping_row([&](Ui& ui) {
    const float line_gap = is_own_popout ? 3 : shown.surface == Surface::Full ? 4 : 2;
    // The wider gap applies only when there are no pronouns and the card isn't the user's own
    // popout.
    ui.spacing() = {!pronouns.empty() || is_own_popout ? 6 : 9.33f, line_gap};
    draw_handle(app, ui, shown);
    if (!pronouns.empty()) draw_pronouns(ui, shown, pronouns);
    // Must come after handle and pronouns and before the tag: on the user's own popout it pushes
    // the tag and the badges to a second line.
    if (is_own_popout) fill_line(ui);
    if (const auto tag = guild_tag(shown.user)) draw_server_tag(app, ui, shown, *tag);
    if (shown.is_me && shown.surface == Surface::Full) draw_tag_button(app, ui, shown);
    if (is_own_popout) bot_tag(ui, shown.user);
    badges::draw_row(app, ui,
                     {shown.id(), shown.profile, shown.is_me, shown.is_app(), shown.theme.has_value(),
                      shown.colours.header_primary});
  });
}

}
