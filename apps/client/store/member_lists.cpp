
#include <algorithm>

#include "base/json/reader.h"
#include "store/members.h"
#include "store/payload.h"
#include "store/presences.h"
#include "store/writer.h"

namespace store {
namespace {

constexpr size_t LONGEST = 100'000;  // further down no list is ever shown

struct Range {
  size_t first = 0, last = 0;
};

Range range_of(const json::Reader& operation) {
  const auto bounds = operation.get<std::vector<uint32_t>>("range");
  if (bounds.size() != 2 || bounds[0] > bounds[1] || bounds[1] >= LONGEST) return {1, 0};
  return {bounds[0], bounds[1]};
}

MemberGroup read_group(const json::Reader& group) {
  return {group.get<std::string>("id"), group.get<uint32_t>("count")};
}

class ListChange {
 public:
  ListChange(const Writer& writer, Snowflake guild, MemberList& list)
      : writer_(writer), guild_(guild), items_(list.items) {}

  void apply(const json::Reader& operation) {
    const auto name = operation.get<std::string>("op");
    const size_t index = operation.get<uint32_t>("index");
    if (name == "SYNC") {
      sync(range_of(operation), part(operation, "items"));
    } else if (name == "INVALIDATE") {
      const Range range = range_of(operation);
      for (size_t i = range.first; i <= range.last && i < items_.size(); ++i) items_[i] = {};
    } else if (index >= LONGEST || items_.empty()) {  // a change to a list that isn't held any more may come late
      return;
    } else if (name == "DELETE") {
      if (index < items_.size()) items_.erase(items_.begin() + ptrdiff_t(index));
    } else if (name == "INSERT") {
      if (index > items_.size()) items_.resize(index);
      items_.insert(items_.begin() + ptrdiff_t(index), read_item(part(operation, "item")));
    } else if (name == "UPDATE") {
      at(index) = read_item(part(operation, "item"));
    }
  }

 private:
  MemberListItem& at(size_t index) {
    if (index >= items_.size()) items_.resize(index + 1);
    return items_[index];
  }

  void sync(Range range, std::optional<json::Reader> items) {
    if (range.first > range.last || !items) return;
    size_t index = range.first;
    for_each(*items, [&](json::Reader& item) {
      if (index <= range.last) at(index++) = read_item(item);
    });
    // A range that isn't full is the end of the list.
    if (index <= range.last && index < items_.size()) items_.resize(index);
  }

  MemberListItem read_item(const std::optional<json::Reader>& item) {
    if (!item) return {};
    if (const auto group = part(*item, "group")) return read_group(*group);
    auto listed = part(*item, "member");
    if (!listed || listed->next() != json::Kind::Object) return {};

    ListedMember member{.user = listed->get<User>("user"),
                        .roles = listed->get<std::vector<Snowflake>>("roles"),
                        .nick = listed->get<std::string>("nick"),
                        .premium_since = listed->get<std::string>("premium_since")};
    if (auto presence = part(*listed, "presence"); presence && presence->next() == json::Kind::Object) {
      member.presence = read_presence(*presence);
      put_guild_presence(writer_.store(), member.user.id, member.presence, writer_.as_of());
    }
    apply_member_update(writer_.store(), guild_, *listed, writer_.as_of());
    return member;
  }

  const Writer& writer_;
  Snowflake guild_;
  std::vector<MemberListItem>& items_;
};

}

void apply_member_list_update(Store& store, json::Reader& reader, AsOf as_of) {
  const auto guild = reader.get<Snowflake>("guild_id");
  const Writer writer(store, as_of);
  if (!writer->guilds.contains(guild)) return;
  const std::pair key(guild, reader.get<std::string>("id"));
  MemberList& list = writer->member_lists[key];
  list.member_count = reader.get<uint32_t>("member_count", list.member_count);
  list.online_count = reader.get<uint32_t>("online_count", list.online_count);
  writer.index.member_counts[guild] = {list.member_count, list.online_count};
  if (auto groups = part(reader, "groups")) {
    list.groups.clear();
    for_each(*groups, [&](json::Reader& group) {
      MemberGroup read = read_group(group);
      list.groups[std::move(read.id)] = read.count;
    });
  }
  ListChange change(writer, guild, list);
  constexpr size_t MOST_CHANGES = 500;  // the service sends some dozens at once, and each may move the whole list
  size_t changes = 0;
  for_each(part(reader, "ops"), [&](json::Reader& operation) {
    if (++changes <= MOST_CHANGES) change.apply(operation);
  });
  if (list.items.empty()) writer->member_lists.erase(key);
  ++writer->revisions.people;
}

void keep_member_lists(Store& store, std::span<const Snowflake> guilds) {
  const Writer writer(store, AsOf::mine());
  const auto is_over = [&](Snowflake guild) { return std::ranges::find(guilds, guild) == guilds.end(); };
  if (std::erase_if(writer->member_lists, [&](const auto& list) { return is_over(list.first.first); }))
    ++writer->revisions.people;
  for (auto& [guild, counts] : writer.index.member_counts)
    if (is_over(guild)) counts.online = 0;
}

}
