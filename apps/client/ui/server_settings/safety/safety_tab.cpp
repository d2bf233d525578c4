/*
 * Builds the moderation page out of four sections, all drawn from one loaded copy of the guild's
 * settings. The verification level, the media filter and the alerts go through
 * change_guild_settings, while the two-factor switch has its own route and keeps its own error and
 * sending state in MfaChange. Nothing is drafted: a click sends its change, and later frames show
 * whatever the loaded settings then hold.
 */
#include "app/pages.h"
#include "app/toasts.h"
#include "base/text/characters.h"
#include "discord/addresses.h"
#include "discord/model/error_code.h"
#include "discord/model/guild_features.h"
#include "discord/model/lenient.h"
#include "discord/routes/guild_safety.h"
#include "discord/routes/guild_settings.h"
#include "text/format/service_labels.h"
#include "ui/server_settings/guild_record.h"
#include "ui/server_settings/headings.h"
#include "ui/server_settings/option_cards.h"
#include "ui/server_settings/rights.h"
#include "ui/server_settings/safety/safety_sections.h"
#include "ui/server_settings/tabs.h"
#include "ui/settings_frame/requests.h"
#include "ui/widgets/error_line.h"
#include "ui/widgets/label.h"
#include "ui/widgets/load_placeholder.h"
#include "ui/widgets/setting_rows.h"
#include "ui/widgets/tooltips.h"

namespace ui::server_settings {
namespace {

using settings_frame::state, settings_frame::target;

// By level, from 0.
constexpr Option VERIFICATION_LEVELS[] = {
    {"No Verification", "Unrestricted"},
    {"Low", "Must have a verified email on their Discord account."},
    {"Medium", "Must also be registered on Discord for longer than 5 minutes."},
    {"High", "Must also be a member of this server for longer than 10 minutes."},
    {"Highest", "Must have a verified phone on their Discord account."},
};

// Page state of the two-factor switch. error holds the last refusal and is empty when there is
// none; opening tells whether a request is still under way.
struct MfaChange {
  std::string error;
  Opening opening;
};

void draw_verification_levels(App& app, Ui& ui, const GuildSettings& guild) {
  subsection_title(ui, "Verification Level");
  description(ui, "Members of the server must meet the following criteria before they can send messages in text "
                  "channels or initiate a direct message conversation. If a member has an assigned role and server "
                  "onboarding is not enabled, this does not apply. We recommend setting a verification level for a "
                  "Community Server.");
  ui.space(12);
  const bool is_free = !is_changing_guild(app);
  // Option is copied on purpose, since enabled is set on it and the table is constant. level
  // counts along with the table, so High is sent as 3; the order of the entries is therefore part
  // of the protocol.
  for (uint8_t level = 0; Option option : VERIFICATION_LEVELS) {
    // Only communities have a lower bound. Their cards below it stay visible but disabled, with a
    // tooltip that gives the reason.
    const bool is_too_low = level < VERIFIED_EMAIL_LEVEL && has_feature(guild, feature::COMMUNITY);
    option.enabled = is_free && !is_too_low;
    const Response card = radio_card(ui, option, level == guild.verification_level);
    if (is_too_low) tooltip(card, "Community servers need a verification level of at least Low.");
    // A click on the level already in force sends nothing.
    if (card.clicked() && level != guild.verification_level)
      change_guild_settings(app, [&](GuildSettings& edited) { edited.verification_level = level; });
    ++level;
  }
}

std::string mfa_failure_text(const app::ApiError& error) {
  const std::string words = text::lower(error.text);
  // The error code is enough by itself. The words are a fallback for refusals with another code,
  // and are matched in lower case, so "Two-Factor" counts too.
  const bool wants_code = error.code == error_code::MFA_REQUIRED || words.contains("two factor") ||
                          words.contains("two-factor") || words.contains("mfa");
  if (!wants_code)
    return i18n::translate_format("Couldn't change the 2FA requirement: {e}", {{"e", format::cause(error.text)}});
  return i18n::translate_format(
      "Discord wants your two-factor code to change this, which TalVerno can't ask for yet. Change it on {site}. ({e})",
      {{"site", discord::addresses::WEB_HOST}, {"e", format::cause(error.text)}});
}

void send_mfa_level(App& app, uint8_t level) {
  // Drops the error of an earlier try, so that it doesn't stand under the switch during the new
  // one.
  state<MfaChange>(app) = {};
  // The guild is captured by value, because target(app) may name another server when the answer
  // comes.
  const auto answered = [level, guild = target(app)](App& app, MfaChange* change,
                                                     const ApiResult<json::Value>& answer) {
    const std::string error = answer ? std::string() : mfa_failure_text(answer.error());
    // The form can be null by now. The toast below needs no form, so a refusal is still told.
    if (change) change->error = error;
    // Leaving here keeps the loaded mfa_level as it was, so the switch shows its old position
    // again in the next frame.
    if (!answer) return app::toast_error(app, error);
    // Looked up anew, since the settings may no longer be loaded. The level in the answer wins;
    // the one that was sent is used if the answer has no usable number.
    if (GuildSettings* loaded = app::find_loaded(app, routes::guild_settings(guild)))
      loaded->mfa_level = uint8_t(taken<uint64_t>((*answer)["level"]).value_or(level));
  };
  app::request(app, routes::set_mfa_level(target(app), level),
               app::for_form(app, settings_frame::form_of_page<MfaChange>, answered));
}

void draw_mfa_switch(App& app, Ui& ui, const GuildSettings& guild) {
  const MfaChange& change = state<MfaChange>(app);
  bool is_required = guild.mfa_level == 1;
  // toggle_row flips is_required before the call below, which passes it on as level 0 or 1. The
  // switch is free only for the owner, and only while no earlier request is being sent.
  if (toggle_row(ui, "Require 2FA for moderator actions", is_required,
                 "Moderators must have two-factor authentication enabled to ban, kick or time-out members and delete "
                 "messages. Only the server owner can change this setting if they have 2FA enabled.",
                 is_owner(app.store(), target(app)) && !change.opening.is_sending()))
    send_mfa_level(app, is_required);
  if (!change.error.empty()) error_line(ui, change.error, 13);
}

void draw_safety_tab(App& app, Ui& ui) {
  page_title(ui, "Safety Setup");
  const auto guild = load_guild_settings(app);
  // The sections take a reference to the settings, so *guild may be read only after this check.
  if (not_loaded(ui, guild)) return;
  draw_verification_levels(app, ui, *guild);
  separator(ui);
  draw_mfa_switch(app, ui, *guild);
  separator(ui);
  draw_content_filter_section(app, ui, *guild);
  separator(ui);
  draw_activity_alerts_section(app, ui, *guild);
}

}

// tabs.h declares this extern. Without that declaration in view, a constexpr object at namespace
// scope would have internal linkage and tabs.cpp couldn't link to it.
constexpr settings_frame::Page SAFETY_TAB{
    .key = "MODERATION", .title = "Safety Setup", .is_allowed = has_any<MANAGE_GUILD>, .draw = draw_safety_tab};

}
