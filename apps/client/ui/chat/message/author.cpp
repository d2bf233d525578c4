#include "ui/chat/message/author.h"

#include "app/people/profiles.h"
#include "discord/model/message_type.h"
#include "local/prefs/applied.h"
#include "store/channels.h"
#include "store/users.h"
#include "style/colour_math.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "ui/moderation/member_menu.h"
#include "ui/profile/popout_host.h"
#include "ui/server/server_preview.h"
#include "ui/widgets/name_tags.h"
#include "ui/widgets/shades.h"

namespace ui::chat {

void role_dot(const store::Store& store, Ui& ui, const Message& message) {
  if (prefs::applied().appearance.role_colors != prefs::RoleColours::Dots) return;
  const auto colour = author_role_colour(store, message);
  if (colour) ui.painter().circle(ui.allocate({10, 10}).rect.center(), 5, *colour);
}

void draw_author_link(App& app, Ui& ui, const Message& message, std::optional<float> size) {
  const Colour colour = author_colour(app.store(), message);
  const std::string_view name = author_name(app.store(), message);
  const FontSpec font = author_font(app.store(), message, fonts::medium(size.value_or(fonts::chat_size())));
  Text text = Text(name).font(font).colour(colour).own_direction();
  const Response link = Label{.text = std::move(text), .sense = Sense::clicks()}.show(ui);
  if (is_lit(link))
    ui.painter().segment({link.rect.min.x, link.rect.max.y - 2}, {link.rect.max.x, link.rect.max.y - 2}, {1, colour});
  react_to_author(app, message, link.describe(WidgetNode::Link, name));
}

void draw_author_tag(App& app, Ui& ui, const User& author, Id id) {
  const auto tag = guild_tag(author);
  if (!tag) return;
  const Response chip = server_tag_chip(ui, *tag, id);
  const auto guild = server_tag_guild(author);
  if (!guild || !chip.clicked()) return;
  const Vec2 at = chip.pointer_pos().value_or(Vec2{chip.rect.max.x, chip.rect.min.y});
  app.later([=, guild = *guild](App& app) { server::server_preview::toggle(app, guild, at); });
}

void react_to_author(App& app, const Message& message, const Response& response) {
  if (message.type == message_type::AUTOMOD_ACTION) return;
  const auto guild = store::guild_of(app.store(), message);
  response.hand();
  const bool has_profile = message.webhook_id != message.author.id;
  if (response.hovered() && has_profile) app::prefetch_profile(app, message.author.id, guild);
  const Vec2 at = response.pointer_pos().value_or(Vec2{response.rect.max.x, response.rect.min.y});
  if (response.clicked())
    app.later([=, user = store::author(app.store(), message)](App& app) {
      profile::toggle_user_popout(app, user, guild, at + Vec2{12, -40});
    });
  if (response.secondary_clicked() && guild && !message.webhook_id)
    app.later([=, user = store::author(app.store(), message)](App& app) {
      moderation::member_menu::open(app, {*guild, user}, at);
    });
}

}
