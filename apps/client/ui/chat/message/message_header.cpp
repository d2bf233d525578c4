#include "ui/chat/message/message_header.h"

#include <fmt/format.h>

#include "app/settings/plugin_effects.h"
#include "app/settings/plugins.h"
#include "media/emoji_images.h"
#include "media/image_addresses.h"
#include "store/channels.h"
#include "store/names.h"
#include "store/presences.h"
#include "store/users.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "text/format/time_texts.h"
#include "ui/chat/message/author.h"
#include "ui/widgets/name_tags.h"
#include "ui/widgets/platform_icons.h"

namespace ui::chat {
namespace {

app::plugins::AuthorNames author_label(App& app, const Message& message) {
  const std::string_view name = author_name(app.store(), message);
  const auto* settings = app::plugin_settings(app, app::plugins::SHOW_ME_YOUR_NAME);
  if (!settings) return {name};
  return app::plugins::author_names(settings->get_text("mode"), name, store::author(app.store(), message).username);
}

void draw_role_icon(App& app, Ui& ui, const Message& message) {
  const Role* role =
      store::icon_role(app.store(), store::guild_of(app.store(), message), author_roles(app.store(), message));
  if (!role) return;
  const std::string address =
      role->icon.empty() ? emoji::image_url(role->unicode_emoji) : media::role_icon_url(role->id, role->icon, 64);
  if (!address.empty()) Image{.uri = address, .size = {20, 20}, .fit = Image::Inside}.show(ui);
}

}

void draw_author_label(App& app, Ui& ui, const Message& message) {
  const auto [name, second_name] = author_label(app, message);
  Text text = Text(name)
                  .font(author_font(app.store(), message, fonts::medium(fonts::chat_size())))
                  .colour(author_colour(app.store(), message))
                  .own_direction();
  const Response label = Label{.text = std::move(text), .fit = Label::Cut, .sense = Sense::clicks()}.show(ui);
  react_to_author(app, message, label.describe(WidgetNode::Link, name));
  if (!second_name.empty()) {
    Text second = Text(fmt::format("({})", second_name))
                      .font(fonts::plain(0.85f * fonts::chat_size()))
                      .colour(palette::current().text_muted);
    Label{.text = std::move(second), .fit = Label::Cut}.show(ui);
  }
  role_dot(app.store(), ui, message);
}

void draw_author_devices(App& app, Ui& ui, const Message& message) {
  const auto devices = app::device_icons(app, "messages");
  if (devices == app::DeviceIcons::None) return;
  if (const auto* presence = store::presence(app.store(), message.author.id))
    platforms(ui, presence->client_status, devices == app::DeviceIcons::Coloured);
}

void draw_message_header(App& app, Ui& ui, const Message& message) {
  ui.spacing().x = 6;
  draw_author_label(app, ui, message);
  draw_author_tag(app, ui, store::author(app.store(), message), ui.id().with("message_tag"));
  draw_role_icon(app, ui, message);
  bot_tag(ui, message.author);
  draw_author_devices(app, ui, message);
  ui.space(2);
  Text time =
      Text(format::message_time(message.timestamp)).font(fonts::medium(12)).colour(palette::current().text_muted);
  Label{.text = std::move(time), .fit = Label::OneLine}.show(ui);
}

}
