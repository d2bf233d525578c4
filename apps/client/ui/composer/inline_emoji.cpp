/*
 * Finds the emoji tokens in a draft and lets each be seen and edited as one picture. The layout
 * and the list of positions both rest on `each_token`, so gaps and pictures agree. A token's own
 * characters stay in the laid out text, tiny and behind a gap, so a character position in the
 * draft is the same in the galley, which the painting relies on. With the legacy input on, the
 * scan finds nothing, and there are neither gaps nor pictures nor whole tokens to erase.
 */
#include "ui/composer/inline_emoji.h"

#include <algorithm>
#include <charconv>

#include "base/text/characters.h"
#include "base/text/utf8.h"
#include "discord/model/snowflake.h"
#include "local/prefs/applied.h"
#include "media/image_addresses.h"

namespace ui::composer {
namespace {

using namespace toolkit;
using discord::model::Snowflake;

constexpr size_t LONGEST_TOKEN = 100;  // characters
// The gap leaves 1 free on each side of the picture: 1 + 20 + 1 = 22.
constexpr float PICTURE = 20, GAP = 22;
constexpr uint32_t LOADED_SIZE = 48;

// "<a:party:9>"; `text` starts with '<'. Its length in bytes; 0: this is no emoji.
size_t read_token(std::string_view text, std::string& address) {
  const size_t close = text.find('>');
  // The `>` isn't counted here, so a token has at most 99 characters before it and 100 with it.
  if (close == text.npos || text::length(text.substr(0, close)) >= LONGEST_TOKEN) return 0;
  std::string_view body = text.substr(1, close - 1);
  // Only the `a` is removed, so both forms go on alike: "a:party:9" becomes ":party:9".
  const bool moves = body.starts_with("a:");
  if (moves) body.remove_prefix(1);
  if (!body.starts_with(':')) return 0;
  body.remove_prefix(1);
  const size_t colon = body.find(':');
  if (colon == body.npos || colon == 0) return 0;
  // The name is read by characters, not bytes, so a letter of several bytes is judged as one.
  for (std::string_view name = body.substr(0, colon); !name.empty();)
    if (const char32_t c = text::take_character(name); !text::is_letter_or_digit(c) && c != '_' && c != '~') return 0;
  const std::string_view digits = body.substr(colon + 1);
  uint64_t id = 0;
  const auto read = std::from_chars(digits.data(), digits.data() + digits.size(), id);
  // `from_chars` stops without an error at the first character that is no digit, so the end is
  // compared, too: "12x" would otherwise pass as 12. A number too large for 64 bits sets `ec`.
  if (digits.empty() || read.ec != std::errc{} || read.ptr != digits.data() + digits.size()) return 0;
  address = media::still_image_url(media::custom_emoji_url(Snowflake{id}, moves, LOADED_SIZE));
  return close + 1;
}

// Calls `found` with the bytes of each.
template <class Found> void each_token(std::string_view text, Found found) {
  if (prefs::applied().chat.legacy_chat_input) return;
  // The scan goes on behind a token, but only one byte after a `<` that starts none: in
  // "<<:wave:123>" the second `<` still gets its turn.
  for (size_t at = text.find('<'); at != text.npos; at = text.find('<', at)) {
    std::string address;
    const size_t size = read_token(text.substr(at), address);
    if (size > 0) found(at, size, std::move(address));
    at += std::max<size_t>(size, 1);
  }
}

}

std::vector<InlineEmoji> find_inline_emoji(std::string_view text) {
  std::vector<InlineEmoji> emoji;
  // Tokens are found by bytes, but cursors count characters. Both counters stand at the end of the
  // last token, so only the text since then is counted. In "é <:wave:123>" the token starts at
  // byte 3 but character 2, and its 11 characters end at 13.
  size_t bytes = 0, characters = 0;
  each_token(text, [&](size_t at, size_t size, std::string address) {
    characters += text::length(text.substr(bytes, at - bytes));
    const size_t count = text::length(text.substr(at, size));
    emoji.push_back({characters, count, std::move(address)});
    characters += count;
    bytes = at + size;
  });
  return emoji;
}

GalleyRef lay_out_with_gaps(Ui& ui, std::string_view text, const FontSpec& font, float wrap_width) {
  using drawcore::text::SectionFormat;
  if (text.find('<') == text.npos) return ui.painter().layout(text, font, drawcore::PLACEHOLDER_COLOUR, wrap_width);
  const SectionFormat letters{.font = font, .colour = drawcore::PLACEHOLDER_COLOUR};
  // The token's letters shrink to size 1, but the row keeps the height of the normal font, even if
  // it holds nothing but emoji.
  const SectionFormat hidden{.font = {.size = 1}, .line_height = ui.ctx().row_height(font)};
  TextJob job{.max_width = wrap_width};
  size_t done = 0;
  each_token(text, [&](size_t at, size_t size, std::string) {
    if (at > done) job.append(text.substr(done, at - done), 0, letters);
    job.append(text.substr(at, size), GAP, hidden);
    done = at + size;
  });
  // An empty text still gets one empty section, which carries the font.
  if (done < text.size() || text.empty()) job.append(text.substr(done), 0, letters);
  return ui.painter().layout(std::move(job));
}

void paint_inline_emoji(Ui& ui, const TextEdit::Output& field, const std::vector<InlineEmoji>& emoji) {
  for (const InlineEmoji& each : emoji) {
    if (each.end() > field.galley->job->text.size()) return;  // so long a text is laid out in pieces
    const auto place = field.galley->cursor_at_char(each.first, true);
    const auto& row = field.galley->rows[place.row];
    if (place.column >= row.glyphs.size()) continue;
    // The gap lies before the token's first glyph, so the picture is placed back from it: with the
    // glyph at 50, the gap starts at 28 and the picture goes from 29 to 49.
    const Vec2 corner{row.glyphs[place.column].pos.x - GAP + 1, row.rect.center().y - PICTURE / 2};
    Image{.uri = each.address, .spinner = false}.paint(ui,
                                                       Rect::from_size(field.galley_pos + corner, {PICTURE, PICTURE}));
  }
}

// Both edges count as outside. With an emoji from 5 to 16, a cursor that moves from 5 to 6 goes on
// to 16, and one that moves from 16 to 15 goes to 5. Without a useful `previous` the nearer edge
// wins, and the end if both are equally near.
size_t outside_emoji(const std::vector<InlineEmoji>& emoji, size_t cursor, std::optional<size_t> previous) {
  const auto holds = [&](const InlineEmoji& each) { return each.first < cursor && cursor < each.end(); };
  const auto within = std::ranges::find_if(emoji, holds);
  if (within == emoji.end()) return cursor;
  if (previous && *previous >= within->end()) return within->first;
  if (previous && *previous <= within->first) return within->end();
  return cursor - within->first < within->end() - cursor ? within->first : within->end();
}

bool erase_inline_emoji(DraftField field) {
  if (field.text.find('<') == std::string::npos || !field.selection().empty()) return false;
  const size_t cursor = field.selection().cursor;
  InputState& input = field.ctx.input();
  for (const InlineEmoji& each : find_inline_emoji(field.text)) {
    // The edges decide which key counts: between two adjacent emoji, Backspace takes the left one
    // and Delete the right one. The test stands before `consume`, so a key that meets no emoji is
    // left for the text field.
    const bool is_before = each.first < cursor && cursor <= each.end();
    const bool is_after = each.first <= cursor && cursor < each.end();
    if ((is_before && input.consume(Key::Backspace)) || (is_after && input.consume(Key::Delete))) {
      // The positions in the list belong to the text before this change, so the loop has to end
      // here.
      field.replace(each.first, each.end(), "");
      return true;
    }
  }
  return false;
}

}
