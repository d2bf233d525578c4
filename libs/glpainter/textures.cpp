/*
 * Keeps one OpenGL texture for each key and brings changes to it. set() checks the size, binds the
 * texture and passes the texels on, through set_picture() and upload_picture() if they have four
 * channels, or straight to upload() if the context can store one. The functions after set() act on
 * whatever texture is bound, so they depend on its binding. All of this, the destructor included,
 * needs the OpenGL context to be current.
 */
#include "glpainter/textures.h"

#include <cassert>
#include <vector>

#include <epoxy/gl.h>

#include "base/log.h"
#include "glpainter/mipmaps.h"
#include "glpainter/soft_edges.h"

namespace glpainter {
namespace {

using drawcore::AlphaImage, drawcore::Colour, drawcore::Filter, drawcore::PixelSize, drawcore::RgbaImage;
using drawcore::TextureKey, drawcore::TextureUpload, drawcore::Wrap;

// The key with its default value belongs to the glyph atlas.
constexpr TextureKey FONT{};

GLint plain_filter(Filter filter) {
  return filter == Filter::Nearest ? GL_NEAREST : GL_LINEAR;
}

// A filter with mipmaps may be chosen only if there are mipmaps: without the smaller levels the
// texture would be incomplete and couldn't be sampled.
GLint minify_filter(Filter filter, Filter mipmap) {
  if (mipmap == Filter::None) return plain_filter(filter);
  if (filter == Filter::Nearest)
    return mipmap == Filter::Nearest ? GL_NEAREST_MIPMAP_NEAREST : GL_NEAREST_MIPMAP_LINEAR;
  return mipmap == Filter::Nearest ? GL_LINEAR_MIPMAP_NEAREST : GL_LINEAR_MIPMAP_LINEAR;
}

GLint wrap_mode(Wrap wrap) {
  return wrap == Wrap::Clamp ? GL_CLAMP_TO_EDGE : wrap == Wrap::Repeat ? GL_REPEAT : GL_MIRRORED_REPEAT;
}

// Gives the shaders the same four equal channels that the swizzle in upload() makes from one:
// white, multiplied by the coverage.
std::vector<Colour> widened(const AlphaImage& image) {
  std::vector<Colour> pixels;
  pixels.reserve(image.texels.size());
  for (const uint8_t c : image.texels) pixels.push_back({c, c, c, c});
  return pixels;
}

}

Textures::~Textures() {
  for (const auto& [key, entry] : entries_) glDeleteTextures(1, &entry.gl_name);
}

void Textures::set(TextureKey key, const TextureUpload& change) {
  const PixelSize size = size_of(change.image);
  // Comes before the entry is made, so a picture that is too big leaves the old texture and its
  // version as they were.
  if (size[0] > abilities_.max_side || size[1] > abilities_.max_side) {
    log::error("glpainter::painter",
               "Got a texture image of size {}x{}, but the maximum supported texture side is only {}", size[0], size[1],
               abilities_.max_side);
    return;
  }

  Entry& entry = entries_[key];
  if (!entry.gl_name) glGenTextures(1, &entry.gl_name);
  glBindTexture(GL_TEXTURE_2D, entry.gl_name);
  // A partial upload to the glyph atlas is a new letter, which nothing on the screen uses yet.
  if (key != FONT || !change.at) ++entry.version;

  const size_t texels = size_t(size[0]) * size[1];
  if (const auto* picture = std::get_if<std::shared_ptr<const RgbaImage>>(&change.image)) {
    assert((*picture)->pixels.size() == texels && "Mismatch between texture size and texel count");
    return set_picture(change, size, **picture);
  }
  const auto& coverage = std::get<AlphaImage>(change.image);
  assert(coverage.texels.size() == texels && "Mismatch between texture size and texel count");
  // A partial upload has the size of a few letters, not of the atlas, so it must not change this.
  if (key == FONT && !change.at) font_size_ = size;
  if (abilities_.one_channel) return upload(change, size, coverage.texels.data(), true);
  set_picture(change, size, {size[0], size[1], widened(coverage)});
}

void Textures::set_picture(const TextureUpload& change, PixelSize size, const RgbaImage& picture) const {
  // Converts a copy, as the caller shares the picture. Without sRGB textures the card filters the
  // values as they are, and no conversion is needed.
  if (abilities_.srgb && has_soft_edges(picture)) return upload_picture(change, size, weighted_as_light(picture));
  upload_picture(change, size, picture);
}

void Textures::upload_picture(const TextureUpload& change, PixelSize size, const RgbaImage& picture) const {
  upload(change, size, picture.pixels.data(), false);
  // Has to follow the upload, since glGenerateMipmap() reads level 0 from the texture.
  if (change.options.mipmap != Filter::None) make_mipmaps(picture, !change.at);
}

void Textures::upload(const TextureUpload& change, PixelSize size, const void* bytes, bool one_channel) const {
  const auto& options = change.options;
  const auto set = [](GLenum what, GLint value) { glTexParameteri(GL_TEXTURE_2D, what, value); };
  set(GL_TEXTURE_MAG_FILTER, plain_filter(options.magnify));
  set(GL_TEXTURE_MIN_FILTER, minify_filter(options.minify, options.mipmap));
  set(GL_TEXTURE_WRAP_S, wrap_mode(options.wrap));
  set(GL_TEXTURE_WRAP_T, wrap_mode(options.wrap));
  // Set in both directions, because the same key can get a picture after a coverage image, and the
  // swizzle stays with the texture.
  if (abilities_.one_channel) {
    set(GL_TEXTURE_SWIZZLE_G, one_channel ? GL_RED : GL_GREEN);
    set(GL_TEXTURE_SWIZZLE_B, one_channel ? GL_RED : GL_BLUE);
    set(GL_TEXTURE_SWIZZLE_A, one_channel ? GL_RED : GL_ALPHA);
  }

  const bool es100 = abilities_.dialect == GlslDialect::Es100;
  // In OpenGL ES 2 the format of the bytes and that of the texture must be the same, so there sRGB
  // has to be named in both places.
  const GLenum format = one_channel ? GL_RED : es100 && abilities_.srgb ? GL_SRGB_ALPHA : GL_RGBA;
  const GLint stored = one_channel ? GL_R8 : es100 ? GLint(format) : abilities_.srgb ? GL_SRGB8_ALPHA8 : GL_RGBA8;
  // Rows are packed without gaps. With the default of 4, a row of 5 one-byte texels would be read
  // as 8 bytes, and the picture would be skewed.
  glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
  const auto width = GLsizei(size[0]), height = GLsizei(size[1]);
  if (change.at)
    glTexSubImage2D(GL_TEXTURE_2D, 0, GLint((*change.at)[0]), GLint((*change.at)[1]), width, height, format,
                    GL_UNSIGNED_BYTE, bytes);
  else
    glTexImage2D(GL_TEXTURE_2D, 0, stored, width, height, 0, format, GL_UNSIGNED_BYTE, bytes);
}

// Makes the mipmaps without OpenGL's own function. If OpenGL runs on the processor, that compiles a program for each
// kind of texture, which takes 100 ms at the start.
void Textures::make_mipmaps(const RgbaImage& picture, bool whole) const {
  constexpr size_t BIG = 1 << 20;
  const bool es100 = abilities_.dialect == GlslDialect::Es100;
  // Chooses levels half a step sharper. OpenGL ES has no such parameter.
  if (!es100) glTexParameterf(GL_TEXTURE_2D, GL_TEXTURE_LOD_BIAS, -0.5f);
  // A partial upload holds just a piece of level 0, from which the smaller levels can't be
  // calculated here. A picture of 1024 × 1024 texels is still halved below; a bigger one isn't.
  if (es100 || !whole || picture.pixels.size() > BIG) return glGenerateMipmap(GL_TEXTURE_2D);

  RgbaImage smaller;
  const RgbaImage* last = &picture;
  // Goes on until both sides are 1, because a texture that lacks one of its levels is incomplete.
  for (GLint level = 1; last->width > 1 || last->height > 1; ++level) {
    // The new picture is finished before it replaces the one that `last` points to, so reading and
    // assigning don't collide.
    smaller = halved(*last);
    last = &smaller;
    glTexImage2D(GL_TEXTURE_2D, level, abilities_.srgb ? GL_SRGB8_ALPHA8 : GL_RGBA8, GLsizei(smaller.width),
                 GLsizei(smaller.height), 0, GL_RGBA, GL_UNSIGNED_BYTE, smaller.pixels.data());
  }
}

void Textures::remove(TextureKey key) {
  const auto found = entries_.find(key);
  if (found == entries_.end()) return;
  glDeleteTextures(1, &found->second.gl_name);
  entries_.erase(found);
}

// The pointer stays valid while other keys come and go, since a map doesn't move its entries, but
// not after remove() for this key.
const Textures::Entry* Textures::find(TextureKey key) const {
  const auto found = entries_.find(key);
  return found == entries_.end() ? nullptr : &found->second;
}

}
