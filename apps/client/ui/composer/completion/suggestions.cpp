#include "ui/composer/completion/suggestions.h"

#include <algorithm>
#include <initializer_list>
#include <limits>
#include <tuple>

#include "app/messages/outgoing_emoji.h"
#include "app/messages/outgoing_mentions.h"
#include "base/text/characters.h"
#include "base/text/search_text.h"
#include "media/emoji_images.h"
#include "media/image_addresses.h"
#include "store/channel_tree.h"
#include "store/channels.h"
#include "store/guilds.h"
#include "store/permissions.h"
#include "style/colour_math.h"
#include "style/legible.h"
#include "text/emoji/emoji.h"
#include "text/i18n.h"
#include "ui/widgets/channel_icon.h"
#include "ui/widgets/icons.h"

namespace ui::composer {
namespace {

using namespace discord::model;

constexpr size_t MOST_PEOPLE = 10, MOST_ROLES = 5, MOST_CHANNELS = 10, MOST_EMOJI = 10;
constexpr int NO_MATCH = std::numeric_limits<int>::max();

// 0: the name begins with the typed text, 1: it contains the text.
int match(std::string_view name, const text::SearchText& typed) {
  const size_t place = typed.place_in(name);
  return place == std::string::npos ? NO_MATCH : place > 0;
}

int best_match(std::initializer_list<std::string_view> names, const text::SearchText& typed) {
  int best = NO_MATCH;
  for (const std::string_view name : names)
    if (!name.empty()) best = std::min(best, match(name, typed));
  return best;
}

template <class Item> struct Ranked {
  int rank = 0;
  int order = 0;  // within the same rank; equal ones keep their order
  Item item;
  size_t place = 0;
};

template <class Item> void keep_best(std::vector<Ranked<Item>>& found, size_t most) {
  for (size_t i = 0; i < found.size(); ++i) found[i].place = i;
  std::ranges::sort(found, {}, [](const Ranked<Item>& each) { return std::tuple(each.rank, each.order, each.place); });
  if (found.size() > most) found.resize(most);
}

void add_people(const store::Store& store, Snowflake channel, const text::SearchText& typed,
                std::vector<Suggestion>& list) {
  std::vector<Ranked<app::MentionedUser>> found;
  for (const app::MentionedUser& each : app::mention_users(store, channel)) {
    const int rank = best_match({each.user->username, each.user->global_name, each.nickname}, typed);
    if (rank != NO_MATCH) found.push_back({rank, 0, each});
  }
  keep_best(found, MOST_PEOPLE);
  for (const auto& each : found) {
    const app::MentionedUser& person = each.item;
    list.push_back({.group = Group::People,
                    .name = std::string(person.nickname.empty() ? display_name(*person.user) : person.nickname),
                    .note = app::user_handle(*person.user),
                    .insertion = "<@" + to_string(person.user->id) + ">",
                    .user = person.user});
  }
}

bool may_mention_everyone(const store::Store& store, const Channel& channel) {
  return channel.guild_id ? store::allows(store, channel.id, MENTION_EVERYONE) : channel.type == ChannelType::GroupDm;
}

void add_everyone(const text::SearchText& typed, std::vector<Suggestion>& list) {
  constexpr struct {
    const char *name, *note;
  } ALL[] = {{"@everyone", "Notify everyone who has permission to view this channel."},
             {"@here", "Notify everyone online who has permission to view this channel."}};
  for (const auto& [name, note] : ALL) {
    if (typed.begins(std::string_view(name).substr(1)))
      list.push_back({.group = Group::Everyone, .name = name, .note{i18n::translate(note)}, .insertion = name});
  }
}

void add_roles(const Guild& guild, bool any_role, const text::SearchText& typed, std::vector<Suggestion>& list) {
  std::vector<Ranked<const Role*>> found;
  for (const Role& role : guild.roles) {
    const int rank = match(role.name, typed);
    if (role.id != guild.id && (role.mentionable || any_role) && rank != NO_MATCH)
      found.push_back({rank, -role.position, &role});
  }
  keep_best(found, MOST_ROLES);
  for (const auto& each : found) {
    const Role* role = each.item;
    list.push_back(
        {.group = Group::Roles,
         .name = "@" + role->name,
         .note{i18n::translate("Notify users with this role who have permission to view this channel.")},
         .insertion = "<@&" + to_string(role->id) + ">",
         .colour = role->color ? std::optional(palette::legible(colour_math::from_rgb(role->color))) : std::nullopt});
  }
}

void add_channels(const store::Store& store, Snowflake guild, const text::SearchText& typed,
                  std::vector<Suggestion>& list) {
  std::vector<Ranked<const Channel*>> found;
  for (const Snowflake id : store::mentionable_channels(store, guild)) {
    const Channel* channel = store::channel(store, id);
    int rank = match(channel->name, typed);
    if (rank == NO_MATCH && typed.is_spread_in(channel->name)) rank = 2;
    if (rank != NO_MATCH) found.push_back({rank, 0, channel});
  }
  keep_best(found, MOST_CHANNELS);
  for (const auto& each : found) {
    const Channel* channel = each.item;
    const Channel* parent = channel->parent_id ? store::channel(store, *channel->parent_id) : nullptr;
    const bool has_parent = parent && !parent->name.empty();
    list.push_back({.name = channel->name,
                    .note{has_parent ? std::string_view(parent->name) : i18n::translate("Text channels")},
                    .insertion = "<#" + to_string(channel->id) + ">",
                    .icon = channel_icon(channel->type)});
  }
}

int match_emoji_name(std::string_view name, std::string_view typed) {
  const std::string lower = text::lower(name);
  return lower == typed ? 0 : lower.starts_with(typed) ? 1 : lower.contains(typed) ? 2 : NO_MATCH;
}

struct FoundEmoji {
  const GuildEmoji* own = nullptr;
  const Guild* guild = nullptr;
  const emoji::Entry* standard = nullptr;
};

Suggestion suggestion_of(const FoundEmoji& found, uint8_t skin_tone) {
  if (found.own)
    return {.name = ":" + found.own->name + ":",
            .note = found.guild->name,
            .insertion = app::emoji_text(*found.own),
            .picture = media::still_image_url(media::custom_emoji_url(*found.own->id, found.own->animated, 48))};
  const std::string_view sign = emoji::with_skin_tone(found.standard->text, skin_tone).value_or(found.standard->text);
  return {.name = ":" + std::string(found.standard->shortcode) + ":",
          .insertion{sign},
          .picture = emoji::image_url(sign),
          .is_standard_emoji = true};
}

void add_emoji(const store::Store& store, Snowflake channel, std::string_view typed, uint8_t skin_tone,
               std::vector<Suggestion>& list) {
  enum Order { OwnServer, Standard, OtherServer };
  std::vector<Ranked<FoundEmoji>> found;
  const app::EmojiRights rights = app::emoji_rights(store, channel);
  for (const Guild* guild : app::emoji_guilds(store, rights)) {
    for (const GuildEmoji& emoji : guild->emojis) {
      const int rank = match_emoji_name(emoji.name, typed);
      if (rank != NO_MATCH && app::may_use(rights, guild->id, emoji))
        found.push_back({rank, guild->id == rights.guild ? OwnServer : OtherServer, {&emoji, guild, nullptr}});
    }
  }
  for (const emoji::Category& category : emoji::categories()) {
    for (const emoji::Entry& entry : category.entries) {
      if (const auto rank = emoji::match_rank(entry.text, entry.shortcode, typed);
          rank && emoji::has_picture(entry.text))
        found.push_back({*rank, Standard, {nullptr, nullptr, &entry}});
    }
  }
  keep_best(found, MOST_EMOJI);
  for (const auto& each : found) list.push_back(suggestion_of(each.item, skin_tone));
}

}

std::vector<Suggestion> find_suggestions(const store::Store& store, Snowflake channel_id, const Query& query,
                                         uint8_t skin_tone) {
  std::vector<Suggestion> list;
  const Channel* channel = store::channel(store, channel_id);
  if (!channel) return list;
  const text::SearchText typed(query.text);
  if (query.trigger == ':') {
    add_emoji(store, channel_id, text::lower(query.text), skin_tone, list);
  } else if (query.trigger == '#') {
    if (channel->guild_id) add_channels(store, *channel->guild_id, typed, list);
  } else {
    const bool everyone = may_mention_everyone(store, *channel);
    add_people(store, channel_id, typed, list);
    if (everyone) add_everyone(typed, list);
    const Guild* guild = channel->guild_id ? store::guild(store, *channel->guild_id) : nullptr;
    if (guild) add_roles(*guild, everyone, typed, list);
  }
  return list;
}

std::string heading(const Query& query, const std::vector<Suggestion>& list) {
  const auto with_query = [&](const char* english) { return i18n::translate_format(english, {{"query", query.text}}); };
  if (query.trigger == ':') return with_query("Emoji matching :{query}");
  if (query.trigger == '#')
    return query.text.empty() ? std::string(i18n::translate("Text Channels"))
                              : with_query("Text channels matching #{query}");
  if (list.empty() || list.front().group != Group::People) return {};
  return query.text.empty() ? std::string(i18n::translate("Members")) : with_query("Members matching @{query}");
}

}
