#include "discord/model/message_list.h"

#include "base/json/reader.h"

namespace discord::model {
namespace {

// Each group holds a message that was found, with those around it. Only the found one is taken.
void read_hits(json::Reader& reader, std::vector<Message>& hits) {
  for (json::Items group(reader); group.next();) {
    std::optional<Message> found;
    bool is_hit = false;
    for (json::Items item(reader); item.next();) {
      const bool hit = reader.get<bool>("hit");
      Message message;
      if (!read_leniently(reader, message) || is_hit || (found && !hit)) continue;
      found = std::move(message);
      is_hit = hit;
    }
    if (found) hits.push_back(std::move(*found));
  }
}

}

// Takes a list, or an object with "items". Each item is a message, or has one in its "message".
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

bool read(json::Reader& reader, FoundMessages& found) {
  found.total = reader.get<uint64_t>("total_results");
  if (!reader.enter("messages")) return reader.fail(STILL_INDEXING);
  read_hits(reader, found.messages);
  return !reader.failed();
}

}
