#pragma once

#include <cstdint>
#include <deque>
#include <optional>
#include <string>

#include "discord/api/reqlog.h"
#include "ui/widgets/names.h"

namespace ui::request_log {

struct Filter {
  std::string text;  // in the address; or the whole method or status
  bool api = true, media = false;
  std::optional<uint64_t> latest;  // what came later is hidden
};

bool passes(const Filter&, const discord::reqlog::LogEntry&);

void draw_column_names(Ui&);

// The newest first. Returns the address that the user wants to copy.
std::optional<std::string> draw_request_list(Ui&, const Filter&, const std::deque<discord::reqlog::LogEntry>&);

}
