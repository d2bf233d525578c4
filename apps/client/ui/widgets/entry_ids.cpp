/*
 * Gives the places of a list ids from numbers that are kept between passes.
 */
#include "ui/widgets/entry_ids.h"

namespace ui {

EntryIds::EntryIds(toolkit::Ui& ui, toolkit::Id list, size_t count)
    : list_(list), numbers_(ui.data().get_or_insert<Numbers>(list)) {
  while (numbers_.given.size() < count) numbers_.given.push_back(numbers_.next++);
  // Dropped numbers aren't handed out again here, as the counter only grows.
  numbers_.given.resize(count);
}

toolkit::Id EntryIds::operator[](size_t place) const {
  // A place past the end gets the number that comes next.
  return list_.with(place < numbers_.given.size() ? numbers_.given[place] : numbers_.next);
}

}
