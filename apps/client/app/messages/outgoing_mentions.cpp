#include "app/messages/outgoing_mentions.h"

#include <algorithm>
#include <ranges>
#include <unordered_set>

#include "base/text/characters.h"
#include "base/text/utf8.h"
#include "store/channel_tree.h"
#include "store/channels.h"
#include "store/guilds.h"
#include "store/members.h"
#include "store/messages.h"
#include "store/names.h"
#include "store/relationships.h"
#include "store/users.h"

namespace app {
namespace {

using namespace discord::model;

struct Target {
  std::string_view name;
  std::string replacement;
};

bool starts_with_name(std::string_view text, std::string_view name) {
  const auto folded = [](char c) { return c >= 'A' && c <= 'Z' ? char(c + 32) : c; };
  return !name.empty() && text.size() >= name.size() &&
         std::ranges::equal(text.substr(0, name.size()), name, {}, folded, folded);
}

bool name_ends(std::string_view rest, char sigil) {
  const char32_t next = text::take_character(rest);
  return next == text::NO_CHARACTER ||
         !(text::is_letter_or_digit(next) || next == '_' || (next == '-' && sigil == '#'));
}

// The longest name wins; of two equal ones the later, so that "here" is never a role.
const Target* best_match(std::string_view text, char sigil, const std::vector<Target>& targets) {
  const Target* best = nullptr;
  for (const Target& target : targets) {
    if (best && target.name.size() < best->name.size()) continue;
    if (starts_with_name(text, target.name) && name_ends(text.substr(target.name.size()), sigil)) best = &target;
  }
  return best;
}

std::string replace_mentions(std::string_view text, char sigil, const std::vector<Target>& targets) {
  std::string replaced;
  bool in_code = false, after_space = true;
  while (!text.empty()) {
    const Target* target =
        text.front() == sigil && !in_code && after_space ? best_match(text.substr(1), sigil, targets) : nullptr;
    if (target) {
      replaced += target->replacement;
      text.remove_prefix(1 + target->name.size());
      after_space = false;
      continue;
    }
    const std::string_view before = text;
    const char32_t character = text::take_character(text);
    replaced += before.substr(0, before.size() - text.size());
    if (character == '`') in_code = !in_code && text.contains('`');  // alone it is an apostrophe
    after_space = text::is_white_space(character);
  }
  return replaced;
}

std::vector<Target> channel_targets(const store::Store& store, Snowflake guild) {
  std::vector<Target> targets;
  for (const Snowflake id : store::mentionable_channels(store, guild))
    targets.push_back({store::channel(store, id)->name, "<#" + to_string(id) + ">"});
  return targets;
}

std::vector<Target> role_targets(const store::Store& store, std::optional<Snowflake> guild_id) {
  std::vector<Target> targets;
  const Guild* guild = guild_id ? store::guild(store, *guild_id) : nullptr;
  if (!guild) return targets;
  for (const Role& role : guild->roles) {
    if (role.id != guild->id) targets.push_back({role.name, "<@&" + to_string(role.id) + ">"});
  }
  return targets;
}

// The latest writers first, then the member list, then friends, then everybody else who is known.
void add_guild_members(const store::Store& store, Snowflake guild, Snowflake channel, auto&& add) {
  if (const store::HistoryState* history = store::history(store, channel)) {
    for (const Message& message : history->messages | std::views::reverse) {
      if (message.webhook_id) continue;
      const bool is_told_here = message.member && !store::member(store, guild, message.author.id);
      add(store::author(store, message),
          is_told_here ? message.member->nick : store::nickname_for(store, guild, channel, message.author.id));
    }
  }
  if (const store::MemberList* list = store::member_list(store, channel)) {
    for (const store::MemberListItem& item : list->items) {
      if (const auto* member = std::get_if<store::ListedMember>(&item)) add(member->user, member->nick);
    }
  }
  const auto* members = store::members_of(store, guild);
  if (!members) return;
  for (const bool only_friends : {true, false}) {
    for (const auto& [id, member] : *members) {
      if (only_friends && store::relationship_type(store, id) != RelationshipType::Friend) continue;
      if (const User* user = store::user(store, id)) add(*user, member.nick);
    }
  }
}

}

std::vector<MentionedUser> mention_users(const store::Store& store, Snowflake channel_id) {
  std::vector<MentionedUser> users;
  const Channel* channel = store::channel(store, channel_id);
  if (!channel) return users;
  std::unordered_set<Snowflake> seen;
  const auto add = [&](const User& user, std::string_view nickname) {
    if (seen.insert(user.id).second) users.push_back({&user, nickname});
  };
  if (channel->guild_id) {
    add_guild_members(store, *channel->guild_id, channel_id, add);
  } else {
    for (const User& user : channel->recipients) add(user, {});
    if (store->me) add(*store->me, {});
  }
  return users;
}

std::string user_handle(const User& user) {
  const bool has_number = user.discriminator.find_first_not_of('0') != std::string::npos;
  return has_number ? user.username + "#" + user.discriminator : user.username;
}

std::string resolve_mentions(const store::Store& store, Snowflake channel, std::string text) {
  const std::optional<Snowflake> guild = store::guild_of(store, channel);
  if (guild && text.contains('#')) text = replace_mentions(text, '#', channel_targets(store, *guild));
  if (!text.contains('@')) return text;

  const std::vector<MentionedUser> users = mention_users(store, channel);
  std::vector<std::string> handles;
  handles.reserve(users.size());
  std::vector<Target> targets;
  for (const auto& [user, nickname] : users)
    targets.push_back({handles.emplace_back(user_handle(*user)), "<@" + to_string(user->id) + ">"});
  std::ranges::move(role_targets(store, guild), std::back_inserter(targets));
  targets.push_back({"everyone", "@everyone"});
  targets.push_back({"here", "@here"});
  return replace_mentions(text, '@', targets);
}

}
