/*
 * Puts together the shaders' sources from fixed bodies and a few definitions in front of them. The
 * switches become 0 or 1 for the preprocessor, so one body serves old and new dialects and every
 * ink. The vertex shader hands colour and texture coordinates on, and the fragment shader turns
 * them into a colour and, with dual source, a blend factor for each channel.
 */
#include "glpainter/shaders.h"

#include <fmt/format.h>

namespace glpainter {
namespace {

// OpenGL ES gives floats in fragment shaders no default precision, so they wouldn't compile
// without this.
constexpr std::string_view PRECISION = R"(
#ifdef GL_ES
precision mediump float;
#endif
)";

// Maps positions from 0 to u_screen_size to -1 to 1: with u_up at 1, y = 0 becomes 1, the top, and
// half the height becomes 0. Colours arrive as 0 to 255 and are divided here.
constexpr std::string_view VERTEX_BODY = R"(
#if NEW_SHADER_INTERFACE
#define I in
#define O out
#else
#define I attribute
#define O varying
#endif

uniform vec2 u_screen_size;
uniform float u_up;  // 1: the first row goes to the top of the framebuffer, -1: to its bottom
I vec2 a_pos;
I vec4 a_srgba;
I vec2 a_tc;
O vec4 v_rgba_in_gamma;
O vec2 v_tc;

void main() {
  gl_Position = vec4(2.0 * a_pos.x / u_screen_size.x - 1.0, u_up * (1.0 - 2.0 * a_pos.y / u_screen_size.y), 0.0, 1.0);
  v_rgba_in_gamma = a_srgba / 255.0;
  v_tc = a_tc;
}
)";

// Texture coordinates carry flags. A u from 2 on marks a mask, so 2.25 means 0.25 in the atlas,
// and a negative v turns subpixels off for a letter. Grey letters average three samples around the
// pixel. With subpixels, each channel takes 0.75 of its own sample and 0.125 of each neighbour,
// which add up to 1. Rows above u_font_texel.y hold no glyphs and are used as stored, without that
// filter.
constexpr std::string_view FRAGMENT_BODY = R"(
#if NEW_SHADER_INTERFACE
in vec4 v_rgba_in_gamma;
in vec2 v_tc;
#if DUAL_SOURCE
layout(location = 0, index = 0) out vec4 f_color;
layout(location = 0, index = 1) out vec4 f_blend;
#else
out vec4 f_color;
#endif
#define gl_FragColor f_color
#define texture2D texture
#else
varying vec4 v_rgba_in_gamma;
varying vec2 v_tc;
#endif

uniform sampler2D u_sampler;
uniform float u_font;       // 1 grey, 2 subpixels with red on the left, 3 with blue on the left
uniform vec2 u_font_texel;  // the width of a texel, the v where glyphs start

// Interleaved gradient noise: hides the steps of 8 bits and never moves a colour that lies on one.
vec3 dither_interleaved(vec3 rgb) {
  float noise = fract(52.9829189 * fract(dot(gl_FragCoord.xy, vec2(0.06711056, 0.00583715))));
  return rgb + (noise - 0.5) * 0.95 / 255.0;
}

vec3 srgb_gamma_from_linear(vec3 rgb) {
  vec3 higher = 1.055 * pow(rgb, vec3(1.0 / 2.4)) - 0.055;
  return mix(higher, 12.92 * rgb, vec3(lessThan(rgb, vec3(0.0031308))));
}

// The atlas stores coverage to the power of 0.45.
float glyph_coverage(vec2 tc) {
  return pow(texture2D(u_sampler, tc).a, 1.0 / 0.45);
}

void main() {
  vec4 color = v_rgba_in_gamma;
  vec3 blend = color.aaa;

#if PICTURE
  vec4 texel = texture2D(u_sampler, vec2(v_tc.x >= 2.0 ? v_tc.x - 2.0 : v_tc.x, abs(v_tc.y)));
#if SRGB_TEXTURES
  float share = texel.a > 0.0 ? texel.a : 1.0;
  texel.rgb = srgb_gamma_from_linear(min(texel.rgb / share, 1.0)) * share;
#endif
  color *= texel;
  blend = color.aaa;
#endif

#if FONT
  bool mask = v_tc.x >= 2.0;  // lets a fill shine through, at its plain coverage
  vec2 tc = vec2(mask ? v_tc.x - 2.0 : v_tc.x, abs(v_tc.y));
#if DUAL_SOURCE
  vec2 d = dFdx(tc) / 3.0;  // a third of a pixel
#else
  vec2 d = vec2(u_font_texel.x, 0.0);
#endif
  float stored = texture2D(u_sampler, tc).a;  // for both branches: a software renderer takes both
  if (tc.y >= u_font_texel.y) {
    float s2 = glyph_coverage(tc - d);
    float s3 = pow(stored, 1.0 / 0.45);
    float s4 = glyph_coverage(tc + d);
    vec3 coverage = vec3((s2 + s3 + s4) / 3.0);
#if DUAL_SOURCE
    if (u_font > 1.5 && v_tc.y >= 0.0) {
      float s1 = glyph_coverage(tc - 2.0 * d);
      float s5 = glyph_coverage(tc + 2.0 * d);
      coverage = 0.75 * vec3(s2, s3, s4) + 0.125 * vec3(s1 + s3, s2 + s4, s3 + s5);
      if (u_font > 2.5) coverage = coverage.bgr;
    }
#endif
    coverage = pow(coverage, vec3(mask ? 1.0 : 0.40));
    blend = v_rgba_in_gamma.a * coverage;
    color = vec4(v_rgba_in_gamma.rgb * coverage, (blend.r + blend.g + blend.b) / 3.0);
  } else {
    color *= stored;
    blend = color.aaa;
  }
#endif

  gl_FragColor = vec4(dither_interleaved(color.rgb), color.a);
#if DUAL_SOURCE
  f_blend = vec4(blend, color.a);
#endif
}
)";

}

std::string vertex_shader(const ShaderSwitches& s) {
  // The version line must come first, as GLSL allows only comments and white space before it.
  // `{:d}` prints a bool as 0 or 1, which `#if` can read; "true" wouldn't do.
  return fmt::format("{}\n#define NEW_SHADER_INTERFACE {:d}\n{}{}", version_line(s.dialect, s.context),
                     has_new_interface(s.dialect), PRECISION, VERTEX_BODY);
}

std::string fragment_shader(const ShaderSwitches& s) {
  // The arguments must keep the order of the placeholders. For plain ink, PICTURE and FONT are
  // both 0, and the shader reads no texture.
  return fmt::format("{}\n#define NEW_SHADER_INTERFACE {:d}\n#define DUAL_SOURCE {:d}\n#define SRGB_TEXTURES {:d}\n"
                     "#define PICTURE {:d}\n#define FONT {:d}\n{}{}",
                     version_line(s.dialect, s.context), has_new_interface(s.dialect), s.dual_source, s.srgb_textures,
                     s.ink == Ink::Picture, s.ink == Ink::Font, PRECISION, FRAGMENT_BODY);
}

}
