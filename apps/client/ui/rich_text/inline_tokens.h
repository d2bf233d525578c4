#pragma once

#include <cstddef>
#include <string>
#include <string_view>
#include <vector>

#include "store/store.h"
#include "toolkit/ui.h"
#include "toolkit/widgets.h"

// A text that is being written holds "<:wave:123>" for a server's emoji, and "<@123>" for a person. Its field shows the
// picture and the name instead, and standard emoji in the size of such pictures. Each is one letter to the cursor.
namespace ui::rich_text {

struct InlineToken {
  size_t first = 0, count = 0;  // characters
  std::string_view letters;     // in the text
  std::string picture;          // of an emoji: its address
  std::string name;             // of who or what is mentioned: "@Ben"; empty for an emoji
  size_t end() const { return first + count; }
};

// The message says for whom the text is written: people are called otherwise in each server.
std::vector<InlineToken> find_inline_tokens(const store::Store&, const store::Message&, std::string_view text);

// Places the field, whose `layout` is made here.
toolkit::TextEdit::Output place_with_tokens(toolkit::Ui&, toolkit::TextEdit, const store::Store&,
                                            const store::Message&);

}
