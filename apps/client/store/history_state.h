#pragma once

#include <string>
#include <vector>

#include "store/store.h"

namespace store {

struct HistoryState {
  std::vector<Message> messages;  // ascending ids, pending copies among them
  std::string load_error;
  bool loaded = false;         // a page came
  bool loading = false;        // a request is out
  bool has_more = false;       // older messages exist
  bool from_cache = false;     // filled from disk, not replaced yet
  bool needs_refresh = false;  // to be loaded anew when next shown
  bool read_back = false;      // the list is scrolled up, trimming waits
  Clock::time_point last_used;
};

}
