#include "platform/open_address.h"

#include "platform/child_process.h"

namespace platform {

bool open_address(const std::string& address) {
  // A leading dash would be an option.
  if (address.empty() || address.starts_with('-')) return false;
  return start_program({"xdg-open", address}).has_value();
}

}
