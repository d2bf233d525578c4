#include "ui/composer/typing_effects.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>
#include <numbers>
#include <span>

#include "base/text/utf8.h"
#include "drawcore/text/galley.h"
#include "style/colour_math.h"

namespace ui::composer::typing_effects {
namespace {

using namespace toolkit;
using drawcore::Vertex, drawcore::text::Row;
using prefs::TypingAnimation, prefs::TypingColour, prefs::TypingColourAnimation;

double length_of(TypingAnimation animation) {
  return animation >= TypingAnimation::Pop ? 0.4 : 1.4;
}

// Two random numbers from -1 to 1. The same letter at the same moment always gets the same two.
Vec2 jitter(size_t character, uint32_t moment) {
  uint32_t key = uint32_t(character) * 0x9E3779B9 ^ moment * 0x85EBCA6B;
  key ^= key >> 15;
  const auto part = [key](uint32_t salt) {
    const uint32_t mixed = (key ^ salt) * 0x2C1B3C6D;
    return float((mixed ^ mixed >> 12) & 0xFFFF) / 32767.5f - 1;
  };
  return {part(1), part(2)};
}

Motion ripple(float since, float distance) {
  const float reached = 42 * since;
  if (distance > reached) return {};
  const float height = std::sin(-0.75f * (reached - distance)) * 5.5f;
  return {.by = {0, height * std::exp(-3.2f * since) * std::exp(-0.05f * distance)}};
}

Motion pop(float age) {
  const float done = std::clamp(age / 0.28f, 0.f, 1.f);
  if (done >= 1) return {};
  const float rest = done - 1;
  const float overshoot = 3.2f * rest * rest * rest + 2.2f * rest * rest + 1;
  return {.by = {}, .scale = 0.65f * overshoot + 0.35f, .opacity = std::min(3 * done, 1.f)};
}

Motion drop(float age) {
  const float done = std::clamp(age / 0.3f, 0.f, 1.f);
  const float rest = 1 - done;
  return done >= 1 ? Motion{} : Motion{.by = {0, -16 * rest * rest * rest}, .opacity = done};
}

float fraction(double value) {
  return float(value - std::floor(value));
}

uint8_t encoded(float linear) {
  const float value = linear <= 0.0031308f ? 3294.6f * linear : 269.025f * std::pow(linear, 1 / 2.4f) - 14.025f;
  return uint8_t(std::clamp(value + 0.5f, 0.f, 255.f));
}

Colour rainbow(float turn) {
  constexpr float PALE = 0.38f;
  const float sixth = turn * 6;
  const auto channel = [sixth](float peak) {  // full near its own place in the circle of colours, then fading
    const float away = std::abs(std::remainder(sixth - peak, 6.f));
    return encoded(std::lerp(1.f, PALE, std::clamp(away - 1, 0.f, 1.f)));
  };
  return {channel(0), channel(2), channel(4), 255};
}

class Colours {
 public:
  Colours(const prefs::Typing& prefs, Colour plain, double time) : prefs_(prefs), plain_(plain), time_(time) {}

  Colour at(float x) const {
    switch (prefs_.typing_color_mode) {
    case TypingColour::Theme:
      return plain_;
    case TypingColour::Solid:
      return first_;
    case TypingColour::Gradient:
      return there_and_back(x / 640);
    case TypingColour::Animated:
      break;
    }
    if (prefs_.typing_color_anim == TypingColourAnimation::Rainbow) return rainbow(fraction(x / 480 - 0.22 * time_));
    if (prefs_.typing_color_anim == TypingColourAnimation::Flow) return there_and_back(x / 640 - 0.3 * time_);
    return colour_math::mix(first_, second_, float(0.5 - 0.5 * std::cos(2.6 * time_)));
  }

 private:
  static Colour opaque(const std::array<uint8_t, 3>& rgb) { return {rgb[0], rgb[1], rgb[2], 255}; }
  Colour there_and_back(double place) const {
    return colour_math::mix(first_, second_, 1 - std::abs(2 * fraction(place) - 1));
  }

  const prefs::Typing& prefs_;
  Colour plain_, first_ = opaque(prefs_.typing_color_a), second_ = opaque(prefs_.typing_color_b);
  double time_;
};

// Grows or shrinks the letter from its foot, and moves it. Returns how far it may reach beyond its place.
float change(std::span<Vertex> letter, const Motion& motion, const Colours& colours) {
  Rect box = Rect::nothing();
  for (const Vertex& vertex : letter) box = box.united({vertex.pos, vertex.pos});
  const Vec2 foot{box.center().x, box.max.y};
  for (Vertex& vertex : letter) {
    if (vertex.colour == Colour{}) continue;  // hidden, since a picture is shown instead
    vertex.colour = colours.at(vertex.pos.x);
    if (motion.opacity < 1) vertex.colour = vertex.colour.scaled(motion.opacity);
    vertex.pos = (vertex.pos - foot) * motion.scale + foot + motion.by;
  }
  return std::ceil(std::abs(motion.scale - 1) * 16 + std::hypot(motion.by.x, motion.by.y));
}

}

void History::update(std::string_view text, double now) {
  std::u32string next;
  next.reserve(text.size());
  while (!text.empty()) next += text::take_character(text);
  if (!started) {
    started = true;
    appeared.assign(next.size(), std::numeric_limits<double>::lowest());  // text that was already there never moves
    characters = std::move(next);
    return;
  }
  if (next == characters) return;
  const auto front = std::ranges::mismatch(characters, next).in1 - characters.begin();
  const auto most = ptrdiff_t(std::min(characters.size(), next.size())) - front;
  ptrdiff_t back = 0;
  while (back < most && characters[characters.size() - 1 - size_t(back)] == next[next.size() - 1 - size_t(back)])
    ++back;

  std::vector<double> times(appeared.begin(), appeared.begin() + front);
  times.resize(next.size() - size_t(back), now);
  times.insert(times.end(), appeared.end() - back, appeared.end());
  appeared = std::move(times);
  changed_at = now;
  change_end = next.size() - size_t(back);
  characters = std::move(next);
}

bool wanted(const prefs::Typing& prefs) {
  return prefs.typing_animation != TypingAnimation::Off || prefs.typing_color_mode != TypingColour::Theme;
}

bool moving(const prefs::Typing& prefs, const History& history, double now) {
  return prefs.typing_animation != TypingAnimation::Off && history.changed_at != 0 &&
         now - history.changed_at < length_of(prefs.typing_animation);
}

Motion motion_of(const prefs::Typing& prefs, const History& history, size_t character, double now) {
  if (!moving(prefs, history, now)) return {};
  const auto since = float(now - history.changed_at);
  const auto clock = float(std::fmod(now, 1000)), place = float(character);
  const float fading = since < 0.15f ? 1 : std::exp(-4 * (since - 0.15f));
  const double appeared = character < history.appeared.size() ? history.appeared[character] : 0;
  const auto age = float(std::min(now - appeared, 10.));
  switch (prefs.typing_animation) {
  case TypingAnimation::Off:
    break;
  case TypingAnimation::Bounce:
    return {.by = {0, -5 * std::abs(std::sin(13 * clock - 0.55f * place)) * fading}};
  case TypingAnimation::Wave:
    return {.by = {0, 3.5f * std::sin(9 * clock - 0.5f * place) * fading}};
  case TypingAnimation::Ripple:
    return ripple(since, std::abs(place - float(history.change_end) + 0.5f));
  case TypingAnimation::Shake:
    return {.by = jitter(character, uint32_t(32 * clock)) * (2.2f * fading)};
  case TypingAnimation::Pop:
    return pop(age);
  case TypingAnimation::Drop:
    return drop(age);
  }
  return {};
}

void paint(Painter& painter, Vec2 at, const GalleyRef& text, const prefs::Typing& prefs, const History& history,
           Colour plain, double now, bool animated) {
  const Colours colours(prefs, plain, animated ? std::fmod(now, 3600) : 0);
  const bool moves = animated && moving(prefs, history, now);
  auto changed = std::make_shared<drawcore::text::Galley>(*text);
  size_t character = 0;
  for (Row& row : changed->rows) {
    size_t vertex = row.glyph_vertices_begin;
    float reach = 0;
    for (const auto& glyph : row.glyphs) {
      const size_t place = character++;
      if (glyph.image.min == glyph.image.max || vertex + 4 > row.glyph_vertices_end) continue;
      const Motion motion = moves ? motion_of(prefs, history, place, now) : Motion{};
      reach = std::max(reach, change(std::span(row.mesh.vertices).subspan(vertex, 4), motion, colours));
      vertex += 4;
    }
    character += row.ends_with_newline;
    row.mesh_bounds = row.mesh_bounds.grown(reach);
  }
  painter.galley(at, std::move(changed), plain);
}

}
