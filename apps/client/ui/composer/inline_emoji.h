#pragma once

#include <cstddef>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "toolkit/ui.h"
#include "toolkit/widgets.h"
#include "ui/composer/draft.h"

// A server's own emoji stands in the text as "<:wave:123>"; the message box shows its picture instead.
namespace ui::composer {

struct InlineEmoji {
  size_t first = 0, count = 0;  // characters
  std::string address;
  size_t end() const { return first + count; }
};
std::vector<InlineEmoji> find_inline_emoji(std::string_view text);

// The text with a gap for each picture.
toolkit::GalleyRef lay_out_with_gaps(toolkit::Ui&, std::string_view text, const toolkit::FontSpec&, float wrap_width);
void paint_inline_emoji(toolkit::Ui&, const toolkit::TextEdit::Output&, const std::vector<InlineEmoji>&);

// A cursor never stays within an emoji: it goes on in the direction from which it came.
size_t outside_emoji(const std::vector<InlineEmoji>&, size_t cursor, std::optional<size_t> previous);

// Backspace and Delete take a whole emoji. True: it is gone, and the key with it.
bool erase_inline_emoji(DraftField);

}
