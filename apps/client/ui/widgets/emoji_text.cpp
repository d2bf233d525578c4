#include "ui/widgets/emoji_text.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "base/text/characters.h"
#include "base/text/utf8.h"
#include "drawcore/text/emoji_cluster.h"
#include "drawcore/text/galley.h"
#include "media/emoji_images.h"

namespace ui {

namespace {

constexpr float EMOJI_GAP = 1;  // on both sides

// A run of letters, or one emoji.
struct Piece {
  std::string text;
  bool is_emoji = false;
};

// Whether there are emoji or right-to-left words: both have a byte from that of the first Hebrew letter on. The few
// emoji in Latin-1 need an extra mark, which has one, too.
bool needs_own_layout(std::string_view text) {
  return std::ranges::any_of(text, [](char byte) { return uint8_t(byte) >= 0xD6; });
}

bool is_invisible(char32_t character) {
  return character == U'\u200D' || character == U'\uFE0E' || character == U'\uFE0F';
}

// A server may put line breaks into any name.
class OneLine {
 public:
  explicit OneLine(std::string_view text) : text_(text) {
    if (!text.contains('\n')) return;
    changed_ = text;
    std::ranges::replace(changed_, '\n', ' ');
    text_ = changed_;
  }
  OneLine(const OneLine&) = delete;
  operator std::string_view() const { return text_; }

 private:
  std::string changed_;
  std::string_view text_;
};

std::vector<Piece> split(std::string_view text) {
  std::u32string characters;
  while (!text.empty()) characters += text::take_character(text);
  std::vector<Piece> pieces;
  const auto letters = [&]() -> std::string& {
    if (pieces.empty() || pieces.back().is_emoji) pieces.emplace_back();
    return pieces.back().text;
  };
  for (size_t i = 0; i < characters.size();) {
    if (const auto length = drawcore::text::emoji_cluster_len(characters, i)) {
      Piece& emoji = pieces.emplace_back(Piece{.is_emoji = true});
      for (const size_t end = i + *length; i < end; ++i) text::append_utf8(emoji.text, characters[i]);
      continue;
    }
    // Katakana's middle dots separate names, and need their room.
    if (const char32_t character = characters[i++]; character == U'\u30FB' || character == U'\uFF65')
      letters() += " · ";
    else if (!is_invisible(character))
      text::append_utf8(letters(), character);
  }
  return pieces;
}

float emoji_size(const FontSpec& font) {
  return font.size * 1.15f;
}

struct LaidOut {
  GalleyRef galley;
  std::vector<std::string> emoji;  // one for each gap in the galley
};

// Lays the words out together with the emoji, so that right-to-left words go on correctly behind an emoji.
LaidOut lay_out(const Painter& painter, std::string_view text, const FontSpec& font) {
  LaidOut line;
  TextJob job{.own_direction = true};
  for (Piece& piece : split(text)) {
    if (piece.is_emoji) {
      job.append("\uFFFC", 0, {.font = font, .room = emoji_size(font) + 2 * EMOJI_GAP});
      line.emoji.push_back(std::move(piece.text));
    } else {
      job.append(piece.text, 0, {.font = font, .colour = drawcore::PLACEHOLDER_COLOUR});
    }
  }
  job.round = line.emoji.empty();  // pictures have their exact size
  line.galley = painter.layout(std::move(job));
  return line;
}

}

// Measures with the colour that Painter::text uses for its layout, so that both share one layout.
Vec2 caption_size(const Painter& painter, std::string_view text, const FontSpec& font) {
  return painter.layout(text, font, drawcore::PLACEHOLDER_COLOUR)->rect.size();
}

float text_width(Ui& ui, std::string_view given, const FontSpec& font) {
  const OneLine line(given);
  const std::string_view text = line;
  if (!needs_own_layout(text)) return caption_size(ui.painter(), text, font).x;
  return lay_out(ui.painter(), text, font).galley->rect.width();
}

std::string cut_to_width(Ui& ui, std::string_view given, const FontSpec& font, float width) {
  constexpr float SLACK = 0.5f;
  const OneLine line(given);
  const std::string_view text = line;
  if (text_width(ui, text, font) <= width + SLACK) return std::string(text);
  float room = width - ui.ctx().glyph_width(font, U'…');
  std::string kept;
  for (const Piece& piece : split(text)) {
    if (piece.is_emoji) {
      room -= emoji_size(font) + 2 * EMOJI_GAP;
      if (room < 0) break;
      kept += piece.text;
      continue;
    }
    std::string_view rest = piece.text;
    while (!rest.empty()) {
      const std::string_view before = rest;
      room -= ui.ctx().glyph_width(font, text::take_character(rest));
      if (room < 0) break;
      kept += before.substr(0, before.size() - rest.size());
    }
    if (room < 0) break;
  }
  const std::string_view words = text::trim(kept);
  kept.resize(words.empty() ? 0 : size_t(words.data() + words.size() - kept.data()));
  return kept + "…";
}

Rect paint_line(Ui& ui, Vec2 at, std::string_view given, const FontSpec& font, Colour colour, float max_width) {
  const OneLine line(given);
  std::string_view text = line;
  std::string cut;
  if (std::isfinite(max_width)) text = cut = cut_to_width(ui, text, font, max_width);
  if (!needs_own_layout(text)) return ui.painter().text(at, LEFT_CENTER, text, font, colour);

  const float size = emoji_size(font);
  const auto [galley, emoji] = lay_out(ui.painter(), text, font);
  const Vec2 origin = at - Vec2{0, galley->rect.height() / 2};
  if (galley->vertex_count > 0) ui.painter().galley(origin, galley, colour);
  auto next = emoji.begin();
  for (const auto& glyph : galley->rows.front().glyphs) {
    if (glyph.character != U'\uFFFC' || next == emoji.end()) continue;
    const std::string& cluster = *next++;
    const Rect box = Rect::from_size({origin.x + glyph.pos.x + EMOJI_GAP, at.y - size / 2}, {size, size});
    if (ui.clip_rect().grown(EMOJI_GAP).contains(box)) Image{.uri = emoji::image_url(cluster)}.paint(ui, box);
  }
  return Rect::from_size(at - Vec2{0, size / 2}, {galley->rect.width(), size});
}

}
