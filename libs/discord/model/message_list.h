#pragma once

#include <vector>

#include "discord/model/message.h"

namespace discord::model {

// Messages that are shown apart from their channel: pinned ones, mentions. One that can't be read costs only itself.
struct MessageList {
  std::vector<Message> messages;
};

bool read(json::Reader&, MessageList&);

}
