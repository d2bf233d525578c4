#pragma once

#include <span>
#include <string_view>

#include "text/sentence.h"
#include "ui/widgets/names.h"

namespace ui {

// A dialog's question, with the name in bold where the sentence has its gap.
TextJob named_sentence(std::span<const i18n::Piece>, std::string_view name);

}
