#include "media/audio/file_kinds.h"

#include <algorithm>
#include <string>

#include "base/text/characters.h"

namespace audio {

bool is_audio_file(std::string_view name, std::string_view content_type) {
  constexpr std::string_view TYPE = "audio/";
  constexpr std::string_view ENDINGS[] = {".mp3", ".wav", ".ogg", ".flac", ".m4a", ".aac"};
  if (content_type.starts_with(TYPE)) return true;
  const std::string lower = text::lower(name);
  return std::ranges::any_of(ENDINGS, [&](std::string_view ending) { return lower.ends_with(ending); });
}

}
