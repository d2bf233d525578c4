#include <doctest/doctest.h>

#include "ui/chat/message/link_rules.h"
#include "ui/chat/notices/system_lines.h"

using namespace ui::chat;
using namespace discord::model;

TEST_CASE("system lines: whether a call was missed") {
  Message call{.author = {.id = {1}}, .timestamp = "2026-03-01T12:00:00+00:00", .type = 3};
  CHECK(call_message_text(call, "Pebble", Snowflake{9}).sentence == "Pebble started a call.");
  call.call = MessageCall{{Snowflake{2}}, "2026-03-01T12:03:10.5+00:00"};
  const struct {
    std::optional<Snowflake> me;
    bool missed;
  } cases[] = {{Snowflake{1}, false}, {Snowflake{2}, false}, {{}, false}, {Snowflake{9}, true}};
  for (const auto& c : cases) CHECK(call_message_text(call, "Pebble", c.me).missed == c.missed);
  CHECK(call_message_text(call, "Pebble", Snowflake{9}).sentence ==
        "You missed a call from Pebble that lasted 3 minutes.");
}

TEST_CASE("system lines: an unknown kind shows its words, if it has some") {
  CHECK(!is_system_message({.content = "hello", .type = 99}));
  CHECK(is_system_message({.type = 99}));
  CHECK(is_system_message({.content = "2026-12-31T12:00:00Z", .type = 36}));  // the content is part of the sentence
  CHECK(is_system_message({.content = "Kitchen Table", .type = 52}));
  CHECK(system_message_text({.type = 20, .flags = 1 << 7}, "Sous Chef") == "Sous Chef is thinking…");
  CHECK(!is_system_message({.type = 24}));
  CHECK(!is_system_message({.attachments = {{}}, .type = 21}));
  CHECK(system_message_text({.type = 21}, "Quill") == "Original message was deleted");
  CHECK(system_message_text({.type = 7}, "Quill") == "Quill joined the server. Say hi! 👋");
}

TEST_CASE("system lines: who takes themselves out of a group has left it") {
  Message left{.author = {.id = {1}}, .mentions = {{.id = {1}}}, .type = 2};
  CHECK(system_message_text(left, "Quill") == "Quill left the group.");
  left.mentions[0].id = {2};
  CHECK(system_message_text(left, "Quill") == "Quill removed someone from the group.");
}

TEST_CASE("reply previews: links to pictures say what they are") {
  const struct {
    const char* content;
    bool is_media;
  } cases[] = {{"", true},
               {"hello", false},
               {"https://example.com/a", false},
               {" https://example.com/a/B.JPG?x=1 ", true},
               {"https://www.giphy.com/gifs/frog", true},
               {"https://giphy.com/search/frog", false},
               {"https://media2.giphy.com/x", true},
               {"https://example.com/a.png and more", false}};
  for (const auto& c : cases) {
    INFO(std::string(c.content));
    CHECK((reply_placeholder({.content = c.content}) != nullptr) == c.is_media);
  }
  const Message sticker{.sticker_items = {StickerItem{}}};
  CHECK(std::string_view(reply_placeholder(sticker)) == "Click to see sticker");
}
