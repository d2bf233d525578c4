/*
 * Paints the top of a profile: the banner as a colour or picture, the avatar over its lower edge,
 * and the buttons on it. draw_banner allocates the space, takes the measures for the surface and
 * calls the parts from back to front, then returns the rectangles so that callers can place more
 * around them. The same banner can also be painted as a fading backdrop of a large card.
 * banner_button gives the other header buttons their common look, and view_avatar opens the large
 * avatar in the media viewer.
 */
#include "ui/profile/header/profile_banner.h"

#include <algorithm>

#include "app/account/own_status.h"
#include "drawcore/paths.h"
#include "media/avatar_colours.h"
#include "media/image_addresses.h"
#include "style/colour_math.h"
#include "ui/media_viewer/media_viewer.h"
#include "ui/profile/full_profile_host.h"
#include "ui/profile/header/friend_button.h"
#include "ui/profile/user_menu.h"
#include "ui/widgets/avatar.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/painted_shapes.h"
#include "ui/widgets/remote_image.h"
#include "ui/widgets/shades.h"

namespace ui::profile {
namespace {

constexpr float BUTTON = 32;

struct Measures {
  float height;  // beside the inset
  // Offset from the upper left corner of the whole allocated area, not from that of the inset
  // banner.
  Vec2 avatar_at;
  float avatar;
  float corner;
};
// One entry for each surface, looked up by its numeric value, so the order must follow that enum.
constexpr Measures MEASURES[] = {
    {105, {16, 61}, 80, 8}, {105, {16, 60}, 80, 8}, {105, {18, 59}, 80, 4}, {140, {32, 80}, 120, 16}};

void draw_buttons(App& app, Ui& ui, const ShownPerson& shown, const Rect& all) {
  const bool beside_messages = shown.surface == Surface::Conversation;
  const float to_edge = beside_messages ? 10 : 12, top = beside_messages ? 10 : 8;
  const Rect more = Rect::from_size({all.max.x - to_edge - BUTTON, all.min.y + top}, {BUTTON, BUTTON});
  const Id id = Id::of("profile_more", shown.id(), shown.surface);
  if (banner_button(ui, more, id, {.icon = icons::MORE, .tooltip = "More"}).clicked())
    app.later([user = shown.user, guild = shown.guild, more](App& app) { user_menu::toggle(app, user, guild, more); });
  // Moving by 40 leaves a gap of 8 beside a button of 32. If the area ends at x = 300 with a
  // margin of 12, the menu button spans 256 to 288 and the friend button 216 to 248.
  if (!shown.is_me && !shown.is_app()) draw_friend_button(app, ui, more.moved({-40, 0}), shown);
}

void draw_avatar(App& app, Ui& ui, const ShownPerson& shown, const Rect& avatar) {
  const float side = avatar.width();
  const bool is_full = shown.surface == Surface::Full;
  // A disc 6 wider than the avatar in the background colour separates it from the banner. It has
  // to be painted before the picture.
  ui.painter().circle(avatar.center(), side / 2 + 6, shown.behind);
  paint_avatar(ui, avatar, shown.user);

  const Response picture = ui.interact(avatar, Id::of("profile_avatar", shown.id(), shown.surface), Sense::clicks());
  picture.hand().describe(WidgetNode::Button, i18n::translate(is_full ? "View Avatar" : "View Full Profile"));
  // Darkens the picture under the pointer. The decoration and the presence dot are painted
  // afterwards and so keep their colours.
  if (!is_full && is_lit(picture)) ui.painter().circle(avatar.center(), side / 2, palette::black(102));
  paint_avatar_decoration(ui, avatar, shown.user, true);
  // The dot sits 15% in from the lower right corner: 12 from both edges for an avatar 80 wide.
  paint_presence_dot(ui.painter(), avatar.max - Vec2{side, side} * 0.15f, side / 10, app::shown_status(app, shown.id()),
                     shown.behind);
  if (!picture.clicked()) return;
  if (is_full) {
    app.later([user = shown.user](App& app) { view_avatar(app, user); });
  } else {
    app.later([user = shown.user, guild = shown.guild](App& app) { open_full_profile(app, user, guild); });
  }
}

Colour banner_colour(Context& ctx, const ShownPerson& shown) {
  constexpr Colour UNKNOWN{30, 31, 34, 255};
  // An accent colour that was chosen explicitly wins, the one of the server profile before the
  // general one. After that come the letter colour for bots on the full profile, the theme, and
  // last the colour of the avatar.
  if (shown.profile)
    for (const auto* meta : {&shown.profile->guild_member_profile, &shown.profile->user_profile})
      if (*meta && (*meta)->accent_color) return colour_math::from_rgb(*(*meta)->accent_color);
  if (shown.surface == Surface::Full && shown.user.bot) return letter_colour(display_name(shown.user));
  if (shown.theme) return colour_math::from_rgb(shown.theme->primary);
  const std::string picture = avatar_url(shown.user, 128);
  const auto colour = media::avatar_colour(picture);
  // Until the avatar is read, each call asks for the texture again and returns the dark grey
  // fallback.
  if (!colour) ctx.load_texture(picture);  // its colour is known once it was read
  return colour.value_or(UNKNOWN);
}

}

void paint_banner(Ui& ui, const ShownPerson& shown, const Rect& banner, float radius) {
  const CornerRadii corners{.nw = radius, .ne = radius};
  // The colour is painted even if there is a picture, so it shows while the picture can't be
  // painted yet.
  ui.painter().rect(banner, corners, banner_colour(ui.ctx(), shown));
  const std::string picture = shown.profile ? banner_url(*shown.profile) : "";
  if (!picture.empty()) paint_image_fit(ui, banner, media::still_image_url(picture), corners);
}

void paint_banner_backdrop(Ui& ui, const ShownPerson& shown, const Rect& card, float radius) {
  constexpr float FADE = 280;
  std::string address = shown.profile ? banner_url(*shown.profile) : "";
  if (address.empty()) return;
  address = media::with_size_param(address, 64);  // so few pixels blur by themselves
  // Replaces only the four characters of the extension, so the question mark and the size
  // parameter behind it stay.
  if (const size_t at = address.find(".gif?"); at != address.npos) address.replace(at, 4, ".png");
  const TextureLoad load = ui.ctx().load_texture(address, {.pixels = Vec2{64, 64}});
  const auto* picture = std::get_if<Texture>(&load);
  if (!picture) return;

  // The height of the whole picture when it is as wide as the card; the lower bounds of 1 prevent
  // a division by zero. A texture of 64 by 24 on a card 600 wide gives 225, which is below FADE,
  // so the backdrop is 225 high if the card is that tall.
  const float picture_height = std::max(picture->size.y, 1.f) * card.width() / std::max(picture->size.x, 1.f);
  const float height = std::min({FADE, picture_height, card.height()});
  const Rect area = Rect::from_size(card.min, {card.width(), height});
  const float strength = shown.theme && shown.theme->dark ? 0.3f : 0.4f;
  std::vector<Vec2> outline;
  drawcore::tessellator::rounded_rect_path(outline, area, {.nw = radius, .ne = radius});
  // Each vertex gets its own opacity, full strength at the top and zero at the lower edge. The
  // vertical texture coordinate is divided by picture_height and not by height, so a tall picture
  // is cut off rather than squeezed.
  drawcore::Mesh mesh = smooth_shape(ui, area.center(), outline, [&](Vec2 pos) {
    const float left = std::clamp(1 - (pos.y - area.min.y) / height, 0.f, 1.f);
    return drawcore::Vertex{pos,
                            {(pos.x - area.min.x) / area.width(), (pos.y - area.min.y) / picture_height},
                            palette::WHITE.scaled(left * strength)};
  });
  mesh.texture = picture->key;
  ui.painter().mesh(std::move(mesh));
}

Response banner_button(Ui& ui, const Rect& rect, Id id, const BannerButton& button) {
  // A disabled button shows its icon at half strength.
  const Colour ink = button.ink.scaled(button.enabled ? 1 : 0.5f);
  IconLook look{.glyph = 16,
                .tooltip = button.tooltip,
                .enabled = button.enabled,
                .fill = Shades{palette::faint(31), palette::faint(51)},
                .ink = Shades{ink, ink},
                .radius = 8,
                .line = {1, palette::faint(10)}};
  if (button.round) {
    look.fill = {palette::black(143), palette::black(184)};
    // Half of the button's side, which turns the rounded square into a circle.
    look.radius = BUTTON / 2;
    look.line.colour = {20, 20, 20, 20};
  }
  return icon_button_at(ui, rect, id, button.icon, look);
}

std::string moving_avatar_url(const User& user, int size) {
  std::string address = avatar_url(user, size);
  const size_t ending = address.rfind(".png");
  // An avatar hash that begins with "a_" marks an animated avatar. Other addresses are returned
  // unchanged.
  if (user.avatar.starts_with("a_") && ending != address.npos) address.replace(ending, 4, ".gif");
  return address;
}

void view_avatar(App& app, const User& user) {
  constexpr int LARGE = 1024;
  const std::string address = moving_avatar_url(user, LARGE);
  media_viewer::open(app, {.address = address, .link = address, .size = {LARGE, LARGE}});
}

BannerPlaces draw_banner(App& app, Ui& ui, const ShownPerson& shown, float width, float inset) {
  const Measures& measures = MEASURES[size_t(shown.surface)];
  const bool is_full = shown.surface == Surface::Full;
  // Except on the full profile, the inset is added to the height, so the banner keeps its measured
  // height: 105 with an inset of 4 allocates 109. On the full profile the inset comes out of the
  // 140.
  const Rect all = ui.allocate({width, measures.height + (is_full ? 0 : inset)}).rect;
  // Inset at the top and the sides only. The lower edge meets the content that follows.
  const Rect banner{{all.min.x + inset, all.min.y + inset}, {all.max.x - inset, all.max.y}};
  // A frame around the banner makes the inner corner tighter by the inset, so 8 with an inset of 4
  // becomes 4. paint_banner gets at least 0 when the inset is larger than the corner.
  const float radius = shown.surface == Surface::Conversation ? measures.corner : measures.corner - inset;
  paint_banner(ui, shown, banner, std::max(radius, 0.f));
  if (shown.surface == Surface::Popout || shown.surface == Surface::Conversation) draw_buttons(app, ui, shown, all);
  const Rect avatar = Rect::from_size(all.min + measures.avatar_at, {measures.avatar, measures.avatar});
  draw_avatar(app, ui, shown, avatar);
  return {all, banner, avatar};
}

}
