/*
 * Draws the dialog that offers a guild's tag to the user, and carries out the adoption. The
 * Adoption state ties it together: open_adopt_dialog puts the guild into it, draw_adopt_dialog
 * looks that guild up again whenever it draws, and adopt_tag sends the request under the same
 * state. The answer resets the state, which closes the dialog, and on success the worn tag is
 * written to the store.
 */
#include "ui/server_tag/adopt_dialog.h"

#include "app/forms.h"
#include "app/wishes/settings.h"
#include "discord/model/tag_settings.h"
#include "discord/routes/account.h"
#include "media/image_addresses.h"
#include "store/guilds.h"
#include "store/users.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "ui/server_tag/chat_preview.h"
#include "ui/widgets/avatar.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/label.h"
#include "ui/widgets/name_tags.h"
#include "ui/widgets/popout.h"
#include "ui/widgets/tooltips.h"

namespace ui::server_tag {
namespace {

constexpr float MARGIN = 24, HEIGHT = PREVIEW_HEIGHT + 2 * MARGIN;
constexpr float OFFER_WIDTH = 368, PREVIEW_WIDTH = 344;

struct Adoption {
  std::optional<Snowflake> offered;  // none: the dialog is closed
  // Tells whether a request is under way; is_adopting reads it to show the button as busy.
  Opening opening{};
};

// Returns its left edge.
float paint_large_chip(Ui& ui, Vec2 right_center, const WornTag& tag) {
  // A badge takes 18: 16 for the image and 2 as a gap. The other 18 in the width is a padding of 9
  // on each side, so a text 30 wide makes a chip of 66 with a badge and 48 without.
  const float badge_room = tag.badge_url.empty() ? 0 : 18;
  const Rect chip =
      Rect::anchored(right_center, {text_width(ui, tag.text, fonts::bold(14)) + badge_room + 18, 28}, RIGHT_CENTER);
  ui.painter().rect(chip, CornerRadii::same(4), palette::faint(31), {1, palette::faint(112)});
  const Vec2 left{chip.min.x + 9, right_center.y};
  if (badge_room > 0) Image{.uri = tag.badge_url}.paint(ui, Rect::anchored(left, {16, 16}, LEFT_CENTER));
  paint_line(ui, left + Vec2{badge_room, 0}, tag.text, fonts::bold(14), palette::current().interactive_normal);
  return chip.min.x;
}

void draw_server_card(Ui& ui, const Guild& guild, const WornTag& tag) {
  const palette::Palette& colours = palette::current();
  const Rect card = ui.allocate({ui.available_width(), 50}).rect;
  ui.painter().rect(card, CornerRadii::same(8), colours.bg_tertiary, {1, colours.border});
  const Rect icon = Rect::from_size(card.min + Vec2{9, 9}, {32, 32});
  paint_server_icon(ui, icon, media::guild_icon_url(guild, 64), guild.name, IconShape::Rounded);
  // The chip is painted before the name, because its left edge limits how wide the name may get.
  const float chip_left = paint_large_chip(ui, {card.max.x - 9, card.center().y}, tag);
  // The name starts 8 after the icon and may run until 8 before the chip, hence the 16.
  paint_line(ui, {icon.max.x + 8, card.center().y}, guild.name, fonts::bold(16), colours.header_primary,
             chip_left - icon.max.x - 16);
}

void draw_buttons(App& app, Ui& ui, const Guild& guild) {
  const bool is_worn = wears_tag_of(app.store(), guild.id);
  ButtonLook look{.enabled = !is_worn,
                  .busy = is_adopting(app),
                  .min_size = {ui.available_width(), 40},
                  .text_size = 16,
                  .bold = false};
  const Response adopt = button(ui, "Adopt Tag", look);
  if (is_worn) tooltip(adopt, "You've already adopted this server's tag");
  // The profile exists here, since offered_tag gave a tag for this guild. Its id and profile are
  // copied because the call runs later, when the reference to the guild may no longer hold.
  if (adopt.clicked()) app.later([id = guild.id, tag = *guild.profile](App& app) { adopt_tag(app, id, tag); });
  ui.space(8);
  // A fresh look, so that the disabled and busy states of the first button don't carry over.
  look = {.kind = ButtonKind::Neutral, .min_size = look.min_size, .text_size = 16, .bold = false};
  if (button(ui, "Edit Profile", look).clicked()) {
    app.later(wishes::OpenUserSettings{"PROFILES"});
    popout::close(ui);
  }
}

void draw_offer(App& app, Ui& ui, const Guild& guild, const WornTag& tag) {
  const palette::Palette& colours = palette::current();
  ui.spacing() = {};
  ui.space(8);
  label(ui, "Adopt this server's tag", fonts::bold(20), colours.header_primary);
  ui.space(6);
  label(ui, "Represent your favorite server, everywhere you go on Discord.", fonts::plain(14), colours.text_normal);
  ui.space(24);
  draw_server_card(ui, guild, tag);
  ui.space(24);
  draw_buttons(app, ui, guild);
}

void draw_body(App& app, Ui& ui, const Guild& guild, const WornTag& tag) {
  // The preview needs 368 + 344 + 16 = 728 of screen width. On a narrower screen the dialog
  // shrinks to the offer alone.
  const bool has_room_for_preview = ui.ctx().screen_rect().width() >= OFFER_WIDTH + PREVIEW_WIDTH + 16;
  const Rect body = ui.allocate({OFFER_WIDTH + (has_room_for_preview ? PREVIEW_WIDTH : 0), HEIGHT}).rect;
  ui.child({.rect = Rect::from_size(body.min, {OFFER_WIDTH, HEIGHT}).grown(-MARGIN), .layout = Layout::column()},
           [&](Ui& ui) { draw_offer(app, ui, guild, tag); });
  if (has_room_for_preview) {
    const Rect panel{body.min + Vec2{OFFER_WIDTH, 0}, body.max};
    // Only the right corners are rounded, as the left edge meets the offer's column.
    ui.painter().rect(panel, {.ne = 11, .se = 11}, palette::current().bg_primary);
    paint_chat_preview(ui, panel.grown(-16, -MARGIN), [&](Vec2 at) { paint_server_tag(ui, at, tag); });
  }
  const Rect cross = Rect::around({body.max.x - 36, body.min.y + 44}, {32, 32});
  if (close_button_at(ui, cross, Id::of("tag_adopt_close")).clicked()) popout::close(ui);
}

}

// Gives nothing if the feature, the profile or the tag's text is missing. The dialog relies on
// this to end an offer whose tag has gone.
std::optional<WornTag> offered_tag(const Guild& guild) {
  if (!has_feature(guild, "GUILD_TAGS") || !guild.profile || guild.profile->tag.empty()) return {};
  return WornTag{guild.profile->tag, tag_badge_url(guild.id, guild.profile->badge)};
}

// False as long as the store has no own user.
bool wears_tag_of(const store::Store& store, Snowflake guild) {
  return store->me && server_tag_guild(*store->me) == guild;
}

void adopt_tag(App& app, Snowflake guild, const GuildTag& tag) {
  // Built before sending, so the callback holds its own copy and needs nothing from `tag`, a
  // reference that may be gone by then.
  const PrimaryGuild worn{.identity_guild_id = guild, .identity_enabled = true, .tag = tag.tag, .badge = tag.badge};
  app::send<Adoption>(app, routes::wear_server_tag(guild),
                      [=](App& app, Adoption* adoption, const ApiResult<void>& answer, AsOf as_of) {
                        // Comes before the check for failure, so a refusal closes the dialog too
                        // and only the error message remains. The state may be absent, hence the
                        // test.
                        if (adoption) *adoption = {};
                        if (!app::failed(app, answer, "Couldn't change your server tag: {e}"))
                          store::set_own_server_tag(app.store(), worn, as_of);
                      });
}

bool is_adopting(App& app) {
  return app.state<Adoption>().opening.is_sending();
}

void open_adopt_dialog(App& app, Snowflake guild) {
  app.state<Adoption>() = {.offered = guild};
}

void draw_adopt_dialog(App& app, Context& ctx) {
  // A reference into the state, so the reset below is what closes the dialog.
  std::optional<Snowflake>& offered = app.state<Adoption>().offered;
  if (!offered) return;
  const Guild* guild = store::guild(app.store(), *offered);
  const auto tag = guild ? offered_tag(*guild) : std::nullopt;
  const popout::Popout place{.id = "tag_adopt", .side = popout::Side::Centre, .frame = frames::dialog(), .dim = 170};
  // A tag implies a guild, so both can be dereferenced in the body. The offer ends when the tag is
  // gone or when show() reports that the popout has closed.
  if (!tag || !popout::show(ctx, place, [&](Ui& ui) { draw_body(app, ui, *guild, *tag); })) offered.reset();
}

}
