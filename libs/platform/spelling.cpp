#include "platform/spelling.h"

#include <algorithm>
#include <cstdlib>

#include <enchant.h>

#include "base/log.h"
#include "base/text/scripts.h"

namespace spelling {
namespace {

constexpr size_t MOST_DICTIONARIES = 2, MOST_SUGGESTIONS = 5;

// Takes the first variable that is set, such as "de_DE.UTF-8", and returns "de_DE".
std::string user_language() {
  for (const char* variable : {"LC_ALL", "LC_MESSAGES", "LANG"}) {
    const char* value = std::getenv(variable);
    if (!value || !*value) continue;
    const std::string locale(value);
    return locale.substr(0, locale.find_first_of(".@"));
  }
  return {};
}

}

struct Speller::Dictionaries {
  struct Dictionary {
    EnchantDict* words = nullptr;
    std::string language;
  };
  EnchantBroker* broker = enchant_broker_init();
  std::vector<Dictionary> list;

  ~Dictionaries() {
    for (const Dictionary& each : list) enchant_broker_free_dict(broker, each.words);
    enchant_broker_free(broker);
  }
};

Speller::Speller() : dictionaries_(std::make_unique<Dictionaries>()) {
  std::vector<std::string> languages{user_language()};
  for (const char* english : {"en_US", "en_GB"})
    if (languages.front() != english) languages.emplace_back(english);
  for (const std::string& language : languages) {
    if (dictionaries_->list.size() == MOST_DICTIONARIES) break;
    if (language.empty() || !enchant_broker_dict_exists(dictionaries_->broker, language.c_str())) continue;
    if (EnchantDict* dictionary = enchant_broker_request_dict(dictionaries_->broker, language.c_str())) {
      log::info("talverno::spellcheck", "using the {} dictionary", language);
      dictionaries_->list.push_back({dictionary, language});
    }
  }
  if (dictionaries_->list.empty()) log::warn("talverno::spellcheck", "there is no dictionary");
}

Speller::~Speller() = default;

bool Speller::is_misspelled(const std::string& word) const {
  bool is_judged = false;
  for (const auto& [words, language] : dictionaries_->list) {
    if (!text::is_written_in(word, language)) continue;
    if (enchant_dict_check(words, word.data(), ssize_t(word.size())) <= 0) return false;
    is_judged = true;
  }
  return is_judged;
}

std::vector<std::string> Speller::suggestions(const std::string& word) const {
  std::vector<std::string> found;
  for (const auto& each : dictionaries_->list) {
    size_t count = 0;
    char** words = enchant_dict_suggest(each.words, word.data(), ssize_t(word.size()), &count);
    for (size_t i = 0; i < count && found.size() < MOST_SUGGESTIONS; ++i)
      if (std::ranges::find(found, std::string_view(words[i])) == found.end()) found.emplace_back(words[i]);
    if (words) enchant_dict_free_string_list(each.words, words);
  }
  return found;
}

void Speller::add(const std::string& word) {
  const auto& list = dictionaries_->list;
  if (!list.empty()) enchant_dict_add(list.front().words, word.data(), ssize_t(word.size()));
}

}
