#include "local/message_cache.h"

#include <algorithm>
#include <ranges>
#include <thread>

#include <pthread.h>

#include "base/json/parse.h"
#include "base/json/reader.h"
#include "base/json/writer.h"
#include "local/data_folders.h"
#include "platform/sealed_file.h"

namespace message_cache {
namespace {

namespace fs = std::filesystem;

constexpr size_t FEWEST = 50, MOST = 1000, MOST_CHANNELS = 200;

fs::path folder_of(const AccountId& account) {
  const auto folder = data_folders::cache_of_account(account);
  return folder.empty() ? folder : folder / "msgs-v2";
}

fs::path file_of(const AccountId& account, Snowflake channel) {
  const auto folder = folder_of(account);
  return folder.empty() ? folder : folder / (to_string(channel) + ".bin");
}

// Channels that weren't read for long go first.
void prune(const fs::path& folder) {
  std::error_code problem;
  std::vector<std::pair<fs::file_time_type, fs::path>> entries;
  for (const auto& entry : fs::directory_iterator(folder, problem)) {
    std::error_code gone;
    entries.emplace_back(entry.last_write_time(gone), entry.path());
  }
  if (entries.size() <= MOST_CHANNELS) return;
  std::ranges::sort(entries, std::greater());
  for (const auto& [time, path] : entries | std::views::drop(MOST_CHANNELS)) fs::remove(path, problem);
}

void write(const AccountId& account, Snowflake channel, const std::vector<Message>& messages) {
  pthread_setname_np(pthread_self(), "talverno-cache");
  json::Writer writer;
  json::write(writer, messages);
  if (sealed_file::write(file_of(account, channel), writer.take())) prune(folder_of(account));
}

}

void save(const AccountId& account, Snowflake channel, std::span<const Message> messages, Snowflake today) {
  if (!sealed_file::is_unlocked()) return;  // otherwise a thread for each channel would wait for the password
  auto kept = selected(messages, today);
  if (kept.empty()) return;
  std::thread([=, kept = std::move(kept)] { write(account, channel, kept); }).detach();
}

std::vector<Message> load(const AccountId& account, Snowflake channel) {
  if (!sealed_file::is_unlocked()) return {};  // the interface can't wait for a password
  const auto text = sealed_file::read(file_of(account, channel));
  auto messages = text ? json::parse_as<std::vector<Message>>(*text) : std::vector<Message>();
  if (!messages) return {};
  std::ranges::stable_sort(*messages, {}, &Message::id);
  return std::move(*messages);
}

std::vector<Message> selected(std::span<const Message> messages, Snowflake today) {
  std::vector<Message> kept;
  for (const Message& message : messages | std::views::reverse) {
    if (message.pending || message.failed || message.deleted) continue;
    if (kept.size() == MOST || (kept.size() >= FEWEST && message.id < today)) break;
    kept.push_back(message);
  }
  return kept;
}

}
