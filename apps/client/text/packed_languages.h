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

extern const std::span<const uint64_t> KEY_HASHES;  // ascending; the place of a key's hash is the number of its text
extern const std::span<const PackedLanguage> PACKED_LANGUAGES;

}
