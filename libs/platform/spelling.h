#pragma once

#include <memory>
#include <string>
#include <vector>

// The desktop's dictionaries, with the words that the user has added. For one thread.
namespace spelling {

class Speller {
 public:
  Speller();  // in the user's language and English; reads them, which takes a moment
  ~Speller();

  bool is_misspelled(const std::string& word) const;  // by all dictionaries of its script, if there is one
  std::vector<std::string> suggestions(const std::string& word) const;
  void add(const std::string& word);

 private:
  struct Dictionaries;
  std::unique_ptr<Dictionaries> dictionaries_;
};

}
