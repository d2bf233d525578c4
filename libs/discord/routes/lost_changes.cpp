#include "discord/routes/lost_changes.h"

#include <algorithm>

#include "base/json/parse.h"
#include "discord/model/lenient.h"
#include "discord/routes/building.h"

namespace discord::routes {
namespace {

struct Telling {
  std::string_view dispatch;
  const char* record;  // empty: all that is told
  Path (*path)(const Value& told);
};

Path of_channel(const Value& told) {
  return path("/channels/{}", told["id"].text());
}
Path of_channels(const Value& told) {
  return path("/guilds/{}/channels", told["guild_id"].text());
}
Path of_guild(const Value& told) {
  return path("/guilds/{}", told["id"].text());
}
Path of_role(const Value& told) {
  return path("/guilds/{}/roles/{}", told["guild_id"].text(), told["role"]["id"].text());
}
Path of_automod_rule(const Value& told) {
  return path("/guilds/{}/auto-moderation/rules/{}", told["guild_id"].text(), told["id"].text());
}

constexpr Telling TELLINGS[] = {
    {"AUTO_MODERATION_RULE_UPDATE", "", of_automod_rule},
    {"CHANNEL_UPDATE", "", of_channel},
    {"CHANNEL_UPDATE", "", of_channels},
    {"GUILD_ROLE_UPDATE", "role", of_role},
    {"GUILD_UPDATE", "", of_guild},
    {"THREAD_UPDATE", "", of_channel},
};

// Servers quote numbers, leave out what is null or false, and keep a set in an order of their own.
bool is_same(const Value& one, const Value& other) {
  const auto plain = [](const Value& value) {
    if (value.kind() == json::Kind::Text) return std::string(value.text());
    return value.is_null() || value == Value(false) ? std::string() : to_text(value);
  };
  if (one.kind() == json::Kind::List || other.kind() == json::Kind::List)
    return one.items().size() == other.items().size() && std::ranges::all_of(one.items(), [&](const Value& item) {
             return std::ranges::any_of(other.items(), [&](const Value& its) { return is_same(item, its); });
           });
  if (one.kind() != json::Kind::Object) return plain(one) == plain(other);
  return std::ranges::all_of(one.members(),
                             [&](const json::Member& field) { return is_same(field.value, other[field.key]); });
}

Value with_record(const Value& list, const Value& record) {
  std::vector<Value> records(list.items().begin(), list.items().end());
  const auto old = std::ranges::find_if(records, [&](const Value& one) { return one["id"] == record["id"]; });
  if (old != records.end()) *old = record;
  return Value(std::move(records));
}

// What was so when such a save was carried out. None: the gateway hasn't told of it.
std::optional<Value> overwritten(const Rebase& rebase, const LaidOver& save) {
  std::optional<Value> found;
  Value state = save.newest, before = state;
  const Value read = rebase.part(state);
  if (is_same(read, save.sent)) return state;
  bool is_ahead = true;
  for (const Value& record : save.told) {
    state = save.newest.kind() == json::Kind::List ? with_record(state, record) : record;
    const Value part = rebase.part(state);
    if (part.is_null()) continue;
    if (is_same(part, save.sent)) {
      if (std::exchange(is_ahead, false)) found = before;
    } else if (is_same(part, read)) {
      is_ahead = true;  // what was told until now is older
    }
    before = state;
  }
  return found;
}

// What has changed since `sent` was, done to what should have been sent.
Value with_later_changes(const Value& sent, const Value& now, Value wanted) {
  if (now.kind() != json::Kind::Object) return is_same(now, sent) ? wanted : now;
  const auto bits = [](const Value& set) { return taken<uint64_t>(set).value_or(0); };
  for (const auto& [ruling, opposite] : {std::pair{"allow", "deny"}, {"deny", "allow"}})
    if (const uint64_t later = bits(now[opposite]) & ~bits(sent[opposite]))
      wanted.set(ruling, std::to_string(bits(wanted[ruling]) & ~later));
  for (const auto& [name, value] : now.members())
    if (!is_same(value, sent[name])) wanted.set(name, merged_field(name, sent[name], value, wanted[name]));
  return wanted;
}

}

bool is_told(const Rebase& rebase, const LaidOver& save) {
  return overwritten(rebase, save).has_value();
}

std::optional<Rebase> restoring(const Rebase& rebase, const LaidOver& save) {
  const auto before = overwritten(rebase, save);
  if (!before) return {};
  Value wanted = rebase.body(*before);
  if (is_same(wanted, save.sent)) return {};
  const auto body = [part = rebase.part, sent = save.sent, wanted = std::move(wanted)](const Value& newest) {
    return newest.is_null() ? wanted : with_later_changes(sent, part(newest), wanted);
  };
  return Rebase{rebase.path, rebase.part, body};
}

bool is_so_already(const Rebase& rebase, const LaidOver& save) {
  if (save.newest.is_null()) return false;
  const Value part = rebase.part(save.newest);
  return part.kind() == json::Kind::Object &&
         std::ranges::all_of(part.members(), [&](const auto& field) { return field.value == save.sent[field.key]; });
}

std::vector<Told> told_records(std::string_view dispatch, std::string_view data) {
  std::vector<Told> records;
  for (const Telling& telling : TELLINGS) {
    if (telling.dispatch != dispatch) continue;
    const Value told = json::parse(data).value_or(Value());
    records.push_back({telling.path(told).text, *telling.record ? told[telling.record] : told});
  }
  return records;
}

}
