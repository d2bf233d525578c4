#pragma once

#include <string_view>
#include <vector>

namespace i18n {

// A sentence with parts that look or act in their own way, a name in bold or a link: each is a gap, so that every
// language puts it where it belongs.
struct Piece {
  std::string_view text;  // of a gap, its name
  bool gap = false;
};

// pieces_of("You accepted {name}’s friend request."): like translate(), the text must be a literal.
std::vector<Piece> pieces_of(const char* english);

}
