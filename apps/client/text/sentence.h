#pragma once

#include <initializer_list>
#include <string_view>
#include <vector>

#include "text/i18n.h"

namespace i18n {

// A sentence with parts that look or act in their own way, a name in bold or a link: each is a gap, so that every
// language puts it where it belongs.
struct Piece {
  std::string_view text;  // of a gap, its name
  bool gap = false;
};

// pieces_of("You accepted {name}’s friend request."): like translate(), the text must be a literal. The counts choose
// the sentence's form; their gaps stay.
std::vector<Piece> pieces_of(const char* english, std::initializer_list<Gap> counts = {});

std::string_view sentence_for(const char* english,
                              std::initializer_list<Gap> counts);  // the whole sentence, with its gaps
std::vector<Piece> pieces_in(std::string_view shown);              // of a translated sentence

}
