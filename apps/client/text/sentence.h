#pragma once

#include <initializer_list>
#include <string_view>
#include <vector>

#include "text/i18n.h"

namespace i18n {

// Splits a translated sentence at its gaps. Parts that look or act differently, such as a bold name or a link, are
// gaps, so that each language can put them where they belong.
struct Piece {
  std::string_view text;  // the name, if it is a gap
  bool gap = false;
};

// pieces_of("You accepted {name}’s friend request."): like translate(), the text must be a literal. `counts` choose the
// singular or plural form; their gaps aren't filled.
std::vector<Piece> pieces_of(const char* english, std::initializer_list<Gap> counts = {});

std::string_view sentence_for(const char* english,
                              std::initializer_list<Gap> counts);  // the whole sentence, with its gaps
std::vector<Piece> pieces_in(std::string_view shown);              // for a sentence that is already translated

}
