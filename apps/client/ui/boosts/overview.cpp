/*
 * Draws the boost summary in one of two views, chosen by can_manage. Managers see the boost counts
 * and any notices about perks; other members see a video card and an invitation to boost. Both
 * views are built downwards: next_strip takes a strip of full width from the layout, and the
 * content is then placed in it by hand. From the history, the manager's view uses the persistent
 * boosts, and the member's view whether the user already boosts.
 */
#include "ui/boosts/overview.h"

#include <algorithm>

#include <fmt/format.h>

#include "discord/addresses.h"
#include "store/names.h"
#include "style/colour_math.h"
#include "style/fonts.h"
#include "style/legible.h"
#include "style/palette.h"
#include "ui/boosts/actions.h"
#include "ui/boosts/perk_art.h"
#include "ui/media_viewer/video_window.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/label.h"

namespace ui::boosts {
namespace {

using i18n::translate;

constexpr CornerRadii BOX = CornerRadii::same(8);

// The space below is taken from the layout but isn't part of the returned strip, so content can be
// centred in the strip without regard to it.
Rect next_strip(Ui& ui, float height, float space_below = 0) {
  const Rect strip = ui.allocate({ui.available_width(), height}).rect;
  ui.space(space_below);
  return strip;
}

void draw_learn_more(Ui& ui) {
  if (inline_link(ui, "Learn More", fonts::medium(14), palette::current().text_link).clicked())
    ui.ctx().open_url(fmt::format("{}/hc/en-us/articles/360028038352", discord::addresses::SUPPORT));
}

void draw_boost_button(App& app, Ui& ui, float height, ButtonKind kind) {
  const Rect rect = next_strip(ui, height);
  const Caption caption = "Boost This Server";
  // The caption goes to the button with an empty ink, and is painted over it afterwards together
  // with the gem, so these two steps must keep their order.
  if (button_at(ui, rect, Id::of("gp_boost_this"), caption, {.kind = kind, .ink = Colour{}}).clicked())
    open_apply_dialog(app);
  const bool is_plain = kind == ButtonKind::Neutral;
  paint_icon_and_text(ui, rect.center(), icons::BOOST, is_plain ? PINK : palette::WHITE, caption.shown(),
                      fonts::medium(is_plain ? 14 : 16), is_plain ? palette::current().text_normal : palette::WHITE);
}

void draw_counts(Ui& ui, const BoostCatalogue& catalogue) {
  const auto& colours = palette::current();
  const struct {
    const char* name;
    uint32_t count;
    Colour gem, ink;
  } counts[] = {{"Available", available_boosts(catalogue), PINK, colours.header_primary},
                {"Spent", committed_boosts(catalogue), colours.text_muted, colours.text_muted},
                {"Total", total_boosts(catalogue), colours.text_muted, colours.text_muted}};
  const Rect strip = next_strip(ui, 76, 8);
  // Three boxes with two gaps of 8 between them: a strip of 316 gives (316 - 16) / 3 = 100 for
  // each.
  Rect box = Rect::from_size(strip.min, {(strip.width() - 16) / 3, strip.height()});
  for (const auto& [name, count, gem, ink] : counts) {
    const std::string digits = std::to_string(count);
    // The id comes from the untranslated name, so it stays the same in every language. The name
    // and number are described here because they are otherwise just painted.
    ui.interact(box, Id::of("gp_boost_count", name), Sense::hover())
        .describe(WidgetNode::Label, translate(name), digits);
    ui.painter().rect(box, BOX, palette::faint(20), {1, palette::faint(10)});
    paint_icon_and_text(ui, {box.center().x, box.min.y + 29}, icons::BOOST, gem, digits, fonts::bold(20), ink);
    ui.painter().text({box.center().x, box.min.y + 52}, CENTER, translate(name), fonts::plain(14), colours.text_muted);
    box = box.moved({box.width() + 8, 0});
  }
}

void draw_override_notice(Ui& ui) {
  // Laid out first, since the wrapped text decides the box's height. The 26 is a padding of 13 on
  // both sides, and the same amount is added to the height below.
  const GalleyRef text =
      layout_text(ui,
                  translate("Your server has the perks of every level, plus some additional ones. Any other perks "
                            "still need to be purchased with boosts"),
                  fonts::plain(14), palette::current().text_normal, ui.available_width() - 26, 18);
  const Rect box = next_strip(ui, text->rect.height() + 26, 8);
  ui.painter().rect(box, BOX, palette::faint(31), card_outline());
  paint_text(ui, box.min + Vec2{13, 13}, text);
}

void draw_loss_notice(Ui& ui, std::string_view warning) {
  const GalleyRef text = layout_text(ui, warning, fonts::plain(14), palette::current().text_normal,
                                     ui.available_width() - 50, 18, Align::Center);
  // The text starts at 81, under the icon and the title, so 106 leaves 25 below it, the same as at
  // its sides.
  const Rect box = next_strip(ui, text->rect.height() + 106, 8);
  const Vec2 top{box.center().x, box.min.y};
  const Colour ink = status_ink(WARNING_ORANGE);
  ui.painter().rect(box, BOX, {26, 19, 5, 26}, card_outline());
  paint_icon(ui.painter(), top + Vec2{0, 37}, perk_icons::PROBLEM, 24, ink);
  ui.painter().text(top + Vec2{0, 67}, CENTER, translate("You’re about to lose perks!"), fonts::bold(16), ink);
  paint_centered_text(ui, top + Vec2{0, 81}, text);
}

void draw_for_manager(App& app, Ui& ui, const BoostCatalogue& catalogue, const BoostHistory& history) {
  const Colour heading = palette::current().header_primary;
  const Rect head = next_strip(ui, 20, 8);
  paint_line(ui, {head.min.x, head.center().y}, translate("Server Boosts"), fonts::bold(16), heading);
  // Uses the heading's strip again, filled from the right, so that the link shares a line with the
  // title.
  ui.child({.rect = head, .layout = Layout::row_from_right()}, draw_learn_more);
  draw_counts(ui, catalogue);
  draw_boost_button(app, ui, 44, ButtonKind::Neutral);

  const bool has_override = has_tier3_override(catalogue.guild);
  const std::string warning =
      history.boosters.empty() ? "" : ending_perks_warning(catalogue, history.persistent_boosts);
  // Returns before the heading, so that "Notices" never stands above nothing.
  if (!has_override && warning.empty()) return;
  ui.space(16);
  label(ui, "Notices", fonts::bold(16), heading);
  ui.space(8);
  if (has_override) draw_override_notice(ui);
  if (!warning.empty()) draw_loss_notice(ui, warning);
}

void play_intro_video(App& app) {
  constexpr std::string_view FILM = "f0b9a61f96ee69dc341c22c04fe6458660d9317caae3d381c05cf8348fca5b95";
  media_viewer::open_video_window(app,
                                  {.title = "How Boosting Works",
                                   .address = fmt::format("{}/assets/content/{}.mp4", discord::addresses::MEDIA, FILM),
                                   .seconds = 30,
                                   .size = {1920, 1080}});
}

void draw_video_card(App& app, Ui& ui) {
  const Rect strip = next_strip(ui, 194, 16);
  const Rect card = Rect::around(strip.center(), {std::min(strip.width(), 344.f), strip.height()});
  const std::string_view title = translate("How do Boosts work?");
  const Response response = ui.interact(card, Id::of("gp_boost_video"), Sense::clicks());
  // The order of painting matters from here: the still is the ground, and the outline, title and
  // play sign lie over it.
  paint_video_still(ui, card.grown(-1));
  ui.painter().rect(card.grown(-0.5f), CornerRadii::same(10), {}, card_outline());
  paint_line(ui, card.min + Vec2{13, 22}, title, fonts::bold(14), palette::WHITE, card.width() - 26);
  ui.painter().circle(card.center(), 24, palette::black(153));
  paint_icon(ui.painter(), card.center(), icons::PLAY, 24, palette::WHITE.scaled(is_lit(response) ? 1 : 0.6f));
  // Handed to app.later, so the window isn't opened in the middle of drawing the card.
  if (response.hand().describe(WidgetNode::Button, title).clicked()) app.later(play_intro_video);
}

// Returns null if the server has no such role. Of roles with equal positions the later one wins:
// with positions 3, 5 and 5, the third is returned.
const Role* booster_role(const Guild& guild) {
  const Role* highest = nullptr;
  for (const Role& role : guild.roles)
    if (role.premium_subscriber && (!highest || role.position >= highest->position)) highest = &role;
  return highest;
}

// The user's message as it would look with the boosters' role.
void draw_booster_preview(Ui& ui, const store::Store& store, const Guild& guild) {
  const Role* role = booster_role(guild);
  // Returns before a strip is taken, so a missing role or user leaves no gap in the card.
  if (!role || !store->me) return;
  const std::string_view name = store::name_in(store, guild.id, {}, *store->me);
  // Passes the boosters' role alone, as a span of one, so that the user's present roles don't
  // affect the colour.
  const auto rgb = store::member_color(store, guild.id, std::span(&role->id, 1));
  const Rect strip = next_strip(ui, SAMPLE_HEIGHT, 16);
  // As wide as the sample needs, but never wider than the strip.
  const Rect box =
      Rect::around(strip.center(), {std::min(sample_message_width(ui, name), strip.width()), SAMPLE_HEIGHT});
  ui.painter().rect(box, BOX, {}, card_outline());
  const Colour ink = rgb ? palette::legible(colour_math::from_rgb(*rgb)) : palette::current().header_primary;
  const Vec2 behind_name = paint_sample_message(ui, box, *store->me, name, ink);
  // The gem is 14 wide and placed by its centre, so moving it by 7 makes it start right where the
  // name's part ends.
  paint_icon(ui.painter(), behind_name + Vec2{7, 0}, icons::BOOST, 14, PINK);
}

void draw_invitation(App& app, Ui& ui, const Guild& guild, bool is_boosting) {
  const auto& colours = palette::current();
  ui.painter().text(next_strip(ui, 20, 4).center(), CENTER,
                    translate(is_boosting ? "Unlock More Perks" : "Become a Server Booster"), fonts::bold(16),
                    colours.header_primary);
  const GalleyRef text =
      layout_text(ui,
                  translate(is_boosting ? "Continue Boosting this server to unlock new perks for everyone! "
                                        : "Boosting will unlock new perks for you and everyone in this server! "),
                  fonts::plain(14), colours.text_normal, ui.available_width(), 18, Align::Center);
  const Rect strip = next_strip(ui, text->rect.height(), 2);
  paint_centered_text(ui, {strip.center().x, strip.min.y}, text);
  ui.child({.rect = next_strip(ui, 18, 16), .layout = Layout::column(Align::Center)}, draw_learn_more);
  // The preview shows what boosting would bring, so users who already boost don't get it.
  if (!is_boosting) draw_booster_preview(ui, app.store(), guild);
  draw_boost_button(app, ui, 40, ButtonKind::Primary);
}

void draw_for_member(App& app, Ui& ui, const Guild& guild, bool is_boosting) {
  draw_video_card(app, ui);
  const Frame card{.inner = Margin::same(16),
                   .corners = CornerRadii::same(16),
                   .fill = palette::current().bg_primary,
                   .line = card_outline(),
                   .shadow = {{0, 1}, 4, 0, palette::black(36)}};
  // The invitation is laid out inside the frame, so the card's height follows its content, with or
  // without the preview.
  card.show(ui, [&](Ui& ui) { draw_invitation(app, ui, guild, is_boosting); });
}

}

void draw_boosts_overview(App& app, Ui& ui, const BoostCatalogue& catalogue, const BoostHistory& history) {
  const Response whole = Frame{.inner = Margin::same(16)}.show(ui, [&](Ui& ui) {
    if (catalogue.can_manage)
      draw_for_manager(app, ui, catalogue, history);
    else
      draw_for_member(app, ui, catalogue.guild, history.current_user_boosting);
  });
  // Drawn after the frame, whose height is known only once its content is laid out. The line runs
  // along the bottom edge, outside the padding, and the manager's view goes without it.
  if (!catalogue.can_manage) ui.painter().segment({whole.rect.min.x, whole.rect.max.y}, whole.rect.max, card_outline());
}

}
