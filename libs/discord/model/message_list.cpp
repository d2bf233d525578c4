#include "discord/model/message_list.h"

#include "base/json/reader.h"

namespace discord::model {

// A list, or an object with "items". Each is a message, or has it in its "message".
bool read(json::Reader& reader, MessageList& list) {
  if (reader.next() == json::Kind::Object && !reader.enter("items")) return reader.fail("there is no list of messages");
  bool has_unreadable = false;
  for (json::Items item(reader); item.next();) {
    json::Reader inner = reader;
    Message message;
    if (read_leniently(inner.enter("message") ? inner : reader, message))
      list.messages.push_back(std::move(message));
    else
      has_unreadable = true;
  }
  if (has_unreadable && list.messages.empty()) return reader.fail("none of the messages can be read");
  return !reader.failed();
}

}
