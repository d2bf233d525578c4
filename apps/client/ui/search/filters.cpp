#include "ui/search/filters.h"

#include <algorithm>
#include <charconv>

#include <fmt/format.h>

#include "app/messages/outgoing_mentions.h"
#include "base/text/characters.h"
#include "base/text/strings.h"
#include "store/channel_tree.h"
#include "store/channels.h"
#include "text/format/time_texts.h"
#include "text/i18n.h"
#include "ui/search/query.h"

namespace ui::search {
namespace {

using namespace discord::model;
using std::chrono::days, std::chrono::local_days;

Result<void> refusal(const char* english, std::string_view value = {}) {
  return std::unexpected(base::Error{i18n::translate_format(english, {{"value", value}, {"today", recent_date(0)}})});
}

// A username is unique, so it takes precedence over the names that others have chosen.
const User* find_user(const store::Store& store, Snowflake channel, std::string_view typed) {
  const std::string wanted = text::lower(without_leading('@', typed));
  const auto is_wanted = [&](std::string_view name) { return !name.empty() && text::lower(name) == wanted; };
  const auto nearby = app::mention_users(store, channel);
  for (const auto& [user, nickname] : nearby)
    if (is_wanted(user->username)) return user;
  for (const auto& [user, nickname] : nearby)
    if (is_wanted(user->global_name) || is_wanted(nickname)) return user;
  for (const auto& [id, user] : store->users)
    if (is_wanted(user.username)) return &user;
  return nullptr;
}

Result<void> add_user(const store::Store& store, Snowflake channel, std::string_view typed,
                      std::vector<Snowflake>& ids) {
  const User* user = find_user(store, channel, typed);
  if (!user) return refusal("Couldn't find anyone called \"{value}\".", typed);
  ids.push_back(user->id);
  return {};
}

Result<void> add_channel(const store::Store& store, std::optional<Snowflake> guild, std::string_view name,
                         std::vector<Snowflake>& ids) {
  const auto channels = guild ? store::mentionable_channels(store, *guild) : std::vector<Snowflake>();
  const auto found = std::ranges::find(channels, text::lower(name),
                                       [&](Snowflake id) { return text::lower(store::channel(store, id)->name); });
  if (found == channels.end()) return refusal("Couldn't find a channel called \"{value}\".", name);
  ids.push_back(*found);
  return {};
}

std::optional<local_days> parse_date(std::string_view typed) {
  const auto parts = text::split(typed, typed.contains('/') ? '/' : '-');
  constexpr size_t MOST_DIGITS[] = {4, 2, 2};
  unsigned numbers[3] = {};
  if (parts.size() != 3) return {};
  for (size_t i = 0; i < 3; ++i) {
    const char* end = parts[i].data() + parts[i].size();
    const auto [stop, error] = std::from_chars(parts[i].data(), end, numbers[i]);
    if (error != std::errc() || stop != end || parts[i].size() > MOST_DIGITS[i]) return {};
  }
  const auto date = std::chrono::year(int(numbers[0])) / int(numbers[1]) / int(numbers[2]);
  return date.ok() ? std::optional(local_days(date)) : std::nullopt;
}

// None: the day is before the service began, or the clocks skip its midnight.
std::optional<Snowflake> day_start_id(local_days day) {
  constexpr local_days LAST{std::chrono::year(2084) / 1 / 1};  // ids run out in that year
  return format::date_to_snowflake(std::chrono::year_month_day(std::min(day, LAST)));
}

Result<void> add_date(const Token& token, SearchFilter& filter) {
  const auto day = parse_date(token.value);
  if (!day) return refusal("\"{value}\" isn't a date. Dates look like {today}.", token.value);
  const auto start = day_start_id(*day), end = day_start_id(*day + days(1));
  const auto from = token.kind == Filter::After ? end : start, until = token.kind == Filter::Before ? start : end;
  if (from && token.kind != Filter::Before) filter.min_id = std::max(*from, filter.min_id.value_or(*from));
  if (until && token.kind != Filter::After) filter.max_id = std::min(*until, filter.max_id.value_or(*until));
  return {};
}

Result<void> add_token(const store::Store& store, const Channel& channel, const Token& token, SearchFilter& filter) {
  const std::string lower = text::lower(token.value);
  switch (token.kind) {
  case Filter::From:
    return add_user(store, channel.id, token.value, filter.author_id);
  case Filter::Mentions:
    return add_user(store, channel.id, token.value, filter.mentions);
  case Filter::In:
    return add_channel(store, channel.guild_id, without_leading('#', token.value), filter.channel_id);
  case Filter::Before:
  case Filter::During:
  case Filter::After:
    return add_date(token, filter);
  case Filter::Has: {
    const auto found = std::ranges::find(HAS_VALUES, lower, &HasValue::typed);
    if (found == std::end(HAS_VALUES))
      return refusal("has: can be image, video, link, file, embed, sound, poll, sticker, forward.");
    filter.has.emplace_back(found->sent);
    break;
  }
  case Filter::Pinned:
    if (lower != "true" && lower != "false") return refusal("pinned: is true or false.");
    filter.pinned = filter.pinned == true || lower == "true";
    break;
  case Filter::AuthorType:
    if (std::ranges::count(AUTHOR_TYPES, lower) == 0) return refusal("authorType: is user, bot or webhook.");
    filter.author_type.push_back(lower);
    break;
  case Filter::Word:
    filter.content.append(filter.content.empty() ? "" : " ").append(token.value);
    break;
  }
  return {};
}

}

std::string recent_date(int days_ago) {
  const auto now = format::to_local(format::now_ms()).value_or(std::chrono::local_seconds());
  const std::chrono::year_month_day date(std::chrono::floor<days>(now) - days(days_ago));
  return fmt::format("{:04}-{:02}-{:02}", int(date.year()), unsigned(date.month()), unsigned(date.day()));
}

Result<SearchFilter> resolve_query(const store::Store& store, const Channel& channel, std::string_view query) {
  SearchFilter filter;
  for (const Token& token : parse_query(query)) {
    if (token.value.empty()) continue;
    if (const auto added = add_token(store, channel, token, filter); !added) return std::unexpected(added.error());
  }
  return filter;
}

}
