/*
 * Turns clicks on the boosts page into requests to Discord and feeds the answers back into the
 * page. Toggling a perk and applying a Boost are queued with app.later, so they run once the
 * drawing code is done with its catalogue. PendingRequests marks a request that is under way; its
 * answer clears the flag, then updates the loaded lists, the dialog and the toasts. The open
 * dialog is plain state in BoostDialog, which show_dialog and show_level_dialog rewrite as a
 * whole.
 */
#include "ui/boosts/actions.h"

#include <string>
#include <utility>

#include "app/pages.h"
#include "app/toasts.h"
#include "app/wishes/settings.h"
#include "discord/routes/billing.h"
#include "discord/routes/boosts.h"
#include "text/format/service_labels.h"

namespace ui::boosts {
namespace {

// What a deferred request needs, copied out of the catalogue, which lasts only one frame. The
// title is an owned string because perk_title returns a view.
struct Toggle {
  Snowflake guild, sku;
  std::string title;
  bool is_enabling = false;
};

// The loaded list changes at once. Otherwise the card would offer the same again until the new list is loaded.
void note_toggled(App& app, const Toggle& toggle) {
  const auto route = routes::unlocked_powerups(toggle.guild);
  if (auto* unlocked = app::find_loaded(app, route)) {
    // A perk added here has a default end until the reload below brings the real one. If it is
    // already listed, try_emplace leaves its end alone.
    if (toggle.is_enabling)
      unlocked->ends_at.try_emplace(toggle.sku);
    else
      unlocked->ends_at.erase(toggle.sku);
  }
  app::reload(app, route);
}

void take_toggle_answer(App& app, const Toggle& toggle, const BoostDialog* dialog, const ApiResult<void>& answer) {
  // Cleared before the failure check, or one failed answer would block later toggles.
  app.state<PendingRequests>().is_toggling = false;
  if (!answer) {
    const char* failure =
        toggle.is_enabling ? "Discord didn't enable {title}: {e}" : "Discord didn't disable {title}: {e}";
    return app::toast_error(
        app, i18n::translate_format(failure, {{"title", toggle.title}, {"e", format::cause(answer.error().text)}}));
  }
  note_toggled(app, toggle);
  if (dialog) show_dialog(app, toggle.is_enabling ? Dialog::Enabled : Dialog::None, toggle.sku);
  if (!toggle.is_enabling)
    app::toast(
        app, i18n::translate_format("{title} is disabled. Its Boosts are available again.", {{"title", toggle.title}}));
}

void toggle_perk(App& app, const BoostCatalogue& catalogue, const PowerUp& perk, bool is_enabling) {
  app.later([toggle = Toggle{catalogue.guild.id, perk.sku_id, std::string(perk_title(perk)), is_enabling}](App& app) {
    // Sets the flag and tests its old value in one step: of two clicks queued in one frame, the
    // first finds false and sends, the second finds true and stops. disable_perk relies on this,
    // as it makes no such check itself.
    if (std::exchange(app.state<PendingRequests>().is_toggling, true)) return;
    const auto route = toggle.is_enabling ? routes::enable_powerup : routes::disable_powerup;
    const auto answered = [toggle](App& app, const BoostDialog* dialog, const ApiResult<void>& answer) {
      take_toggle_answer(app, toggle, dialog, answer);
    };
    app::request(app, route(toggle.guild, toggle.sku), app::for_form<BoostDialog>(app, answered));
  });
}

constexpr char APPLY_FAILURE[] = "Discord didn't apply the Boost: {e}";
constexpr char APPLIED[] = "Boosted! Thanks for supporting this server.";

void take_apply_answer(App& app, Snowflake guild, const BoostDialog* dialog, const ApiResult<void>& answer) {
  app.state<PendingRequests>().is_applying = false;
  if (app::failed(app, answer, APPLY_FAILURE)) return;
  if (dialog) show_dialog(app, Dialog::None);
  // One slot is now used, so the loaded slots are dropped, and the server's boosts are loaded
  // again to list the new one.
  app::forget(app, routes::boost_slots());
  app::reload(app, routes::guild_boosts(guild));
  app::toast(app, APPLIED);
}

const char* settings_tab_of(Snowflake perk) {
  if (perk == sku::ROLE_STYLES) return "ROLES";
  return perk == sku::SERVER_TAG || is_badge_pack(perk) ? "TAG" : "";
}

}

void show_dialog(App& app, Dialog kind, Snowflake sku) {
  auto& dialog = app.state<BoostDialog>();
  // Only the guild is carried over. Level and opening fall back to their defaults, so nothing of
  // the previous dialog remains.
  dialog = {dialog.guild, kind, sku};
}

void show_level_dialog(App& app, size_t index) {
  auto& dialog = app.state<BoostDialog>();
  dialog = {.guild = dialog.guild, .kind = Dialog::Level, .level = index};
}

void enable_perk(App& app, const BoostCatalogue& catalogue, const PowerUp& perk) {
  if (!catalogue.can_manage || app.state<PendingRequests>().is_toggling) return;
  // With 2 boosts available, a perk of price 3 opens the NotEnough dialog and sends nothing; with
  // 3 it goes through.
  if (available_boosts(catalogue) < perk.boost_price) return show_dialog(app, Dialog::NotEnough, perk.sku_id);
  toggle_perk(app, catalogue, perk, true);
}

void disable_perk(App& app, const BoostCatalogue& catalogue, const PowerUp& perk) {
  if (catalogue.can_manage) toggle_perk(app, catalogue, perk, false);
}

void open_perk_settings(App& app, Snowflake guild, Snowflake sku) {
  show_dialog(app, Dialog::None);
  app.later(wishes::OpenServerSettings{guild, settings_tab_of(sku)});
}

void open_apply_dialog(App& app) {
  // Dropped so that the dialog looks the slots up anew, since a cooldown may have ended or a Boost
  // been bought meanwhile.
  app::forget(app, routes::boost_slots());
  app.later([](App& app) { show_dialog(app, Dialog::Apply); });
}

void apply_boost(App& app, Snowflake guild, Snowflake slot) {
  app.later([=](App& app) {
    // The dialog's Boost button is disabled while this is set, until take_apply_answer clears it.
    app.state<PendingRequests>().is_applying = true;
    auto answered =
        app::for_form<BoostDialog>(app, [guild](App& app, const BoostDialog* dialog, const ApiResult<void>& answer) {
          take_apply_answer(app, guild, dialog, answer);
        });
    answered.afterwards = app::toast_for(APPLY_FAILURE, APPLIED).afterwards;  // else the user might boost again
    app::request(app, routes::apply_boost(guild, slot), std::move(answered));
  });
}

}
