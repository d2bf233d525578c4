#include "ui/compose_tools/commands.h"

#include <algorithm>
#include <map>
#include <set>
#include <span>

#include <fmt/format.h>

#include "base/text/characters.h"
#include "base/text/strings.h"
#include "discord/model/profile.h"
#include "text/format/service_labels.h"
#include "text/i18n.h"
#include "ui/connections/platforms.h"

namespace ui::compose_tools {
namespace {

using namespace discord::model;

struct Builtin {
  const char *name, *description;
  std::string_view face;  // appended to the message, which may then be empty
  std::string_view mark;  // or put on both sides of it
};
constexpr Builtin BUILTINS[] = {
    {"shrug", "Appends ¯\\_(ツ)_/¯ to your message.", "¯\\_(ツ)_/¯", ""},
    {"tableflip", "Appends (╯°□°)╯︵ ┻━┻ to your message.", "(╯°□°)╯︵ ┻━┻", ""},
    {"unflip", "Appends ┬─┬ノ( º _ ºノ) to your message.", "┬─┬ノ( º _ ºノ)", ""},
    {"me", "Displays text with emphasis.", "", "_"},
    {"spoiler", "Marks your message as a spoiler.", "", "||"},
};

struct Aliases {
  std::string_view platform, names;
};
constexpr Aliases ALIASES[] = {
    {"twitter", "x"},      {"youtube", "yt"},      {"epicgames", "fortnite"},         {"riotgames", "riot valorant"},
    {"battlenet", "bnet"}, {"playstation", "psn"}, {"leagueoflegends", "league lol"},
};

// One text of a connected account that can be inserted.
struct Offer {
  std::vector<std::string> path;
  std::string description;
  std::optional<std::string> insert{};
};

void add_playlists(std::vector<Offer>& offers, const Playlists& playlists) {
  const auto inform = [&](std::string_view text) { offers.push_back({{"playlist"}, std::string(text)}); };
  if (!playlists) return inform(i18n::translate("Loading your playlists…"));
  if (!*playlists)
    return inform(i18n::translate_format("Couldn't load your playlists: {error}",
                                         {{"error", format::cause(playlists->error().text)}}));
  const size_t before = offers.size();
  for (const json::Value& playlist : (*playlists)->items()) {
    const auto pair = playlist.items();
    if (pair.size() < 2 || pair[1].text().empty()) continue;
    offers.push_back({{"playlist", std::string(pair[0].text())},
                      std::string(i18n::translate("A link to this playlist")),
                      std::string(pair[1].text())});
  }
  if (offers.size() == before) inform(i18n::translate("No public playlists on your Spotify profile"));
}

std::vector<Offer> offers_of(const ConnectedAccount& account, const Playlists& playlists) {
  const i18n::Gap platform{"platform", connections::platform_name(account.type)};
  std::vector<Offer> offers;
  offers.push_back({{"username"},
                    i18n::translate_format("Your {platform} username: {name}", {platform, {"name", account.name}}),
                    account.name});
  if (const std::string url = profile_url(account); !url.empty())
    offers.push_back({{"profile"}, i18n::translate_format("A link to your {platform} profile", {platform}), url});
  if (account.type == "spotify") add_playlists(offers, playlists);
  return offers;
}

std::vector<std::string_view> names_of(std::string_view platform) {
  const auto known = std::ranges::find(ALIASES, platform, &Aliases::platform);
  auto names = text::words(known == std::end(ALIASES) ? "" : known->names);
  names.insert(names.begin(), platform);
  return names;
}

std::string identity(const SlashCommand& command) {
  return to_text((*command.record)["id"]) + command_display_name(command);
}

}

CommandEntries connection_commands(const json::Value& connections, const Playlists& playlists) {
  CommandEntries entries;
  for (const json::Value& record : connections.items()) {
    const ConnectedAccount account{.type = std::string(record["type"].text()),
                                   .id = std::string(record["id"].text()),
                                   .name = std::string(record["name"].text())};
    const auto words = text::words(account.type);
    if (words.empty() || words[0] != account.type || text::trim(account.name).empty()) continue;
    const std::vector<Offer> offers = offers_of(account, playlists);
    for (const std::string_view name : names_of(account.type)) {
      for (const Offer& offer : offers) {
        const SlashCommand command{.application = {.name = connections::platform_name(account.type)},
                                   .name = std::string(name),
                                   .path = offer.path,
                                   .description = offer.description};
        entries.push_back({std::make_shared<SlashCommand>(command), account.type, offer.insert, name != account.type});
      }
    }
  }
  return entries;
}

void add_commands(CommandEntries& entries, const CommandIndex& index) {
  std::set<std::string> listed;
  for (const CommandEntry& entry : entries)
    if (entry.command->record) listed.insert(identity(*entry.command));
  const size_t first = entries.size();
  for (const auto& command : index.commands)
    if (listed.empty() || !listed.contains(identity(*command))) entries.push_back({command});
  // The picker shows a heading above each run of one application's commands, but the index may mix applications.
  std::map<Snowflake, size_t> order;
  const auto added = std::span(entries).subspan(first);
  for (const CommandEntry& entry : added) order.try_emplace(entry.command->application.id, order.size());
  std::ranges::stable_sort(added, {}, [&](const CommandEntry& entry) { return order[entry.command->application.id]; });
}

void add_builtin_commands(CommandEntries& entries) {
  for (const Builtin& builtin : BUILTINS) {
    const CommandOption message{.name = "message",
                                .description = std::string(i18n::translate("Your message")),
                                .required = builtin.face.empty()};
    const SlashCommand command{.application = {.name = std::string(i18n::translate("Built-in"))},
                               .name = builtin.name,
                               .description = std::string(i18n::translate(builtin.description)),
                               .options = {message}};
    entries.push_back({std::make_shared<SlashCommand>(command)});
  }
}

bool command_matches_query(const CommandEntry& entry, std::string_view query) {
  if (query.empty()) return !entry.is_alias;
  const std::string name = text::lower(command_display_name(*entry.command)).substr(1);
  return entry.is_alias ? name.starts_with(query) : name.contains(query);
}

std::optional<std::string> builtin_text(std::string_view name, std::string_view message) {
  const Builtin& builtin = *std::ranges::find_if(BUILTINS, [&](const Builtin& row) { return row.name == name; });
  if (!builtin.face.empty()) return fmt::format("{}{}{}", message, message.empty() ? "" : " ", builtin.face);
  if (message.empty()) return {};
  return fmt::format("{0}{1}{0}", builtin.mark, message);
}

}
