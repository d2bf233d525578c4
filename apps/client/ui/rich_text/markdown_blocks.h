#pragma once

#include <optional>
#include <string_view>

#include "app/app.h"
#include "discord/model/message.h"
#include "ui/widgets/names.h"

namespace ui::rich_text {

struct TextLook {
  std::optional<float> size{};     // none: the user's size for chat
  std::optional<Colour> colour{};  // none: the normal text
  std::optional<float> line_height{};
  std::optional<float> emoji_size{};  // none: by the text, large where it holds nothing else
  bool one_colour = false;            // headings and small print, too
  bool bold_as_titles = false;        // in the heavier face of embeds
  bool is_edited = false;             // the text ends with "(edited)"
};

struct DrawnText {
  bool wrapped = false;            // some line took more than one row
  bool marker_is_missing = false;  // the text ends with something that "(edited)" can't stand behind
};

// A text in the service's markdown, as a column of blocks. The message tells whom its mentions mean.
DrawnText draw_markdown(App&, Ui&, const Message&, std::string_view text, const TextLook& = {});

// What it takes where nothing makes its lines wrap; infinite with a code block.
float markdown_width(App&, Ui&, const Message&, std::string_view text, const TextLook& = {});

}
