#include "ui/chat/view_notices.h"

#include <string>

#include "app/messages/message_actions.h"
#include "media/image_addresses.h"
#include "store/messages.h"
#include "store/names.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "text/format/service_labels.h"
#include "ui/widgets/avatar.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/error_line.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/label.h"

namespace ui::chat {
namespace {

void draw_in_the_middle(Ui& ui, const Caption& text) {
  const Rect room = ui.max_rect();
  ui.painter().text(room.center(), CENTER, text.shown(), fonts::plain(16), palette::current().text_muted);
}

void draw_picture(Ui& ui, const Channel& channel, std::string_view name) {
  constexpr Vec2 AVATAR{80, 80}, SIGN{68, 68};
  if (channel.type == ChannelType::Dm && !channel.recipients.empty()) {
    paint_avatar(ui, ui.allocate(AVATAR).rect, channel.recipients[0]);
  } else if (channel.type == ChannelType::Dm || channel.type == ChannelType::GroupDm) {
    paint_avatar(ui, ui.allocate(AVATAR).rect, media::group_icon_url(channel, 128), name);
  } else {
    const Vec2 center = ui.allocate(SIGN).rect.center();
    ui.painter().circle(center, SIGN.x / 2, palette::current().input_bg);
    paint_icon(ui.painter(), center, icons::TEXT_CHANNEL, 42, palette::current().header_primary);
  }
}

std::string title(const Channel& channel, std::string_view name) {
  if (channel.type == ChannelType::Dm || channel.type == ChannelType::GroupDm) return std::string(name);
  return i18n::translate_format("Welcome to #{name}!", {{"name", name}});
}

std::string first_sentence(const store::Store& store, const Channel& channel, std::string_view name) {
  const store::HistoryState* history = store::history(store, channel.id);
  if (history && history->hides_older)
    return std::string(i18n::translate("You don't have permission to read older messages in this channel."));
  if (channel.type == ChannelType::Dm) {
    const std::string username = channel.recipients.empty() ? "" : channel.recipients[0].username;
    return username + "\n" +
           i18n::translate_format("This is the beginning of your direct message history with {name}.",
                                  {{"name", name}});
  }
  if (channel.type == ChannelType::GroupDm)
    return i18n::translate_format("Welcome to the beginning of the {name} group.", {{"name", name}});
  return i18n::translate_format("This is the start of the #{name} channel.", {{"name", name}});
}

}

void draw_channel_start_notice(App& app, Ui& ui, const Channel& channel) {
  const std::string name(store::channel_display_name(app.store(), channel));
  ui.space(16);
  Frame{.inner = Margin::xy(16, 0)}.show(ui, [&](Ui& ui) {
    ui.centered_column([&](Ui& ui) {
      ui.spacing() = {0, 6};
      draw_picture(ui, channel, name);
      label(ui, title(channel, name), fonts::plain(32), palette::current().header_primary);
      label(ui, first_sentence(app.store(), channel, name), fonts::plain(fonts::chat_size()),
            palette::current().header_secondary);
    });
  });
}

void draw_load_error_row(App& app, Ui& ui, Snowflake channel, std::string_view error) {
  constexpr float SIDE = 16, ABOVE_BUTTON = 8;
  ui.indent(SIDE, [&](Ui& ui) {
    error_line(ui, i18n::translate_format("Couldn't load messages: {error}", {{"error", format::cause(error)}}));
    ui.space(ABOVE_BUTTON);
    if (button(ui, "Retry", {.kind = ButtonKind::Neutral}).clicked())
      app.later([=](App& app) { app::reload_channel(app, channel); });
  });
}

void draw_unsupported_channel_notice(Ui& ui, ChannelType type) {
  draw_in_the_middle(ui, is_voice(type) ? "Voice channels aren't supported in TalVerno yet."
                                        : "This kind of channel isn't supported in TalVerno yet.");
}

void draw_no_channel_notice(Ui& ui) {
  draw_in_the_middle(ui, "Pick a channel to start chatting.");
}

}
