/*
 * Draws the attachments of a message, sorted by name, type and reported size: pictures and videos
 * in place, sounds as a player, the rest as file cards. The box of a picture or video is worked
 * out from the reported size before anything is loaded, and a spoiler's cover takes the same box.
 * Which spoilers are revealed and which files proved not to be pictures is kept in the App, since
 * the drawing object lives for one call. Clicks therefore go through app.later() with copies of
 * what they need.
 */
#include "ui/chat/cards/attachments.h"

#include <algorithm>
#include <cmath>
#include <unordered_set>

#include "base/text/characters.h"
#include "local/prefs/applied.h"
#include "media/audio/file_kinds.h"
#include "media/image_addresses.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "toolkit/groups.h"
#include "ui/chat/cards/audio_card.h"
#include "ui/chat/cards/file_card.h"
#include "ui/embeds/media_overlays.h"
#include "ui/embeds/pictures.h"
#include "ui/embeds/video_box.h"
#include "ui/media_viewer/media_viewer.h"
#include "ui/rich_text/spoilers.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/remote_image.h"

namespace ui::chat {
namespace {

// The room for a picture is clamped to 160 to 550, so a very narrow column still gets a box that
// can be seen.
constexpr float NARROWEST = 160, WIDEST = 550, HIGHEST = 350, RADIUS = 8;

enum class Kind : uint8_t { Picture, Video, Sound, File };

// A video of unknown size can't be shown in place.
Kind kind_of(const Attachment& file) {
  // Video is tested before sound, so a file that passes both tests never reaches the audio card.
  if (is_video_url(file.filename, file.content_type)) return file.width ? Kind::Video : Kind::File;
  if (audio::is_audio_file(file.filename, file.content_type)) return Kind::Sound;
  return is_image(file) ? Kind::Picture : Kind::File;
}

// Either sign is enough: a GIF without a content type is still known by its ending, in capitals or
// not.
bool is_animation(const Attachment& file) {
  return file.content_type == "image/gif" || text::lower(file.filename).ends_with(".gif");
}

// Returns a reference into the attachment, which must outlive it.
const std::string& source_of(const Attachment& file) {
  return file.proxy_url.empty() ? file.url : file.proxy_url;
}

// The service scales its copies. Pictures in memory stay as they are.
std::string sized(std::string_view address, Vec2 pixels, std::string_view format = "") {
  if (address.starts_with("bytes://")) return std::string(address);
  // "a.png" becomes "a.png?width=640&height=400", and "a.png?ex=1" gets "&width=640&height=400". A
  // format brings its own "&" at the end. Fractions of a pixel are cut off.
  return fmt::format("{}{}{}width={}&height={}", address, address.contains('?') ? '&' : '?', format, uint32_t(pixels.x),
                     uint32_t(pixels.y));
}

// Files that turned out not to be pictures. They are remembered while they are loaded once more, or the chat would
// jump.
struct NoPictures {
  std::unordered_set<Snowflake> files;
};

// Holds references to the App and the Ui for a single draw, so deferred functions must capture
// values and never this object.
class Attachments {
 public:
  Attachments(App& app, Ui& ui)
      : app_(app), ui_(ui), largest_{std::clamp(ui.available_width(), NARROWEST, WIDEST), HIGHEST} {}

  void draw(const Attachment& file) {
    const Kind kind = kind_of(file);
    if (kind == Kind::File) return card(file);
    if (kind == Kind::Sound) return draw_audio_card(app_, ui_, file);
    // With room for 550 × 350, a picture of 4000 × 3000 is bound by its height: 350 / 3000 gives
    // about 467 × 350. Smaller pictures aren't enlarged.
    const Vec2 size = embeds::fitted(natural_size(file, {WIDEST, HIGHEST}), largest_);
    if (is_spoiler(file) && !rich_text::is_revealed(app_, file.id, 0)) {
      if (embeds::draw_spoiler_cover(ui_, size, source_of(file)))
        app_.later([id = file.id](App& app) { rich_text::reveal_spoiler(app, id, 0); });
    } else if (kind == Kind::Video) {
      video(file, size);
    } else {
      picture(file, size);
    }
  }

 private:
  // Each side falls back by itself when it is unknown. A reported 0 counts as 1, which keeps
  // in_pixels() from dividing by zero.
  static Vec2 natural_size(const Attachment& file, Vec2 otherwise) {
    const auto side = [](std::optional<uint32_t> known, float unknown) {
      return known ? std::max(float(*known), 1.f) : unknown;
    };
    return {side(file.width, otherwise.x), side(file.height, otherwise.y)};
  }

  // The size to request, in steps. Otherwise the same picture would be loaded again whenever a scroll bar appears or
  // the window is resized.
  Vec2 in_pixels(const Attachment& file, Vec2 points) const {
    constexpr float STEP = 128;
    const Vec2 whole = natural_size(file, {WIDEST, HIGHEST});
    // At one pixel per point, widths of 529 and 545 both round up to 5 × 128 = 640, and 300
    // becomes 384. The height follows from the proportions.
    const float width = std::ceil(points.x * ui_.ctx().pixels_per_point() / STEP) * STEP;
    // A known width caps the factor at 1, so no more pixels are requested than the picture has.
    // The 550 that stands in for an unknown width is no such limit: at two pixels per point, 1100
    // rounds up to 1152.
    return whole * (file.width ? std::min(width / whole.x, 1.f) : width / whole.x);
  }

  // True for a file that only has the name of a picture. For such a file, and for vector drawings, the service reports
  // no size.
  bool is_no_picture(const Attachment& file, std::string_view address, Vec2 size) {
    if (file.width) return false;
    auto& known = app_.state<NoPictures>().files;
    // The place is judged at the cursor, so this must run before the picture takes up its space.
    // Out of sight nothing is loaded and the last verdict stands.
    if (ui_.is_visible(Rect::from_size(ui_.cursor(), size))) {
      const auto load = ui_.ctx().load_texture(address, {.pixels = size * ui_.ctx().pixels_per_point()});
      // A load that is still pending changes neither way: a card stays a card until a texture
      // really arrives.
      if (std::holds_alternative<toolkit::LoadFailed>(load)) known.insert(file.id);
      if (std::holds_alternative<toolkit::Texture>(load)) known.erase(file.id);
    }
    return known.contains(file.id);
  }

  void picture(const Attachment& file, Vec2 size) {
    const std::string& source = source_of(file);
    // An animation appears as a still in the chat; its own address is used only when it is opened.
    const std::string address =
        is_animation(file) ? media::still_image_url(file.url) : sized(source, in_pixels(file, size));
    if (is_no_picture(file, address, size)) return card(file);
    const Response picture = image_with_placeholder(ui_, address, size, RADIUS, file.placeholder);
    if (!file.description.empty()) speak_as(ui_.ctx(), picture, file.description);
    // A picture in memory is its own original, while the link next to it stays the file's url.
    const std::string& original = source.starts_with("bytes://") ? source : file.url;
    remember_image_target(ui_, picture.rect, original, file.url);
    if (prefs::applied().chat.image_descriptions && !file.description.empty()) alt_badge(file, picture.rect);
    if (!picture.clicked()) return;

    // Unknown sides count as 1200 × 800 here, not as the chat's box. The viewer's copy is fitted
    // into 1600 × 1000, so 4000 × 3000 is requested at about 1333 × 1000.
    const Vec2 natural = natural_size(file, {1200, 800});
    const Vec2 enlarged = embeds::fitted(natural, {1600, 1000});
    app_.later([shown = media_viewer::Shown{.address = is_animation(file) ? file.url : sized(source, enlarged),
                                            .original = original,
                                            .preview = address,
                                            .link = file.url,
                                            .description = file.description,
                                            .size = natural}](App& app) { media_viewer::open(app, shown); });
  }

  // Painted after the picture so that it lies on top, 6 points in from the lower left corner. The
  // file's id in the widget id keeps the badges of several pictures apart.
  void alt_badge(const Attachment& file, const Rect& picture) {
    const Rect badge = Rect::anchored({picture.min.x + 6, picture.max.y - 6}, {34, 20}, LEFT_BOTTOM);
    ui_.painter().rect(badge, CornerRadii::same(4), palette::black(175));
    ui_.painter().text(badge.center(), CENTER, "ALT", fonts::bold(12), palette::WHITE);
    ui_.interact(badge, ui_.id().with("alt", file.id), Sense::hover()).tooltip(file.description);
  }

  void video(const Attachment& file, Vec2 size) {
    // Small videos get a larger box: 100 × 50 becomes 150 × 80. The poster is still requested by
    // the video's own size.
    const Vec2 box{std::max(size.x, 150.f), std::max(size.y, 80.f)};
    const std::string poster = sized(source_of(file), in_pixels(file, size), "format=webp&");
    embeds::draw_video_box(app_, ui_, {.address = file.url, .poster = poster, .size = box, .radius = RADIUS});
  }

  // Also the way out for picture() when the file can't be loaded as one.
  void card(const Attachment& file) {
    draw_file_frame(ui_, palette::current().bg_window,
                    [&](Ui& ui) { draw_file_header(ui, file, {icons::DOCUMENT, 30, 32}); });
  }

  App& app_;
  Ui& ui_;
  const Vec2 largest_;
};

}

void draw_attachments(App& app, Ui& ui, const Message& message) {
  if (message.attachments.empty()) return;
  // One object serves all files, so the available width is measured once, before the first is
  // drawn.
  Attachments attachments(app, ui);
  for (const Attachment& file : message.attachments) attachments.draw(file);
}

}
