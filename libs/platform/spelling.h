#pragma once

#include <memory>
#include <string>
#include <vector>

// The desktop's dictionaries, with the words that the user has added. For one thread.
namespace spelling {

class Speller {
 public:
  Speller();  // loads the dictionaries of the user's language and English, which takes a moment
  ~Speller();

  bool is_misspelled(const std::string& word) const;  // no dictionary for its script has it; false if there is none
  std::vector<std::string> suggestions(const std::string& word) const;
  void add(const std::string& word);

 private:
  struct Dictionaries;
  std::unique_ptr<Dictionaries> dictionaries_;
};

}
