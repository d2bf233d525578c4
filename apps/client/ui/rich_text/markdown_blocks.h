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
  std::optional<float> emoji_size{};  // none: the line's height, or large if the text holds nothing else
  bool one_colour = false;            // headings and small print, too
  bool bold_as_titles = false;        // bold text uses the heavier font of embeds
  bool is_edited = false;             // the text ends with "(edited)"
};

struct DrawnText {
  bool wrapped = false;            // some line took more than one row
  bool marker_is_missing = false;  // the text ends with a block that "(edited)" can't follow
};

// Draws a text in the service's markdown as a column of blocks. The message says who its mentions mean.
DrawnText draw_markdown(App&, Ui&, const Message&, std::string_view text, const TextLook& = {});

// The width of the text without wrapping; infinite if it contains a code block.
float markdown_width(App&, Ui&, const Message&, std::string_view text, const TextLook& = {});

}
