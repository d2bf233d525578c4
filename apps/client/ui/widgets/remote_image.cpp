#include "ui/widgets/remote_image.h"

#include <algorithm>
#include <unordered_map>

#include "base/text/characters.h"
#include "base/text/strings.h"
#include "media/emoji_images.h"
#include "media/image_addresses.h"
#include "media/thumbhash.h"
#include "style/palette.h"
#include "text/emoji/emoji.h"

namespace ui {

namespace {

constexpr int EMOJI_PIXELS = 48;

// What shows in a picture's place while it loads.
struct StandIn {
  std::string copy;                               // its earlier address: of another size, or with an older signature
  std::optional<drawcore::OwnedTexture> blurred;  // empty for a bad hash, so that it isn't decoded again
};

// Finds or makes the entry for a picture. The key is the address up to its query or fragment, so
// two sizes of one picture share an entry. Don't hold the reference across another call: once
// there are 300 entries, the next call empties the map first, whichever address it asks for.
StandIn& stand_in(Context& ctx, std::string_view address) {
  constexpr size_t MOST = 300;
  auto& all = ctx.data().get_or_insert<std::unordered_map<std::string, StandIn>>(Id::of("stand_ins"));
  if (all.size() == MOST) all.clear();
  return all[std::string(address.substr(0, address.find_first_of("?#")))];
}

const drawcore::OwnedTexture& blurred_picture(Context& ctx, StandIn& stand_in, std::string_view thumbhash) {
  if (!stand_in.blurred) {
    // Runs once for an entry, since the result is stored even when decoding fails. A later call
    // with another hash gets the first picture.
    auto picture = media::picture_from_thumbhash(thumbhash);
    stand_in.blurred = picture ? ctx.make_texture("thumbhash", std::move(*picture)) : drawcore::OwnedTexture();
  }
  return *stand_in.blurred;
}

// The picture that was clicked with the right button, kept until the menu opens a frame later.
struct RememberedTarget {
  ImageTarget target;
  uint64_t pass = 0;
};

const Id CLICKED_IMAGE = Id::of("clicked_image");
const Id MENU_IMAGE = Id::of("menu_image");

}

std::string user_avatar_url(const User& user, int size, bool moving) {
  std::string address = discord::model::avatar_url(user, size);
  if (!moving || user.avatar.size() < 2 || !user.avatar.starts_with("a_")) return address;
  // Both endings have four characters and the last one is replaced, so a query after it is kept.
  if (const size_t ending = address.rfind(".png"); ending != std::string::npos) address.replace(ending, 4, ".gif");
  return media::still_image_url(address);
}

std::optional<std::string> emoji_image_url(std::optional<Snowflake> custom, std::string_view name, bool animated) {
  // An id of zero counts as no custom emoji, and the name decides instead.
  if (custom && custom->value) return media::custom_emoji_url(*custom, animated, EMOJI_PIXELS);
  name = text::trim(name);
  while (name.starts_with(':')) name.remove_prefix(1);
  while (name.ends_with(':')) name.remove_suffix(1);
  // Reached with nothing left when the name was blank or just colons.
  if (name.empty()) return {};
  if (const auto sign = emoji::unicode_emoji_text(name)) return emoji::image_url(*sign);
  const auto sign = emoji::find_by_name(name);
  return sign ? std::optional(emoji::image_url(*sign)) : std::nullopt;
}

// For a picture of 200 by 100 in a box of 50 by 50, the scale is the larger of 0.25 and 0.5. The
// box then covers 100 by 100 of the picture, which is half its width and all its height: 0.25 to
// 0.75 across, 0 to 1 down.
Rect cover_uv(Vec2 picture, Vec2 box) {
  // Keeps the divisions below from dividing by zero when a picture has no size.
  picture = {std::max(1.f, picture.x), std::max(1.f, picture.y)};
  const float scale = std::max(box.x / picture.x, box.y / picture.y);
  const Vec2 shown = scale > 0 ? box / scale / picture : Vec2{1, 1};
  return Rect::around({0.5f, 0.5f}, {std::min(shown.x, 1.f), std::min(shown.y, 1.f)});
}

// Returns whether the picture was painted. Out of view it returns false without asking for the
// texture, so false doesn't prove that the picture is still loading.
bool paint_image_fit(Ui& ui, const Rect& rect, std::string_view address, const CornerRadii& corners) {
  if (!ui.is_visible(rect)) return false;
  const TextureLoad load = ui.ctx().load_texture(address, {.pixels = rect.size() * ui.ctx().pixels_per_point()});
  const auto* texture = std::get_if<Texture>(&load);
  if (texture) ui.painter().image(texture->key, rect, cover_uv(texture->size, rect.size()), palette::WHITE, corners);
  return texture;
}

Response image_with_placeholder(Ui& ui, std::string_view address, Vec2 size, float radius, std::string_view thumbhash) {
  const Response response = ui.allocate(size, Sense::clicks());
  response.hand().describe(WidgetNode::Image, address);
  const CornerRadii corners = CornerRadii::same(radius);
  // Cropped to the given size, since the service may report a photo's size as stored, before it is rotated.
  if (!ui.is_visible(response.rect)) return response;
  // Taken after the check for visibility, so rows out of view add no entries. The reference is
  // used to the end of the method, so nothing in between may call stand_in again.
  StandIn& instead = stand_in(ui.ctx(), address);
  if (paint_image_fit(ui, response.rect, address, corners)) {
    instead.copy = address;
    return response;
  }
  if (!instead.copy.empty() && paint_image_fit(ui, response.rect, instead.copy, corners)) return response;
  const Image unready{.uri = std::string(address), .size = size, .corners = corners};
  if (unready.paint(ui, response.rect)) return response;

  if (const auto& blurred = blurred_picture(ui.ctx(), instead, thumbhash))
    ui.painter().image(blurred.key(), response.rect, {{0, 0}, {1, 1}}, palette::WHITE, corners);
  else
    ui.painter().rect(response.rect, corners, palette::faint(15));
  return response;
}

void remember_image_target(Ui& ui, const Rect& rect, std::string_view address, std::string_view link) {
  if (!ui.input().pointer.clicked(PointerButton::Secondary) || !ui.pointer_over(rect)) return;
  ui.data().set(CLICKED_IMAGE, RememberedTarget{{std::string(address), std::string(link)}, ui.ctx().frame_nr()});
}

void take_image_target(Context& ctx) {
  const auto clicked = ctx.data().take<RememberedTarget>(CLICKED_IMAGE);
  // A click noted in frame 10 counts in frames 10 and 11 but not in 12. Otherwise the old target
  // is removed, or a menu opened elsewhere would offer the last picture.
  if (clicked && clicked->pass + 1 >= ctx.frame_nr())
    ctx.data().set(MENU_IMAGE, clicked->target);
  else
    ctx.data().remove<ImageTarget>(MENU_IMAGE);
}

std::optional<ImageTarget> image_menu_target(Context& ctx) {
  return ctx.data().get<ImageTarget>(MENU_IMAGE);
}

bool is_video_url(std::string_view address, std::string_view content_type) {
  // The ending of the address is still tried when the content type is missing or names something
  // else.
  if (content_type.size() > 5 && content_type.starts_with("video/")) return true;
  constexpr std::string_view ENDINGS[] = {".mp4", ".mov", ".webm", ".m4v"};
  return text::has_ending(address, ENDINGS);
}

}
