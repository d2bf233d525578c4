#include <array>
#include <vector>

#include "app/forms.h"
#include "app/toasts.h"
#include "discord/routes/guilds.h"
#include "store/guilds.h"
#include "text/format/local_time.h"
#include "toolkit/groups.h"
#include "ui/guild_menu/dialogs.h"
#include "ui/widgets/check_boxes.h"
#include "ui/widgets/choices.h"
#include "ui/widgets/label.h"
#include "ui/widgets/load_placeholder.h"
#include "ui/widgets/modal.h"
#include "ui/widgets/setting_rows.h"

namespace ui::guild_menu {
namespace {

struct SecurityActions {
  std::optional<Snowflake> guild;
  std::optional<routes::IncidentActions> actions;  // none until the server's record is there
  Opening opening{};
};

constexpr const char* RAID_REASONS[] = {"Spamming channels", "Spamming DMs", "Spamming mentions",
                                        "Nothing yet, but suspicious new members",
                                        "Changing server and channel settings"};

struct RaidReport {
  std::optional<Snowflake> guild;
  std::array<bool, std::size(RAID_REASONS)> chosen{};  // the service doesn't ask for them
};

bool lies_ahead(const json::Value& timestamp) {
  return format::unix_ms_of(timestamp.text()).value_or(0) > format::now_ms();
}

routes::IncidentActions in_force(const Guild& guild, const json::Value& incidents) {
  return {.pause_invites = lies_ahead(incidents["invites_disabled_until"]) || has_feature(guild, "INVITES_DISABLED"),
          .pause_dms = lies_ahead(incidents["dms_disabled_until"]),
          .hours = 2};
}

void draw_actions(Ui& ui, const Guild& guild, routes::IncidentActions& actions) {
  std::vector<Choice<uint32_t>> durations{{1, "1 hour"}};
  for (const uint32_t hours : {2, 4, 6, 12, 24})
    durations.push_back({hours, i18n::translate_format("{h} hours", {{"h", std::to_string(hours)}})});
  ui.spacing().y = 10;
  name_next(ui, i18n::translate("Duration"));
  select_box<uint32_t>(ui, Id::of("security_hours"), actions.hours, durations, {.width = ui.available_width()});
  if (has_feature(guild, "INVITES_DISABLED"))
    description(ui, "Invites to this server are currently permanently disabled.");
  toggle_row(ui, "Pause Invites", actions.pause_invites,
             "Temporarily stop new members from joining this server via invite or vanity links.");
  toggle_row(ui, "Pause DMs", actions.pause_dms,
             "Temporarily stop new direct messages from being sent between members in your server. Friends can still "
             "DM each other, moderators can still DM members and your Apps can still DM members.");
}

void save(App& app) {
  const auto& dialog = app.state<SecurityActions>();
  if (!dialog.guild || !dialog.actions) return;
  const std::string until = format::timestamp_of(format::now_ms() + int64_t(dialog.actions->hours) * 3'600'000);
  app::send<SecurityActions>(app, routes::take_incident_actions(*dialog.guild, *dialog.actions, until),
                             [](App& app, SecurityActions* dialog, const ApiResult<void>& answer) {
                               if (!app::failed(app, answer, "Couldn't save the security actions: {e}") && dialog)
                                 *dialog = {};
                             });
}

void report_raid(App& app, Snowflake guild, const json::Value* record) {
  const auto has_channel = [&](const char* key) { return (*record)[key].kind() == json::Kind::Text; };
  // The service posts the report to one of these channels; without either there is nothing to send.
  if (record && !has_channel("safety_alerts_channel_id") && !has_channel("public_updates_channel_id"))
    return app::toast(app, "Raid report submitted");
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
  if (!record)
    dialog.actions.reset();
  else if (!dialog.actions)
    dialog.actions = in_force(*guild, (*record.value)["incidents_data"]);
  const modal::Dialog look{.id = "security_actions",
                           .title = "Security Actions",
                           .confirm = "Save",
                           .width = 488,
                           .has_close_button = true,
                           .enabled = dialog.actions.has_value(),
                           .opening = &dialog.opening,
                           .dim = modal::LIGHT_DIM};
  const auto answer = modal::show(ctx, look, [&](Ui& ui) {
    if (!not_loaded(ui, record)) draw_actions(ui, *guild, *dialog.actions);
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
