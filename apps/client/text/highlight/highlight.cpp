/*
 * Answers a request for a block's tokens from a cache that each thread has for itself, and on a
 * miss finds the highlighter for the tidied language name and runs it.
 */
#include "text/highlight/highlight.h"

#include <string>
#include <unordered_map>

#include "base/text/characters.h"
#include "text/highlight/languages.h"

namespace highlight {
namespace {

constexpr size_t MOST_KEPT = 256;

std::vector<Span> read(std::string_view language, std::string_view code) {
  const Highlighter highlighter = highlighter_for(text::lower(text::trim(language)));
  return highlighter ? highlighter(code) : std::vector<Span>{};
}

}

std::vector<Span> highlight_code(std::string_view language, std::string_view code) {
  thread_local std::unordered_map<std::string, std::vector<Span>> kept;
  std::string key;
  key.reserve(language.size() + 1 + code.size());
  key.append(language).append(1, '\n').append(code);  // a language's name is one line
  if (const auto found = kept.find(key); found != kept.end()) return found->second;
  // The whole map goes at once, so a block still in use is scanned again at its next request.
  if (kept.size() > MOST_KEPT) kept.clear();
  return kept.emplace(std::move(key), read(language, code)).first->second;
}

}
