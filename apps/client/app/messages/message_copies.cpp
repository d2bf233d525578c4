#include "app/messages/message_copies.h"

#include <algorithm>

#include "base/json/reader.h"

namespace app {
namespace {

using discord::model::Message;

struct KeptUpToDate {
  std::vector<FindCopies> lists;
};

}

void keep_up_to_date(App& app, FindCopies find) {
  auto& lists = app.state<KeptUpToDate>().lists;
  if (!std::ranges::count(lists, find)) lists.push_back(find);
}

void update_copies(App& app, discord::model::Snowflake id, const json::Reader& update) {
  for (const FindCopies find : app.state<KeptUpToDate>().lists) {
    MessageCopies* copies = find(app);
    if (!copies) continue;
    for (Message& copy : *copies) {
      json::Reader reader = update;
      if (copy.id == id) apply_update(copy, reader);
    }
  }
}

void remove_copies(App& app, discord::model::Snowflake id) {
  for (const FindCopies find : app.state<KeptUpToDate>().lists)
    if (MessageCopies* copies = find(app)) std::erase_if(*copies, [=](const Message& copy) { return copy.id == id; });
}

}
