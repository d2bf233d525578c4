/*
 * Builds the Gift Inventory page: a form that checks and redeems a gift code, a fixed list of
 * badge tiers, and the gifts bought but not yet given. A typed code is cleaned by code_in and kept
 * as the checked one, whose record is then loaded and shown with a control to redeem it. Redeeming
 * marks that same loaded record, so the next pass shows the new state.
 */
#include "app/account/session.h"
#include "app/pages.h"
#include "app/toasts.h"
#include "base/text/characters.h"
#include "base/text/strings.h"
#include "discord/routes/billing.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "text/format/local_time.h"
#include "ui/settings/pages.h"
#include "ui/settings/rows.h"
#include "ui/settings_frame/requests.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/error_line.h"
#include "ui/widgets/label.h"
#include "ui/widgets/load_placeholder.h"
#include "ui/widgets/text_fields.h"

namespace ui::settings {
namespace {

using discord::commerce::Gift, discord::commerce::GiftCode;

constexpr char GIFTS[] = "\U000F1066";

constexpr std::pair<const char*, const char*> GIFTING_BADGE_TIERS[] = {
    {"Patron", "Gifted 1x"},       {"Champion", "Gifted 2x"}, {"Luminary", "Gifted 3x"},
    {"Gifting Icon", "Gifted 6x"}, {"Hero", "Gifted 10x"},    {"Legend", "Gifted 20x"},
};

// The field edits typed, while checked holds the code last submitted. Keeping them apart means
// that typing alone doesn't look up a code.
struct CodeForm {
  std::string typed, checked;
};

// People paste the whole gift link, too.
std::string code_in(std::string_view typed) {
  const auto fits = [](char32_t character) { return character < 0x80 && text::is_letter_or_digit(character); };
  // Without a slash, rfind gives npos, and npos + 1 wraps to 0, so the whole text is used.
  // "gift/ABCD-1234" becomes "ABCD-1234" and then, without the hyphen, "ABCD1234".
  return text::keep(typed.substr(typed.rfind('/') + 1), fits);
}

void gift_code_row(App& app, Ui& ui, CodeForm& form) {
  constexpr float LEAST_FIELD = 120;
  ui.row([&](Ui& ui) {
    // The field takes what the button leaves: of 400, with a gap of 8 and a button of 100, it gets
    // 292. It never gets less than 120.
    const float width = std::max(ui.available_width() - ui.spacing().x - button_width(ui, "Check Code"), LEAST_FIELD);
    const TextField field{.text = form.typed,
                          .id = Id::of("gift_code"),
                          .label = only_heard("Code"),
                          .hint = std::string_view("WUMP-USWU-MPUS-WUMP"),
                          .width = width};
    const bool is_entered = text_field(ui, field).submitted;
    // The button comes first in the condition because calling it also draws it; the other way
    // round, it would vanish for the pass in which Enter is pressed.
    if (!button(ui, "Check Code").clicked() && !is_entered) return;
    form.checked = code_in(form.typed);
    // A text with nothing usable in it clears the result below instead of sending a request.
    if (!form.checked.empty()) app::reload(app, routes::gift_code(form.checked));
  });
}

void gift_redeem_control(App& app, Ui& ui, const GiftCode& gift, const std::string& code) {
  const auto end = format::unix_ms_of(gift.expires_at);
  // A gift without an expiry date is never over.
  const bool is_over = end && *end < format::now_ms();
  // Expiry outranks redemption: a code both redeemed and past its date reads "Expired". So does
  // one whose uses have reached their maximum, such as 1 of 1.
  if (gift.redeemed && !is_over) return void(description(ui, "Already redeemed"));
  if (is_over || gift.uses >= gift.max_uses) return void(description(ui, "Expired"));
  const auto redeem = routes::redeem_gift_code(code);
  if (!button(ui, "Redeem", {.busy = settings_frame::is_sending(app, redeem)}).clicked()) return;
  settings_frame::send(app, redeem, "Couldn't redeem that code: {e}", [code](App& app) {
    // Looked up again because the record may no longer be loaded when the answer comes. Marking it
    // turns the button into "Already redeemed" without another request.
    if (GiftCode* shown = app::find_loaded(app, routes::gift_code(code))) shown->redeemed = true;
    app::toast(app, "Redeemed! It's on your account now.");
  });
}

Caption gift_name(const std::string& name) {
  return name.empty() ? Caption("Gift") : name;
}

void draw_redeeming(App& app, Ui& ui) {
  auto& form = settings_frame::state<CodeForm>(app);
  gift_code_row(app, ui, form);
  if (form.checked.empty()) return;
  ui.space(12);
  // Returns before the load, so demo mode sends no request for the code.
  if (app.state<app::Session>().demo) return void(description(ui, "You're in demo mode: codes aren't checked."));
  const auto gift = settings_frame::load(app, routes::gift_code(form.checked));
  // Tested before the general failure, since an unknown code deserves its own message rather than
  // a loading error.
  if (gift.error && gift.error->status == 404)
    return void(error_line(ui, "That code isn't valid. Check it and try again."));
  if (not_loaded(ui, gift, {.failure = "Couldn't check that code: {e}"})) return;
  setting_row(ui, gift_name(gift->store_listing.sku.name), gift->subscription_plan.name,
              [&](Ui& ui) { gift_redeem_control(app, ui, *gift, form.checked); });
}

void gifting_badge_grid(App&, Ui& ui) {
  const auto& colours = palette::current();
  for (const auto& [tier, requirement] : GIFTING_BADGE_TIERS) {
    const Rect row = ui.allocate({ui.available_width(), 27}).rect;
    const Vec2 left{row.min.x, row.center().y};
    ui.painter().text(left, LEFT_CENTER, i18n::translate(tier), fonts::medium(15), colours.header_primary);
    // The fixed offset of 140 lines the requirements up as a second column, whatever the length of
    // the tier's name.
    ui.painter().text(left + Vec2{140, 0}, LEFT_CENTER, i18n::translate(requirement), fonts::plain(14),
                      colours.text_muted);
  }
}

void draw_purchased(App& app, Ui& ui) {
  const auto gifts = settings_frame::load(app, routes::purchased_gifts());
  if (not_loaded(ui, gifts)) return;
  if (gifts->empty()) description(ui, "You have no gifts waiting to be given.");
  for (const Gift& gift : *gifts)
    card(ui, [&](Ui& ui) {
      // The plan's name is preferred, then the product's; if both are empty, gift_name falls back
      // to "Gift".
      title_and_note(ui, gift_name(gift.subscription_plan.name.empty() ? gift.sku.name : gift.subscription_plan.name),
                     "Not given yet. You can make its gift link on Discord's website.");
    });
}

constexpr settings_frame::Section SECTIONS[] = {
    {"Redeem Codes", draw_redeeming}, {"The Gifting Badge", gifting_badge_grid}, {"Gifts I Purchased", draw_purchased}};

}

constexpr settings_frame::Page GIFTS_PAGE{
    .key = "GIFTS", .title = "Gift Inventory", .icon = GIFTS, .sections = SECTIONS};

}
