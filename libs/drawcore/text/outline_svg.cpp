/*
 * Shapes an icon's name with HarfBuzz and writes the outline of the resulting glyph as an SVG
 * path. HarfBuzz calls the functions of path_writer for each piece of the outline, and these
 * append commands to the Path that was passed along with the glyph.
 */
#include "drawcore/text/outline_svg.h"

#include <memory>

#include <fmt/format.h>
#include <hb.h>

namespace drawcore::text {
namespace {

struct Path {
  std::string text;
  float scale = 1, side = 1;

  // Places come as x, y pairs. Fonts count y upwards and SVG downwards, so y is taken from the
  // side. With side 24 and 1000 units per em the scale is 0.024, and the point (500, 250) becomes
  // "12.00 18.00".
  void add(char command, std::initializer_list<float> places) {
    text += command;
    bool is_x = true;
    for (const float place : places) {
      text += fmt::format("{:.2f} ", is_x ? place * scale : side - place * scale);
      is_x = !is_x;
    }
  }
};

// Makes a HarfBuzz destroy function the deleter of a unique_ptr, so that each early return frees
// the handles.
template <class Handle, void (*drop)(Handle*)> struct Drop {
  void operator()(Handle* handle) const { drop(handle); }
};
template <class Handle, void (*drop)(Handle*)> using Owned = std::unique_ptr<Handle, Drop<Handle, drop>>;

Owned<hb_draw_funcs_t, hb_draw_funcs_destroy> path_writer() {
  Owned<hb_draw_funcs_t, hb_draw_funcs_destroy> pen(hb_draw_funcs_create());
  hb_draw_funcs_set_move_to_func(
      pen.get(), [](auto*, void* path, auto*, float x, float y, void*) { static_cast<Path*>(path)->add('M', {x, y}); },
      nullptr, nullptr);
  hb_draw_funcs_set_line_to_func(
      pen.get(), [](auto*, void* path, auto*, float x, float y, void*) { static_cast<Path*>(path)->add('L', {x, y}); },
      nullptr, nullptr);
  hb_draw_funcs_set_quadratic_to_func(
      pen.get(),
      [](auto*, void* path, auto*, float cx, float cy, float x, float y, void*) {
        static_cast<Path*>(path)->add('Q', {cx, cy, x, y});
      },
      nullptr, nullptr);
  hb_draw_funcs_set_cubic_to_func(
      pen.get(),
      [](auto*, void* path, auto*, float ax, float ay, float bx, float by, float x, float y, void*) {
        static_cast<Path*>(path)->add('C', {ax, ay, bx, by, x, y});
      },
      nullptr, nullptr);
  hb_draw_funcs_set_close_path_func(
      pen.get(), [](auto*, void* path, auto*, void*) { static_cast<Path*>(path)->add('Z', {}); }, nullptr, nullptr);
  return pen;
}

}

// In icon fonts, each name is a ligature for one glyph.
std::string outline_svg(std::span<const uint8_t> bytes, std::string_view name, float side) {
  // The blob refers to the caller's bytes without a copy, so they must stay in place until the
  // drawing is done.
  const Owned<hb_blob_t, hb_blob_destroy> blob(hb_blob_create(
      reinterpret_cast<const char*>(bytes.data()), unsigned(bytes.size()), HB_MEMORY_MODE_READONLY, nullptr, nullptr));
  const Owned<hb_face_t, hb_face_destroy> face(hb_face_create(blob.get(), 0));
  const Owned<hb_font_t, hb_font_destroy> font(hb_font_create(face.get()));
  const Owned<hb_buffer_t, hb_buffer_destroy> buffer(hb_buffer_create());
  hb_buffer_add_utf8(buffer.get(), name.data(), int(name.size()), 0, int(name.size()));
  hb_buffer_guess_segment_properties(buffer.get());
  hb_shape(font.get(), buffer.get(), nullptr, 0);
  unsigned count = 0;
  const hb_glyph_info_t* glyphs = hb_buffer_get_glyph_infos(buffer.get(), &count);
  // After shaping, codepoint holds a glyph index, and 0 is the glyph for missing characters. More
  // than one glyph means that the name didn't join into a ligature.
  if (count != 1 || glyphs[0].codepoint == 0) return {};

  Path path{{}, side / float(hb_face_get_upem(face.get())), side};
#if HB_VERSION_ATLEAST(7, 0, 0)
  // The temporary pen lives until the end of this statement, and so outlasts the drawing.
  hb_font_draw_glyph(font.get(), glyphs[0].codepoint, path_writer().get(), &path);
#else
  hb_font_get_glyph_shape(font.get(), glyphs[0].codepoint, path_writer().get(), &path);
#endif
  return fmt::format(
      R"(<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 {0} {0}" fill="currentColor"><path d="{1}"/></svg>)",
      side, path.text);
}

}
