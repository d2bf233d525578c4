#include "discord/routes/lost_changes.h"

#include <algorithm>
#include <ranges>
#include <set>
#include <tuple>

#include "base/json/parse.h"
#include "discord/model/lenient.h"
#include "discord/routes/building.h"

namespace discord::routes {

// What was so at some time, each with the own change. The first is what its user saw.
struct History {
  Rebase::Body own_change;
  std::vector<Value> states;
};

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

// A list says where channels stand in a category. Those that somebody has taken out of it meanwhile aren't among them;
// the one that the save moves has to be there.
Value without_gone(const Value& sent, const Value& part) {
  if (sent.kind() != json::Kind::List) return sent;
  Value there = list();
  for (const Value& place : sent.items())
    if (place.has("parent_id") || std::ranges::count(part.items(), place["id"], [](auto& one) { return one["id"]; }))
      there.push(place);
  return there;
}

// What others had made of the record when such a save was carried out, since it was read. None: the gateway hasn't told
// of the save.
std::optional<std::vector<Value>> told_between(const Rebase& rebase, const LaidOver& save) {
  const Value read = rebase.part(save.newest);
  std::vector<Value> between;
  if (is_same(read, save.sent)) return between;
  std::optional<std::vector<Value>> found;
  bool is_ahead = true;
  Value state = save.newest;
  for (const Value& record : save.told) {
    state = save.newest.kind() == json::Kind::List ? with_record(state, record) : record;
    const Value part = rebase.part(state);
    if (part.is_null()) continue;
    if (is_same(part, without_gone(save.sent, part))) {
      if (std::exchange(is_ahead, false)) found = between;
    } else if (is_same(part, read)) {
      is_ahead = true;  // what was told until now is older, or was taken back
      between.clear();
    } else {
      between.push_back(state);
    }
  }
  return found;
}

// Switches, items and texts, each with its name.
void add_choices(const std::string& name, const Value& value, std::set<std::string>& choices) {
  for (const auto& [key, inner] : value.members()) add_choices(name + "/" + key, inner, choices);
  for (const Value& item : value.items()) choices.insert(name + "/" + to_text(item));
  const auto bits = taken<uint64_t>(value);
  if (!bits) choices.insert(name + "=" + std::string(value.text()));
  for (int bit = 0; bits && bit < 64; ++bit)
    if (*bits >> bit & 1) choices.insert(name + "/" + std::to_string(bit));
}

std::vector<Snowflake> ids_of(const Value& places) {
  std::vector<Snowflake> ids;
  for (const Value& place : places.items()) ids.push_back(model::id_from(place["id"]).value_or(Snowflake()));
  return ids;
}

// The longest run of those that stand as they stood before has stayed.
std::vector<Snowflake> moved_since(const std::vector<Snowflake>& before, const std::vector<Snowflake>& now) {
  std::vector<ptrdiff_t> places;
  for (const Snowflake id : now) places.push_back(std::ranges::find(before, id) - before.begin());
  std::vector<std::vector<Snowflake>> runs(now.size() + 1);  // the longest to each
  for (size_t i = 0; i < now.size(); ++i) {
    if (places[i] == std::ssize(before)) continue;
    size_t longest = now.size();
    for (size_t j = 0; j < i; ++j)
      if (places[j] < places[i] && runs[j].size() > runs[longest].size()) longest = j;
    runs[i] = runs[longest];
    runs[i].push_back(now[i]);
  }
  const auto& stayed = *std::ranges::max_element(runs, {}, &std::vector<Snowflake>::size);
  std::vector<Snowflake> moved = now;
  std::erase_if(moved, [&](Snowflake id) { return std::ranges::count(stayed, id) > 0; });
  return moved;
}

// What somebody moved when they made the order `now` of `before`, moved in `wanted` as well: past the same others, and
// no farther than that takes.
Value with_moves(const std::vector<Snowflake>& before, const std::vector<Snowflake>& now, const Value& wanted) {
  using Order = std::vector<Snowflake>;
  const auto has = [](const Order& order, Snowflake id) { return std::ranges::count(order, id) > 0; };
  const auto is_first = [](const Order& order, Snowflake one, Snowflake other) {
    return std::ranges::find(order, one) < std::ranges::find(order, other);
  };
  Order order = ids_of(wanted);
  std::erase_if(order, [&](Snowflake id) { return has(before, id) && !has(now, id); });  // gone to another category
  for (const Snowflake moved : moved_since(before, now)) {
    const ptrdiff_t old_place = std::ranges::find(order, moved) - order.begin();
    std::erase(order, moved);
    int wrong = 0;
    std::tuple best{wrong, old_place, ptrdiff_t()};
    for (ptrdiff_t place = 1; place <= std::ssize(order); ++place) {
      const Snowflake other = order[place - 1];
      const bool is_behind = is_first(now, other, moved);
      if (!has(before, moved) || is_first(before, other, moved) != is_behind) wrong += is_behind ? -1 : 1;
      best = std::min(best, std::tuple{wrong, std::abs(place - old_place), place});
    }
    order.insert(order.begin() + std::get<2>(best), moved);
  }
  std::vector<Value> places;
  for (const Snowflake id : order) {
    const auto old = std::ranges::find(wanted.items(), Value(id), [](const Value& place) { return place["id"]; });
    places.push_back(old == wanted.items().end() ? object({{"id", id}}) : *old);
    places.back().set("position", places.size() - 1);
  }
  return Value(std::move(places));
}

// In its new category, a channel that has just gone there gets the place that the save meant for it among its old
// neighbours. Each with the place that it had.
Value misplaced(const LaidOver& save) {
  Value found = list();
  const auto places = save.sent.items();
  const auto moved = std::ranges::find_if(places, [](const Value& place) { return place.has("parent_id"); });
  if (moved == places.end()) return found;
  for (const Value& place : places) {
    Value before;
    for (const Value& record : save.told) {
      if (place.has("parent_id") || !is_same(record["id"], place["id"])) continue;
      const bool has_stayed = is_same(record["parent_id"], before["parent_id"]);
      if (!before.is_null() && has_stayed && !is_same(record["parent_id"], (*moved)["parent_id"]) &&
          is_same(record["position"], place["position"]) && !is_same(record["position"], before["position"]))
        found.push(object({{"id", place["id"]}, {"position", before["position"]}}));
      before = record;
    }
  }
  return found;
}

size_t difference(const Value& one, const Value& other) {
  if (other.kind() == json::Kind::List) {
    const auto before = ids_of(one), now = ids_of(other);
    return std::max(before.size(), now.size()) - (now.size() - moved_since(before, now).size());
  }
  std::set<std::string> ones, others;
  add_choices("", one, ones);
  add_choices("", other, others);
  std::vector<std::string> differing;
  std::ranges::set_symmetric_difference(ones, others, std::back_inserter(differing));
  return differing.size();
}

// What somebody changed when they made `state` of one of the older ones, done to what is wanted. They may not have
// known the newest: it was that from which theirs differs least, though at all.
Value with_change(const std::vector<Value>& older, const Value& state, Value wanted) {
  const auto distance = [&](const Value& one) { return difference(one, state) - 1; };
  const Value& before = *std::ranges::min_element(older | std::views::reverse, {}, distance);
  if (state.is_null()) return wanted;
  if (state.kind() == json::Kind::List) return with_moves(ids_of(before), ids_of(state), wanted);
  const auto bits = [](const Value& set) { return taken<uint64_t>(set).value_or(0); };
  for (const auto& [ruling, opposite] : {std::pair{"allow", "deny"}, {"deny", "allow"}})
    if (const uint64_t changed = bits(state[opposite]) & ~bits(before[opposite]))
      wanted.set(ruling, std::to_string(bits(wanted[ruling]) & ~changed));
  for (const auto& [name, value] : state.members())
    if (!is_same(value, before[name])) wanted.set(name, merged_field(name, before[name], value, wanted[name]));
  return wanted;
}

// Where nobody has moved anything else, the places of those that are left needn't be sent again.
bool is_so(const Value& wanted, const Value& sent) {
  if (wanted.kind() != json::Kind::List) return is_same(wanted, sent);
  return ids_of(wanted) == ids_of(without_gone(sent, wanted));
}

}

bool is_told(const Rebase& rebase, const LaidOver& save) {
  return told_between(rebase, save).has_value();
}

std::optional<Rebase> restoring(const Rebase& rebase, const LaidOver& save) {
  History history = rebase.history ? *rebase.history : History{rebase.body, {rebase.body({})}};
  auto& [own_change, states] = history;
  if (!save.newest.is_null()) states.push_back(own_change(save.newest));
  std::vector<Value> parts{rebase.part(save.newest)};
  Value wanted = save.sent;
  for (const Value& told : told_between(rebase, save).value_or(std::vector<Value>())) {
    Value part = rebase.part(told);
    if (part.kind() == json::Kind::List) {
      wanted = with_change(parts, part, std::move(wanted));  // where others put theirs doesn't depend on the own move
    } else if (Value state = own_change(told); state != states.back()) {
      wanted = with_change(states, state, std::move(wanted));
      states.push_back(std::move(state));
    }
    parts.push_back(std::move(part));
  }
  const Value elsewhere = misplaced(save);
  if (is_so(wanted, save.sent)) {
    if (elsewhere.items().empty()) return {};
    return Rebase{rebase.path, no_part, [elsewhere](const Value&) { return elsewhere; }};
  }
  states.push_back(save.sent);
  parts.push_back(save.sent);
  // What others have changed since then stays.
  const auto body = [=, part = rebase.part, parts = std::move(parts), wanted = std::move(wanted)](const Value& newest) {
    const Value now = newest.is_null() ? parts.back() : part(newest);
    Value restored = is_same(now, parts.back()) ? wanted : with_change(parts, now, wanted);
    for (const Value& place : elsewhere.items()) restored.push(place);
    return restored;
  };
  Rebase restoring{rebase.path, rebase.part, body};
  restoring.history = std::make_shared<History>(std::move(history));
  return restoring;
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
