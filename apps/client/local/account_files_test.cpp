/*
 * Tests what is kept on disk for accounts: the list of accounts, their folders, snapshots, drafts
 * and cached messages. Most cases write something, read it back and compare, with extra weight on
 * what must not be kept or must not be lost. Some use real files in the temporary or data folders
 * and remove part of them afterwards. The cases for snapshots and the message cache work in
 * memory.
 */
#include <doctest/doctest.h>
#include <sys/wait.h>
#include <unistd.h>

#include "base/files.h"
#include "discord/model/user.h"
#include "local/account_snapshot.h"
#include "local/accounts.h"
#include "local/data_folders.h"
#include "local/drafts.h"
#include "local/message_cache.h"

using discord::model::AccountId, discord::model::Message, discord::model::Snowflake;

TEST_CASE("accounts: the list survives the program, without a login in it") {
  // The process id keeps test runs at the same time apart. The file doesn't exist yet, and loading
  // it must give an empty list.
  const auto file = std::filesystem::temp_directory_path() / ("talverno-accounts-" + std::to_string(getpid()));
  accounts::Saved saved = accounts::load(file);
  CHECK(saved.list.empty());
  // The same user id on two servers: these must stay two accounts.
  const AccountId here{"https://here.example", {7}}, there{"https://there.example", {7}};
  accounts::activate(saved, here);
  accounts::activate(saved, there);
  accounts::refresh(saved, there, {.id = {7}, .username = "ana", .global_name = "Ana"});
  // Nothing was saved explicitly, so this also checks that activate and refresh write the file
  // themselves. The list keeps the order of activation, and the last one activated is the active
  // one.
  const accounts::Saved again = accounts::load(file);
  REQUIRE(again.list.size() == 2);
  CHECK(again.list[0].id == here);
  CHECK(again.list[0].username.empty());
  CHECK(again.active == there);
  CHECK(again.list[1].global_name == "Ana");
  CHECK_FALSE(again.list[1].avatar);

  // The key is there twice, and the entry under the first one must not get through.
  files::replace(file, R"({"list":[{"id":"5"}],"list":[]})");
  CHECK(accounts::load(file).list.empty());
  std::filesystem::remove(file);
}

TEST_CASE("accounts: the files of an older version, which knew no servers, are taken over once and stay for it") {
  // The old layout names a folder by the user's id alone, and the server is in a file of its own.
  // Loading has to join the two into an AccountId.
  const files::Path config = data_folders::config(), old = config / "accounts/7/nav.json";
  const std::string server = "https://here.example";
  files::replace(config / "server", server);
  files::replace(old, "as it was");
  const char* const list = R"({"list": [{"id": "7", "username": "ana", "global_name": null, "avatar": null}],
                               "active": "7"})";
  files::replace(config / "accounts.json", list);

  const accounts::Saved saved = accounts::load(config / "accounts.json");
  const AccountId ana{server, {7}}, other{"https://there.example", {7}}, at_the_service{"https://discord.com", {7}};
  CHECK(saved.active == ana);
  REQUIRE(saved.list.size() == 1);
  CHECK(saved.list[0].id == ana);
  CHECK(files::read(data_folders::of_account(ana) / "nav.json") == "as it was");
  // The account with this id at the default service still uses the old folder, so the taken-over
  // files need a place of their own.
  CHECK(data_folders::of_account(at_the_service) / "nav.json" == old);
  // The same id on another server must not inherit the files.
  CHECK_FALSE(std::filesystem::exists(data_folders::of_account(other)));

  // A second load must not take the files over again, or it would replace what was written since.
  // The old file must not change with the new one either.
  files::replace(data_folders::of_account(ana) / "nav.json", "new");
  accounts::Saved again = accounts::load(config / "accounts.json");
  CHECK(files::read(data_folders::of_account(ana) / "nav.json") == "new");
  CHECK(files::read(old) == "as it was");

  // Forgetting an account that merely has the same id leaves the old files alone. Forgetting the
  // one they were taken over for removes both copies, or the next load could bring them back.
  accounts::activate(again, other);
  accounts::forget(again, other);
  CHECK(std::filesystem::exists(old));
  const files::Path drafts = data_folders::drafts_of_account(ana);
  files::replace(drafts, "typed last night");
  accounts::forget(again, ana);
  CHECK_FALSE(std::filesystem::exists(old));
  CHECK_FALSE(std::filesystem::exists(data_folders::of_account(ana) / "nav.json"));
  // Drafts are the exception: they outlive the account's removal from the list.
  CHECK(files::read(drafts) == "typed last night");
}

TEST_CASE("accounts: a token names its owner") {
  // What follows the dot makes no difference, and the dot itself may be missing: "MTIz.rest" and
  // "MTIz" both give 123. Where no id can be read, the result must be empty rather than zero or a
  // part of a number.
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

// Fields are dropped at several depths: the email inside the user and the voice states inside a
// guild, too. The null in read_state stays. The result is compared as text, so the order of the
// fields and the missing spaces count as well.
TEST_CASE("account snapshot: what is secret or short-lived stays out") {
  CHECK(
      account_snapshot::trimmed(R"({
    "session_id": "s", "auth_token": "t", "user": {"id": "1", "email": "a@b", "username": "ana"},
    "guilds": [{"id": "2", "voice_states": [1], "channels": [{"id":"3"}]}], "presences": [], "read_state": {"a":null}
  })") ==
      R"({"user":{"id":"1","username":"ana"},"guilds":[{"id":"2","channels":[{"id":"3"}]}],"read_state":{"a":null}})");
}

TEST_CASE("drafts: what was typed comes back in its place, and what was on its way as refused") {
  constexpr Snowflake SOUPS{5}, MINE{6}, THEIRS{7};
  drafts::Drafts written;
  drafts::Draft& draft = written[SOUPS];
  // The line break, the quotes and the emoji check that the text is escaped and read back
  // unchanged.
  draft.text = "leek\n\"and\" 🥔";
  draft.reply = {THEIRS, false};
  draft.send_at = 1798380000000;
  // An edit that was sent but has no answer yet: closed, with one answer outstanding. It must come
  // back open, since nobody will receive that answer any more.
  draft.edits[MINE] = {.text = "soup", .is_open = false, .saved = "soup", .unanswered = 1};
  draft.outbox.sent.push_back({.message = {.channel_id = SOUPS, .content = "salt?", .nonce = "9"}});
  // Set but empty, which differs from not set: the difference has to survive being written.
  draft.outbox.sent[0].message.allowed_mentions.emplace();
  draft.outbox.sent[0].is_corrected = true;
  draft.outbox.scheduled = {{"later", 1798380000000}};
  draft.thread = {"Soups", "Which one?", {Snowflake{3}}, true};
  draft.put_away = {{.name = "Stews", .message = "With beans?", .is_private = true, .newest_before = MINE}};
  const drafts::Drafts read = drafts::parse(drafts::to_text(written));
  REQUIRE(read.size() == 1);
  const drafts::Draft& again = read.at(SOUPS);
  CHECK(again.text == draft.text);
  CHECK(again.reply.message == THEIRS);
  CHECK_FALSE(again.reply.mention);
  CHECK(again.send_at == draft.send_at);  // otherwise the next Enter would send it at once
  CHECK(again.edits.at(MINE).text == "soup");
  CHECK(again.edits.at(MINE).is_open);
  REQUIRE(again.outbox.sent.size() == 1);
  // Nobody knows whether it arrived, so it comes back as failed instead of still on its way.
  CHECK(again.outbox.sent[0].state == drafts::SentMessage::Failed);
  CHECK(again.outbox.sent[0].message.content == "salt?");
  CHECK(again.outbox.sent[0].message.nonce == "9");
  CHECK(again.outbox.sent[0].is_corrected);              // otherwise the old text stays if the message did arrive
  CHECK(again.outbox.sent[0].message.allowed_mentions);  // nobody is pinged after all
  REQUIRE(again.outbox.scheduled.size() == 1);
  CHECK(again.outbox.scheduled[0].send_at == 1798380000000);
  REQUIRE(again.put_away.size() == 1);
  CHECK(again.put_away[0].name == "Stews");
  CHECK(again.put_away[0].is_private);
  CHECK(again.put_away[0].newest_before == MINE);
  CHECK(again.thread.name == "Soups");
  CHECK(again.thread.message == "Which one?");
  CHECK(again.thread.tags == std::vector{Snowflake{3}});
  CHECK(again.thread.is_private);
  // A file cut off in the middle gives no drafts instead of an error.
  CHECK(drafts::parse("[{\"kind\":5").empty());
}

// A missing file gives NOTHING, but one that can't be read must give a failure. If the two looked
// alike, unsent text could be overwritten as if there were none.
TEST_CASE("drafts: a file in a folder that belongs to somebody else isn't taken for an empty one") {
  const AccountId ana{"https://chat.example", {77}}, ben{"https://chat.example", {78}};
  CHECK(drafts::load(ben) == drafts::NOTHING);
  const files::Path file = data_folders::drafts_of_account(ana), folder = file.parent_path();
  REQUIRE(files::replace(file, "unsent"));
  std::filesystem::permissions(folder, {});
  // Root can read the folder whatever its permissions are, so the check needs a process that gives
  // up root. That can't be undone, hence the child. It ends with _exit, so it doesn't run the test
  // program's cleanup, and reports through its exit code.
  const pid_t user = fork();
  if (!user) {
    constexpr uid_t NOBODY = 65534;
    const bool is_root = getuid() == 0;
    _exit((!is_root || setuid(NOBODY) == 0) && !drafts::load(ana) ? 0 : 1);
  }
  // Starts as a failure, so the check fails too if waitpid doesn't fill it in.
  int code = 1;
  waitpid(user, &code, 0);
  CHECK(code == 0);
  // Without this, the file could be neither read nor removed below.
  std::filesystem::permissions(folder, std::filesystem::perms::owner_all);
  CHECK(files::read(file) == "unsent");
  files::remove_tree(folder);
}

TEST_CASE("message cache: today's messages are kept, at least fifty, and none that the service doesn't have") {
  constexpr uint64_t TODAY = 10'000;
  const auto kept = [](size_t count, size_t of_today, bool Message::* mark = nullptr) {
    std::vector<Message> messages(count);
    // Ids run up to and past TODAY: with 300 messages, 80 of them today's, they go from 9780 to
    // 10079, and the last 80 are not below 10000.
    for (size_t i = 0; i < count; ++i) messages[i].id = {TODAY + i - (count - of_today)};
    if (mark) messages.back().*mark = true;
    return message_cache::selected(messages, {TODAY}).size();
  };
  CHECK(kept(30, 0) == 30);
  // Today's 80 are more than fifty, so nothing older is kept. With only 10 of today, 40 older ones
  // fill up the fifty. Even today's messages stop at 1000.
  CHECK(kept(300, 80) == 80);
  CHECK(kept(300, 10) == 50);
  CHECK(kept(1500, 1500) == 1000);
  // The minimum of fifty doesn't save a message that is pending, failed or deleted, even when it
  // is the only one.
  for (const auto mark : {&Message::pending, &Message::failed, &Message::deleted}) CHECK(kept(1, 1, mark) == 0);
}
