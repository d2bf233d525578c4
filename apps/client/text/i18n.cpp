/*
 * Shows the app's English texts in the active language. The English text is the key: its hash is
 * sought in KEY_HASHES, and the index found there is also the text's index in a language's pack.
 * set_language turns a code into an index in PACKED_LANGUAGES and stores it in an atomic, which
 * later look-ups read. Packs are unpacked at first use and kept. Without a translation the key
 * itself is shown.
 */
#include "text/i18n.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <cassert>
#include <mutex>
#include <optional>

#include <fmt/format.h>

#include "base/log.h"
#include "text/language_pack.h"
#include "text/packed_languages.h"
#include "text/sentence.h"

namespace i18n {
namespace {

// The locale for a language code without a region, or with a region that we don't have.
struct UsualLocale {
  std::string_view language, locale;
};
constexpr UsualLocale USUAL_LOCALES[] = {
    {"en", "en-US"}, {"es", "es-ES"}, {"pt", "pt-BR"}, {"sv", "sv-SE"}, {"zh", "zh-CN"}, {"nb", "no"}, {"nn", "no"},
};

constexpr char lower(char c) {
  return 'A' <= c && c <= 'Z' ? char(c + 32) : c;
}

bool same_letters(std::string_view a, std::string_view b) {
  return std::ranges::equal(a, b, {}, lower, lower);
}

std::optional<size_t> find_locale(std::string_view code) {
  const auto found =
      std::ranges::find_if(PACKED_LANGUAGES, [&](auto& pack) { return same_letters(pack.locale, code); });
  return found == PACKED_LANGUAGES.end() ? std::nullopt : std::optional(size_t(found - PACKED_LANGUAGES.begin()));
}

size_t english() {
  // value() throws if there is no such locale, so "en-US" must be among the packs.
  static const size_t language = find_locale("en-US").value();
  return language;
}

std::string_view language_of(std::string_view locale) {
  return locale.substr(0, locale.find_first_of("-_"));
}

// Tries the whole code, then the usual locale of its language or, if none is listed, the bare
// language, and at last English. "pt-PT" without a pack of its own leads to "pt-BR".
size_t choose_language(std::string_view code) {
  if (const auto exact = find_locale(code)) return *exact;
  const std::string_view language = language_of(code);
  const auto usual =
      std::ranges::find_if(USUAL_LOCALES, [&](auto& entry) { return same_letters(entry.language, language); });
  return find_locale(usual == std::end(USUAL_LOCALES) ? language : usual->locale).value_or(english());
}

std::atomic<size_t>& active_language() {
  static std::atomic<size_t> language = english();
  return language;
}

const LanguagePack& pack_of(size_t language) {
  struct Slot {
    std::once_flag once;
    LanguagePack pack;
  };
  // A once_flag can't be moved, so the slots are allocated together and stay in place, which also
  // keeps the returned references valid.
  static const auto slots = std::make_unique<Slot[]>(PACKED_LANGUAGES.size());
  Slot& slot = slots[language];
  // One thread unpacks while others that want the same language wait. A damaged pack also ends the
  // call normally, so it is tried and reported once.
  std::call_once(slot.once, [&] {
    const auto& [locale, texts] = PACKED_LANGUAGES[language];
    if (auto pack = LanguagePack::unpack(texts, KEY_HASHES.size()))
      slot.pack = std::move(*pack);
    else
      log::warn("talverno::i18n", "language: the {} pack is damaged; TalVerno stays in English", locale);
  });
  return slot.pack;
}

uint64_t hash_of(std::string_view key) {
  uint64_t hash = 0xcbf29ce484222325;
  // Must give the same hashes as those in KEY_HASHES. The cast keeps bytes from 0x80 up from
  // turning negative where char is signed.
  for (const char c : key) hash = (hash ^ uint8_t(c)) * 0x100000001b3;
  return hash;
}

// Empty: the language has no translation.
std::string_view look_up(size_t language, std::string_view key) {
  const uint64_t hash = hash_of(key);
  const auto found = std::ranges::lower_bound(KEY_HASHES, hash);
  // lower_bound, which needs sorted hashes, gives the first one not below ours, so an unknown key
  // can land on another's.
  if (found == KEY_HASHES.end() || *found != hash) return {};
  return pack_of(language).text(size_t(found - KEY_HASHES.begin()));
}

std::string_view template_for(std::string_view key, std::initializer_list<Gap> values) {
  // Read once, so the text and the locale given to form_for agree even if another thread changes
  // the language meanwhile.
  const size_t language = active_language();
  const std::string_view text = look_up(language, key);
  // The result may view the key itself, so the caller's text must outlive it.
  if (text.empty()) return key;
  return form_for(text, language_of(PACKED_LANGUAGES[language].locale), values).value_or(key);
}

}

void set_language(std::string_view code) {
  const size_t chosen = choose_language(code);
  // Setting the same language again neither unpacks nor logs.
  if (active_language().exchange(chosen) == chosen) return;
  pack_of(chosen);  // so that a damaged pack is reported at once
  log::info("talverno::i18n", "language: TalVerno in {}", PACKED_LANGUAGES[chosen].locale);
}

std::string_view current_locale() {
  return PACKED_LANGUAGES[active_language()].locale;
}

std::string_view translate(const char* english) {
  return template_for(english, {});
}

std::string_view sentence_for(const char* english, std::initializer_list<Gap> counts) {
  return template_for(english, counts);
}

std::string translate_format(const char* english, std::initializer_list<Gap> values) {
  return fill_gaps(template_for(english, values), values);
}

Shown::Shown(const char* text) : text(text) {}
Shown::Shown(std::string_view text) : text(text) {}
Shown::Shown(const std::string& text) : text(text) {}
Shown::Shown(double number) : text(fmt::format("{}", number)) {}

Caption::Caption(std::string_view text) : size_(text.size()) {
  if (!size_) return;
  // The copy has no final zero, so it can only be read together with size_.
  char* copy = new char[size_];
  std::ranges::copy(text, copy);
  text_ = copy;
}

Caption::Caption(const std::string& text) : Caption(std::string_view(text)) {}

std::string_view Caption::shown() const {
  // A key is translated anew at each call and so follows a change of language; it must end in a
  // zero, as translate takes no size.
  return key_ ? translate(text_) : std::string_view(text_, size_);
}

}
