/*
 * Lays out one channel setting and detects a change by comparing the channel before and after the
 * select box.
 */
#include "ui/server_settings/community/channel_setting.h"

#include "ui/widgets/label.h"

namespace ui::server_settings {

bool channel_setting(Ui& ui, const Option& setting, std::optional<Snowflake>& channel,
                     std::span<const ChannelChoice> choices) {
  const std::optional<Snowflake> before = channel;
  field_label(ui, setting.title);
  description(ui, setting.text);
  ui.space(8);
  // The caption makes the id, which keeps several settings on one page apart.
  select_box(ui, ui.id().with(setting.title.shown()), channel, choices,
             {.placeholder = channel ? "Unknown channel" : "Select a channel", .enabled = setting.enabled});
  ui.space(20);
  return channel != before;
}

}
