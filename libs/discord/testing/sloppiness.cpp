#include "discord/testing/sloppiness.h"

namespace discord::testing {
namespace {

json::Value sloppy_inner(const json::Value& value, Sloppiness how) {
  if (how.nulls_empty_lists && value.kind() == json::Kind::List && value.items().empty()) return nullptr;
  if (how.quotes_numbers && value.kind() == json::Kind::Number) return to_text(value);
  return made_sloppy(value, how);
}

}

json::Value made_sloppy(const json::Value& payload, Sloppiness how) {
  if (how == Sloppiness{}) return payload;
  if (payload.kind() == json::Kind::List) {
    json::Value list = json::list();
    for (const json::Value& item : payload.items()) list.push(sloppy_inner(item, how));
    return list;
  }
  if (payload.kind() != json::Kind::Object) return payload;
  json::Value object = json::object({});
  for (const auto& [key, value] : payload.members()) {
    const bool is_optional = value.is_null() || value == json::Value(false);
    if (!is_optional || !how.leaves_out_optional) object.set(key, sloppy_inner(value, how));
  }
  return object;
}

}
