#pragma once

#include <optional>
#include <string_view>
#include <vector>

#include "text/spelling/spellcheck.h"
#include "toolkit/widgets.h"

namespace ui::composer {

// Red zigzags under misspelled words, except under the word that is being typed.
void draw_spelling_marks(toolkit::Ui&, const toolkit::TextEdit::Output&, std::string_view text);

std::optional<spellcheck::Range> misspelled_word_at(const toolkit::TextEdit::Output&, std::string_view text,
                                                    toolkit::Vec2 pos);

}
