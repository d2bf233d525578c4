/*
 * Posts hashed user ids as JSON and turns the answers into RegistryUsers events. announce and
 * look_up each read the address once, at their start, and return at once if there is none. Both
 * then go through post, which checks the answer and pairs its entries with the users that were
 * asked about, since the answer holds hashes and not ids. Errors are logged here and aren't sent
 * as events.
 */
#include "services/registry.h"

#include <algorithm>
#include <array>
#include <cstdlib>

#include <sodium.h>

#include "backend/events/local.h"
#include "base/json/parse.h"
#include "base/json/value.h"
#include "base/log.h"
#include "base/text/characters.h"
#include "base/text/strings.h"
#include "base/text/url.h"
#include "net/http_client.h"

namespace registry {
namespace {

using backend::events::RegistryUser, backend::events::RegistryUsers;

constexpr const char* LOG = "talverno::registry";

// The SHA-256 digest of a fixed prefix and the id, as hex digits. The registry finds a user by
// this text, so a change to the prefix would make every user unknown to it.
std::string key_of(Snowflake user) {
  const std::string text = "hollan-member:" + to_string(user);
  std::array<char, crypto_hash_sha256_BYTES> digest;
  crypto_hash_sha256(reinterpret_cast<uint8_t*>(digest.data()), reinterpret_cast<const uint8_t*>(text.data()),
                     text.size());
  return text::hex({digest.data(), digest.size()});
}

RegistryUser read_user(Snowflake user, const json::Value& users) {
  // The entry is a list of since and last_seen: [3, 7] gives 3 and 7. If the entry is missing, is
  // shorter than two, or holds something that isn't an integer, the user counts as not found.
  const auto numbers = users[key_of(user)].items();
  const auto since = numbers.size() < 2 ? std::nullopt : numbers[0].integer();
  const auto last_seen = since ? numbers[1].integer() : std::nullopt;
  if (!last_seen) return {.user = user};
  return {user, true, *since, *last_seen};
}

// The arguments are taken by value, so the coroutine owns them while it waits for the answer.
net::Task<Result<RegistryUsers>> post(std::string address, json::Value body, std::vector<Snowflake> asked) {
  const auto failed = [](std::string text) { return std::unexpected(base::Error{std::move(text)}); };
  const auto answer = co_await net::HttpClient("TalVerno")
                          .send({.method = "POST",
                                 .url = std::move(address),
                                 .headers = {{"Content-Type", "application/json"}},
                                 .body = std::make_shared<std::string>(to_text(body)),
                                 .time_limit = std::chrono::seconds(20),
                                 .most_bytes = 65'536});
  if (!answer) co_return failed(answer.error().too_long ? "the registry's answer is too long" : answer.error().text);
  if (answer->status < 200 || answer->status > 299)
    co_return failed("the registry answered " + std::to_string(answer->status));
  const auto known = json::parse(answer->body);
  if (!known) co_return failed(known.error().text);
  const auto now = (*known)["now"].integer();
  const json::Value& users = (*known)["users"];
  if (!now || users.kind() != json::Kind::Object) co_return failed("the registry sent something unreadable");
  RegistryUsers event{.now = *now};
  // Goes through the users asked about, not through the answer, so the event has one entry for
  // each of them in the same order, and extra keys in the answer are ignored.
  for (const Snowflake user : asked) event.users.push_back(read_user(user, users));
  co_return event;
}

}

std::optional<std::string> base_url() {
  const char* wanted = std::getenv("TALVERNO_REGISTRY_URL");
  std::string address(text::trim(wanted ? wanted : ""));
  while (address.ends_with('/')) address.pop_back();
  const auto url = text::parse_url(address);
  if (!url || !url->host || !url->username.empty() || !url->password.empty()) return {};
  const bool is_local = url->host == "127.0.0.1" || url->host == "localhost";
  // Plain http would send the keys unencrypted, so it is accepted only for this machine.
  if (url->scheme != "https" && !(url->scheme == "http" && is_local)) return {};
  return address;
}

net::Task<> announce(backend::EventSender events, Snowflake me, bool is_here) {
  constexpr std::chrono::minutes BETWEEN{5};
  constexpr int LONGEST_WAIT = 10;  // minutes
  const auto base = base_url();
  if (!base) co_return;
  // Counts the failures in a row; a success sets it back to 0. Only the first of a row is logged.
  for (int failures = 0;;) {
    auto answer = co_await post(*base + (is_here ? "/v1/hello" : "/v1/bye"), json::object({{"key", key_of(me)}}), {me});
    if (answer) {
      failures = 0;
      events.send(std::move(*answer));
      if (!is_here) co_return;
    } else if (++failures == 1) {
      log::warn(LOG, "registry: {}", answer.error().text);
    }
    // Waits one minute after the first failure, two after the second, and ten from the tenth on.
    // Without a failure it waits BETWEEN.
    co_await net::sleep(failures ? std::chrono::minutes(std::min(failures, LONGEST_WAIT)) : BETWEEN);
  }
}

net::Task<> look_up(backend::EventSender events, std::vector<Snowflake> users) {
  constexpr size_t AT_ONCE = 50;
  const auto base = base_url();
  if (!base) co_return;
  RegistryUsers found;
  // 120 users are asked about as 50, 50 and 20. One failed request ends the lookup without an
  // event, even if earlier ones succeeded.
  for (size_t at = 0; at < users.size(); at += AT_ONCE) {
    const std::vector<Snowflake> asked(users.begin() + at, users.begin() + std::min(at + AT_ONCE, users.size()));
    json::Value keys = json::list();
    for (const Snowflake user : asked) keys.push(key_of(user));
    const auto answer = co_await post(*base + "/v1/lookup", json::object({{"keys", std::move(keys)}}), asked);
    if (!answer) co_return log::warn(LOG, "registry: lookup failed: {}", answer.error().text);
    found.now = answer->now;
    found.users.insert(found.users.end(), answer->users.begin(), answer->users.end());
  }
  events.send(std::move(found));
}

}
