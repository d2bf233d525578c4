#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

#include "toolkit/ui.h"

namespace ui {

// Ids for the entries of a list that have no names of their own, such as rules that the user types. An entry keeps its
// id when one before it is removed. Otherwise the second half of a double click on a cross would remove the next entry,
// too.
class EntryIds {
 public:
  EntryIds(toolkit::Ui&, toolkit::Id list, size_t count);

  toolkit::Id operator[](size_t place) const;  // also for the entry that will be added next
  template <class Entries> void erase(Entries& entries, size_t place) {
    entries.erase(entries.begin() + ptrdiff_t(place));
    numbers_.given.erase(numbers_.given.begin() + ptrdiff_t(place));
  }

 private:
  struct Numbers {
    std::vector<uint64_t> given;
    uint64_t next = 0;
  };
  toolkit::Id list_;
  Numbers& numbers_;
};

}
