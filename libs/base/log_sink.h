#pragma once

#include <string_view>

#include "base/log.h"

// A module has its own copy of the log, without file or filter. So it is given the program's, and forwards to that.
namespace base {

struct LogSink {
  bool (*enabled)(log::Level, std::string_view target);
  void (*write)(log::Level, std::string_view target, std::string_view text);
};

const LogSink& own_log();
void forward_log_to(const LogSink&);  // which must last

}
