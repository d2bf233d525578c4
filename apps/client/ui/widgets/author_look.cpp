/*
 * Works out how a message's author is shown, from the store and from the member data that came
 * with the message. Where the store has a member record, the name and roles come from there and
 * the message's copy is only a fallback. The colour goes from author_roles through
 * author_role_colour to author_colour, and only that last step looks at the user's preferences.
 */
#include "ui/widgets/author_look.h"

#include "local/prefs/applied.h"
#include "store/channels.h"
#include "store/members.h"
#include "store/names.h"
#include "store/users.h"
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
  const store::Member* member = author_record(store, message);
  const auto& told = message.member;
  const auto& here = member ? member->display_name_styles : told ? told->display_name_styles : std::nullopt;
  const auto& everywhere = store::author(store, message).display_name_styles;
  return here ? &*here : everywhere ? &*everywhere : nullptr;
}

}

std::string_view author_name(const store::Store& store, const Message& message) {
  // The nickname in the message counts only while the store has no record of the member. A record
  // without a nickname is therefore not overruled by the message.
  if (message.member && !message.member->nick.empty() && !author_record(store, message)) return message.member->nick;
  return store::name_in(store, store::guild_of(store, message), message.channel_id, store::author(store, message));
}

// The span borrows from the store's record or from the message, so it must not be kept longer than
// they are. It is empty if neither knows the member.
std::span<const Snowflake> author_roles(const store::Store& store, const Message& message) {
  if (const store::Member* member = author_record(store, message)) return member->roles;
  return message.member ? std::span<const Snowflake>(message.member->roles) : std::span<const Snowflake>();
}

std::optional<Colour> author_role_colour(const store::Store& store, const Message& message) {
  const auto rgb = store::member_color(store, store::guild_of(store, message), author_roles(store, message));
  if (!rgb) return {};
  return colour_math::from_rgb(*rgb);
}

Colour author_colour(const store::Store& store, const Message& message) {
  const Colour plain = palette::current().header_primary;
  // Any setting other than Names leaves the author's name in the plain header colour.
  if (prefs::applied().appearance.role_colors != prefs::RoleColours::Names) return plain;
  const auto of_role = author_role_colour(store, message);
  if (!of_role) return plain;
  // A role can have any colour, so it is adjusted to stay readable. author_role_colour returns it
  // unadjusted.
  return palette::legible(*of_role);
}

FontSpec author_font(const store::Store& store, const Message& message, FontSpec font) {
  if (!prefs::applied().appearance.name_styles) return font;
  if (const DisplayNameStyle* style = name_style(store, message))
    if (const auto family = fonts::name_style_font(style->font_id)) font.family = *family;
  return font;
}

}
