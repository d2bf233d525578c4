#pragma once

#include <vector>

#include "discord/model/message.h"

namespace discord::model {

// Messages that are shown apart from their channel, such as pinned ones or mentions. Those that can't be read are left
// out.
struct MessageList {
  std::vector<Message> messages;
};

// The answer to a search.
struct FoundMessages {
  uint64_t total = 0;
  std::vector<Message> messages;
};

// The error while the service builds its index.
inline constexpr char STILL_INDEXING[] =
    "Discord is still indexing this server's messages. Try again in a few seconds.";

bool read(json::Reader&, MessageList&);
bool read(json::Reader&, FoundMessages&);

}
