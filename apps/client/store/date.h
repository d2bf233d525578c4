#pragma once

#include <cstdint>

#include "store/as_of.h"

namespace store {

// When something was last told of, and last changed by me. Moments are counted.
struct Date {
  uint32_t told = 0, mine = 0;
  uint32_t anew = 0;  // when it had gone, or was told as a whole: older words don't bring anything back
};

// Whether this is newer than what was told at that date, which then is the date of this. For what isn't in the store.
bool is_news(Store&, Date&, AsOf);

// Whether a change of mine that may have written it is still open: it stands until then.
bool is_changing(const Store&, const Date&);

// Around what shows a change of mine once more.
void show_again(Store&, uint32_t change, const std::function<void()>& show);

bool has_open_changes(const Store&);  // shown early, and not yet told by the gateway

}
