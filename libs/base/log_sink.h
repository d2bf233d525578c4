#pragma once

#include <string_view>

#include "base/log.h"

// A module has a copy of the log of its own, with no file and no filter. It is handed the program's.
namespace base {

struct LogSink {
  bool (*enabled)(log::Level, std::string_view target);
  void (*write)(log::Level, std::string_view target, std::string_view text);
};

const LogSink& own_log();
void forward_log_to(const LogSink&);  // which must last

}
