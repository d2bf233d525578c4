/*
 * Builds the stickers as one flat list of items, with sections that mark ranges in it: frequently
 * used ones first, then server by server. The result is cached under an Id made from its inputs
 * and built again when that Id differs. Recently used ids live in the app's state, are read on
 * first need, and are saved on each use if there is an account.
 */
#include "ui/expression/sticker_sections.h"

#include <algorithm>
#include <unordered_map>

#include "app/account/session.h"
#include "app/settings/expression_settings.h"
#include "base/text/characters.h"
#include "base/text/search_text.h"
#include "local/remembered_lists.h"
#include "store/guilds.h"

namespace ui::expression {
namespace {

constexpr size_t MOST_RECENT = 16;

struct RecentStickers {
  std::optional<std::vector<Snowflake>> list;  // none: not read yet
};

std::vector<Snowflake>& recent_stickers(App& app) {
  auto& list = app.state<RecentStickers>().list;
  const auto& account = app.state<app::Session>().account;
  if (!list) list = account ? remembered_lists::recent_stickers(*account) : std::vector<Snowflake>();
  return *list;
}

struct Cached {
  Id inputs{};
  StickerSections made;
};

// Puts `first` in front, then follows the user's order. Servers that the store doesn't know or
// that have no stickers are left out.
std::vector<const Guild*> guilds_in_order(const store::Store& store, std::optional<Snowflake> first) {
  std::vector<const Guild*> guilds;
  const auto add = [&](Snowflake id) {
    const Guild* guild = store::guild(store, id);
    if (guild && !guild->stickers.empty()) guilds.push_back(guild);
  };
  if (first) add(*first);
  for (const Snowflake id : store->guild_order)
    if (id != first) add(id);
  // Adds servers that the order doesn't name. Comparing addresses works because the list points at
  // the store's own guilds.
  for (const auto& [id, guild] : store->guilds)
    if (!guild.stickers.empty() && std::ranges::find(guilds, &guild) == guilds.end()) add(id);
  return guilds;
}

bool matches(const Sticker& sticker, const text::SearchText& query) {
  return query.is_in(sticker.name) || query.is_in(sticker.tags);
}

StickerEntry entry_of(const Guild& guild, const Sticker& sticker) {
  return {sticker.id, guild.id, sticker.name, sticker.format_type};
}

void add_recent(const std::vector<const Guild*>& guilds, const std::vector<Snowflake>& recent, StickerSections& made) {
  std::unordered_map<Snowflake, StickerEntry> known;
  for (const Guild* guild : guilds)
    for (const Sticker& sticker : guild->stickers)
      if (sticker.available.value_or(true)) known.try_emplace(sticker.id, entry_of(*guild, sticker));
  // extract takes the entry out of the map, so an id that comes twice is added once. That happens
  // when a sticker is in both the recent list and the account's.
  for (const Snowflake id : recent)
    if (auto found = known.extract(id); found && made.items.size() < MOST_RECENT) made.items.push_back(found.mapped());
  if (!made.items.empty())
    made.sections.push_back({.name{i18n::translate("Frequently Used")}, .end = made.items.size()});
}

StickerSections build(const store::Store& store, std::optional<Snowflake> first, const text::SearchText& query,
                      const std::vector<Snowflake>& recent) {
  StickerSections made;
  const auto guilds = guilds_in_order(store, first);
  if (query.empty()) add_recent(guilds, recent, made);
  for (const Guild* guild : guilds) {
    // Sections are half-open ranges: if four items are there and this server adds three, its
    // section runs from 4 to 7. A server without a match gets none.
    const size_t begin = made.items.size();
    for (const Sticker& sticker : guild->stickers)
      if (sticker.available.value_or(true) && matches(sticker, query)) made.items.push_back(entry_of(*guild, sticker));
    if (begin < made.items.size())
      made.sections.push_back({guild->id.value, guild->name, icon_of(*guild), guild->id, begin, made.items.size()});
  }
  return made;
}

}

const StickerSections& sticker_sections(App& app, std::optional<Snowflake> guild, std::string_view search) {
  const auto& recent = recent_stickers(app);
  const text::SearchText query(text::trim(search));
  size_t stickers = 0;
  for (const auto& [id, known] : app.store()->guilds) stickers += known.stickers.size();
  const app::FrecencySettings* account = app::expression_settings(app);
  const Id of_account = account ? Id::of(account->data_version, account->stickers.size()) : Id{};
  // Counts stand in for the contents, which keeps the check cheap. For the recent list its first
  // id is added: at full length the size no longer changes, but using another sticker changes the
  // front.
  const Id inputs = Id::of(query.letters(), guild, app.store()->guild_order.size(), stickers, recent.size(),
                           recent.empty() ? Snowflake{} : recent.front(), of_account);
  auto& cached = app.state<Cached>();
  if (cached.inputs == inputs) return cached.made;
  // Recent ones go first, so they get the limited places before the account's.
  std::vector<Snowflake> frequent = recent;
  if (account)
    for (const uint64_t id : account->stickers) frequent.push_back({id});
  cached = {inputs, build(app.store(), guild, query, frequent)};
  return cached.made;
}

void forget_sticker_sections(App& app) {
  app.state<Cached>() = {};
}

void note_sticker_used(App& app, Snowflake sticker) {
  auto& recent = recent_stickers(app);
  // Erasing before inserting keeps each id once, with the latest at the front. The cut then drops
  // the one unused for longest.
  std::erase(recent, sticker);
  recent.insert(recent.begin(), sticker);
  if (recent.size() > MOST_RECENT) recent.resize(MOST_RECENT);
  if (const auto& account = app.state<app::Session>().account) remembered_lists::save_recent_stickers(*account, recent);
}

}
