/*
 * Turns a run of text into clusters, each with its length, advance and one picture. HarfBuzz
 * places the glyphs, shape_run() groups them by cluster and restores the order of the text, and
 * cluster_image() draws a group once and reuses the picture for the same glyphs at the same
 * places.
 */
#include <algorithm>
#include <cmath>

#include <hb.h>

#include "drawcore/text/font/font_face.h"
#include "drawcore/text/font/hinted.h"

namespace drawcore::text::font {

// A glyph's place from its cluster's start: x in thirds of a pixel, y in whole pixels.
struct FontFace::ShapedGlyph {
  int32_t x = 0, y = 0;
  uint32_t id = 0;
};

namespace {

struct Group {
  size_t first_character = 0;
  size_t glyphs_begin = 0, glyphs_end = 0;
  float advance = 0;  // in pixels
};

// The buffer belongs to the thread and the next call overwrites it, so its arrays must be read
// before. Cluster numbers are indices into the run.
hb_buffer_t* shape(hb_font_t* font, std::u32string_view run) {
  static thread_local const std::unique_ptr<hb_buffer_t, void (*)(hb_buffer_t*)> buffer(hb_buffer_create(),
                                                                                        hb_buffer_destroy);
  hb_buffer_reset(buffer.get());
  const auto* characters = reinterpret_cast<const uint32_t*>(run.data());
  hb_buffer_add_utf32(buffer.get(), characters, int(run.size()), 0, int(run.size()));
  hb_buffer_guess_segment_properties(buffer.get());
  hb_shape(font, buffer.get(), nullptr, 0);
  return buffer.get();
}

}

std::vector<ShapedCluster> FontFace::shape_run(std::u32string_view run) {
  hb_font_t* font = file_.shaper();
  if (!font || file_.data().recipe || run.empty()) return {};
  hb_buffer_t* shaped = shape(font, run);
  unsigned count = 0;
  const hb_glyph_info_t* infos = hb_buffer_get_glyph_infos(shaped, &count);
  const hb_glyph_position_t* places = hb_buffer_get_glyph_positions(shaped, &count);

  const float pixels = em_pixels_ / file_.em();
  std::vector<ShapedGlyph> glyphs(count);
  std::vector<Group> groups;
  for (unsigned i = 0; i < count; ++i) {
    if (i == 0 || infos[i].cluster != infos[i - 1].cluster) groups.push_back({infos[i].cluster, i, i, 0});
    Group& group = groups.back();
    // Measured from the cluster's start. With 7.4 pixels of advance so far and an offset of -0.5,
    // x is 6.9 * 3 = 20.7, rounded to 21. y changes its sign, as HarfBuzz counts upwards.
    const float x = group.advance + float(places[i].x_offset) * pixels;
    glyphs[i] = {int32_t(std::lround(x * 3)), int32_t(std::lround(-float(places[i].y_offset) * pixels)),
                 infos[i].codepoint};
    group.advance += float(places[i].x_advance) * pixels;
    group.glyphs_end = i + 1;
  }
  // Right-to-left runs come out in the order of the screen.
  std::ranges::sort(groups, {}, &Group::first_character);

  std::vector<ShapedCluster> clusters;
  clusters.reserve(groups.size() + 1);
  // Characters before the first cluster get an entry without a picture, so the lengths still add
  // up to the run.
  if (!groups.empty() && groups[0].first_character > 0) clusters.push_back({groups[0].first_character, {}});
  for (size_t i = 0; i < groups.size(); ++i) {
    const Group& group = groups[i];
    // Groups at 0, 2 and 3 in a run of 5 have the lengths 2, 1 and 2.
    const size_t end = i + 1 < groups.size() ? groups[i + 1].first_character : run.size();
    const GlyphImage image =
        cluster_image(std::span(glyphs).subspan(group.glyphs_begin, group.glyphs_end - group.glyphs_begin));
    clusters.push_back({end - group.first_character, {group.advance / pixels_per_point_, image, plain_}});
  }
  return clusters;
}

// Draws all glyphs of a cluster as one picture, since marks and letters may overlap.
GlyphImage FontFace::cluster_image(std::span<const ShapedGlyph> glyphs) {
  // The rotation makes the order of the glyphs count. The casts to 32 bits keep a negative y out
  // of the half that holds x.
  uint64_t key = 0;
  for (const ShapedGlyph& glyph : glyphs)
    for (const uint64_t part : {uint64_t(uint32_t(glyph.x)) << 32 | uint32_t(glyph.y), uint64_t(glyph.id)})
      key = (std::rotl(key, 23) ^ part) * 0x9E3779B97F4A7C15;
  const auto [known, is_new] = clusters_.try_emplace(key);
  if (!is_new) return known->second;

  std::vector<hinted::Layer> layers;
  for (const ShapedGlyph& glyph : glyphs) {
    layers.push_back({rasterize(glyph.id)});
    layers.back().image.left += glyph.x;
    layers.back().image.top += glyph.y;
  }
  known->second = store(hinted::merge(layers));
  return known->second;
}

}
