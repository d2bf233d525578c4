#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/json/value.h"
#include "discord/routes/route.h"

// Two people who save the same record at once both ask for it before either has written, so the later save takes the
// earlier one back, and its sender knows nothing of that. But the gateway tells in the right order what was so.
namespace discord::routes {

struct LaidOver {
  json::Value newest;             // what the service had when it was asked; null: it didn't tell
  json::Value sent;               // what `Rebase::body` made of that
  std::vector<json::Value> told;  // by the gateway from then on, until it had caught up
};

// Whether the gateway has told of that save itself.
bool is_told(const Rebase&, const LaidOver&);

// What puts back the changes of others that such a save took back. None: it took nothing back.
std::optional<Rebase> restoring(const Rebase&, const LaidOver&);

// Whether the service has already what would be sent.
bool is_so_already(const Rebase&, const LaidOver&);

// What the gateway tells of a record, or of one in a list, below the path that answers with it.
struct Told {
  std::string path;
  json::Value record;
};
std::vector<Told> told_records(std::string_view dispatch, std::string_view data);

}
