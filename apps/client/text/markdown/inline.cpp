/*
 * Turns one line of a message into spans. Reader decodes the line into characters and then, at
 * each position, tries the constructs one after the other; where none fits, the character joins
 * the pending text. That text becomes a span when a construct is added or the style changes, so
 * spans keep the order of the line. Bold and the like are dropped with the Reader, while the open
 * spoiler and the next spoiler number travel from line to line in Spoilers.
 */
#include "text/markdown/inline.h"

#include <algorithm>
#include <charconv>

#include "base/text/characters.h"
#include "base/text/utf8.h"
#include "drawcore/text/emoji_cluster.h"

namespace markdown {
namespace {

using Characters = std::u32string_view;

// How many characters ahead the parser looks for the end of a construct.
constexpr size_t LONGEST_TOKEN = 118;
// Both limits count characters, not bytes, since the line is decoded before it is searched.
constexpr size_t LONGEST_LINK_TEXT = 198;
constexpr size_t LONGEST_LINK_ADDRESS = 499;

constexpr Characters ENDS_OF_ADDRESS = U"!\"'*,.:;?]|~";  // not part of a bare link if they are at its end

struct Delimiter {
  Characters text;
  bool Style::* flag;  // none: a spoiler
};
// The first match wins, so the delimiters of two characters must stand before those of one;
// otherwise "**" would be read as "*" twice. The position in this table is also the index into
// closers_.
constexpr Delimiter DELIMITERS[] = {
    {U"**", &Style::bold}, {U"__", &Style::underline}, {U"~~", &Style::strike},
    {U"||", nullptr},      {U"*", &Style::italic},     {U"_", &Style::italic},
};

struct Wrapper {
  std::string_view text;
  bool Style::* flag;
};
// They are tried once each, in this order: "***x***" loses "**", then "*", and "x" is bold and
// italic.
constexpr Wrapper LINK_WRAPPERS[] = {
    {"**", &Style::bold}, {"__", &Style::underline}, {"*", &Style::italic}, {"_", &Style::italic}};

struct Place {
  std::string_view token;
  const char* label;
};
constexpr Place PLACES[] = {
    {"id:home", "Server Guide"},          {"id:guide", "Server Guide"},        {"id:browse", "Browse Channels"},
    {"id:customize", "Channels & Roles"}, {"id:linked-roles", "Linked Roles"},
};

bool is_address(std::string_view text) {
  return text.starts_with("https://") || text.starts_with("http://");
}

bool is_address(Characters text) {
  return text.starts_with(U"https://") || text.starts_with(U"http://");
}

constexpr bool is_ascii_punctuation(char32_t c) {
  return (U'!' <= c && c <= U'/') || (U':' <= c && c <= U'@') || (U'[' <= c && c <= U'`') || (U'{' <= c && c <= U'~');
}

std::string to_utf8(Characters characters) {
  std::string text;
  for (const char32_t c : characters) text::append_utf8(text, c);
  return text;
}

// Reads a whole number with nothing around it except an optional "+" in front.
template <class Number> std::optional<Number> read_number(std::string_view text) {
  // from_chars accepts no "+", so it is removed here. Without the second check "+-5" would then be
  // read as -5.
  if (text.starts_with('+')) {
    text.remove_prefix(1);
    if (text.starts_with('-')) return {};
  }
  Number number = 0;
  const auto read = std::from_chars(text.data(), text.data() + text.size(), number);
  // The number must reach the end of the text, so "12a" is refused, and so are an empty text and a
  // number too large for the type.
  return read.ec == std::errc{} && read.ptr == text.data() + text.size() ? std::optional(number) : std::nullopt;
}

std::optional<Snowflake> read_id(std::string_view text) {
  const auto id = read_number<uint64_t>(text);
  return id ? std::optional(Snowflake{*id}) : std::nullopt;
}

template <class Mention> std::optional<Span> mention(std::string_view id_text) {
  const auto id = read_id(id_text);
  return id ? std::optional<Span>(Mention{*id}) : std::nullopt;
}

std::optional<Span> slash_command(std::string_view text) {
  // The id stands behind the last colon. It must be a number, or the whole token stays plain text,
  // but it isn't kept.
  const size_t colon = text.rfind(':');
  if (colon == text.npos || !read_id(text.substr(colon + 1))) return {};
  return SlashCommand{std::string(text.substr(0, colon))};
}

std::optional<Span> guild_nav(std::string_view token) {
  const auto place = std::ranges::find(PLACES, token, &Place::token);
  return place == std::end(PLACES) ? std::nullopt : std::optional<Span>(GuildNav{place->label});
}

std::optional<Span> timestamp(std::string_view text) {
  const size_t colon = text.find(':');
  const auto seconds = read_number<int64_t>(text.substr(0, colon));
  if (!seconds) return {};
  // "60:R" gives 60 seconds and the style R; "60" and "60:" get the style f.
  std::string_view style = colon == text.npos ? "" : text.substr(colon + 1);
  return Timestamp{*seconds, style.empty() ? U'f' : text::take_character(style)};
}

std::optional<Span> custom_emoji(std::string_view token) {
  // "a:" is removed before the colons. In ":a:5" it isn't in front yet, so the name "a" survives
  // and the id is 5; the other way round the name would be lost.
  const bool animated = token.starts_with("a:");
  while (token.starts_with("a:")) token.remove_prefix(2);
  while (token.starts_with(':')) token.remove_prefix(1);
  const size_t colon = token.find(':');
  const auto id = colon == token.npos ? std::nullopt : read_id(token.substr(colon + 1));
  return id ? std::optional<Span>(CustomEmoji{std::string(token.substr(0, colon)), *id, animated}) : std::nullopt;
}

// Reads the part between "<" and ">". None: it is plain text.
std::optional<Span> read_token(std::string_view token) {
  const auto after = [&](size_t prefix) { return token.substr(prefix); };
  if (token.starts_with('/')) return slash_command(after(1));
  if (token.starts_with("id:")) return guild_nav(token);
  // The longer prefixes come before "@" alone, which would pass "&5" on as an id and fail.
  if (token.starts_with("@&")) return mention<RoleMention>(after(2));
  if (token.starts_with("@!")) return mention<UserMention>(after(2));
  if (token.starts_with('#')) return mention<ChannelMention>(after(1));
  if (token.starts_with('@')) return mention<UserMention>(after(1));
  if (token.starts_with("t:")) return timestamp(after(2));
  if (token.starts_with(':') || token.starts_with("a:")) return custom_emoji(token);
  if (is_address(token)) return Link{{}, std::string(token), std::string(token)};
  return {};
}

// A spoiler hides everything in it, also spans without a style.
Span in_spoiler(Span span, uint64_t spoiler) {
  // A link from angle brackets is made with an empty style, so it gets its spoiler here. Text and
  // Emoji already have it from the reader's style.
  if (auto* link = std::get_if<Link>(&span)) link->style.spoiler = spoiler;
  return std::visit(
      [&]<class Kind>(Kind& kind) -> Span {
        // Kinds that a Token can hold are wrapped together with the number of their spoiler.
        if constexpr (std::constructible_from<Token, Kind>)
          return TokenInSpoiler{spoiler, std::move(kind)};
        else
          return std::move(kind);
      },
      span);
}

// Finds the next match at or after a position, and remembers it. As long as the positions only grow, the line is
// searched only once, however many openers look for their end.
class Ahead {
 public:
  // An earlier result is returned without a search if it isn't before `from`. In "[a [b]" the
  // first bracket finds the end at 5, and the second, which asks from 4, gets 5 again. So one
  // Ahead must keep the same condition and end, and the first `from` must be above 0, where found_
  // starts.
  template <class Matches> size_t next(size_t from, size_t end, Matches matches) {
    if (found_ < from) {
      found_ = from;
      while (found_ < end && !matches(found_)) ++found_;
    }
    return found_;
  }

 private:
  size_t found_ = 0;
};

class Reader {
 public:
  Reader(std::string_view text, Spoilers& spoilers) : spoilers_(spoilers), style_{.spoiler = spoilers.open} {
    while (true) {
      // Tested before the check for the end, so that last_bars_ becomes the line's length if the
      // bars are in a later line. If they are in an earlier line, or there are none, it stays 0,
      // and no spoiler can open.
      if (text.data() <= spoilers.last_bars) last_bars_ = characters_.size();
      if (text.empty()) break;
      characters_.push_back(text::take_character(text));
    }
    // The view is taken when characters_ is complete, since growing may move the characters.
    line_ = characters_;
  }

  std::vector<Span> read() {
    // keep(1) takes the character if nothing else does, so the loop moves on in each round. The
    // spans are moved out at the end, so read() is good for one call.
    while (at_ < line_.size())
      if (!marked() && !bare_link() && !mass_mention() && !emoji() && !emphasis()) keep(1);
    flush();
    spoilers_.open = style_.spoiler;
    return std::move(spans_);
  }

 private:
  bool here(Characters text) const { return line_.substr(at_).starts_with(text); }
  bool after_letter_or_digit() const { return at_ > 0 && text::is_letter_or_digit(line_[at_ - 1]); }

  // In "_MG_1234.jpg", the second "_" doesn't end emphasis.
  bool may_close(size_t at, Characters delimiter) const {
    return delimiter != U"_" || at + 1 >= line_.size() || !text::is_letter_or_digit(line_[at + 1]);
  }

  // The next `text` at or after `from`; the line's end when there is none.
  size_t find(Ahead& ahead, Characters text, size_t from) {
    return ahead.next(from, line_.size(), [&](size_t at) { return line_.substr(at).starts_with(text); });
  }

  void keep(size_t count) {
    for (const size_t end = at_ + count; at_ < end; ++at_) text::append_utf8(text_, line_[at_]);
  }

  // Pending text gets the style of this moment, so this must run before style_ changes.
  void flush() {
    if (!text_.empty()) spans_.emplace_back(Text{style_, std::exchange(text_, {})});
  }

  // `length` is the number of characters of the whole construct, with its delimiters. The result
  // is true so that callers can return it directly.
  bool add(Span span, size_t length) {
    flush();
    spans_.push_back(style_.spoiler ? in_spoiler(std::move(span), *style_.spoiler) : std::move(span));
    at_ += length;
    return true;
  }

  // Reads a construct that starts with a character of its own.
  bool marked() {
    switch (line_[at_]) {
    case U'<':
      return angle_token();
    case U'[':
      return masked_link();
    case U'\\':
      return escape();
    case U'`':
      return inline_code();
    default:
      return false;
    }
  }

  bool angle_token() {
    const size_t end = find(token_ends_, U">", at_ + 1);
    // The end of the line means that there is no ">". In "<@5>" the end is 3, the token "@5" and
    // the length 4.
    if (end == line_.size() || end - at_ - 1 > LONGEST_TOKEN) return false;
    auto span = read_token(to_utf8(line_.substr(at_ + 1, end - at_ - 1)));
    return span && add(std::move(*span), end + 1 - at_);
  }

  bool masked_link() {
    const size_t text_end = find(link_text_ends_, U"]", at_ + 1);
    const size_t address = text_end + 2;
    // Without a "]", text_end is the line's length and address lies beyond it, so the line isn't
    // read past its end.
    if (text_end - at_ - 1 > LONGEST_LINK_TEXT || address >= line_.size() || line_[text_end + 1] != U'(') return false;
    if (!is_address(line_.substr(address))) return false;
    const size_t end = address_ends_.next(
        address, line_.size(), [&](size_t at) { return line_[at] == U')' || text::is_white_space(line_[at]); });
    // White space before the parenthesis makes the search stop there, and the whole construct
    // stays text.
    if (end == line_.size() || end - address > LONGEST_LINK_ADDRESS || line_[end] != U')') return false;
    return add(named_link(line_.substr(at_ + 1, text_end - at_ - 1), line_.substr(address, end - address)),
               end + 1 - at_);
  }

  Link named_link(Characters name, Characters address) const {
    while (!name.empty() && text::is_white_space(name.front())) name.remove_prefix(1);
    while (!name.empty() && text::is_white_space(name.back())) name.remove_suffix(1);
    const std::string utf8 = to_utf8(name);
    std::string_view shown = utf8;
    Style style = style_;
    for (const auto& [wrapper, flag] : LINK_WRAPPERS) {
      // Something must remain between the wrappers, so a name that is just "**" is shown as it is.
      if (shown.size() <= 2 * wrapper.size() || !shown.starts_with(wrapper) || !shown.ends_with(wrapper)) continue;
      shown = shown.substr(wrapper.size(), shown.size() - 2 * wrapper.size());
      style.*flag = true;
    }
    return {style, std::string(shown), to_utf8(address)};
  }

  bool escape() {
    constexpr Characters SHRUG = U"\\_(ツ)_/¯";  // keeps both arms, and nothing in it is italic
    if (here(SHRUG)) {
      keep(SHRUG.size());
      return true;
    }
    // A backslash at the line's end or before another character than ASCII punctuation is shown.
    // Otherwise it is dropped, and keep(1) takes the next character before it can start a
    // construct.
    if (at_ + 1 == line_.size() || !is_ascii_punctuation(line_[at_ + 1])) return false;
    ++at_;
    keep(1);
    return true;
  }

  bool inline_code() {
    // Two backticks allow a single one inside: "``a`b``" shows "a`b". If the second pair is
    // missing, as in "``a`", the first backtick stays text, and the next one starts code with "a".
    const bool twice = here(U"``");
    const Characters delimiter = twice ? U"``" : U"`";
    const size_t begin = at_ + delimiter.size();
    if (begin == line_.size()) return false;
    const size_t end = find(twice ? double_ticks_ : ticks_, delimiter, begin);
    if (end == line_.size()) return false;
    Style style = style_;
    style.code = true;
    return add(Text{style, to_utf8(line_.substr(begin, end - begin))}, end + delimiter.size() - at_);
  }

  bool bare_link() {
    if (line_[at_] != U'h' || !is_address(line_.substr(at_)) || after_letter_or_digit()) return false;
    Characters address = line_.substr(at_);
    const auto ends = [](char32_t c) { return c == U'<' || c == U'>' || text::is_white_space(c); };
    address = address.substr(0, size_t(std::ranges::find_if(address, ends) - address.begin()));

    // The closing parenthesis after a link in parentheses isn't part of the link.
    auto surplus = std::ranges::count(address, U')') - std::ranges::count(address, U'(');
    // For an address that ends in "(b))." with no other parentheses, surplus is 1: the full stop
    // and one parenthesis go, and "(b)" stays. The address can't become empty, as the slashes of
    // its scheme stop the loop.
    while (ENDS_OF_ADDRESS.contains(address.back()) || (address.back() == U')' && surplus > 0)) {
      if (address.back() == U')') --surplus;
      address.remove_suffix(1);
    }
    const std::string url = to_utf8(address);
    return add(Link{style_, url, url}, address.size());
  }

  bool mass_mention() {
    if (here(U"@everyone")) return add(MassMention{"@everyone"}, 9);
    return here(U"@here") && add(MassMention{"@here"}, 5);
  }

  bool emoji() {
    const auto length = drawcore::text::emoji_cluster_len(line_, at_);
    return length && add(Emoji{style_, to_utf8(line_.substr(at_, *length))}, *length);
  }

  bool emphasis() {
    const auto delimiter = std::ranges::find_if(DELIMITERS, [&](const Delimiter& d) { return here(d.text); });
    if (delimiter == std::end(DELIMITERS)) return false;
    const auto& [text, flag] = *delimiter;
    const bool is_on = flag ? style_.*flag : style_.spoiler.has_value();
    const size_t begin = at_ + text.size();
    // An underscore before a letter or digit doesn't close, so it stays text and the style goes
    // on.
    if (is_on && !may_close(at_, text)) return false;
    if (!is_on) {
      if (text == U"_" && after_letter_or_digit()) return false;                                     // snake_case
      if (text == U"*" && begin < line_.size() && text::is_white_space(line_[begin])) return false;  // 5 * 3 * 2
      const size_t end = find(closers_[delimiter - DELIMITERS], text, begin);
      // Emphasis needs its end in this line. A spoiler may end in a later one, so it is enough
      // that the last bars of the message aren't before `begin`: in "a||b||" the bars at 1 open
      // with 3 <= 4, but those at 4 couldn't.
      const bool is_closed = flag ? end < line_.size() && may_close(end, text) : begin <= last_bars_;
      // The same delimiter right behind the first leaves nothing to style, so "****" isn't bold.
      if (!is_closed || line_.substr(begin).starts_with(text)) return false;
    }
    flush();
    if (flag)
      style_.*flag = !is_on;
    else
      style_.spoiler = is_on ? std::nullopt : std::optional(spoilers_.next++);
    at_ += text.size();
    return true;
  }

  // The caller's object: numbers go on from line to line, so the spans of one spoiler share a
  // number even across lines.
  Spoilers& spoilers_;
  std::u32string characters_;
  Characters line_;
  size_t at_ = 0;
  size_t last_bars_ = 0;  // where the last "||" of the message is; the line's end: in this place or a later line
  Style style_;
  std::string text_;  // text that isn't in a span yet
  std::vector<Span> spans_;
  // One for each thing that is searched for, because an Ahead remembers the result of a single
  // condition.
  Ahead token_ends_, link_text_ends_, address_ends_, ticks_, double_ticks_;
  Ahead closers_[std::size(DELIMITERS)];
};

}

// Lines must come in the order of the message, and `line` must be a view into the same text that
// last_bars points into, because the reader compares addresses.
std::vector<Span> parse_inline(std::string_view line, Spoilers& spoilers) {
  return Reader(line, spoilers).read();
}

}
