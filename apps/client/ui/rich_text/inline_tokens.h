#pragma once

#include <cstddef>
#include <string>
#include <string_view>
#include <vector>

#include "store/store.h"
#include "toolkit/ui.h"
#include "toolkit/widgets.h"

// A draft contains "<:wave:123>" for a server's emoji, and "<@123>" for a person. The text field shows the picture or
// the name instead, and shows standard emoji in the same size. The cursor treats each as one letter.
namespace ui::rich_text {

struct InlineToken {
  size_t first = 0, count = 0;  // characters
  std::string_view letters;     // in the text
  std::string picture;          // the address of an emoji's picture
  std::string name;             // of the person, role or channel that is mentioned: "@Ben"; empty for an emoji
  size_t end() const { return first + count; }
};

// The message says where the text is being written, since people can have another name in each server.
std::vector<InlineToken> find_inline_tokens(const store::Store&, const store::Message&, std::string_view text);

// Draws the field, and sets its `layout`.
toolkit::TextEdit::Output place_with_tokens(toolkit::Ui&, toolkit::TextEdit, const store::Store&,
                                            const store::Message&);

}
