#pragma once

#include <initializer_list>
#include <optional>
#include <string_view>

#include "ui/widgets/names.h"

namespace ui {

struct SentenceLink {
  std::string_view gap;
  Caption caption;
};

// A sentence that wraps, and whose gaps are links: "You can {link} for now.". Returns the gap that was clicked.
std::optional<std::string_view> link_sentence(Ui&, const char* english, std::initializer_list<SentenceLink>,
                                              const FontSpec&, Colour);

// A sentence with one gap, {link}, which is a link. True: it was clicked.
bool centred_link_sentence(Ui&, const char* english, const Caption& link);

}
