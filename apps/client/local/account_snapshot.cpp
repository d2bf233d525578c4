#include "local/account_snapshot.h"

#include <algorithm>
#include <cstring>
#include <span>

#include <lz4.h>

#include "base/json/reader.h"
#include "base/json/writer.h"
#include "base/log.h"
#include "local/data_folders.h"
#include "platform/sealed_file.h"

namespace account_snapshot {
namespace {

using discord::model::Snowflake;

constexpr const char* LOG = "talverno::cache";

constexpr std::string_view LEFT_OUT[] = {"merged_presences",   "presences",  "sessions",       "session_id",
                                         "resume_gateway_url", "auth_token", "analytics_token"};
constexpr std::string_view LEFT_OUT_OF_USER[] = {"email", "phone", "mfa_enabled", "nsfw_allowed", "verified"};
constexpr std::string_view LEFT_OUT_OF_GUILDS[] = {"presences", "voice_states"};

void copy_object(json::Reader& from, json::Writer& to, std::span<const std::string_view> left_out) {
  if (from.next() != json::Kind::Object) return to.raw(from.raw());
  to.begin_object();
  for (json::Members member(from); member.next();) {
    if (std::ranges::count(left_out, member.key)) continue;
    to.key(member.key);
    to.raw(from.raw());
  }
  to.end_object();
}

void copy_guilds(json::Reader& from, json::Writer& to) {
  if (from.next() != json::Kind::List) return to.raw(from.raw());
  to.begin_list();
  for (json::Items guild(from); guild.next();) copy_object(from, to, LEFT_OUT_OF_GUILDS);
  to.end_list();
}

Snowflake owner(std::string_view ready) {
  json::Reader user(ready);
  return user.enter("user") ? user.get<Snowflake>("id") : Snowflake{};
}

std::filesystem::path file_of(const AccountId& account) {
  const auto folder = data_folders::cache_of_account(account);
  return folder.empty() ? folder : folder / "ready-v2.bin";
}

// Begins with the size of the text.
std::string packed(const std::string& text) {
  const uint64_t size = text.size();
  std::string bytes(sizeof size + size_t(LZ4_compressBound(int(size))), 0);
  std::memcpy(bytes.data(), &size, sizeof size);
  const int used =
      LZ4_compress_default(text.data(), bytes.data() + sizeof size, int(size), int(bytes.size() - sizeof size));
  bytes.resize(sizeof size + size_t(used));
  return bytes;
}

std::optional<std::string> unpacked(const std::string& bytes) {
  uint64_t size = 0;
  if (bytes.size() < sizeof size) return {};
  std::memcpy(&size, bytes.data(), sizeof size);
  if (size > LZ4_MAX_INPUT_SIZE) return {};
  std::string text(size, 0);
  const int done =
      LZ4_decompress_safe(bytes.data() + sizeof size, text.data(), int(bytes.size() - sizeof size), int(size));
  return done == int(size) ? std::optional(std::move(text)) : std::nullopt;
}

}

void save(std::string server, std::string ready) {
  const AccountId account{std::move(server), owner(ready)};
  if (!account.user.value) return;
  ready = trimmed(ready);
  if (ready.size() > LZ4_MAX_INPUT_SIZE) return;
  const std::string bytes = packed(ready);
  if (sealed_file::write(file_of(account), bytes))
    log::info(LOG, "cache: account snapshot saved ({} KB)", bytes.size() / 1024);
}

std::optional<std::string> load(const AccountId& account) {
  const auto start = std::chrono::steady_clock::now();
  const auto bytes = sealed_file::read(file_of(account));
  auto ready = bytes ? unpacked(*bytes) : std::nullopt;
  if (!ready || owner(*ready) != account.user) return {};
  log::info(LOG, "cache: account snapshot read in {} ms",
            std::chrono::floor<std::chrono::milliseconds>(std::chrono::steady_clock::now() - start).count());
  return ready;
}

std::string trimmed(std::string_view ready) {
  json::Reader from(ready);
  json::Writer to;
  to.begin_object();
  for (json::Members member(from); member.next();) {
    if (std::ranges::count(LEFT_OUT, member.key)) continue;
    to.key(member.key);
    if (member.key == "user")
      copy_object(from, to, LEFT_OUT_OF_USER);
    else if (member.key == "guilds")
      copy_guilds(from, to);
    else
      to.raw(from.raw());
  }
  to.end_object();
  return to.take();
}

}
