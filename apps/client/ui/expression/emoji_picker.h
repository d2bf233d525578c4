#pragma once

#include <optional>
#include <string>

#include "app/app.h"
#include "discord/model/emoji.h"
#include "ui/expression/places.h"

// The list of emoji to pick from. picker.cpp and emoji_popout.cpp show it in their windows, and keep its search text.
namespace ui::expression {

struct PickedEmoji {
  ReactionEmoji emoji;
  bool keep_open = false;  // Shift was held
};

struct EmojiPicker {
  struct Shown {
    std::string name;
    ReactionEmoji emoji;
    std::optional<Snowflake> guild;
  };
  std::string search;
  std::optional<Shown> shown{};  // the one last under the pointer, else the one that Enter picks
};

struct EmojiPickerLook {
  std::string_view id;
  Caption hint;
  std::optional<Snowflake> channel{};  // where it is going to be used
  bool for_reactions = false;
};
std::optional<PickedEmoji> draw_emoji_picker(App&, Ui&, const Places&, const EmojiPickerLook&, EmojiPicker&);

}
