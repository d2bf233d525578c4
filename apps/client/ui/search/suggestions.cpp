/*
 * Builds the list below the search field from the unfinished end of the query, and writes a chosen
 * entry back into it. find_suggestions picks the source by the kind of filter being typed: filter
 * rows for a plain word, people for from: and mentions:, channels for in: within a server, and
 * short lists of values otherwise. completed_query reads the end of the query again, so it needs
 * the same text for which the list was made. Suggestions point into the tables here and into the
 * store instead of copying rows and users.
 */
#include "ui/search/suggestions.h"

#include <algorithm>

#include <fmt/format.h>

#include "app/messages/outgoing_mentions.h"
#include "base/text/characters.h"
#include "base/text/search_text.h"
#include "store/channel_tree.h"
#include "store/channels.h"
#include "ui/search/filters.h"
#include "ui/widgets/icons.h"

namespace ui::search {
namespace {

using namespace discord::model;

constexpr size_t MOST = 10;

constexpr FilterRow COMMON_FILTERS[] = {
    {Filter::From, "From a specific user", "user", icons::PERSON},
    {Filter::In, "Sent in a specific channel", "channel", icons::TEXT_CHANNEL},
    {Filter::Has, "Includes a specific type of data", "{a}, {b} or {c}", icons::LINK, {"link", "embed", "file"}},
    {Filter::Mentions, "Mentions a specific user", "user", "@"},
};
constexpr FilterRow MORE_FILTERS[] = {
    {Filter::Before, "When the message was sent", "specific date", ""},
    {Filter::During, "When the message was sent", "specific date", ""},
    {Filter::After, "When the message was sent", "specific date", ""},
    {Filter::Pinned, "If the message is pinned or not", "{a} or {b}", "", {"true", "false"}},
    {Filter::AuthorType,
     "Sent by any of the selected types of author",
     "{a}, {b} or {c}",
     "",
     {"user", "bot", "webhook"}},
};
// completed_query recognises this row by its address, so a suggestion has to point at this object
// and not at a copy.
constexpr FilterRow SHOW_MORE{Filter::Word, "More filters", "dates, author type, and more", icons::MORE};

// in: is left out where the channel belongs to no server, as there are no channels to choose from.
// With everything shown there are 4 + 5 = 9 rows, so one more would still fit into MOST and a
// second would be cut off.
std::vector<Suggestion> filters(const Channel& channel, bool with_more) {
  std::vector<Suggestion> list;
  for (const FilterRow& row : COMMON_FILTERS)
    if (row.kind != Filter::In || channel.guild_id) list.push_back({.filter = &row});
  if (with_more)
    for (const FilterRow& row : MORE_FILTERS) list.push_back({.filter = &row});
  else
    list.push_back({.filter = &SHOW_MORE});
  return list;
}

// People whose name begins with the text come before those whose name only contains it.
std::vector<Suggestion> people(const store::Store& store, Snowflake channel, const text::SearchText& typed) {
  std::vector<Suggestion> beginning, holding;
  for (const auto& [user, nickname] : app::mention_users(store, channel)) {
    // npos is the largest size_t, so the minimum is the earliest match in any of the three names.
    // For "an", username "dan" gives 1 and nickname "Annie" gives 0, so this person counts as
    // beginning with the text.
    const size_t at =
        std::min({typed.place_in(user->username), typed.place_in(user->global_name), typed.place_in(nickname)});
    if (at == std::string::npos) continue;
    (at == 0 ? beginning : holding)
        .push_back({.value = user->username, .user = user, .name = nickname.empty() ? display_name(*user) : nickname});
    // Only a full list of beginnings ends the walk, since better matches may still follow ten that
    // merely contain the text.
    if (beginning.size() == MOST) break;
  }
  beginning.insert(beginning.end(), holding.begin(), holding.end());
  return beginning;
}

std::vector<Suggestion> channels(const store::Store& store, Snowflake guild, const text::SearchText& typed) {
  std::vector<Suggestion> list;
  for (const Snowflake id : store::mentionable_channels(store, guild)) {
    const std::string& name = store::channel(store, id)->name;
    // A filter's value ends at a space.
    if (!name.contains(' ') && typed.is_in(name)) list.push_back({.value = name, .is_channel = true});
  }
  return list;
}

// Compares beginnings exactly, so the typed text must already be in lower case, as
// find_suggestions passes it. A kind without values of its own, such as in: outside a server, gets
// an empty list.
std::vector<Suggestion> values(Filter kind, std::string_view typed) {
  std::vector<Suggestion> list;
  const auto offer = [&](std::string_view value) {
    if (value.starts_with(typed)) list.push_back({.value{value}});
  };
  if (kind == Filter::Has)
    for (const HasValue& value : HAS_VALUES) offer(value.typed);
  if (kind == Filter::AuthorType) std::ranges::for_each(AUTHOR_TYPES, offer);
  if (kind == Filter::Pinned)
    for (const char* value : {"true", "false"}) offer(value);
  if (kind == Filter::Before || kind == Filter::During || kind == Filter::After)
    for (const int days_ago : {0, 1}) offer(recent_date(days_ago));
  return list;
}

}

std::vector<Suggestion> find_suggestions(const store::Store& store, const Channel& channel, const TypingContext& typing,
                                         bool with_more_filters) {
  const std::string typed = text::lower(typing.partial);
  std::vector<Suggestion> list;
  if (typing.kind == Filter::Word)
    list = filters(channel, with_more_filters);
  else if (typing.kind == Filter::From || typing.kind == Filter::Mentions)
    list = people(store, channel.id, text::SearchText(without_leading('@', typed)));
  else if (typing.kind == Filter::In && channel.guild_id)
    list = channels(store, *channel.guild_id, text::SearchText(without_leading('#', typed)));
  else
    list = values(typing.kind, typed);
  // Without the minimum, a list of 3 would be padded to 10 with empty suggestions.
  list.resize(std::min(list.size(), MOST));
  return list;
}

// A value ends with a blank, so the next word starts a new token: "soup from:be" with ben chosen
// becomes "soup from:ben ". A filter ends right behind its prefix, so that its value can follow.
std::string completed_query(std::string_view query, const Suggestion& chosen) {
  const TypingContext typing = token_at_end(query);
  if (!chosen.filter) return fmt::format("{}{}{} ", typing.base, prefix_of(typing.kind), chosen.value);
  // The base lacks the unfinished word, so falling through to the last line would delete what is
  // being typed.
  if (chosen.filter == &SHOW_MORE) return std::string(query);
  return fmt::format("{}{}", typing.base, prefix_of(chosen.filter->kind));
}

}
