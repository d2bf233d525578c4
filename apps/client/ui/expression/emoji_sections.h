#pragma once

#include <optional>
#include <string_view>
#include <vector>

#include "app/app.h"
#include "discord/model/emoji.h"
#include "ui/expression/sections.h"

// What the emoji picker offers and in which order.
namespace ui::expression {

struct EmojiItem {
  ReactionEmoji emoji;         // with its skin tone
  std::string_view shortcode;  // of a standard one
  bool locked = false;         // a server's own, which may not be used here

  std::string_view name() const { return emoji.id ? std::string_view(emoji.name) : shortcode; }
};

struct EmojiSections {
  std::vector<Section> sections;
  std::vector<EmojiItem> items;
  std::optional<size_t> best{};  // of a search: the one of exactly that name, else the first that may be used
};

struct EmojiQuery {
  std::optional<Snowflake> channel{};  // where it is going to be used; none: as in direct messages
  std::string_view search{};           // as typed
  bool for_reactions = false;
};

// Rebuilt when something in it has changed. Good until the next call.
const EmojiSections& emoji_sections(App&, const EmojiQuery&);
void forget_emoji_sections(App&);

}
