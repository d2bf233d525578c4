/*
 * Draws the media filter choice and the activity alert controls from loaded guild settings, and
 * sends a change as soon as it is made. In each frame a stored value is copied into a local, a
 * widget may alter that copy, and an edit goes to change_guild_settings only if the copy was
 * altered. While is_changing_guild is true the inputs are disabled, in both sections alike.
 */
#include "ui/server_settings/safety/safety_sections.h"

#include "discord/model/guild_features.h"
#include "ui/server_settings/channel_choices.h"
#include "ui/server_settings/guild_record.h"
#include "ui/server_settings/headings.h"
#include "ui/settings_frame/page.h"
#include "ui/widgets/label.h"
#include "ui/widgets/setting_rows.h"

namespace ui::server_settings {
namespace {

constexpr Choice<uint8_t> CONTENT_FILTERS[] = {
    {0, "Do not filter"},
    {1, "Filter messages from server members without roles"},
    {FILTER_ALL_MEMBERS, "Filter messages from all members"},
};

}

void draw_content_filter_section(App& app, Ui& ui, const GuildSettings& guild) {
  subsection_title(ui, "Sensitive content filters");
  description(ui, "Choose if server members can share image-based media detected by Discord's sensitive content "
                  "filters. This setting will apply to channels that are not age-restricted.");
  ui.space(12);
  ui.enabled_if(!is_changing_guild(app), [&](Ui& ui) {
    // The card that is picked lands in the local filter, and the lambda carries it into the edited
    // settings; guild itself is const here.
    if (uint8_t filter = guild.explicit_content_filter; radio_cards<uint8_t>(ui, filter, CONTENT_FILTERS))
      change_guild_settings(app, [&](GuildSettings& edited) { edited.explicit_content_filter = filter; });
  });
}

void draw_activity_alerts_section(App& app, Ui& ui, const GuildSettings& guild) {
  const bool is_free = !is_changing_guild(app);
  std::optional<Snowflake> channel = guild.safety_alerts_channel_id;
  // The first operand also makes the switch show as off when the features say on but no channel is
  // set.
  bool are_on = channel && raid_alerts_enabled(guild);  // without a channel, the service still says that they are on
  if (toggle_row(ui, "Activity Alerts", are_on,
                 "Receive notifications for DM or join activity that exceeds usual numbers for your server. Each "
                 "notification will contain information about the activity, including time period and approximate "
                 "number of joins or DMs.",
                 is_free && channel))
    change_guild_settings(app, [&](GuildSettings& edited) { set_raid_alerts(edited, are_on); });
  if (!channel) {
    description(ui, "Select a channel to turn on Activity Alerts.");
    ui.space(12);
  }

  field_label(ui, "SAFETY NOTIFICATIONS CHANNEL");
  select_box(
      ui, Id::of("safety_alerts_channel"), channel,
      channel_choices(app.store(), settings_frame::target(app), {ChannelType::Text}, channel, "Select a channel"),
      {.placeholder = "Select a channel", .enabled = is_free});
  // select_box reports a pick only through channel, so it is compared with the stored id. Picking
  // the same channel again sends nothing.
  if (channel != guild.safety_alerts_channel_id)
    change_guild_settings(app, [&](GuildSettings& edited) {
      edited.safety_alerts_channel_id = channel;
      // Both fields travel in one edit. A picked channel turns the alerts on, and the empty choice
      // leaves nullopt, which turns them off.
      set_raid_alerts(edited, channel.has_value());
    });
  ui.space(8);
  description(ui, "Anyone with access to this text channel will be able to see the notifications.");
}

}
