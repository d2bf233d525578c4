/*
 * Paints frames with OpenGL by finding the places that differ from the last picture and painting
 * just these into a texture that outlives the frame. A frame passes through begin(), which uploads
 * textures and limits the size, and cut(), which turns items into pieces; these are then set
 * against the record in `last`. After that, finish() moves, stamps or draws the changed places and
 * frees textures. Callers fetch the result with show(), write_changes() or read_picture(), which
 * rely on the state that the last painting left. Before OpenGL 3.0 there is no kept texture, and
 * frames are drawn whole into the window's buffer.
 */
#include "glpainter/painter.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <source_location>
#include <utility>

#include <epoxy/gl.h>

#include "base/log.h"
#include "drawcore/glyph_atlas.h"
#include "drawcore/text_mode.h"
#include "glpainter/batches.h"
#include "glpainter/damage.h"
#include "glpainter/programs.h"
#include "glpainter/stamps.h"
#include "glpainter/textures.h"
#include "glpainter/vao.h"

namespace glpainter {
namespace {

using drawcore::PixelSize, drawcore::TextAntialiasing, drawcore::TextureKey;

constexpr std::pair<GLenum, const char*> GL_ERRORS[] = {
    {0x500, "GL_INVALID_ENUM"},      {0x501, "GL_INVALID_VALUE"},
    {0x502, "GL_INVALID_OPERATION"}, {0x503, "GL_STACK_OVERFLOW"},
    {0x504, "GL_STACK_UNDERFLOW"},   {0x505, "GL_OUT_OF_MEMORY"},
    {0x507, "GL_CONTEXT_LOST"},      {0x506, "GL_INVALID_FRAMEBUFFER_OPERATION"},
    {0x8031, "GL_TABLE_TOO_LARGE1"},
};

// glGetError() hands out a recorded error and clears it, so errors left by earlier code turn up
// here too; hence create() checks before its own work as well as after it. The default for `where`
// is evaluated at the call and names the caller's line.
void check_for_gl_error(std::string_view when, std::source_location where = std::source_location::current()) {
  const GLenum code = glGetError();
  if (code == GL_NO_ERROR) return;
  const char* name = "<unknown>";
  for (const auto& [known, text] : GL_ERRORS)
    if (known == code) name = text;
  log::error("glpainter", "GL error, at {}:{} ({}): {} (0x{:X}).", where.file_name(), where.line(), when, name, code);
}

std::string gl_text(GLenum what) {
  const auto* text = reinterpret_cast<const char*>(glGetString(what));
  return text ? text : "";
}

// The last picture, kept so that the next frame paints only what differs. Its first row is the top one, as in a
// window's memory, though not in OpenGL's view of it. So showing it is a plain copy.
class Canvas {
 public:
  ~Canvas() { release(); }

  // A new size gets a new texture with undefined contents, so the whole picture has to be painted
  // afterwards. The scratch texture goes too, because it has the canvas's width; move() makes it
  // again when it is needed.
  void resize(PixelSize size) {
    if (size == size_) return;
    release();
    size_ = size;
    make(0, GLsizei(size[1]));
  }

  void bind() const { glBindFramebuffer(GL_FRAMEBUFFER, framebuffers_[0]); }

  void fill(const Ground& ground) const {
    const auto& [place, colour] = ground;
    glClearTexSubImage(textures_[0], 0, place.left, place.top, 0, place.width(), place.height(), 1, GL_RGBA,
                       GL_UNSIGNED_BYTE, &colour);
  }

  void put(const PixelRect& place, const drawcore::RgbaImage& pixels) const {
    glBindTexture(GL_TEXTURE_2D, textures_[0]);
    glTexSubImage2D(GL_TEXTURE_2D, 0, place.left, place.top, place.width(), place.height(), GL_RGBA, GL_UNSIGNED_BYTE,
                    pixels.pixels.data());
  }

  // The old and new place usually overlap, so the picture is copied strip by strip through a small texture, the leading
  // strip first.
  void move(const Change::Move& move) {
    if (!textures_[1]) make(1, STRIP);
    const PixelRect from = move.to.moved(-move.dx, -move.dy);
    for (int done = 0; done < from.height(); done += STRIP) {
      const int height = std::min(STRIP, from.height() - done);
      // A strip must be read before the moved picture covers it, so a move down starts at the
      // bottom. With rows 0 to 300 and dy = 10, the strips are 172 to 300, 44 to 172 and 0 to 44;
      // the first lands on 182 to 310 and leaves the unread rows untouched. Other moves start at
      // the top.
      const int top = move.dy > 0 ? from.bottom - done - height : from.top + done;
      const PixelRect strip{from.left, top, from.right, top + height};
      // The strip waits at row 0 of the scratch texture in its old columns, and dx is applied on
      // the way back. A direct blit within one texture has an undefined result where source and
      // target overlap.
      copy(framebuffers_[0], framebuffers_[1], strip, 0, -top);
      copy(framebuffers_[1], framebuffers_[0], strip.moved(0, -top), move.dx, top + move.dy);
    }
  }

  void show() const {
    const auto width = GLint(size_[0]), height = GLint(size_[1]);
    glDisable(GL_SCISSOR_TEST);
    glBindFramebuffer(GL_READ_FRAMEBUFFER, framebuffers_[0]);
    glBindFramebuffer(GL_DRAW_FRAMEBUFFER, 0);
    // The target's top and bottom are swapped, because row 0 is the top one in the canvas but the
    // bottom one in the window's buffer.
    glBlitFramebuffer(0, 0, width, height, 0, height, width, 0, GL_COLOR_BUFFER_BIT, GL_NEAREST);
  }

 private:
  static constexpr int STRIP = 128;  // rows

  // Leaves the new framebuffer bound, so finish() binds the canvas again after resize() and
  // move().
  void make(int i, GLsizei height) {
    glGenTextures(1, &textures_[i]);
    glGenFramebuffers(1, &framebuffers_[i]);
    glBindTexture(GL_TEXTURE_2D, textures_[i]);
    // The byte order that windows use.
    glTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA, GLsizei(size_[0]), height, 0, GL_BGRA, GL_UNSIGNED_INT_8_8_8_8_REV,
                 nullptr);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_NEAREST);
    glBindFramebuffer(GL_FRAMEBUFFER, framebuffers_[i]);
    glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, textures_[i], 0);
  }

  static void copy(GLuint from, GLuint to, const PixelRect& place, int dx, int dy) {
    const PixelRect target = place.moved(dx, dy);
    glDisable(GL_SCISSOR_TEST);
    glBindFramebuffer(GL_READ_FRAMEBUFFER, from);
    glBindFramebuffer(GL_DRAW_FRAMEBUFFER, to);
    glBlitFramebuffer(place.left, place.top, place.right, place.bottom, target.left, target.top, target.right,
                      target.bottom, GL_COLOR_BUFFER_BIT, GL_NEAREST);
  }

  void release() {
    if (!textures_[0]) return;
    glDeleteFramebuffers(2, framebuffers_);
    glDeleteTextures(2, textures_);
    textures_[0] = textures_[1] = framebuffers_[0] = framebuffers_[1] = 0;
  }

  PixelSize size_{};
  GLuint textures_[2]{}, framebuffers_[2]{};
};

// Finds items for paint_again() whose triangles are the same but whose texture gets new pixels in
// this delta. Primitives that aren't meshes give false.
bool shows_upload(const drawcore::ClipPrimitive& item, const drawcore::TextureDelta& delta) {
  const auto* mesh = std::get_if<drawcore::Mesh>(&item.primitive);
  return mesh && std::ranges::any_of(delta.uploads, [&](const auto& upload) { return upload.first == mesh->texture; });
}

// Hands a place to the window in strips of whole rows, from the framebuffer that is bound. If
// most_in_strip is 10,000, a place of 300 by 100 goes out as three strips of 33 rows and one of 1.
// At least one row is read even if it is longer than most_in_strip, so room() must have space for
// a full row.
void read_rows(const PixelRect& place, const Painter::WindowWriter& window) {
  if (place.empty()) return;
  const int rows = std::clamp(int(window.most_in_strip) / place.width(), 1, place.height());
  for (int top = place.top; top < place.bottom; top += rows) {
    const int height = std::min(rows, place.bottom - top);
    glReadPixels(place.left, top, place.width(), height, GL_BGRA, GL_UNSIGNED_INT_8_8_8_8_REV, window.room());
    window.put(place.left, top, place.width(), height);
  }
}

}

struct PainterState {
  PainterState(ShaderSwitches switches, TextureAbilities abilities, bool keeps,
               const std::filesystem::path& program_folder)
      : programs(switches, !keeps, program_folder), textures(abilities), keeps_picture(keeps) {
    glGenBuffers(1, &vertex_buffer);
    glGenBuffers(1, &index_buffer);
    vertex_array.emplace(vertex_buffer);
  }
  ~PainterState() {
    vertex_array.reset();
    glDeleteBuffers(1, &vertex_buffer);
    glDeleteBuffers(1, &index_buffer);
  }

  PaintedFrame begin(PaintedFrame, const drawcore::TextureDelta&);  // returns the frame as far as it can be painted
  std::vector<Piece> cut(const PaintedFrame&, std::optional<std::span<const uint32_t>> only = {});
  bool finish(const PaintedFrame&, Change, const drawcore::TextureDelta&);  // `last` is already this frame

  void draw(const PaintedFrame&, const std::vector<Piece>&, const std::vector<PixelRect>& places);
  bool prepare(const Batch&, const PaintedFrame&, bool dual_source);
  uint64_t version_of(TextureKey);

  Programs programs;
  Textures textures;
  uint32_t vertex_buffer = 0, index_buffer = 0;
  std::optional<VertexArray> vertex_array;
  uint32_t max_texture_side = 0;

  bool keeps_picture;  // false: every frame is painted as a whole into the window's buffer
  bool is_software = false;
  bool fills_grounds = false;  // OpenGL on the processor clears a place many times faster than a program fills it
  Canvas canvas;
  FrameRecord last;
  Change last_change;
  std::array<float, 4> last_clear_colour{};
  float last_scale = 0;  // the looks of pieces are calculated in points
  uint64_t frame = 0;
};

// First step of a painting. Uploads must be in place before cut(), since version_of() looks at the
// textures, and the canvas is itself a texture, so the frame is cut off at OpenGL's limit.
PaintedFrame PainterState::begin(PaintedFrame wanted, const drawcore::TextureDelta& delta) {
  ++frame;
  for (const auto& [key, upload] : delta.uploads) textures.set(key, upload);
  for (uint32_t& side : wanted.screen) side = std::min(side, max_texture_side);
  return wanted;
}

std::vector<Piece> PainterState::cut(const PaintedFrame& frame, std::optional<std::span<const uint32_t>> only) {
  const auto version = [this](TextureKey key) { return version_of(key); };
  return cut_into_pieces(frame.items, {frame.pixels_per_point, frame.screen}, drawcore::text_antialiasing, version,
                         only);
}

bool PainterState::finish(const PaintedFrame& frame, Change change, const drawcore::TextureDelta& delta) {
  // When the picture isn't kept, the full screen is painted whatever the comparison found, as
  // nothing can be relied on to remain in the window's buffer.
  last_change = keeps_picture ? std::move(change) : Change{{}, {last.screen}};
  if (last_change.nothing()) {
    programs.release_compiler();  // nothing has changed, so nobody waits for this frame
  } else {
    if (keeps_picture) canvas.resize(frame.screen);
    if (last_change.move) canvas.move(*last_change.move);
    if (keeps_picture) canvas.bind();
    // A copy, because stamped places drop out of it while write_changes() still has to find them
    // in last_change.
    std::vector<PixelRect> places = last_change.places;
    if (is_software)
      std::erase_if(places, [&](const PixelRect& place) {
        const auto pixels = stamp(place, frame.items, last.pieces, delta, frame.pixels_per_point);
        if (pixels) canvas.put(place, *pixels);
        return pixels.has_value();
      });
    if (!places.empty()) draw(frame, last.pieces, places);
  }
  // Comes after drawing, since this frame may still show a texture that it frees.
  for (const TextureKey key : delta.frees) textures.remove(key);
  return !last_change.nothing();
}

// Goes into the pieces, so that new pixels count as a change even if the triangles are the same. A
// user texture gets the frame's number, which rises with every begin(), and so looks new in every
// frame. A missing texture has version 0.
uint64_t PainterState::version_of(TextureKey key) {
  if (key.kind == TextureKey::User) return frame;  // its owner may have changed it
  const Textures::Entry* entry = textures.find(key);
  return entry ? entry->version : 0;
}

// Sets up the program, its uniforms and the texture for one batch. On false, draw() leaves out
// this batch and goes on with the next, so a missing texture costs its own items but not the
// picture.
bool PainterState::prepare(const Batch& batch, const PaintedFrame& frame, bool dual_source) {
  // A program that wasn't kept from the last run takes long to build. So the first frame also paints plain triangles
  // with the letters' program.
  const bool is_first = this->frame == 1 && textures.find(batch.texture);
  const Ink ink = is_first && batch.ink == Ink::Plain ? Ink::Font : batch.ink;
  const auto found = programs.get(ink, dual_source);
  if (!found) {
    log::error("glpainter::painter", "a program failed to build: {}", found.error().text);
    return false;
  }
  Program& program = **found;
  glUseProgram(program.name);
  const std::array<float, 2> screen{float(frame.screen[0]) / frame.pixels_per_point,
                                    float(frame.screen[1]) / frame.pixels_per_point};
  // Uniforms stay with their program from draw to draw, so a value is sent again only when it
  // differs from the one remembered here. The size is in points: 640 by 480 pixels at scale 2 give
  // 320 by 240.
  if (program.screen != screen) {
    program.screen = screen;
    glUniform2f(program.screen_size, screen[0], screen[1]);
  }
  if (ink == Ink::Plain) return true;

  const Textures::Entry* texture = textures.find(batch.texture);
  if (!texture) {
    log::warn("glpainter::painter", "Failed to find texture {}({})",
              batch.texture.kind == TextureKey::User ? "User" : "Managed", batch.texture.id);
    return false;
  }
  glBindTexture(GL_TEXTURE_2D, texture->gl_name);
  if (ink != Ink::Font) return true;

  const auto [width, height] = textures.font_size();
  const std::array<float, 2> texel{1 / float(width), float(drawcore::texture_atlas::GLYPH_START_Y) / float(height)};
  if (program.texel != texel) {
    program.texel = texel;
    glUniform2f(program.font_texel, texel[0], texel[1]);
  }
  // Without separate opacities the mode is 1 whatever the batch asks for. With them, text_mode is
  // shifted up by one: 0 gives 1, and 2 gives 3.
  const float mode = dual_source ? float(batch.text_mode) + 1 : 1;
  if (program.font_mode != mode) {
    program.font_mode = mode;
    if (program.font >= 0) glUniform1f(program.font, mode);
  }
  return true;
}

void PainterState::draw(const PaintedFrame& frame, const std::vector<Piece>& pieces,
                        const std::vector<PixelRect>& places) {
  const auto byte = [&](int channel) { return uint8_t(std::lround(frame.clear_colour[size_t(channel)] * 255)); };
  const bool whole = places.size() == 1 && places[0].area() == int64_t(frame.screen[0]) * frame.screen[1];
  DrawOptions options{.pixels_per_point = frame.pixels_per_point, .lists_grounds = fills_grounds && !whole};
  if (!whole) options.background = {byte(0), byte(1), byte(2), 255};
  const DrawList list = build_draw_list(frame.items, pieces, places, options);
  const auto [width, height] = frame.screen;
  const auto scissor = [&](const PixelRect& place) {
    // OpenGL counts the window's rows from the bottom. In a window 240 high, a place from row 10
    // to 30 starts at 240 - 30 = 210. The canvas has its top row first and needs no such change.
    glScissor(place.left, keeps_picture ? place.top : int(height) - place.bottom, place.width(), place.height());
  };

  glViewport(0, 0, GLsizei(width), GLsizei(height));
  glDisable(GL_CULL_FACE);
  glDisable(GL_DEPTH_TEST);
  glColorMask(GL_TRUE, GL_TRUE, GL_TRUE, GL_TRUE);
  if (whole) {  // a part is painted over instead, since OpenGL may need another program to clear it
    glDisable(GL_SCISSOR_TEST);
    glClearColor(frame.clear_colour[0], frame.clear_colour[1], frame.clear_colour[2], 1);
    glClear(GL_COLOR_BUFFER_BIT);
  }
  for (const Ground& ground : list.grounds) canvas.fill(ground);
  if (list.batches.empty()) return;

  // Only text by subpixels needs a separate opacity for each channel.
  const bool dual_source = drawcore::text_antialiasing != TextAntialiasing::Grayscale &&
                           has_dual_source(programs.common().dialect, programs.common().context);
  glEnable(GL_SCISSOR_TEST);
  glEnable(GL_BLEND);
  glBlendEquation(GL_FUNC_ADD);
  // Colours are premultiplied by their opacity, so the source counts in full. The alpha part
  // leaves an opaque target opaque: a source of 0.5 over 1 gives 0.5 * 0 + 1 = 1.
  glBlendFuncSeparate(GL_ONE, dual_source ? GL_ONE_MINUS_SRC1_COLOR : GL_ONE_MINUS_SRC_ALPHA, GL_ONE_MINUS_DST_ALPHA,
                      GL_ONE);
  glActiveTexture(GL_TEXTURE0);
  // The index buffer's binding belongs to the bound vertex array object. So the array is bound
  // before that buffer, and let go below before the binding is cleared.
  vertex_array->bind();
  glBindBuffer(GL_ARRAY_BUFFER, vertex_buffer);
  glBufferData(GL_ARRAY_BUFFER, GLsizeiptr(list.vertices.size() * sizeof(drawcore::Vertex)), list.vertices.data(),
               GL_STREAM_DRAW);
  glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, index_buffer);
  glBufferData(GL_ELEMENT_ARRAY_BUFFER, GLsizeiptr(list.indices.size() * sizeof(uint32_t)), list.indices.data(),
               GL_STREAM_DRAW);
  for (const Batch& batch : list.batches) {
    if (!prepare(batch, frame, dual_source)) continue;
    scissor(batch.scissor);
    // With an index buffer bound, the last argument is an offset in bytes: a batch that starts at
    // index 6 begins at byte 24.
    glDrawElements(GL_TRIANGLES, GLsizei(batch.index_count), GL_UNSIGNED_INT,
                   reinterpret_cast<const void*>(uintptr_t(batch.first_index) * sizeof(uint32_t)));
  }
  vertex_array->unbind();
  glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, 0);
  glDisable(GL_SCISSOR_TEST);
}

Painter::Painter() = default;
Painter::~Painter() = default;

base::Result<std::unique_ptr<Painter>> Painter::create(const std::filesystem::path& program_folder) {
  check_for_gl_error("before creating the painter");
  log::debug("glpainter::painter", "\nopengl version: {}\nopengl renderer: {}\nopengl vendor: {}", gl_text(GL_VERSION),
             gl_text(GL_RENDERER), gl_text(GL_VENDOR));
  const int version = epoxy_gl_version();
  ShaderSwitches switches{.context = {version / 10, version % 10, !epoxy_is_desktop_gl()}};
  if (version < 20) return std::unexpected(base::Error{"glpainter requires opengl 2.0+. "});

  const std::string language = gl_text(GL_SHADING_LANGUAGE_VERSION);
  const auto dialect = glsl_dialect(language);
  if (!dialect) return std::unexpected(base::Error{"unknown shading language \"" + language + "\""});
  switches.dialect = *dialect;
  switches.srgb_textures = switches.dialect == GlslDialect::Es300 || epoxy_has_gl_extension("GL_EXT_texture_sRGB") ||
                           epoxy_has_gl_extension("GL_EXT_sRGB") || (!switches.context.es && version >= 21);

  GLint side = 0;
  glGetIntegerv(GL_MAX_TEXTURE_SIZE, &side);
  const TextureAbilities abilities{.dialect = switches.dialect,
                                   .max_side = uint32_t(side),
                                   .srgb = switches.srgb_textures,
                                   .one_channel = switches.context.at_least(3, switches.context.es ? 0 : 3)};
  std::unique_ptr<Painter> painter(new Painter);
  // Framebuffer objects and blits, which the canvas needs, belong to the core from version 3.0 on,
  // in OpenGL ES too.
  painter->state_ = std::make_unique<PainterState>(switches, abilities, version >= 30, program_folder);
  painter->state_->max_texture_side = uint32_t(side);
  const std::string renderer = gl_text(GL_RENDERER);
  // These are the names of Mesa's renderers that run on the processor. A kept picture is required
  // as well, since write_changes() reads from the canvas.
  painter->state_->is_software = painter->state_->keeps_picture && epoxy_is_desktop_gl() &&
                                 (renderer.contains("llvmpipe") || renderer.contains("softpipe"));
  painter->state_->fills_grounds = painter->is_software() && epoxy_has_gl_extension("GL_ARB_clear_texture");
  // Builds the letters' program now, so that a driver that can't do it makes create() fail rather
  // than a later frame.
  if (const auto program = painter->state_->programs.get(Ink::Font, false); !program)
    return std::unexpected(program.error());
  if (has_new_interface(switches.dialect) && !switches.context.es) glDisable(GL_FRAMEBUFFER_SRGB);
  check_for_gl_error("after creating the painter");
  return painter;
}

uint32_t Painter::max_texture_side() const {
  return state_->max_texture_side;
}

bool Painter::paint(const PaintedFrame& wanted, const drawcore::TextureDelta& delta) {
  PainterState& state = *state_;
  const PaintedFrame frame = state.begin(wanted, delta);
  FrameRecord now = record_frame(frame.screen, state.cut(frame));
  // An emptied record leaves nothing to compare with, so the frame is painted anew. exchange()
  // stores the new value and returns the old one for the comparison.
  if (std::exchange(state.last_clear_colour, frame.clear_colour) != frame.clear_colour) state.last = {};
  if (std::exchange(state.last_scale, frame.pixels_per_point) != frame.pixels_per_point) state.last = {};
  Change change = compare(state.last, now);
  // Must come after compare(), which needs the old record, and before finish(), which draws from
  // the pieces in the new one.
  state.last = std::move(now);
  return state.finish(frame, std::move(change), delta);
}

// Doesn't check for another size, scale or clear colour, as paint() does; these must be the last
// frame's.
bool Painter::paint_again(const PaintedFrame& wanted, const drawcore::TextureDelta& delta,
                          std::span<const uint32_t> replaced) {
  PainterState& state = *state_;
  const PaintedFrame frame = state.begin(wanted, delta);
  std::vector<uint32_t> changed;
  // Goes through the items in order, so `changed` is sorted and has no duplicates. If `replaced`
  // is {1} and item 0 shows an uploaded texture, it becomes {0, 1}. The binary search may miss
  // items if `replaced` isn't sorted.
  for (uint32_t i = 0; i < frame.items.size(); ++i)
    if (std::ranges::binary_search(replaced, i) || shows_upload(frame.items[i], delta)) changed.push_back(i);
  return state.finish(frame, replace_pieces(state.last, changed, state.cut(frame, changed)), delta);
}

// Paints nothing and leaves the record alone. A later paint_again() looks at its own delta only,
// so items that show textures uploaded here must be named in its `replaced`.
void Painter::update_textures(const drawcore::TextureDelta& delta) {
  for (const auto& [key, upload] : delta.uploads) state_->textures.set(key, upload);
  for (const TextureKey key : delta.frees) state_->textures.remove(key);
}

void Painter::show() {
  if (state_->keeps_picture) state_->canvas.show();
}

bool Painter::is_software() const {
  return state_->is_software;
}

// `last_change` describes just the last painting, so a window that missed an earlier one needs
// `everything`.
void Painter::write_changes(bool everything, const WindowWriter& window) {
  const auto& [move, places] = state_->last_change;
  state_->canvas.bind();
  if (everything) return read_rows(state_->last.screen, window);
  if (move) {
    glFinish();  // the window should show the moved part and the new one together
    // Shifts what the window already shows, so it comes before the changed places, whose new
    // pixels would otherwise be shifted too. If it fails, the part is read from the canvas, where
    // it has already moved.
    if (!window.move(move->to, move->dx, move->dy)) read_rows(move->to, window);
  }
  for (const PixelRect& place : places) read_rows(place, window);
}

drawcore::RgbaImage Painter::read_picture() {
  const PixelRect& screen = state_->last.screen;
  drawcore::RgbaImage image{uint32_t(screen.right), uint32_t(screen.bottom), {}};
  image.pixels.resize(size_t(screen.area()));
  if (image.pixels.empty()) return image;
  if (state_->keeps_picture) state_->canvas.bind();
  glPixelStorei(GL_PACK_ALIGNMENT, 1);
  glReadPixels(0, 0, screen.right, screen.bottom, GL_RGBA, GL_UNSIGNED_BYTE, image.pixels.data());
  if (state_->keeps_picture) return image;
  // The window's buffer gives its bottom row first, so rows are swapped from the outside in. Of 5
  // rows, 0 changes with 4 and 1 with 3, and the middle one stays.
  for (int row = 0; row < screen.bottom / 2; ++row)
    std::swap_ranges(image.pixels.begin() + ptrdiff_t(row) * screen.right,
                     image.pixels.begin() + ptrdiff_t(row + 1) * screen.right,
                     image.pixels.end() - ptrdiff_t(row + 1) * screen.right);
  return image;
}

}
