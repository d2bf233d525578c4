#include "ui/rich_text/inline_tokens.h"

#include <algorithm>
#include <charconv>

#include "app/messages/mention_names.h"
#include "base/text/characters.h"
#include "base/text/utf8.h"
#include "discord/model/snowflake.h"
#include "drawcore/text/emoji_cluster.h"
#include "local/prefs/applied.h"
#include "media/emoji_images.h"
#include "media/image_addresses.h"
#include "style/palette.h"
#include "toolkit/groups.h"
#include "toolkit/text_editor.h"
#include "ui/rich_text/inline_spans.h"

namespace ui::rich_text {
namespace {

using namespace toolkit;
using discord::model::Snowflake;
using drawcore::text::SectionFormat;
using store::Message, store::Store;

constexpr size_t LONGEST_TOKEN = 100;  // characters
constexpr float PICTURE = 20, PICTURE_ROOM = 22, BESIDE_NAME = 2;
constexpr uint32_t LOADED_SIZE = 48;
constexpr uint8_t FIRST_BYTE_BEYOND_ASCII = 0x80;

// The address of the picture for ":wave:123" or "a:party:9"; empty: this is no emoji.
std::string picture_of(std::string_view token) {
  const bool moves = token.starts_with("a:");
  if (moves) token.remove_prefix(1);
  if (!token.starts_with(':')) return {};
  token.remove_prefix(1);
  const size_t colon = token.find(':');
  if (colon == token.npos || colon == 0) return {};
  for (std::string_view name = token.substr(0, colon); !name.empty();)
    if (const char32_t c = text::take_character(name); !text::is_letter_or_digit(c) && c != '_' && c != '~') return {};
  const std::string_view digits = token.substr(colon + 1);
  uint64_t id = 0;
  const auto read = std::from_chars(digits.data(), digits.data() + digits.size(), id);
  if (digits.empty() || read.ec != std::errc{} || read.ptr != digits.data() + digits.size()) return {};
  return media::still_image_url(media::custom_emoji_url(Snowflake{id}, moves, LOADED_SIZE));
}

// `text` starts with '<'. If the result has no `letters`, this is no token.
InlineToken read_token(const Store& store, const Message& message, std::string_view text) {
  const size_t close = text.substr(0, 4 * LONGEST_TOKEN).find('>');
  if (close == text.npos || text::length(text.substr(0, close)) >= LONGEST_TOKEN) return {};
  const std::string_view inside = text.substr(1, close - 1);
  InlineToken token{.letters = text.substr(0, close + 1), .picture = picture_of(inside)};
  if (token.picture.empty()) token.name = app::mention_to_plain_text(store, message, inside);
  return token.picture.empty() && token.name.empty() ? InlineToken() : token;
}

// `text` starts with the character at `at`.
InlineToken read_emoji(std::u32string_view characters, size_t at, std::string_view text) {
  const size_t count = drawcore::text::emoji_cluster_len(characters, at).value_or(0);
  std::string_view rest = text;
  for (size_t i = 0; i < count; ++i) text::take_character(rest);
  const std::string_view letters = text.substr(0, text.size() - rest.size());
  return {.letters = letters, .picture = count > 0 ? emoji::image_url(letters) : ""};
}

GalleyRef name_of(Ui& ui, const InlineToken& token, const FontSpec& font) {
  TextJob name = TextJob::single(token.name, font, drawcore::PLACEHOLDER_COLOUR);
  name.own_direction = true;
  return ui.painter().layout(std::move(name));
}

// The letters of a token stay in the text, but take only the room of the picture or name that is shown instead.
SectionFormat hidden_letters(Ui& ui, const InlineToken& token, const FontSpec& font) {
  return {.font = font,
          .room = token.name.empty() ? PICTURE_ROOM : name_of(ui, token, font)->rect.width() + 2 * BESIDE_NAME};
}

TextJob with_room(Ui& ui, std::string_view text, const std::vector<InlineToken>& tokens, const FontSpec& font) {
  const SectionFormat letters{.font = font, .colour = drawcore::PLACEHOLDER_COLOUR};
  TextJob job{.fills_rows = true, .own_direction = true};
  size_t done = 0;
  for (const InlineToken& token : tokens) {
    const size_t at = size_t(token.letters.data() - text.data());
    if (at > done) job.append(text.substr(done, at - done), 0, letters);
    job.append(token.letters, 0, hidden_letters(ui, token, font));
    done = at + token.letters.size();
  }
  if (done < text.size() || text.empty()) job.append(text.substr(done), 0, letters);
  return job;
}

void paint_token(Ui& ui, const InlineToken& token, Vec2 left_middle, const FontSpec& font, bool is_selected) {
  if (token.name.empty()) {
    const Rect place = Rect::from_size(left_middle + Vec2{1, -PICTURE / 2}, {PICTURE, PICTURE});
    Image{.uri = token.picture}.paint(ui, place);
    return;
  }
  const GalleyRef name = name_of(ui, token, font);
  const Vec2 size = name->rect.size() + Vec2{2 * BESIDE_NAME, 0};
  const Rect box = Rect::from_size(left_middle - Vec2{0, size.y / 2}, size);
  const palette::Palette& colours = palette::current();
  if (!is_selected) ui.painter().rect(box, CornerRadii::same(3), colours.accent.scaled(0.24f));
  ui.painter().galley(box.min + Vec2{BESIDE_NAME, 0}, name, is_selected ? colours.text_normal : mention_colour());
}

void paint_tokens(Ui& ui, const TextEdit::Output& field, const std::vector<InlineToken>& tokens, const FontSpec& font) {
  const CursorRange ends = field.selection.value_or(CursorRange{});
  const auto [from, to] = std::minmax(ends.anchor, ends.cursor);
  for (const InlineToken& token : tokens) {
    if (token.end() > field.galley->job->text.size()) return;  // a very long text is laid out in pieces
    const auto place = field.galley->cursor_at_char(token.first, true);
    const auto& row = field.galley->rows[place.row];
    if (place.column >= row.glyphs.size()) continue;
    // In right-to-left text the first letter isn't the leftmost one.
    float left = row.glyphs[place.column].pos.x;
    for (size_t i = place.column; i < std::min(place.column + token.count, row.glyphs.size()); ++i)
      left = std::min(left, row.glyphs[i].pos.x);
    const bool is_selected = from <= token.first && token.end() <= to;
    paint_token(ui, token, field.galley_pos + Vec2{left, row.rect.center().y}, font, is_selected);
  }
}

// After an arrow key a screen reader says only the letter behind the cursor, such as the "@" of "@Ben". So the rest of
// the name is spoken here.
void speak_token_at_cursor(Context& ctx, const std::vector<WidgetDetails::ShownName>& names,
                           const CursorRange& cursor) {
  constexpr Key KEYS[] = {Key::ArrowLeft, Key::ArrowRight, Key::Home, Key::End};
  const bool is_at_letter = std::ranges::any_of(ctx.input().events, [&](const Event& event) {
    const auto* press = std::get_if<event::KeyPress>(&event);
    return press && press->pressed && !press->modifiers.any() && std::ranges::count(KEYS, press->key);
  });
  const auto token = std::ranges::find(names, cursor.cursor, &WidgetDetails::ShownName::begin);
  if (is_at_letter && cursor.empty() && token != names.end()) speak(ctx, std::string_view(token->name).substr(1));
}

// Tells screen readers the names that the field shows.
void tell_names(Context& ctx, Id id, const std::vector<InlineToken>& tokens, const CursorRange& selection,
                const Store& store, const Message& message) {
  if (!has_listener(ctx)) return;
  std::vector<WidgetDetails::ShownName> names;
  for (const InlineToken& token : tokens)
    if (token.letters.starts_with('<'))  // a screen reader knows standard emoji itself
      names.push_back({token.first, token.end(), app::mentions_to_plain_text(store, message, token.letters)});
  if (ctx.has_focus(id)) speak_token_at_cursor(ctx, names, selection);
  add_names(ctx, id, selection, std::move(names));
}

}

std::vector<InlineToken> find_inline_tokens(const Store& store, const Message& message, std::string_view text) {
  std::vector<InlineToken> tokens;
  const auto may_begin = [](char byte) { return byte == '<' || uint8_t(byte) >= FIRST_BYTE_BEYOND_ASCII; };
  if (std::ranges::none_of(text, may_begin)) return tokens;
  const bool has_pictures = !prefs::applied().chat.legacy_chat_input;
  std::u32string characters;
  for (std::string_view rest = text; !rest.empty();) characters += text::take_character(rest);
  for (size_t at = 0; at < characters.size();) {
    InlineToken token = characters[at] == '<' ? read_token(store, message, text) : read_emoji(characters, at, text);
    token.first = at;
    token.count = text::length(token.letters);
    at += std::max<size_t>(token.count, 1);
    token.letters.empty() ? void(text::take_character(text)) : text.remove_prefix(token.letters.size());
    if (token.count > 0 && (has_pictures || token.picture.empty())) tokens.push_back(std::move(token));
  }
  return tokens;
}

TextEdit::Output place_with_tokens(Ui& ui, TextEdit edit, const Store& store, const Message& message) {
  edit.tokens = [&](std::string_view text) {
    std::vector<CursorRange> ranges;
    for (const InlineToken& token : find_inline_tokens(store, message, text))
      ranges.push_back({token.first, token.end()});
    return ranges;
  };
  edit.layout = [&, font = edit.font, multiline = edit.multiline](Ui& ui, std::string_view text, float wrap) {
    TextJob job = with_room(ui, text, find_inline_tokens(store, message, text), font);
    job.max_width = wrap;
    job.break_on_newline = multiline;
    return ui.painter().layout(std::move(job));
  };
  const TextEdit::Output field = edit.place(ui);
  const auto tokens = find_inline_tokens(store, message, edit.text);
  if (tokens.empty()) return field;
  tell_names(ui.ctx(), edit.id, tokens, field.selection.value_or(CursorRange{}), store, message);
  ui.child({.rect = field.text_clip}, [&](Ui& ui) {
    ui.set_clip_rect(ui.clip_rect().intersect(field.text_clip.grown(0, 2)));
    paint_tokens(ui, field, tokens, edit.font);
  });
  return field;
}

}
