#pragma once

#include <functional>
#include <string>
#include <string_view>

#include "base/json/value.h"
#include "discord/testing/chat_server.h"
#include "discord/testing/world.h"

namespace discord::testing {

struct Answer {
  int status = 200;
  std::string body = {};  // JSON unless the type says otherwise
  std::string type = "application/json";
  std::function<void()> afterwards = {};  // once the answer is out
};

// `address` is where this server is reached.
Answer answer(World&, const Seen& request, const std::string& address);

Answer error(int status, std::string_view message, int code = 0);

}
