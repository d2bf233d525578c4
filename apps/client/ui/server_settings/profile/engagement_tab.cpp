/*
 * Draws the settings for system messages, default notifications, the inactive channel and the
 * server widget. The first three edit one draft of the server's settings, which is saved as a
 * whole. The widget has a record and a request of its own, so it loads separately and a change
 * there is sent at once, without waiting for the draft. If the widget can't be loaded, the other
 * sections still work.
 */
#include "app/changes.h"
#include "app/pages.h"
#include "discord/routes/guild_settings.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "ui/server_settings/channel_choices.h"
#include "ui/server_settings/guild_record.h"
#include "ui/server_settings/rights.h"
#include "ui/server_settings/tabs.h"
#include "ui/settings_frame/draft.h"
#include "ui/settings_frame/requests.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/label.h"
#include "ui/widgets/load_placeholder.h"
#include "ui/widgets/setting_rows.h"

namespace ui::server_settings {
namespace {

using settings_frame::target;

// The bit is set when the message is not sent, so a flags value of 0 means that all of them are
// sent.
struct SystemMessage {
  const char* text;
  uint64_t suppressed_by;  // a bit of system_channel_flags
};
// In the order shown on the page, which isn't the order of the bits.
constexpr SystemMessage SYSTEM_MESSAGES[] = {
    {"Send a random welcome message when someone joins this server.", 1 << 0},
    {"Prompt members to reply to welcome messages with a sticker.", 1 << 3},
    {"Send a message when someone boosts this server.", 1 << 1},
    {"Send helpful tips for server setup.", 1 << 2},
};

constexpr Choice<uint8_t> NOTIFICATION_LEVELS[] = {{0, "All Messages"}, {1, "Only @mentions"}};

// In seconds, like afk_timeout.
constexpr Choice<uint32_t> AFK_TIMEOUTS[] = {
    {60, "1 minute"}, {300, "5 minutes"}, {900, "15 minutes"}, {1800, "30 minutes"}, {3600, "1 hour"}};

void draw_heading(Ui& ui, const char* title, const char* text) {
  field_label(ui, title);
  description(ui, text);
  ui.space(12);
}

// An empty `channel` stands for `none`, which serves both as a choice and as the placeholder. The
// title also makes the box's id, so two boxes on the page need different titles. The result is
// that of select_box; callers here look at the channel instead.
bool select_channel(App& app, Ui& ui, const char* title, std::optional<Snowflake>& channel, ChannelType type,
                    const char* none) {
  field_label(ui, title);
  return select_box(ui, Id::of(title), channel, channel_choices(app.store(), target(app), {type}, channel, none),
                    {.width = ui.available_width(), .placeholder = none});
}

void draw_system_messages(App& app, Ui& ui, GuildSettings& edited) {
  draw_heading(ui, "SYSTEM MESSAGES", "Configure system event messages sent to your server.");
  // The switch shows the opposite of the bit and works on a local copy, so a change is carried
  // over by flipping the bit. With flags at 8 the sticker prompt is off; switching it on gives 8 ^
  // 8 = 0 and leaves the other messages alone.
  for (const auto& [text, bit] : SYSTEM_MESSAGES)
    if (bool is_sent = !(edited.system_channel_flags & bit); toggle_row(ui, text, is_sent))
      edited.system_channel_flags ^= bit;
  ui.space(8);
  select_channel(app, ui, "SYSTEM MESSAGES CHANNEL", edited.system_channel_id, ChannelType::Text, "No System Messages");
  ui.space(8);
  description(ui, "This is the channel that we send system event messages to.");
}

void draw_notifications(Ui& ui, GuildSettings& edited) {
  draw_heading(ui, "DEFAULT NOTIFICATION SETTINGS",
               "This will determine whether members who have not explicitly set their notification settings receive a "
               "notification for every message sent in this server or not.");
  radio_cards(ui, edited.default_message_notifications, NOTIFICATION_LEVELS);
  ui.space(6);
  description(ui, "We highly recommend setting this to only @mentions for a Community Server.");
}

void draw_afk_settings(App& app, Ui& ui, GuildSettings& edited) {
  constexpr float GAP = 16;
  // Two equal columns with the gap between them, rounded down to whole units: 601 wide gives 292
  // each.
  const float width = std::floor((ui.available_width() - GAP) / 2);
  ui.with_layout({Direction::LeftToRight}, [&](Ui& ui) {
    ui.spacing() = {GAP, 0};
    ui.column([&](Ui& ui) {
      ui.set_width(width);
      select_channel(app, ui, "INACTIVE CHANNEL", edited.afk_channel_id, ChannelType::Voice, "No Inactive Channel");
    });
    ui.column([&](Ui& ui) {
      ui.set_width(width);
      field_label(ui, "INACTIVE TIME-OUT");
      // Shown when the saved time-out isn't one of the choices: 120 seconds reads \"2 minutes\".
      // The division drops a remainder, so 90 reads as 1. The setting itself stays as it is until
      // another choice is picked.
      const std::string unusual = i18n::translate_format("{n} minutes", {{"n", edited.afk_timeout / 60}});
      select_box(ui, Id::of("afk_timeout"), edited.afk_timeout, AFK_TIMEOUTS, {.width = width, .placeholder = unusual});
    });
  });
  ui.space(8);
  description(ui, "Automatically move members to this channel and mute them when they have been idle for longer than "
                  "the inactive time-out. This does not affect browsers.");
}

// Carries the server's id along with the settings, so that put can find the right record even if
// another server's settings are open by then.
struct Widget {
  Snowflake guild;
  WidgetSettings settings;
};

// Swaps the new settings with those shown and returns the old ones, so that putting the returned
// value again undoes the change. If the record isn't loaded, the widget comes back unchanged.
Widget put(App& app, Widget widget, AsOf) {
  if (auto* shown = app::find_loaded(app, routes::widget_settings(widget.guild))) std::swap(*shown, widget.settings);
  return widget;
}

// The request is built from both states, while only the new one is put on the screen.
void change_widget(App& app, Snowflake guild, const WidgetSettings& before, const WidgetSettings& after) {
  app::change(app, routes::change_widget(guild, before, after), Widget{guild, after}, put,
              "Couldn't save the widget settings: {e}");
}

// The row shows a label with the value, but the link copies the bare value.
void draw_copy_row(Ui& ui, const std::string& shown, const std::string& copied) {
  ui.wrapping_row([&](Ui& ui) {
    ui.spacing().x = 8;
    label(ui, shown, fonts::plain(13), palette::current().text_muted);
    if (inline_link(ui, "Copy", fonts::bold(13), palette::current().text_link).clicked()) ui.ctx().copy_text(copied);
  });
  ui.space(6);
}

void draw_widget(App& app, Ui& ui) {
  draw_heading(ui, "SERVER WIDGET",
               "Embed an HTML widget on your website to display your online members, voice channels and invite link.");
  const Snowflake guild = target(app);
  const auto saved = settings_frame::load(app, routes::widget_settings(guild));
  // Returning here leaves out just this section, as it is the last one drawn.
  if (not_loaded(ui, saved, {.failure = "Couldn't load the widget settings: {e}"})) return;

  // The controls edit a copy, and the comparison with `saved` at the end finds what changed in
  // this frame.
  WidgetSettings widget = *saved;
  toggle_row(ui, "Enable Server Widget", widget.enabled);
  description(ui, "By enabling the widget, your server profile will be visible to others outside your server members.");
  // Looks at the copy, so the rows appear in the same frame in which the widget is switched on.
  if (widget.enabled) {
    ui.space(12);
    select_channel(app, ui, "INVITE CHANNEL", widget.channel_id, ChannelType::Text, "No Invite");
    ui.space(12);
    const std::string id = to_string(guild), address = routes::widget_json_address(guild);
    draw_copy_row(ui, i18n::translate_format("Server ID  {id}", {{"id", id}}), id);
    draw_copy_row(ui, i18n::translate_format("JSON API  {api}", {{"api", address}}), address);
  }
  // Runs after drawing, so the server and both states are captured by value. Once the new settings
  // have been put into the loaded record, the two are equal again and nothing more is sent.
  if (widget.enabled != saved->enabled || widget.channel_id != saved->channel_id)
    app.later([=, before = *saved](App& app) { change_widget(app, guild, before, widget); });
}

void draw_engagement_tab(App& app, Ui& ui) {
  page_title(ui, "Engagement");
  description(ui, "Manage settings that help keep your server active.");
  ui.space(20);
  const auto saved = load_guild_settings(app);
  if (not_loaded(ui, saved)) return;
  // All three sections get this same draft, so edits in one are kept along with edits in another.
  GuildSettings& edited = settings_frame::draft(app, *saved, save_guild_settings, merge_guild_settings);

  draw_system_messages(app, ui, edited);
  separator(ui);
  draw_notifications(ui, edited);
  separator(ui);
  draw_afk_settings(app, ui, edited);
  separator(ui);
  draw_widget(app, ui);
}

}

constexpr settings_frame::Page ENGAGEMENT_TAB{
    .key = "ENGAGEMENT", .title = "Engagement", .is_allowed = has_any<MANAGE_GUILD>, .draw = draw_engagement_tab};

}
