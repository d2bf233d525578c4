#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "discord/model/snowflake.h"

// Parses the text of a message for drawing. Mentions stay ids: the caller looks up the names of people, roles and
// channels.
namespace markdown {

using discord::model::Snowflake;

struct Style {
  std::optional<uint64_t> spoiler;  // its number in the message from 0, so that each can be revealed alone
  bool bold = false;
  bool italic = false;
  bool underline = false;
  bool strike = false;
  bool code = false;
  bool operator==(const Style&) const = default;
};

struct Text {
  Style style;
  std::string text;
  bool operator==(const Text&) const = default;
};

struct Link {
  Style style;
  std::string text, url;
  bool operator==(const Link&) const = default;
};

struct UserMention {
  Snowflake id;
  bool operator==(const UserMention&) const = default;
};

struct ChannelMention {
  Snowflake id;
  bool operator==(const ChannelMention&) const = default;
};

struct RoleMention {
  Snowflake id;
  bool operator==(const RoleMention&) const = default;
};

struct MassMention {
  std::string_view text;  // "@everyone", "@here"
  bool operator==(const MassMention&) const = default;
};

struct CustomEmoji {
  std::string name;
  Snowflake id;
  bool animated = false;
  bool operator==(const CustomEmoji&) const = default;
};

struct Emoji {
  Style style;
  std::string text;
  bool operator==(const Emoji&) const = default;
};

struct Timestamp {
  int64_t seconds = 0;
  char32_t style = U'f';  // for format::timestamp_tag
  bool operator==(const Timestamp&) const = default;
};

struct SlashCommand {
  std::string name;
  bool operator==(const SlashCommand&) const = default;
};

// A place in the server's own navigation.
struct GuildNav {
  const char* label = "";  // a key of i18n
  bool operator==(const GuildNav& other) const { return std::string_view(label) == other.label; }
};

// The spans without a style.
using Token =
    std::variant<UserMention, ChannelMention, RoleMention, CustomEmoji, Timestamp, MassMention, SlashCommand, GuildNav>;

struct TokenInSpoiler {
  uint64_t spoiler = 0;
  Token token;
  bool operator==(const TokenInSpoiler&) const = default;
};

using Span = std::variant<Text, Link, UserMention, ChannelMention, RoleMention, CustomEmoji, Emoji, Timestamp,
                          MassMention, SlashCommand, GuildNav, TokenInSpoiler>;

enum class LineKind : uint8_t { Paragraph, Heading, Quote, Bullet, Numbered, Subtext };

struct Line {
  LineKind kind = LineKind::Paragraph;
  uint8_t level = 0;    // of a heading 1 to 3, of a list item 0 to 2
  uint32_t number = 0;  // of a numbered item
  std::vector<Span> spans;
  bool operator==(const Line&) const = default;
};

struct CodeBlock {
  std::string language;  // as written, for highlight_code
  std::string code;
  std::optional<uint64_t> spoiler{};
  bool operator==(const CodeBlock&) const = default;
};

using Block = std::variant<Line, CodeBlock>;

std::vector<Block> parse(std::string_view content);

}
