#pragma once

#include <map>

#include "backend/link.h"
#include "testing/signed_in.h"

namespace testing {

// Calls of whole clients without the call engine. A call connects if the server has the user in the voice channel, and
// ends when the server removes the user.
class MadeCalls {
 public:
  explicit MadeCalls(Server&);
  MadeCalls(const MadeCalls&) = delete;

 private:
  struct Line {
    backend::EventSender client;
    uint64_t attempt;
  };

  bool take(const backend::EventSender& client, const base::Parcel& command);
  void dismiss(discord::model::Snowflake user);

  Server& server_;
  std::map<discord::model::Snowflake, Line> lines_;
};

}
