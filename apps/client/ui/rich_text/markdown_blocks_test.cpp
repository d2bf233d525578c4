#include <cstdlib>

#include <doctest/doctest.h>

#include "app/messages/mention_names.h"
#include "app/navigation.h"
#include "local/prefs/applied.h"
#include "media/emoji_images.h"
#include "store/names.h"
#include "style/palette.h"
#include "style/toolkit_style.h"
#include "testing/client.h"
#include "ui/profile/popout_host.h"
#include "ui/rich_text/markdown_blocks.h"

using namespace ui;
using namespace ui::rich_text;

namespace {

// Every kind of formatting in a message's text, so that one look at the picture checks them all.
constexpr const char* SAMPLE[] = {
    R"(# Release notes
Hello **everyone**, *this* is __important__: ~~old~~ **_new_** text with `inline code` and a [link](https://example.com).
-# Small print, 3 minutes to read)",

    R"(> A quote of two lines, the first one long enough to wrap when the window is small, as quotes often are in practice
> and a second one
not quoted any more)",

    R"(1. First
2. Second
  - nested
    - deeper
- after)",

    R"(```cpp
#include <vector>
// Counts the words
int count(const std::string& text) {
  return text.empty() ? 0 : 42; // "magic"
}
```)",

    R"(```diff
- old line
+ new line
```)",

    "Ask <@1001> or <@&17> in <#12>, @everyone! </remind:1> and <id:guide>",
    "The door is ||behind the bookcase of <@1001>|| and opens <t:1700000000:R>, on <t:1700000000:F>",
    "Emoji in text 👍🏽 stay small 🎉",
    "🎉 ❤️ 👩‍👩‍👧",
    "## Second heading\nText\n### Third heading\nMore text",
};

// Three languages in one channel.
constexpr const char* MIXED[] = {
    "مرحبا 😀 كيف حالك؟",
    "مرحبا يا <@1001>، هل رأيت https://example.com/news اليوم؟",
    "أنا أستخدم **Linux** كل يوم، و`ls -la` هو **أمر** مفيد!",
    "שלום <@1001>! ראית את <#12>? זה **חשוב** מאוד 🎉🎊 (באמת).",
    "Ben said: «مرحبا يا <@1001> كيف الحال» and left 👋",
    "الاجتماع <t:1700000000:R> في ||المكتبة الكبيرة|| مع <@&17> و <:wave:123>",
    "- أول بند 1\n- second item\n10. בוקר טוב 10:30",
    ("هذه رسالة طويلة جدا كتبت لكي تملأ أكثر من سطر واحد في النافذة حتى نرى كيف تنتهي السطور، وفيها 😀 وجه، و"
     "<@1001> اسم، و[رابط مهم](https://example.com)، وكلمات كثيرة أخرى لا معنى لها هنا ولكنها تملأ المكان كما يجب."),
};

void draw_page(App& app, Context& ctx, std::span<const char* const> texts) {
  CentralPanel{.frame = Frame{.inner = Margin::same(16), .fill = palette::current().bg_primary}}.show(ctx, [&](Ui& ui) {
    for (const char* text : texts) {
      draw_markdown(app, ui, Message{.id = {1}, .channel_id = {12}}, text);
      ui.space(10);
    }
  });
}

}

TEST_CASE("markdown blocks: a page of samples") {
  ::testing::Client client;
  emoji::install_images(client.app.ctx());
  for (const char* theme : {"dark", "light"}) {
    palette::apply(palette::for_theme(theme), client.app.ctx());
    const char* folder = std::getenv("PICTURES");
    for (const auto& [name, texts] : {std::pair("markdown", std::span<const char* const>(SAMPLE)), {"mixed", MIXED}}) {
      client.screen.frames(4, [&](Context& ctx) { draw_page(client.app, ctx, texts); });
      CHECK(client.screen.texts().size() >= texts.size());
      if (folder) client.screen.save_picture(fmt::format("{}/{}-{}.png", folder, name, theme));
    }
  }
  palette::set_current(palette::for_theme("dark"));
}

TEST_CASE("markdown blocks: a hidden part shows once it is clicked") {
  ::testing::Client client;
  const auto draw = [&](Context& ctx) {
    CentralPanel{}.show(ctx,
                        [&](Ui& ui) { draw_markdown(client.app, ui, Message{.id = {1}}, "It is ||the butler||."); });
  };
  client.screen.frame(draw);
  CHECK_FALSE(client.screen.painted("the butler"));
  client.screen.click("SPOILER", draw);
  client.screen.frame(draw);
  CHECK(client.screen.painted("the butler"));
}

TEST_CASE("markdown blocks: a mention in a spoiler names nobody until it is clicked") {
  ::testing::Client client;
  const auto draw = [&](Context& ctx) {
    CentralPanel{}.show(ctx, [&](Ui& ui) { draw_markdown(client.app, ui, Message{.id = {1}}, "It is ||<@1001>||."); });
  };
  client.screen.frame(draw);
  CHECK_FALSE(client.screen.painted("@Pebble"));
  client.screen.click("SPOILER", draw);
  client.screen.frame(draw);
  CHECK(client.screen.painted("@Pebble"));
}

TEST_CASE("markdown blocks: marks piled up on a letter end with its line") {
  ::testing::Client client;
  std::string text = "h";
  for (char32_t mark = 0x300; mark < 0x370; ++mark) text += {char(0xC0 | mark >> 6), char(0x80 | (mark & 0x3F))};
  LayerId layer;
  client.screen.frame([&](Context& ctx) {
    CentralPanel{}.show(ctx, [&](Ui& ui) {
      draw_markdown(client.app, ui, Message{.id = {1}}, text);
      layer = ui.layer();
    });
  });
  const auto shapes = client.screen.shapes(layer);
  CHECK(std::ranges::any_of(shapes, [](const auto& shape) { return shape.clip.height() < 50; }));
}

// Compares the order of the sections as they are seen, from the left.
TEST_CASE("markdown blocks: names, pictures and bold words keep their places among words that run from the right") {
  ::testing::Client client;
  const auto draw = [&](Context& ctx) {
    CentralPanel{}.show(ctx, [&](Ui& ui) {
      draw_markdown(client.app, ui, Message{.channel_id = {12}}, "אחת <@1001> **two** <#13> שלוש!");
    });
  };
  client.screen.frame(draw);
  const auto left = [&](std::string_view words) { return client.screen.find(words)->rect.min.x; };
  const std::string_view channel = store::channel_name(client.app.store(), {13});
  CHECK(left(" שלוש!") < left(channel));
  CHECK(left(channel) < left("two"));
  CHECK(left("two") < left("@Pebble"));
  CHECK(left("@Pebble") < left("אחת "));
  client.screen.click("@Pebble", draw);
  CHECK(client.app.state<profile::UserPopout>().user->id == Snowflake{1001});
}

TEST_CASE("markdown blocks: clicks on mentions lead to people and channels") {
  ::testing::Client client;
  const auto draw = [&](Context& ctx) {
    CentralPanel{}.show(ctx,
                        [&](Ui& ui) { draw_markdown(client.app, ui, Message{.channel_id = {12}}, "<@1001> <#13>"); });
  };
  client.screen.frame(draw);
  client.screen.click("@Pebble", draw);
  CHECK(client.app.state<profile::UserPopout>().user->id == Snowflake{1001});
  client.screen.click(store::channel_name(client.app.store(), {13}), draw);
  CHECK(app::place(client.app).channel == Snowflake{13});
}

TEST_CASE("markdown blocks: code and names that no line can hold go on in the next") {
  constexpr float WIDTH = 200;
  const std::string word = "supercalifragilisticexpialidocious_and_more";
  const Message message{.mentions = {{.id = {7}, .username = word}}};
  ::testing::Client client;
  for (const char* text : {"Run `{}` now", "Ask <@7> now"}) {
    INFO(std::string(text));
    const auto draw = [&](Context& ctx) {
      CentralPanel{}.show(ctx, [&](Ui& ui) {
        ui.set_width(WIDTH);
        draw_markdown(client.app, ui, message, fmt::format(fmt::runtime(text), word));
      });
    };
    client.screen.frame(draw);
    std::string seen;
    for (const auto& part : client.screen.texts()) {
      CHECK(part.rect.max.x <= client.screen.texts().front().rect.min.x + WIDTH);
      seen += part.text;
    }
    CHECK(seen.contains(word));
  }
  client.screen.click("@" + word, [&](Context& ctx) {
    CentralPanel{}.show(ctx, [&](Ui& ui) {
      ui.set_width(WIDTH);
      draw_markdown(client.app, ui, message, "<@7>");
    });
  });
  CHECK(client.app.state<profile::UserPopout>().user->id == Snowflake{7});
}

TEST_CASE("markdown blocks: long numbers of a list have room, and don't move the items of others") {
  ::testing::Client client;
  const auto left_of = [&](const char* text) {
    client.screen.frames(
        2, [&](Context& ctx) { CentralPanel{}.show(ctx, [&](Ui& ui) { draw_markdown(client.app, ui, {}, text); }); });
    return client.screen.find("here")->rect.min.x;
  };
  const float usual = left_of("1. here");
  CHECK(left_of("- a\n- b\n- c\n- d\n- e\n- f\n- g\n- h\n- i\n- j\n- here") == usual);
  CHECK(left_of("138. a\n139. here") > usual + 10);
}

TEST_CASE("markdown blocks: a text wraps where it has less room than its natural width") {
  ::testing::Client client;
  for (const char* text : {"plain **and bold** words", "120. a list item", "> see <@1001> in <#13>", "# A heading",
                           "run `ls -la` <t:1700000000:D>", "-# small ||and hidden `code`||"}) {
    INFO(std::string(text));
    const auto wraps_at = [&](float width) {
      bool wraps = false;
      client.screen.frames(2, [&](Context& ctx) {
        CentralPanel{}.show(ctx, [&](Ui& ui) {
          ui.set_width(markdown_width(client.app, ui, {.channel_id = {12}}, text) + width);
          wraps = draw_markdown(client.app, ui, {.channel_id = {12}}, text).wrapped;
        });
      });
      return wraps;
    };
    CHECK_FALSE(wraps_at(1));
    CHECK(wraps_at(-4));
  }
}

TEST_CASE("markdown blocks: the edited marker needs a line to stand behind") {
  ::testing::Client client;
  struct Case {
    const char* text;
    bool is_missing;
  };
  for (const auto& [text, is_missing] : {Case{"a\nb", false}, {"a\n```b```", true}, {"a\n\n", true}})
    client.screen.frame([&](Context& ctx) {
      CentralPanel{}.show(ctx, [&](Ui& ui) {
        CHECK(draw_markdown(client.app, ui, {}, text, {.is_edited = true}).marker_is_missing == is_missing);
      });
    });
}

TEST_CASE("markdown blocks: an invite link without its code still leads to its server") {
  ::testing::Client client;
  const prefs::Applied before = prefs::applied();
  prefs::set_applied({.streamer = {.streamer_mode = true}});
  std::string opened;
  const auto draw = [&](Context& ctx) {
    CentralPanel{}.show(ctx, [&](Ui& ui) {
      draw_markdown(client.app, ui, {},
                    "https://discord.gg/aB-3 discord.gg/aB-3 `discord.gg/aB-3`\n```discord.gg/aB-3```");
    });
    if (const auto link = std::exchange(ctx.output().open_url, {})) opened = link->url;
  };
  client.screen.frame(draw);
  client.screen.click("https://discord.gg/•••", draw);
  CHECK(opened == "https://discord.gg/aB-3");
  client.screen.frames(60, draw);  // until the tooltip shows
  for (const auto& part : client.screen.texts()) CHECK_FALSE(part.text.contains("aB-3"));
  prefs::set_applied(before);
}

TEST_CASE("markdown: names in place of mentions, invites without codes") {
  const Message message{.mentions = {{.id = {7}, .username = "ada"}}};
  CHECK(app::mentions_to_plain_text(store::Store(), message, "a < b <@7> <@!8> <@&5> <a:dance:3> <t:x> <@x> <") ==
        "a < b @ada @unknown-user @deleted-role :dance: <t:x> <@x> <");
  CHECK(app::mentions_to_plain_text(store::Store(), message, "שלום <@7>") == "שלום \u2068@ada\u2069");
  const prefs::Applied before = prefs::applied();
  prefs::set_applied({.streamer = {.streamer_mode = true}});
  CHECK(app::mentions_to_plain_text(store::Store(), message,
                                    "<@7>: https://discord.gg/aB-3! and discord.com/invite/ x") ==
        "@ada: https://discord.gg/•••! and discord.com/invite/ x");
  prefs::set_applied(before);
}
