#include <array>
#include <vector>

#include "app/forms.h"
#include "app/pages.h"
#include "app/toasts.h"
#include "discord/api/service_clock.h"
#include "discord/model/guild_features.h"
#include "discord/model/lenient.h"
#include "discord/routes/guild_settings.h"
#include "discord/routes/guilds.h"
#include "store/guilds.h"
#include "text/format/durations.h"
#include "text/format/local_time.h"
#include "text/format/time_texts.h"
#include "ui/guild_menu/dialogs.h"
#include "ui/widgets/check_boxes.h"
#include "ui/widgets/choices.h"
#include "ui/widgets/label.h"
#include "ui/widgets/load_placeholder.h"
#include "ui/widgets/modal.h"
#include "ui/widgets/setting_rows.h"

namespace ui::guild_menu {
namespace {

constexpr const char *INVITES_UNTIL = "invites_disabled_until", *DMS_UNTIL = "dms_disabled_until",
                     *INVITES_DISABLED = "INVITES_DISABLED";

struct Pauses {
  bool invites = false, dms = false;
  uint32_t hours = 2;
};

struct SecurityActions {
  std::optional<Snowflake> guild;
  std::optional<Pauses> before{}, edited{};  // none until the server's record is there
  Opening opening{};
};

constexpr const char* RAID_REASONS[] = {"Spamming channels", "Spamming DMs", "Spamming mentions",
                                        "Nothing yet, but suspicious new members",
                                        "Changing server and channel settings"};

struct RaidReport {
  std::optional<Snowflake> guild;
  std::array<bool, std::size(RAID_REASONS)> chosen{};  // not sent: the service doesn't ask for them
};

int64_t ms_until(const json::Value& timestamp) {
  return format::unix_ms_of(timestamp.text()).value_or(0) - int64_t(discord::http::service_now_ms());
}

Pauses in_force(const Guild& guild, const json::Value& incidents) {
  return {.invites = ms_until(incidents[INVITES_UNTIL]) > 0 || has_feature(guild, INVITES_DISABLED),
          .dms = ms_until(incidents[DMS_UNTIL]) > 0};
}

// A pause that the user neither switched nor prolonged may be another moderator's, and is left alone.
routes::IncidentActions changed_actions(const Pauses& before, const Pauses& edited) {
  const bool is_switched = before.invites != edited.invites || before.dms != edited.dms;
  const bool is_prolonged = !is_switched && before.hours != edited.hours;
  const std::string end = format::timestamp_of(discord::http::service_now_ms() + edited.hours * 3'600'000);
  const auto change = [&](bool was_on, bool is_on) -> std::optional<std::string> {
    if (was_on == is_on && !(is_on && is_prolonged)) return {};
    return is_on ? end : "";
  };
  routes::IncidentActions changes{.pause_invites_until = change(before.invites, edited.invites),
                                  .pause_dms_until = change(before.dms, edited.dms)};
  if (changes.pause_invites_until == end || changes.pause_dms_until == end) changes.hours = edited.hours;
  return changes;
}

// What the pause does, and when the running one ends.
Caption explained(const char* text, const json::Value& until) {
  const int64_t left = ms_until(until);
  if (left <= 0) return text;
  return std::string(i18n::translate(text)) + '\n' +
         i18n::translate_format("Ends {when}", {{"when", format::relative_time(left / 1000)}});
}

void draw_actions(Ui& ui, const json::Value& incidents, bool has_disabled_invites, Pauses& actions) {
  std::vector<Choice<uint32_t>> durations{{1, "1 hour"}};
  for (const uint32_t hours : {2, 4, 6, 12, 24})
    durations.push_back({hours, i18n::translate_format("{h} hours", {{"h", std::to_string(hours)}})});
  ui.spacing() = {};
  name_next(ui, i18n::translate("Duration"));
  select_box<uint32_t>(ui, Id::of("security_hours"), actions.hours, durations, {.width = ui.available_width()});
  ui.space(20);
  if (has_disabled_invites) {
    description(ui, "Invites to this server are currently permanently disabled.");
    ui.space(12);
  }
  toggle_row(ui, "Pause Invites", actions.invites,
             explained("Temporarily stop new members from joining this server via invite or vanity links.",
                       incidents[INVITES_UNTIL]));
  ui.space(10);
  toggle_row(ui, "Pause DMs", actions.dms,
             explained("Temporarily stop new direct messages from being sent between members in your server. Friends "
                       "can still DM each other, moderators can still DM members and your Apps can still DM members.",
                       incidents[DMS_UNTIL]));
}

// Invites that are paused without an end are a feature flag of the server.
void end_lasting_pause(App& app, Snowflake guild) {
  const json::Value* record = app::find_loaded(app, routes::guild(guild));
  const auto before = record ? discord::model::taken<discord::model::GuildSettings>(*record) : std::nullopt;
  if (!before || !has_feature(*before, INVITES_DISABLED)) return;
  discord::model::GuildSettings after = *before;
  discord::model::set_feature(after, INVITES_DISABLED, false);
  app::request(app, routes::change_guild(guild, *before, after), "Couldn't save the security actions: {e}");
}

void save(App& app) {
  const auto& dialog = app.state<SecurityActions>();
  if (!dialog.guild || !dialog.edited) return;
  if (dialog.before->invites && !dialog.edited->invites) end_lasting_pause(app, *dialog.guild);
  const routes::IncidentActions changes = changed_actions(*dialog.before, *dialog.edited);
  app::send<SecurityActions>(app, routes::take_incident_actions(*dialog.guild, changes),
                             [](App& app, SecurityActions* dialog, const ApiResult<void>& answer) {
                               if (!app::failed(app, answer, "Couldn't save the security actions: {e}") && dialog)
                                 *dialog = {};
                             });
}

void report_raid(App& app, Snowflake guild, const json::Value* record) {
  const auto has_channel = [&](const char* key) { return (*record)[key].kind() == json::Kind::Text; };
  // The service posts the report to one of these channels; without either there is nothing to send.
  if (record && !has_channel("safety_alerts_channel_id") && !has_channel("public_updates_channel_id"))
    return app::toast_error(app, "Nothing was reported: this server has no channel for Activity Alerts.");
  app::request(app, routes::report_raid(guild), [](App& app, const ApiResult<void>& answer) {
    if (!app::failed(app, answer, "Couldn't report the raid: {e}")) app::toast(app, "Raid report submitted");
  });
}

}

void open_security_actions(App& app, Snowflake guild) {
  app::forget(app, routes::guild(guild));
  app.state<SecurityActions>() = {.guild = guild};
}

void draw_security_actions(App& app, Context& ctx) {
  auto& dialog = app.state<SecurityActions>();
  const Guild* guild = dialog.guild ? store::guild(app.store(), *dialog.guild) : nullptr;
  if (!guild) return dialog.guild.reset();
  const auto record = app::load(app, routes::guild(guild->id));
  if (record && !dialog.edited) dialog.before = dialog.edited = in_force(*guild, (*record)["incidents_data"]);
  const modal::Dialog look{.id = "security_actions",
                           .title = "Security Actions",
                           .confirm = "Save",
                           .width = 488,
                           .has_close_button = true,
                           .enabled = dialog.edited.has_value(),
                           .opening = &dialog.opening,
                           .dim = modal::LIGHT_DIM};
  const auto answer = modal::show(ctx, look, [&](Ui& ui) {
    if (!not_loaded(ui, record))
      draw_actions(ui, (*record)["incidents_data"], has_feature(*guild, INVITES_DISABLED), *dialog.edited);
  });
  if (answer == modal::Confirmed) app.later(save);
  if (answer == modal::Dismissed) dialog = {};
}

void open_raid_report(App& app, Snowflake guild) {
  app.state<RaidReport>() = {.guild = guild};
}

void draw_raid_report(App& app, Context& ctx) {
  auto& dialog = app.state<RaidReport>();
  if (!dialog.guild || !store::guild(app.store(), *dialog.guild)) return dialog.guild.reset();
  const auto record = app::load(app, routes::guild(*dialog.guild));
  const modal::Dialog look{.id = "raid_report",
                           .title = "Report a Raid",
                           .confirm = "Submit",
                           .width = 488,
                           .has_close_button = true,
                           .subtitle =
                               "Which behaviour best describes how this raid is currently disrupting your server?",
                           .dim = modal::LIGHT_DIM};
  const auto answer = modal::show(ctx, look, [&](Ui& ui) {
    ui.spacing().y = 16;
    for (size_t i = 0; i < dialog.chosen.size(); ++i) check_box(ui, dialog.chosen[i], RAID_REASONS[i]);
  });
  if (answer == modal::Confirmed) report_raid(app, *dialog.guild, record.value);
  if (answer != modal::Open) dialog = {};
}

}
