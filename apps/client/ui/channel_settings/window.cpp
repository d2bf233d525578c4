#include "ui/channel_settings/window.h"

#include "app/requests.h"
#include "base/json/reader.h"
#include "base/json/value.h"
#include "base/text/characters.h"
#include "store/channels.h"
#include "store/names.h"
#include "store/permissions.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "ui/channel_settings/forum_fields.h"
#include "ui/channel_settings/quick_dialog.h"
#include "ui/channel_settings/tabs.h"
#include "ui/server/server_dialogs.h"
#include "ui/settings_frame/window.h"
#include "ui/widgets/channel_icon.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/icons.h"

namespace ui::channel_settings {
namespace {

bool has_channel(const store::Store& store, Snowflake channel) {
  return store::guild_of(store, channel) && store::can_view_channel(store, channel);
}

void draw_channel_name(App& app, Ui& ui) {
  const Channel* channel = shown_channel(app);
  if (!channel) return;
  const palette::Palette& colours = palette::current();
  const Rect line = ui.allocate({ui.available_width(), 28}).rect;
  const auto write = [&](float left, Snowflake id, const FontSpec& font, Colour colour) {
    const std::string name = text::upper(store::channel_name(app.store(), id));
    return paint_line(ui, {left, line.center().y}, name, font, colour, line.max.x - left).max.x;
  };
  const char* icon = channel->type == ChannelType::Category ? icons::FOLDER
                     : is_thread(channel->type)             ? icons::THREAD
                                                            : channel_icon(channel->type);
  paint_icon(ui.painter(), {line.min.x + 16, line.center().y}, icon, 11, colours.text_normal);
  const float end = write(line.min.x + 26, channel->id, fonts::bold(12), colours.text_normal);
  if (channel->parent_id && store::channel(app.store(), *channel->parent_id) && end + 36 < line.max.x)
    write(end + 6, *channel->parent_id, fonts::plain(11), colours.text_muted);
}

const char* delete_title(const store::Store& store, Snowflake id) {
  const Channel* channel = store::channel(store, id);
  return channel && channel->type == ChannelType::Category ? "Delete Category" : "Delete Channel";
}

constexpr settings_frame::Window WINDOW{
    .shape = settings_frame::Shape::Sheet, .entries = tabs, .has_target = has_channel, .draw_head = draw_channel_name};

}

void open(App& app, const wishes::OpenChannelSettings& wish) {
  if (!store::guild_of(app.store(), wish.channel)) return open_quick_dialog(app, wish.channel);
  settings_frame::open(app, WINDOW, wish.channel, wish.tab);
  lead_to(app, wish.part);
}

constexpr settings_frame::Page DELETE_ENTRY{
    .title = "Delete Channel",
    .is_allowed = [](const store::Store& store, Snowflake id) { return store::is_granted(store, id, MANAGE_CHANNELS); },
    .sidebar_title = delete_title,
    .run = [](App& app) { server::ask_to_delete_channel(app, settings_frame::target(app)); }};

const Channel* shown_channel(App& app) {
  return store::channel(app.store(), settings_frame::target(app));
}

void take_channel(App& app, const json::Value& channel, AsOf as_of) {
  if (id_from(channel["id"]) != settings_frame::target(app)) return;
  json::Reader reader = json::lenient(channel);
  store::apply_channel_update(app.store(), reader, as_of);
}

}
