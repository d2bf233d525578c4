#include "voice/share/source_id.h"

#include <algorithm>
#include <charconv>

#include <fmt/format.h>

namespace voice::share {
namespace {

constexpr std::string_view KINDS[]{"display", "window", "camera"};

}

std::optional<SourceId> parse_source_id(std::string_view text) {
  const size_t colon = text.find(':');
  const auto kind = std::ranges::find(KINDS, text.substr(0, colon));
  if (colon == text.npos || kind == std::end(KINDS)) return {};

  std::string_view digits = text.substr(colon + 1);
  if (digits.starts_with('+')) digits.remove_prefix(1);
  SourceId id{.kind = SourceId::Kind(kind - KINDS)};
  const auto [end, failure] = std::from_chars(digits.data(), digits.data() + digits.size(), id.number);
  if (failure != std::errc() || end != digits.data() + digits.size() || id.number == 0) return {};
  return id;
}

std::string to_string(const SourceId& id) {
  return fmt::format("{}:{}", KINDS[size_t(id.kind)], id.number);
}

}
