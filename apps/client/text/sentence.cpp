/*
 * Cuts a sentence into plain text and gap names, in order. The pieces are views into it, so it
 * must outlive them.
 */
#include "text/sentence.h"

namespace i18n {

std::vector<Piece> pieces_of(const char* english, std::initializer_list<Gap> counts) {
  return pieces_in(sentence_for(english, counts));
}

std::vector<Piece> pieces_in(std::string_view rest) {
  std::vector<Piece> pieces;
  while (!rest.empty()) {
    // A "}" before the first "{" is plain text; a "{" without an end leaves the rest plain.
    const size_t open = rest.find('{'), close = rest.find('}', open == rest.npos ? 0 : open);
    if (open == rest.npos || close == rest.npos) break;
    if (open > 0) pieces.push_back({rest.substr(0, open)});
    pieces.push_back({rest.substr(open + 1, close - open - 1), true});
    rest.remove_prefix(close + 1);
  }
  if (!rest.empty()) pieces.push_back({rest});
  return pieces;
}

}
