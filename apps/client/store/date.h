#pragma once

#include <cstdint>

#include "store/as_of.h"

namespace store {

// When something was last reported, and when I last changed it. These numbers count events, not seconds.
struct Date {
  uint32_t told = 0, mine = 0;
  uint32_t anew = 0;  // when it was removed or replaced as a whole: older reports bring nothing back
};

// Writer::take_news (store/writer.h) for data outside the store.
bool take_news(Store&, Date&, AsOf);

// Whether a change of mine that may have written this is still open. Until it ends, what it wrote stays.
bool is_changing(const Store&, const Date&);

// Runs `show`, which shows a change of mine once more.
void show_again(Store&, uint32_t change, const std::function<void()>& show);

bool has_open_changes(const Store&);  // changes of mine that the gateway hasn't reported yet

}
