#pragma once

#include <cstdint>
#include <span>
#include <string_view>

// Written by tools/pack_languages.py from resources/languages.
namespace i18n {

struct PackedLanguage {
  std::string_view locale;
  std::string_view texts;  // for LanguagePack::unpack
};

extern const std::span<const uint64_t> KEY_HASHES;  // ascending; a text has the same index as the hash of its key
extern const std::span<const PackedLanguage> PACKED_LANGUAGES;

}
