#include "discord/testing/mutation.h"

#include <algorithm>

namespace discord::testing {

json::Value Mutation::operator()(const json::Value& payload) {
  constexpr size_t SPARED = 4;  // of five payloads, this many stay as they are
  return below(SPARED + 1) ? payload : changed(payload, "");
}

// Goes down a random path, and changes the value at its end.
json::Value Mutation::changed(const json::Value& value, std::string_view key) {
  const auto items = value.items();
  const auto members = value.members();
  if (items.size() + members.size() == 0 || below(6) == 0) return key.empty() ? value : other(value, key);
  if (!items.empty()) {
    std::vector<json::Value> list(items.begin(), items.end());
    json::Value& part = list[below(list.size())];
    part = changed(part, key);
    return list;
  }
  const json::Member& chosen = members[below(members.size())];
  json::Value object = value;
  object.set(chosen.key, changed(chosen.value, chosen.key));
  if (below(20) == 0) object.remove(chosen.key);
  earlier_.insert_or_assign(chosen.key, chosen.value);
  return object;
}

json::Value Mutation::other(const json::Value& value, std::string_view key) {
  if (const auto earlier = earlier_.find(key); earlier != earlier_.end() && below(2)) return earlier->second;
  const auto items = value.items();
  std::vector<json::Value> list(items.begin(), items.end());
  switch (below(items.empty() ? 8 : 11)) {
  case 0:
    return nullptr;
  case 1:
    return true;
  case 2:
    return -1;
  case 3:
    return 1e300;
  case 4:
    return "";
  case 5:
    return std::string(100'000, 'x');
  case 6:
    return json::list({value, value});
  case 7:
    return json::object({{"id", value}});
  case 8:
    std::ranges::reverse(list);
    return list;
  case 9:
    list.push_back(list.front());
    return list;
  default:
    return std::vector<json::Value>(3000, list.front());
  }
}

}
