#include <algorithm>
#include <vector>

#include "app/settings/notification_settings.h"
#include "store/channels.h"
#include "store/guilds.h"
#include "store/notification_settings.h"
#include "store/permissions.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "text/format/service_labels.h"
#include "text/format/time_texts.h"
#include "ui/guild_menu/dialogs.h"
#include "ui/guild_menu/notification_choices.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/check_boxes.h"
#include "ui/widgets/choices.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/fitted_caption.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/label.h"
#include "ui/widgets/modal.h"
#include "ui/widgets/setting_rows.h"

namespace ui::guild_menu {
namespace {

using discord::routes::ChannelNotificationChanges;
using Labelled = std::vector<std::pair<std::string, Snowflake>>;

struct NotificationSettings {
  std::optional<Snowflake> guild;
};

class Content {
 public:
  Content(App& app, Ui& ui, const Guild& guild)
      : app_(app), ui_(ui), guild_(guild), settings_(store::guild_notifications(app.store(), guild.id)) {}

  void draw() {
    ui_.spacing().y = 6;
    draw_mute();
    separator(ui_, 8);
    draw_level();
    separator(ui_, 8);
    for (const Switch& row : SWITCHES)
      if (bool on = row.is_on(settings_);
          toggle_row(ui_, row.name, on, row.description ? Caption(row.description) : Caption()))
        change(row.set(on));
    separator(ui_, 8);
    draw_overrides();
  }

 private:
  static constexpr float COLUMN = 64, REMOVE_COLUMN = 28;

  void change(GuildNotificationChanges changes) {
    app_.later([guild = guild_.id, changes](App& app) { app::change_server_notifications(app, guild, changes); });
  }

  void change(Snowflake channel, ChannelNotificationChanges changes) {
    change({.channels = {{channel, std::move(changes)}}});
  }

  void draw_heading(const Caption& text) { label(ui_, text, fonts::bold(16), palette::current().header_primary); }

  void draw_mute() {
    const bool was_muted = store::guild_muted(app_.store(), guild_.id);
    if (bool muted = was_muted; toggle_row(
            ui_, i18n::translate_format("Mute {name}", {{"name", guild_.name}}), muted,
            "Muting a server prevents unread indicators and notifications from appearing unless you are mentioned."))
      change({.mute = muted ? mute_for(FOR_GOOD) : Mute{}});
    if (!was_muted) return;
    field_label(ui_, "Mute duration");
    std::vector<Choice<int64_t>> times;
    for (const MuteTime& time : MUTE_TIMES) times.push_back({time.seconds, time.name});
    const std::string until = format::muted_until(settings_.muted_until);
    const SelectLook look{.width = ui_.available_width(),
                          .placeholder = until.empty() ? Caption("Until I turn it back on") : Caption(until)};
    if (int64_t seconds = 0; select_box<int64_t>(ui_, Id::of("mute_duration"), seconds, times, look))
      change({.mute = mute_for(seconds)});
  }

  void draw_level() {
    draw_heading("Server Notification Settings");
    std::vector<Choice<uint8_t>> levels;
    for (const Level& level : LEVELS) levels.push_back({level.value, level.name});
    const uint8_t current = store::guild_notification_level(app_.store(), guild_.id);
    if (uint8_t level = current; radio_rows<uint8_t>(ui_, level, levels) && level != current) change({.level = level});
  }

  Labelled channels(bool overridden) const {
    Labelled found;
    const auto all = app_.store()->guild_channels.find(guild_.id);
    if (all == app_.store()->guild_channels.end()) return found;
    for (const Snowflake id : all->second) {
      const Channel* channel = store::channel(app_.store(), id);
      const auto& own = store::channel_notifications(app_.store(), id);
      if (!channel || (own.level || own.muted) != overridden) continue;
      if (!overridden && (is_thread(channel->type) || !store::can_view_channel(app_.store(), id))) continue;
      found.emplace_back(format::channel_label(channel->type, channel->name), id);
    }
    std::ranges::sort(found);
    return found;
  }

  void draw_overrides() {
    draw_heading("Notification Overrides");
    description(ui_, "Add a channel to override its default notification settings");
    std::vector<Choice<Snowflake>> candidates;
    for (const auto& [name, id] : channels(false)) candidates.push_back({id, name});
    const SelectLook look{.width = ui_.available_width(), .placeholder = "Select a channel or category…"};
    if (Snowflake chosen{}; select_box<Snowflake>(ui_, Id::of("notification_override"), chosen, candidates, look))
      change(chosen, {.level = store::guild_notification_level(app_.store(), guild_.id)});

    const Labelled rows = channels(true);
    if (!rows.empty()) draw_column_titles();
    for (const auto& [name, id] : rows) draw_override(name, id);
  }

  static Vec2 cell(const Rect& row, size_t column) {
    return {row.max.x - REMOVE_COLUMN - (3.5f - float(column)) * COLUMN, row.center().y};
  }

  void draw_column_titles() {
    const Rect row = ui_.allocate({ui_.available_width(), 28}).rect;
    const Colour colour = palette::current().text_muted;
    paint_fitted_caption(ui_, {row.min.x, row.center().y}, LEFT_CENTER, i18n::translate("Channel or Category"),
                         fonts::bold(12), colour, row.width() - 4 * COLUMN - REMOVE_COLUMN);
    for (size_t column = 0; const char* title : {"Every Message", "Mentions", "Nothing", "Mute the Notifications"})
      paint_fitted_caption(ui_, cell(row, column++), CENTER, i18n::translate(title), fonts::bold(12), colour,
                           COLUMN - 2);
  }

  void draw_override(const std::string& name, Snowflake id) {
    const auto& own = store::channel_notifications(app_.store(), id);
    const Rect row = ui_.allocate({ui_.available_width(), 28}).rect;
    paint_line(ui_, {row.min.x, row.center().y}, name, fonts::plain(14), palette::current().header_primary,
               row.width() - 4 * COLUMN - REMOVE_COLUMN);
    const auto is_clicked = [&](size_t column, WidgetNode::Kind kind, const char* title, bool on) {
      const Response spot =
          ui_.interact(Rect::around(cell(row, column), {24, 24}), Id::of("override", id).with(title), Sense::clicks());
      spot.hand().describe(kind, name + ": " + std::string(i18n::translate(title)), on ? "on" : "off");
      return spot.clicked();
    };
    for (const Level& level : LEVELS) {
      const bool is_chosen = own.level == level.value;
      paint_radio(ui_.painter(), cell(row, level.value), is_chosen);
      if (is_clicked(level.value, WidgetNode::Radio, level.name, is_chosen) && !is_chosen)
        change(id, {.level = level.value});
    }
    paint_check_box(ui_.painter(), Rect::around(cell(row, 3), {20, 20}), own.muted);
    if (is_clicked(3, WidgetNode::Checkbox, "Mute the Notifications", own.muted))
      change(id, {.mute = own.muted ? Mute{} : mute_for(FOR_GOOD)});
    const IconLook look{
        .glyph = 11, .tooltip = i18n::translate_format("Remove notification override for {label}", {{"label", name}})};
    const Rect end = Rect::around({row.max.x - 12, row.center().y}, {24, 24});
    if (icon_button_at(ui_, end, Id::of("remove_override", id), icons::CLOSE, look).clicked())
      change(id, {.mute = Mute{}, .level = notification_level::INHERITED});
  }

  App& app_;
  Ui& ui_;
  const Guild& guild_;
  const store::GuildNotifications& settings_;
};

}

void open_notification_settings(App& app, Snowflake guild) {
  app.state<NotificationSettings>().guild = guild;
}

void draw_notification_settings(App& app, Context& ctx) {
  auto& shown = app.state<NotificationSettings>().guild;
  const Guild* guild = shown ? store::guild(app.store(), *shown) : nullptr;
  if (!guild) return shown.reset();
  const modal::Dialog look{.id = "server_notifications",
                           .title = "Notification Settings",
                           .width = 608,
                           .has_close_button = true,
                           .subtitle = guild->name,
                           .cancel = "Done",
                           .dim = modal::LIGHT_DIM};
  constexpr float AROUND = 250;
  const float height = ctx.screen_rect().height();
  const ScrollArea room{.id = Id::of("server_notifications_room"),
                        .max_size = {1e9f, std::min(height * 0.6f, height - AROUND)}};
  const auto answer =
      modal::show(ctx, look, [&](Ui& ui) { room.show(ui, [&](Ui& ui) { Content(app, ui, *guild).draw(); }); });
  if (answer != modal::Open) shown.reset();
}

}
