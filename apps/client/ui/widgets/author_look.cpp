#include "ui/widgets/author_look.h"

#include "local/prefs/applied.h"
#include "store/channels.h"
#include "store/members.h"
#include "store/names.h"
#include "style/colour_math.h"
#include "style/fonts.h"
#include "style/legible.h"
#include "style/palette.h"

namespace ui {
namespace {

const store::Member* author_record(const store::Store& store, const Message& message) {
  return store::member(store, store::guild_of(store, message), message.author.id);
}

const DisplayNameStyle* name_style(const store::Store& store, const Message& message) {
  if (message.member && message.member->display_name_styles) return &*message.member->display_name_styles;
  const store::Member* member = author_record(store, message);
  if (member && member->display_name_styles) return &*member->display_name_styles;
  return message.author.display_name_styles ? &*message.author.display_name_styles : nullptr;
}

}

std::string_view author_name(const store::Store& store, const Message& message) {
  if (message.member && !message.member->nick.empty()) return message.member->nick;
  return store::name_in(store, store::guild_of(store, message), message.channel_id, message.author);
}

std::span<const Snowflake> author_roles(const store::Store& store, const Message& message) {
  if (message.member) return message.member->roles;
  const store::Member* member = author_record(store, message);
  return member ? std::span<const Snowflake>(member->roles) : std::span<const Snowflake>();
}

std::optional<Colour> author_role_colour(const store::Store& store, const Message& message) {
  const auto rgb = store::member_color(store, store::guild_of(store, message), author_roles(store, message));
  if (!rgb) return {};
  return colour_math::from_rgb(*rgb);
}

Colour author_colour(const store::Store& store, const Message& message) {
  const Colour plain = palette::current().header_primary;
  if (prefs::applied().appearance.role_colors != prefs::RoleColours::Names) return plain;
  const auto of_role = author_role_colour(store, message);
  if (!of_role) return plain;
  return palette::legible(*of_role);
}

FontSpec author_font(const store::Store& store, const Message& message, FontSpec font) {
  if (!prefs::applied().appearance.name_styles) return font;
  if (const DisplayNameStyle* style = name_style(store, message))
    if (const auto family = fonts::name_style_font(style->font_id)) font.family = *family;
  return font;
}

}
