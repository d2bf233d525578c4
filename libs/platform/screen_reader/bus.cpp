/*
 * Builds object paths and clean strings for the bus, and creates and sends replies to method
 * calls.
 */
#include "platform/screen_reader/bus.h"

#include <fmt/format.h>

#include "base/text/utf8.h"
#include "platform/screen_reader/tree.h"

namespace screen_reader {

std::string path_of(uint64_t node) {
  return fmt::format("{}{}", OBJECTS, node);
}

std::string sendable(std::string_view text) {
  std::string sent = text::make_utf8(text);
  std::erase(sent, '\0');
  return sent;
}

Message reply_to(sd_bus_message* call) {
  sd_bus_message* reply = nullptr;
  sd_bus_message_new_method_return(call, &reply);
  return Message(reply);
}

// The message knows its bus, hence the null. A reply that couldn't be created becomes -EINVAL, and
// 1 tells sd-bus that the call is handled.
int send(const Message& message) {
  const int sent = message ? sd_bus_send(nullptr, message.get(), nullptr) : -EINVAL;
  return sent < 0 ? sent : 1;
}

}
