#pragma once

#include <algorithm>
#include <iterator>
#include <map>
#include <string>
#include <string_view>
#include <vector>

namespace ui {

// Keeps rows in place. People and conversations are sorted by their last message; while the search text stays the same,
// new messages don't move a row away from under the pointer or Enter, and new rows come last.
template <class Key>
class SteadyOrder {
 public:
  template <class Row, class KeyOf>
  void keep(std::vector<Row>& rows, std::string_view searched, KeyOf key_of) {
    if (std::ranges::equal(rows, listed_, {}, key_of)) return void(searched_ = searched);
    if (searched == searched_) {
      std::map<Key, size_t> places;
      for (const Key& key : listed_) places.emplace(key, places.size());
      std::ranges::stable_sort(rows, {}, [&](const Row& row) {
        const auto place = places.find(key_of(row));
        return place == places.end() ? places.size() : place->second;
      });
    }
    searched_ = searched;
    listed_.clear();
    std::ranges::transform(rows, std::back_inserter(listed_), key_of);
  }

 private:
  std::string searched_;
  std::vector<Key> listed_;
};

}
