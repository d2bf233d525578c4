#pragma once

#include <cstdint>
#include <vector>

#include "discord/model/poll.h"
#include "discord/routes/route.h"

namespace discord::routes {

struct NewPoll {
  std::string question;
  std::vector<PollMedia> answers;
  uint32_t duration_hours = 24;
  bool allow_multiselect = false;
};

// Texts are trimmed, and an answer without text is left out.
Route<> create_poll(Snowflake channel, const NewPoll&, Snowflake nonce);

}
