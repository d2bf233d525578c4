#pragma once

#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <utility>

#include "drawcore/text/font/font_stack.h"
#include "drawcore/text/layout_cache.h"

namespace drawcore::text::fonts {

// The fonts of one catalog at one scale, with the atlas that holds their letters.
class FontSystem {
 public:
  FontSystem(float pixels_per_point, uint32_t max_texture_side, FontCatalog);

  void begin_frame(float pixels_per_point, uint32_t max_texture_side);
  font::FontStack& font_stack(const FontSpec&);
  float pixels_per_point() const { return pixels_per_point_; }
  texture_atlas::GlyphAtlas& atlas() { return *atlas_; }
  LayoutCache& layouts() { return layouts_; }

  std::mutex mutex;  // taken by Fonts, for each call

 private:
  void start_anew(float pixels_per_point, uint32_t max_texture_side);
  font::FontFace& face(const std::string& name, float size);

  FontCatalog catalog_;
  float pixels_per_point_ = 0;
  std::map<std::string, std::unique_ptr<font::FontFile>> files_;  // stay open when the scale changes
  std::unique_ptr<texture_atlas::GlyphAtlas> atlas_;
  std::optional<float> filled_by_first_frame_;  // of the atlas
  std::map<std::pair<uint32_t, const font::FontFile*>, std::unique_ptr<font::FontFace>> faces_;
  std::map<std::pair<float, FontFamily>, std::unique_ptr<font::FontStack>> stacks_;
  LayoutCache layouts_;
};

}
