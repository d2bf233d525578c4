#include "platform/open_address.h"

#include "platform/child_process.h"

namespace platform {

void open_address(const std::string& address, std::function<void()> failed) {
  const bool is_option = address.starts_with('-');
  const auto tell = [failed](const base::Error&) { failed(); };
  if (address.empty() || is_option || !start_program({"xdg-open", address}, {}, tell)) failed();
}

}
