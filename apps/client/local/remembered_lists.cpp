/*
 * Keeps short lists as JSON arrays, one file per list. The public functions come in pairs that
 * share a file name and go through load and save, which deal with missing folders and bad content.
 * Sets are turned into vectors for writing and rebuilt on reading. Stickers go to the account's
 * folder, the others to the common configuration folder.
 */
#include "local/remembered_lists.h"

#include "base/files.h"
#include "base/json/parse.h"
#include "base/json/reader.h"
#include "base/json/writer.h"
#include "local/data_folders.h"

namespace remembered_lists {
namespace {

const std::vector<std::string> POPULAR_EMOJI{"\U0001F44D", "\U0001F525", "\U0001F62D", "\u2764\uFE0F",
                                             "\U0001F602", "\U0001F440", "\U0001F980", "\U0001F389"};

// No folder, no file and malformed text all end as an empty list, so callers can't tell them apart
// from a list saved empty.
template <class T> std::vector<T> load(const char* name, const files::Path& folder = data_folders::config()) {
  const auto text = folder.empty() ? std::nullopt : files::read(folder / name);
  return json::parse_as<std::vector<T>>(text.value_or("[]")).value_or(std::vector<T>());
}

template <class T>
void save(const char* name, const std::vector<T>& list, const files::Path& folder = data_folders::config()) {
  // Without this check, the bare name would be a path relative to the working folder.
  if (folder.empty()) return;
  json::Writer writer;
  write(writer, list);
  files::keep(folder / name, writer.take());
}

}

// An emptied list brings the popular ones back as well, not just a missing file. They aren't saved
// by this call.
std::vector<std::string> frequent_emoji() {
  auto emoji = load<std::string>("frequent-emoji.json");
  return emoji.empty() ? POPULAR_EMOJI : emoji;
}

void save_frequent_emoji(const std::vector<std::string>& emoji) {
  save("frequent-emoji.json", emoji);
}

std::vector<Snowflake> recent_stickers(const AccountId& account) {
  return load<Snowflake>("recent-stickers.json", data_folders::of_account(account));
}

void save_recent_stickers(const AccountId& account, const std::vector<Snowflake>& stickers) {
  save("recent-stickers.json", stickers, data_folders::of_account(account));
}

std::set<uint32_t> seen_badges() {
  const auto badges = load<uint32_t>("badges-seen.json");
  // The set drops duplicates that the file may contain.
  return {badges.begin(), badges.end()};
}

void save_seen_badges(const std::set<uint32_t>& badges) {
  // The round brackets matter: with braces, the vector would hold the two iterators instead of the
  // badges. The numbers are written in ascending order, as the set keeps them.
  save("badges-seen.json", std::vector(badges.begin(), badges.end()));
}

std::set<uint64_t> open_folders() {
  const auto folders = load<uint64_t>("open-folders.json");
  return {folders.begin(), folders.end()};
}

void save_open_folders(const std::set<uint64_t>& folders) {
  save("open-folders.json", std::vector(folders.begin(), folders.end()));
}

}
