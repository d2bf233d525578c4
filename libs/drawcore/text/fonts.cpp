/*
 * Serves layouts, measures and the atlas behind one mutex. Fonts takes it and passes the call to
 * FontSystem, which finds or makes the stack for a font and size, with faces shared between
 * stacks. begin_frame() may throw away the atlas with the faces, stacks and layouts built on it,
 * so references from font_stack() last only until then. Font files stay.
 */
#include "drawcore/text/fonts.h"

#include <algorithm>
#include <cmath>

#include "drawcore/text/font_system.h"

namespace drawcore::text::fonts {
namespace {

constexpr uint32_t LARGEST_ATLAS = 8192, FIRST_ATLAS_HEIGHT = 32;
constexpr float NEARLY_FULL = 0.8f;

// A new atlas holds the letters of one frame. Once it holds several times as many, most are from pages that are no
// longer shown. Then it is replaced as soon as it takes 16 MB, half of them in the painter.
constexpr float LARGE = 0.125f, SEVERAL = 4;

std::string display_text(const FontFamily& family) {
  // Indexed by kind, so the order must follow the enumerators.
  constexpr const char* KINDS[] = {"Proportional", "Monospace"};
  return family.kind == FontFamily::Name ? "Name(\"" + *family.name + "\")" : KINDS[family.kind];
}

// An inconsistent catalog is a fault of the program.
uint32_t atlas_width(uint32_t max_texture_side) {
  // begin_frame() compares this capped width, so a limit of 16384 doesn't restart an atlas of
  // 8192.
  return std::min(max_texture_side, LARGEST_ATLAS);
}

[[noreturn]] void stop(const std::string& message) {
  std::fprintf(stderr, "%s\n", message.c_str());
  std::abort();
}

}

FontSystem::FontSystem(float pixels_per_point, uint32_t max_texture_side, FontCatalog catalog)
    : catalog_(std::move(catalog)) {
  for (const auto& [name, data] : catalog_.fonts) files_.emplace(name, std::make_unique<font::FontFile>(name, data));
  start_anew(pixels_per_point, max_texture_side);
}

void FontSystem::start_anew(float pixels_per_point, uint32_t max_texture_side) {
  // Written as a negation so that NaN is refused too.
  if (!(pixels_per_point > 0 && pixels_per_point < 100))
    stop("pixels_per_point out of range: " + std::to_string(pixels_per_point));
  pixels_per_point_ = pixels_per_point;
  layouts_ = {};
  // Stacks point to faces and faces refer to the atlas, so the users go first.
  stacks_.clear();
  faces_.clear();
  filled_by_first_frame_.reset();
  atlas_ = std::make_unique<texture_atlas::GlyphAtlas>(PixelSize{atlas_width(max_texture_side), FIRST_ATLAS_HEIGHT});
}

void FontSystem::begin_frame(float pixels_per_point, uint32_t max_texture_side) {
  const float filled = atlas_->fill_ratio();
  // The first call after a restart here sees the letters of one whole frame.
  if (!filled_by_first_frame_) filled_by_first_frame_ = filled;
  // A first fill of 0.05 allows 0.2; 0.01 is raised to 0.125 and 0.3 is held at 0.8.
  const float most = std::clamp(SEVERAL * *filled_by_first_frame_, LARGE, NEARLY_FULL);
  if (pixels_per_point != pixels_per_point_ || atlas_width(max_texture_side) != atlas_->image().width || filled > most)
    start_anew(pixels_per_point, max_texture_side);
  // After a possible restart, so the new cache also hears of the frame.
  layouts_.begin_frame();
}

font::FontStack& FontSystem::font_stack(const FontSpec& font) {
  // Fixed before the lookup: NaN as a key would break the order of the map, and clamp would let it
  // through.
  const float size = std::isnan(font.size) ? 0.1f : std::clamp(font.size, 0.1f, 2048.f);
  if (const auto known = stacks_.find({size, font.family}); known != stacks_.end()) return *known->second;
  const auto family = catalog_.families.find(font.family);
  if (family == catalog_.families.end())
    stop("FontFamily::" + display_text(font.family) + " is not bound to any fonts");
  std::vector<font::FontFace*> faces;
  for (const std::string& name : family->second) faces.push_back(&face(name, size));
  auto stack = std::make_unique<font::FontStack>(std::move(faces), pixels_per_point_);
  return *stacks_.emplace(std::pair(size, font.family), std::move(stack)).first->second;
}

// Sizes are rounded to a 64th of a pixel, and equal ones share a face.
font::FontFace& FontSystem::face(const std::string& name, float size) {
  const auto file = files_.find(name);
  if (file == files_.end()) stop("No font data found for \"" + name + "\"");
  // 12.5 points at 2 pixels per point give 1600. So do 12.501 points, which get the face made for
  // the first size asked.
  auto& face = faces_[{uint32_t(std::lround(size * pixels_per_point_ * 64)), file->second.get()}];
  if (!face) face = std::make_unique<font::FontFace>(*file->second, *atlas_, pixels_per_point_, size);
  return *face;
}

Fonts::Fonts(float pixels_per_point, uint32_t max_texture_side, FontCatalog catalog)
    : system_(std::make_shared<FontSystem>(pixels_per_point, max_texture_side, std::move(catalog))) {}

void Fonts::begin_frame(float pixels_per_point, uint32_t max_texture_side) {
  const std::lock_guard lock(system_->mutex);
  system_->begin_frame(pixels_per_point, max_texture_side);
}

std::shared_ptr<const Galley> Fonts::layout(const TextJob& job) {
  const std::lock_guard lock(system_->mutex);
  return system_->layouts().layout(*system_, job);
}

std::shared_ptr<const Galley> Fonts::layout(TextJob&& job) {
  const std::lock_guard lock(system_->mutex);
  return system_->layouts().layout(*system_, std::move(job));
}

std::shared_ptr<const Galley> Fonts::layout_unwrapped(std::string_view text, const FontSpec& font, Colour colour) {
  // Infinite width, so that both ways share one path.
  return layout_wrapped(text, font, colour, std::numeric_limits<float>::infinity());
}

std::shared_ptr<const Galley> Fonts::layout_wrapped(std::string_view text, const FontSpec& font, Colour colour,
                                                    float wrap_width) {
  const std::lock_guard lock(system_->mutex);
  return system_->layouts().layout(*system_, text, font, colour, wrap_width);
}

float Fonts::row_height(const FontSpec& font) {
  // font_stack() takes the lock. Taking it here too would lock a std::mutex twice in one thread.
  return font_stack(font).row_height();
}

float Fonts::ascent(const FontSpec& font) {
  return font_stack(font).ascent();
}

float Fonts::glyph_width(const FontSpec& font, char32_t c) {
  const std::lock_guard lock(system_->mutex);
  // Only a width is read, but the lookup can fill the stack's tables, hence the lock. A character
  // that no font has gets the width of the replacement glyph.
  return system_->font_stack(font).glyph_info(c).info.advance;
}

font::FontStack& Fonts::font_stack(const FontSpec& font) {
  const std::lock_guard lock(system_->mutex);
  return system_->font_stack(font);
}

std::optional<TextureUpload> Fonts::take_font_image_delta() {
  const std::lock_guard lock(system_->mutex);
  return system_->atlas().take_delta();
}

float Fonts::atlas_fill_ratio() const {
  const std::lock_guard lock(system_->mutex);
  return system_->atlas().fill_ratio();
}

PixelSize Fonts::atlas_size() const {
  const std::lock_guard lock(system_->mutex);
  return {system_->atlas().image().width, system_->atlas().image().height};
}

std::vector<texture_atlas::DiscSprite> Fonts::disc_sprites() const {
  const std::lock_guard lock(system_->mutex);
  // The caller gets a list of its own, filled while the lock is held.
  return system_->atlas().disc_sprites();
}

}
