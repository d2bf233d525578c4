/*
 * Runs the plug-ins through the host's own functions, as the program would, and compares what
 * comes out. Each case builds a host with a single plug-in in memory, without a settings file.
 * with_timestamps, author_names and format_elapsed are called directly, since they need no host;
 * the first also takes the present time as an argument, which keeps its results fixed.
 */
#include <cstdlib>
#include <ctime>

#include <doctest/doctest.h>
#include <fmt/format.h>

#include "discord/model/message.h"
#include "discord/model/outgoing_message.h"
#include "plindor/host.h"
#include "plindor/plugins/catalogue.h"
#include "plindor/plugins/send_timestamps.h"

using namespace plindor;
using namespace plindor::plugins;
using namespace std::literals;

namespace {

// Enabled whatever the plug-in's own default is. Settings missing from the values take the
// defaults of the plug-in's definitions.
PluginHost with_only(const Plugin& plugin, SettingValues values = {}) {
  return {.entries = {{.plugin = &plugin, .settings = {plugin.settings, std::move(values)}, .enabled = true}}};
}

// Takes a copy of the host, so a plug-in that the host switches off for throwing is back in the
// next case, and a const host can be passed.
std::string sent(PluginHost host, std::string text) {
  OutgoingMessage message{.content = std::move(text)};
  REQUIRE(run_before_send_hooks(host, message));
  return message.content;
}

std::string edited(PluginHost host, std::string text) {
  REQUIRE(run_before_edit_hooks(host, {1}, text));
  return text;
}

struct Change {
  std::string written, sent;
};

}

TEST_CASE("ClearURLs: tracking goes, and all else stays as written") {
  // The rules contain a comment, spaces, a carriage return and capitals on purpose: "ref" still
  // has to go on m.example.com. On myexample.com it stays, since the name merely ends alike.
  const PluginHost host = with_only(CLEAR_URLS, {{"customRules", "// a\n ref@*.Example.com \r\nx_*"s}});
  // A link that loses something is written anew, which turns "A.org" into "a.org/"; one that loses
  // nothing keeps even its "/./". The name "utm%5Fsource" is recognised in its encoded form, while
  // "UTM_SOURCE" isn't. "si" goes on youtu.be but not on a.org.
  const Change cases[] = {
      {"see https://a.org/p?id=42&utm_source=n&fbclid=I, ok", "see https://a.org/p?id=42, ok"},
      {"http://A.org?utm%5Fsource=n#top <https://a.org/?x_1=1>", "http://a.org/#top <https://a.org/>"},
      {"https://a.org/?a=1&&gclid=2&b=2", "https://a.org/?a=1&&b=2"},
      {"https://A.org/./p?UTM_SOURCE=1&si=2 https://", "https://A.org/./p?UTM_SOURCE=1&si=2 https://"},
      {"[x](https://youtu.be/v?si=1) ||https://a.org/a_(b)?_ga=1||", "[x](https://youtu.be/v) ||https://a.org/a_(b)||"},
      {"https://www.amazon.co.uk/dp/1/ref=x?th=1&k=2", "https://www.amazon.co.uk/dp/1?k=2"},
      {"https://notamazon.de/ref=x?th=1", "https://notamazon.de/ref=x?th=1"},
      {"https://m.example.com/?ref=1 https://myexample.com/?ref=1",
       "https://m.example.com/ https://myexample.com/?ref=1"},
  };
  for (const Change& change : cases) CHECK(sent(host, change.written) == change.sent);
  CHECK(edited(host, "https://a.org/?gclid=1") == "https://a.org/");
  CHECK(edited(with_only(CLEAR_URLS, {{"cleanEdits", false}}), "https://a.org/?gclid=1") == "https://a.org/?gclid=1");
}

TEST_CASE("TextReplace: rules apply in order, once each, and to edits only on request") {
  const auto with_rules = [](std::string rules) { return with_only(TEXT_REPLACE, {{"rules", std::move(rules)}}); };
  // The comment, the line with nothing before its arrow and the one without an arrow are passed
  // over. Then "a" becomes "b", and "b" becomes "c => d", as a line is split at its first arrow.
  // The capital "A" doesn't match.
  CHECK(sent(with_rules("// a => x\n => y\nno arrow\n a => b \r\nb => c => d"), "a A") == "c => d A");
  // What a rule has put in isn't searched again by that rule, or this would not end.
  CHECK(sent(with_rules("a => aa"), "aaa") == "aaaaaa");
  CHECK(edited(with_rules("a => b"), "a") == "a");

  // Each line doubles the text, so sixty of them would make 2^60 letters if nothing limited the
  // growth.
  std::string doubling;
  for (int line = 0; line < 60; ++line) doubling += "a => aa\n";
  CHECK(sent(with_rules(doubling), "a").size() < 100'000);
}

TEST_CASE("Unindent: each closed code block loses the indentation that its lines share") {
  // In the first block the lines share four spaces; the line of two spaces has no say in that and
  // ends up empty. In the second, a tab counts as one character, so both lines lose two. In the
  // third, the first six backticks are an empty block and the last three open one that isn't
  // closed, so nothing changes.
  const Change cases[] = {
      {"  x ```py\n    a\n  \n      c\r\n``` y ```  b```", "  x ```py\na\n\n  c\r\n``` y ```b```"},
      {"```\n\t\ta\n    b```", "```\na\n  b```"},
      {"``````\n  a ```\n  open", "``````\n  a ```\n  open"},
  };
  for (const Change& change : cases) CHECK(sent(with_only(UNINDENT), change.written) == change.sent);
}

TEST_CASE("SendTimestamps: a time between backticks becomes its next occurrence") {
  using namespace std::chrono;
  // A zone one hour ahead of UTC, two in summer, with the change on the last Sundays of March and
  // October. In this notation the sign is reversed. tzset makes the C library take the new value
  // over.
  setenv("TZ", "CET-1CEST,M3.5.0,M10.5.0/3", 1);
  tzset();
  const auto markup = [](sys_seconds instant) { return fmt::format("<t:{}:t>", instant.time_since_epoch().count()); };
  const sys_days day = 2026y / 1 / 10, spring = 2026y / 3 / 29, autumn = 2026y / 10 / 25;
  // It is 17:00:20 local time, so 18:30 is still to come today, at 17:30 UTC, whereas 17:00 has
  // just passed and means tomorrow. "24:00" is the coming midnight, 23:00 UTC.
  const Change cases[] = {
      {"at `18:30`!", "at " + markup(day + 17h + 30min) + "!"},
      {"`17:00`", markup(day + 24h + 16h)},
      {"``6:30Pm` `25:00` `12:15 am`", "`" + markup(day + 17h + 30min) + " `25:00` " + markup(day + 23h + 15min)},
      {"`24:00`", markup(day + 23h)},
      {"`0:30 AM` `24:30` `18:75` `7:5` `6:30  PM` `12` 18:30",
       "`0:30 AM` `24:30` `18:75` `7:5` `6:30  PM` `12` 18:30"},
  };
  for (const Change& change : cases) CHECK(with_timestamps(change.written, day + 16h + 20s) == change.sent);
  // On this day the clock jumps from 2:00 to 3:00, so there is no 2:30 and the text stays.
  CHECK(with_timestamps("`2:30`", spring) == "`2:30`");
  // Here 2:30 comes twice, and the earlier one, still in summer time, is expected: 0:30 UTC.
  CHECK(with_timestamps("`2:30`", autumn - 1h) == markup(autumn + 30min));
}

TEST_CASE("AnonymiseFileNames: the spoiler mark and the ending stay") {
  const auto renamed = [](SettingValues values, std::string name) {
    PluginHost host = with_only(ANONYMISE_FILE_NAMES, std::move(values));
    OutgoingMessage message{.attachments = {{.name = std::move(name)}}};
    run_before_send_hooks(host, message);
    return message.attachments[0].name;
  };
  const Change cases[] = {{"SPOILER_me.tar.gz", "SPOILER_image.gz"}, {"SPOILER_.rc", "SPOILER_image"}, {"me", "image"}};
  for (const Change& change : cases) CHECK(renamed({{"method", "consistent"s}}, change.written) == change.sent);
  // The dot at position 7 shows the default length of a random name.
  CHECK(renamed({}, "holiday photo.jpg").find(".jpg") == 7);
  CHECK(renamed({}, "a") != renamed({}, "a"));
  CHECK(renamed({{"randomisedLength", 1e9}}, "a").size() == 64);
}

TEST_CASE("MessageLogger: of a message that is edited the whole day the newest versions stay") {
  PluginHost host = with_only(MESSAGE_LOGGER, {});
  // The short texts run into the limit of 100 versions, the long ones into the limit of bytes,
  // which 33 texts of 4003 bytes would exceed. The newest stored version is 298, as 299 is the
  // present text.
  for (const size_t length : {4, 4000}) {
    Message message;
    for (int i = 0; i < 300; ++i) {
      const Message old = message;
      message.content = std::to_string(i) + std::string(length, ' ');
      run_message_update_hooks(host, old, message);
    }
    CHECK(message.edit_history.size() == (length == 4 ? 100 : 32));
    CHECK(message.edit_history.back().content.starts_with("298 "));
  }
}

TEST_CASE("MessageLogger: keeps edits and deleted messages until the menu forgets them") {
  // "0222" must not match the author 222, whose edits are therefore kept. 333 is found although a
  // line break and not a comma stands before it.
  PluginHost host = with_only(MESSAGE_LOGGER, {{"ignoreUsers", "111, 0222\n333"s}});
  Message old;
  old.author.id = {222}, old.content = "first", old.timestamp = "then";
  Message message = old;
  run_message_update_hooks(host, old, message);
  CHECK(message.edit_history.empty());
  run_message_update_hooks(host, {.flags = 1 << 7}, message);  // the application has finished "thinking"
  CHECK(message.edit_history.empty());
  message.content = "second";
  run_message_update_hooks(host, old, message);
  REQUIRE(message.edit_history.size() == 1);
  CHECK(message.edit_history[0].content == "first");
  CHECK(run_message_delete_hooks(host, message));

  const auto menu = collect_message_menu_items(host, message);
  REQUIRE(menu.size() == 2);
  // The history is cleared before the removal, because menu[1] is the second entry just while both
  // are on offer. The 0 is the index of the plug-in in the host.
  CHECK(!run_message_menu_action(host, 0, menu[1].item.action, message).removes_message);
  CHECK(message.edit_history.empty());
  CHECK(run_message_menu_action(host, 0, menu[0].item.action, message).removes_message);

  old.author.id = {333};
  CHECK(!run_message_delete_hooks(host, old));
}

TEST_CASE("menu plug-ins: what a message or a setting holds can't change the address") {
  Message message;
  message.content = "a b&c/";
  message.embeds.emplace_back().thumbnail.emplace().url = "https://a.org/p?x=1";
  // The target is no known language, so "en" is expected in the link and nothing of "&x=1".
  PluginHost translate = with_only(TRANSLATE, {{"target", "en&x=1"s}});
  CHECK(run_message_menu_action(translate, 0, "translate", message)
            .link.ends_with("&tl=en&op=translate&text=a+b%26c%2F"));
  PluginHost search = with_only(REVERSE_IMAGE_SEARCH, {{"engine", "iqdb"s}});
  CHECK(run_message_menu_action(search, 0, "search", message).link ==
        "https://iqdb.org/?url=https%3A%2F%2Fa.org%2Fp%3Fx%3D1");

  // The thumbnail with its https address is still there, but the attachment with plain http has to
  // keep the entry out of the menu.
  message.attachments.push_back({.filename = "p.png", .url = "http://a.org/p.png"});
  CHECK(collect_message_menu_items(search, message).empty());
}

TEST_CASE("SilentTyping: only the listed channels are told") {
  // The empty part between the commas is skipped. 12 isn't listed, although 123 begins with it.
  PluginHost host = with_only(SILENT_TYPING, {{"ignoreChannels", "123,, 456"s}});
  CHECK(allow_typing(host, {456}));
  CHECK(!allow_typing(host, {12}));
}

TEST_CASE("ShowMeYourName and CallTimer: their texts") {
  CHECK(author_names("user-nick", "Alice", "alice") == AuthorNames{"Alice"});
  // An unknown mode gives the username first, as the default does.
  CHECK(author_names("unknown", "Alice", "al") == AuthorNames{"al", "Alice"});
  CHECK(author_names("nick-user", "Alice", "al") == AuthorNames{"Alice", "al"});
  CHECK(format_elapsed(545s, false) == "9:05");
  CHECK(format_elapsed(90061s, false) == "25:01:01");
  CHECK(format_elapsed(3600s, true) == "1h 0m 0s");
}
