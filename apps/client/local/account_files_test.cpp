#include <doctest/doctest.h>
#include <unistd.h>

#include "base/files.h"
#include "discord/model/user.h"
#include "local/account_snapshot.h"
#include "local/accounts.h"
#include "local/message_cache.h"

using discord::model::Message, discord::model::Snowflake;

TEST_CASE("accounts: the list survives the program, without a login in it") {
  const auto file = std::filesystem::temp_directory_path() / ("talverno-accounts-" + std::to_string(getpid()));
  accounts::Saved saved = accounts::load(file);
  CHECK(saved.list.empty());
  accounts::activate(saved, Snowflake{5});
  accounts::activate(saved, Snowflake{7});
  accounts::refresh(saved, {.id = {7}, .username = "ana", .global_name = "Ana"});
  const accounts::Saved again = accounts::load(file);
  CHECK(again.list.size() == 2);
  CHECK(again.active == Snowflake{7});
  CHECK(again.list[1].global_name == "Ana");
  CHECK_FALSE(again.list[1].avatar);

  files::replace(file, R"({"list":[{"id":"5"}],"list":[]})");
  CHECK(accounts::load(file).list.empty());
  std::filesystem::remove(file);
}

TEST_CASE("accounts: a token names its owner") {
  const std::pair<const char*, std::optional<Snowflake>> TOKENS[] = {{"MTIz.rest", Snowflake{123}},
                                                                     {"MTI=.x", Snowflake{12}},
                                                                     {"MTIz", Snowflake{123}},
                                                                     {"KzEyMw.x", Snowflake{123}},
                                                                     {"LTEyMw.x", {}},
                                                                     {"MTJh.x", {}},
                                                                     {".x", {}},
                                                                     {"no token", {}}};
  for (const auto& [token, owner] : TOKENS) {
    CAPTURE(token);
    CHECK(accounts::owner(token) == owner);
  }
  CHECK(accounts::fingerprint("MTIz.rest").size() == 8);
  CHECK(accounts::fingerprint("").empty());
}

TEST_CASE("account snapshot: what is secret or short-lived stays out") {
  CHECK(
      account_snapshot::trimmed(R"({
    "session_id": "s", "auth_token": "t", "user": {"id": "1", "email": "a@b", "username": "ana"},
    "guilds": [{"id": "2", "voice_states": [1], "channels": [{"id":"3"}]}], "presences": [], "read_state": {"a":null}
  })") ==
      R"({"user":{"id":"1","username":"ana"},"guilds":[{"id":"2","channels":[{"id":"3"}]}],"read_state":{"a":null}})");
}

TEST_CASE("message cache: today's messages are kept, at least fifty, and none that was never sent") {
  constexpr uint64_t TODAY = 10'000;
  const auto kept = [](size_t count, size_t of_today, bool last_failed = false) {
    std::vector<Message> messages(count);
    for (size_t i = 0; i < count; ++i) messages[i].id = {TODAY + i - (count - of_today)};
    if (last_failed) messages.back().failed = true;
    return message_cache::selected(messages, {TODAY}).size();
  };
  CHECK(kept(30, 0) == 30);
  CHECK(kept(300, 80) == 80);
  CHECK(kept(300, 10) == 50);
  CHECK(kept(1500, 1500) == 1000);
  CHECK(kept(1, 1, true) == 0);
}
