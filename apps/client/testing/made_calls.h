#pragma once

#include <map>

#include "backend/link.h"
#include "testing/signed_in.h"

namespace testing {

// The calls of whole clients without an engine: one connects as long as the server has its seat, and is sent away with
// it.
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
