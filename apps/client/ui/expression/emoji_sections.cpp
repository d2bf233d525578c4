#include "ui/expression/emoji_sections.h"

#include <algorithm>
#include <limits>
#include <map>
#include <utility>

#include "app/account/session.h"
#include "app/messages/outgoing_emoji.h"
#include "app/pages.h"
#include "app/settings/expression_settings.h"
#include "base/json/value.h"
#include "base/text/characters.h"
#include "discord/model/lenient.h"
#include "discord/routes/expressions.h"
#include "discord/settings_proto/frecency.h"
#include "local/prefs/chat.h"
#include "media/emoji_images.h"
#include "store/guilds.h"
#include "text/emoji/emoji.h"
#include "text/format/local_time.h"
#include "ui/expression/frequent_emoji.h"

namespace ui::expression {
namespace {

using discord::settings_proto::FrecencySettings;

enum Key : uint64_t { FREQUENT = 0, FIRST_CATEGORY = 1, FAVOURITES = uint64_t(1) << 62, TOP };

struct Cached {
  Id inputs{};
  EmojiSections made;
};

// ":smile:" and " Smile " mean the same.
std::string normalized(std::string_view typed) {
  std::string_view query = text::trim(typed);
  while (query.starts_with(':')) query.remove_prefix(1);
  while (query.ends_with(':')) query.remove_suffix(1);
  return text::lower(query);
}

// The server's most used emoji, best first.
std::vector<Snowflake> top_emoji(App& app, std::optional<Snowflake> guild) {
  if (!guild || app.state<app::Session>().demo) return {};
  const auto answer = app::load(app, routes::top_emoji(*guild));
  if (!answer) return {};
  std::multimap<uint64_t, Snowflake> ranked;  // equal ones keep their order
  for (const json::Value& item : (*answer)["items"].items())
    if (const auto emoji = id_from(item["emoji_id"]))
      ranked.emplace(taken<uint64_t>(item["emoji_rank"]).value_or(std::numeric_limits<uint64_t>::max()), *emoji);
  std::vector<Snowflake> emoji;
  for (const auto& [rank, id] : ranked) emoji.push_back(id);
  return emoji;
}

class Builder {
 public:
  Builder(App& app, const EmojiQuery& asked, std::string query, const std::vector<Snowflake>& top)
      : app_(app),
        store_(app.store()),
        rights_(app::emoji_rights(store_, asked.channel.value_or(Snowflake{}))),
        query_(std::move(query)),
        for_reactions_(asked.for_reactions),
        skin_tone_(app.state<prefs::Chat>().skin_tone) {
    if (query_.empty()) {
      add_favourites();
      add_top(top);
      add_frequent();
    }
    add_servers();
    add_categories();
    const auto first = std::ranges::find(made.items, false, &EmojiItem::locked);
    if (!query_.empty() && !made.best && first != made.items.end()) made.best = size_t(first - made.items.begin());
  }

  EmojiSections made;

 private:
  void add_item(std::optional<EmojiItem> item) {
    if (item) made.items.push_back(std::move(*item));
  }

  // Makes a section of the items since `begin`, if there are any.
  void close_section(size_t begin, Section section) {
    section.begin = begin;
    section.end = made.items.size();
    if (section.begin == section.end) return;
    section.locked = std::all_of(made.items.begin() + ptrdiff_t(begin), made.items.end(),
                                 [](const EmojiItem& item) { return item.locked; });
    made.sections.push_back(std::move(section));
  }

  // Notes the last item as the best, unless there is one already.
  void note_best() {
    if (!made.best) made.best = made.items.size() - 1;
  }

  bool is_shown(Snowflake owner) const { return rights_.guild == owner || rights_.external; }

  EmojiItem own_item(Snowflake owner, const GuildEmoji& emoji) const {
    return {{emoji.id, emoji.name, emoji.animated}, {}, !app::may_use(rights_, owner, emoji)};
  }

  std::optional<EmojiItem> own_item(Snowflake id) const {
    const store::KnownEmoji known = store::find_emoji(store_, id);
    if (!known.emoji || !usable(*known.emoji) || known.emoji->name.empty() || !is_shown(known.guild)) return {};
    return own_item(known.guild, *known.emoji);
  }

  static std::optional<EmojiItem> standard_item(std::string_view text) {
    return EmojiItem{{.name = std::string(text)}, emoji::shortcode_for(emoji::strip_skin_tones(text)).value_or("")};
  }

  // A key of the account's record: the id of a server's emoji, or a name.
  std::optional<EmojiItem> item_of_key(std::string_view key) const {
    constexpr uint64_t LARGEST_NAME = std::numeric_limits<uint32_t>::max();  // "100" is a name
    if (const auto id = id_from(key); id && id->value > LARGEST_NAME) return own_item(*id);
    const auto text = emoji::emoji_for_name(key);
    return text ? standard_item(*text) : std::nullopt;
  }

  void add_favourites() {
    const FrecencySettings* settings = app::expression_settings(app_);
    if (!settings) return;
    const size_t begin = made.items.size();
    for (const std::string& key : settings->favourite_emoji) add_item(item_of_key(key));
    close_section(begin, {FAVOURITES, std::string(i18n::translate("Favourites")), {SectionIcon::Star}});
  }

  void add_top(const std::vector<Snowflake>& top) {
    constexpr size_t MOST = 9;
    const Guild* guild = rights_.guild ? store::guild(store_, *rights_.guild) : nullptr;
    if (!guild) return;
    const size_t begin = made.items.size();
    for (const Snowflake id : top)
      if (made.items.size() < begin + MOST) add_item(own_item(id));
    close_section(begin, {TOP, i18n::translate_format("Top Emoji in {name}", {{"name", guild->name}}), icon_of(*guild),
                          guild->id});
  }

  void add_frequent() {
    constexpr size_t MOST = 42, MOST_LOCAL = 24;
    const size_t begin = made.items.size();
    if (const FrecencySettings* settings = app::expression_settings(app_)) {
      const auto now = uint64_t(format::now_ms());
      const auto keys =
          for_reactions_ ? frecent_keys(settings->reactions, now, MOST) : frecent_keys_at(settings->emoji, now, MOST);
      for (const std::string& key : keys) add_item(item_of_key(key));
    } else {
      for (const std::string& emoji : recent_emoji(app_, MOST_LOCAL)) add_item(standard_item(emoji));
    }
    close_section(begin, {FREQUENT, std::string(i18n::translate("Frequently Used"))});
  }

  void add_servers() {
    for (const Guild* guild : app::emoji_guilds(store_, rights_)) {
      if (!is_shown(guild->id)) continue;
      const size_t begin = made.items.size();
      for (const GuildEmoji& emoji : guild->emojis)
        if (usable(emoji) && !emoji.name.empty() && (query_.empty() || text::lower(emoji.name).contains(query_))) {
          add_item(own_item(guild->id, emoji));
          if (text::lower(emoji.name) == query_ && !made.items.back().locked) note_best();
        }
      close_section(begin, {guild->id.value, guild->name, icon_of(*guild), guild->id});
    }
  }

  void add_categories() {
    uint64_t key = FIRST_CATEGORY;
    for (const emoji::Category& category : emoji::categories()) {
      const size_t begin = made.items.size();
      for (const emoji::Entry& entry : category.entries) {
        const auto rank = emoji::match_rank(entry.text, entry.shortcode, query_);
        if (!rank) continue;
        if (!emoji::has_picture(entry.text)) continue;
        const auto text = skin_tone_ ? emoji::with_skin_tone(entry.text, skin_tone_) : std::nullopt;
        made.items.push_back({{.name = std::string(text.value_or(entry.text))}, entry.shortcode});
        if (*rank == 0 && !query_.empty()) note_best();
      }
      const SectionIcon icon{SectionIcon::Square, emoji::image_url(category.entries.front().text)};
      close_section(begin, {key++, std::string(i18n::translate(category.name)), icon});
    }
  }

  App& app_;
  const store::Store& store_;
  const app::EmojiRights rights_;
  const std::string query_;
  const bool for_reactions_;
  const uint8_t skin_tone_;
};

// Identifies everything from which the list is made, except for the emoji that are used meanwhile: no emoji should move
// while the user picks several.
Id inputs_of(App& app, const EmojiQuery& asked, std::string_view query, const std::vector<Snowflake>& top) {
  const store::Store& store = app.store();
  const app::EmojiRights rights = app::emoji_rights(store, asked.channel.value_or(Snowflake{}));
  size_t own_emoji = 0;
  for (const auto& [id, guild] : store->guilds) own_emoji += guild.emojis.size();
  const FrecencySettings* settings = app::expression_settings(app);
  return Id::of(query, asked.for_reactions, rights.guild, rights.anywhere, rights.external, store->guild_order.size(),
                own_emoji, app.state<prefs::Chat>().skin_tone, settings ? settings->data_version + 1 : 0, top.size());
}

}

const EmojiSections& emoji_sections(App& app, const EmojiQuery& asked) {
  auto& cached = app.state<Cached>();
  std::string query = normalized(asked.search);
  const auto top = top_emoji(app, asked.channel ? app::emoji_rights(app.store(), *asked.channel).guild : std::nullopt);
  const Id inputs = inputs_of(app, asked, query, top);
  if (cached.inputs != inputs) cached = {inputs, std::move(Builder(app, asked, std::move(query), top).made)};
  return cached.made;
}

void forget_emoji_sections(App& app) {
  app.state<Cached>() = {};
}

}
