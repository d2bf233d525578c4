#include <algorithm>
#include <cstdlib>

#include <doctest/doctest.h>
#include <fmt/format.h>

#include "app/account/account_switch.h"
#include "app/messages/drafts.h"
#include "app/navigation.h"
#include "app/settings/plugins.h"
#include "discord/model/flags.h"
#include "discord/testing/edits.h"
#include "discord/testing/posts.h"
#include "store/channels.h"
#include "store/messages.h"
#include "testing/made_clock.h"
#include "testing/signed_in.h"
#include "ui/composer/uploads.h"
#include "ui/forum/feed.h"
#include "ui/forum/post_bar.h"
#include "ui/forum/post_card.h"
#include "ui/widgets/names.h"

namespace {

using namespace ui;
using discord::testing::Fault, discord::testing::KITCHEN, discord::testing::QUESTIONS;
using json::object;
using Names = std::vector<std::string>;

const std::string SEARCH = "/channels/113/threads/search";
const std::string RULES = "Before you ask", KNIFE = "Which knife to buy first?", LOAF = "My sourdough stays flat",
                  CAKE = "Butter or oil in a carrot cake? 🥕";

struct Forum {
  ::testing::Server server;

  static void open(::testing::SignedIn& client, Snowflake forum = QUESTIONS) {
    app::open_channel(client.app, forum);
    client.shows("");
  }

  static Names listed(::testing::SignedIn& client) {
    client.shows("");
    Names names;
    for (const Channel* post : forum::listed_posts(client.app.store(), client.app.state<forum::Feed>()))
      names.push_back(post->name);
    return names;
  }

  static void picture(::testing::SignedIn& client, const char* name) {
    if (const char* folder = std::getenv("PICTURES")) client.save_picture(fmt::format("{}/forum-{}.png", folder, name));
  }

  discord::testing::Channel& add_post(const std::string& name, bool is_archived = false) {
    return discord::testing::add_post(
        server.world, server.channel(QUESTIONS), server.person("dan"),
        object({{"name", name}, {"thread_metadata", object({{"archived", is_archived}, {"locked", false}})}}),
        object({{"content", "About  " + name + "\nand more"}}));
  }

  Snowflake add_forum(const json::Value& fields) {
    const json::Value usual = object({{"type", int(ChannelType::Forum)}, {"name", "ideas"}});
    const Snowflake id = add_channel(server.world, server.guild(KITCHEN), discord::testing::merged(usual, fields)).id;
    server.settle();
    return id;
  }
};

}

TEST_CASE_FIXTURE(Forum, "a forum lists its posts, follows the gateway, and a click opens one") {
  ::testing::SignedIn ben{server, "ben"};
  open(ben);
  picture(ben, "list");
  CHECK(listed(ben) == Names{RULES, LOAF, CAKE, KNIFE});
  CHECK(ben.shows("I have room for exactly one."));
  CHECK(ben.shows(">30d ago"));

  add_post("Salt");
  CHECK(listed(ben) == Names{RULES, "Salt", LOAF, CAKE, KNIFE});

  // A reply makes an archived post active again. It is then listed among the active ones only.
  const Snowflake knife = ben.app.state<forum::Feed>().archived.posts.at(0);
  change_channel(server.world, server.channel(knife), object({{"thread_metadata", object({{"archived", false}})}}));
  post_message(server.world, server.channel(knife), server.person("ana"), object({{"content", "A long one."}}));
  CHECK(listed(ben) == Names{RULES, KNIFE, "Salt", LOAF, CAKE});

  ben.click(KNIFE);
  CHECK(app::place(ben.app).channel == knife);
  CHECK(ben.shows("A long one."));
  const size_t searches = server.seen(SEARCH).size();
  open(ben);
  CHECK(server.seen(SEARCH).size() == searches);
}

TEST_CASE_FIXTURE(Forum, "what the gateway tells of posts counts more than answers that are still on their way") {
  using discord::testing::Fate, discord::testing::Seen;
  ::testing::SignedIn ben{server, "ben"};
  const auto post = [&](std::string_view name) -> discord::testing::Channel& {
    return std::ranges::find(server.world.channels, name,
                             [](auto& entry) { return entry.second.record["name"].text(); })
        ->second;
  };
  // The active posts are searched for at once, the archived ones only after all events have arrived.
  server.weather = [](const Seen& seen) {
    if (seen.path.contains("archived=false")) return Fate::LateAnswer;
    return seen.path.contains("archived=true") ? Fate::LateRequest : Fate::Fine;
  };
  open(ben);
  const Snowflake loaf = post(LOAF).id;
  server.ask("ben", "PATCH", fmt::format("/channels/{0}/messages/{0}", loaf.value), object({{"content", "It rose."}}));
  remove_channel(server.world, post(CAKE));
  change_channel(server.world, post(KNIFE), object({{"thread_metadata", object({{"archived", false}})}}));
  server.settle();
  server.weather = {};
  server.release();
  CHECK(listed(ben) == Names{RULES, LOAF, KNIFE});
  CHECK(ben.shows("It rose."));
  CHECK(ben.shows("I have room for exactly one."));
}

TEST_CASE_FIXTURE(Forum, "who was away from the server finds a forum's archived posts again") {
  const Snowflake id = server.person("ben").id;
  change_member(server.world, server.guild(KITCHEN), id, object({{"joined_at", "2020-01-01T00:00:00+00:00"}}));
  ::testing::SignedIn ben{server, "ben"};
  open(ben);
  const Names before = listed(ben);
  remove_member(server.world, server.guild(KITCHEN), id);
  server.settle();
  add_member(server.world, server.guild(KITCHEN), id);
  server.settle();
  open(ben);
  CHECK(listed(ben) == before);
}

TEST_CASE("a forum's posts stay while a new session asks for them, and those that were deleted go then") {
  using discord::testing::Fate, discord::testing::Seen;
  ::testing::MadeClock clock;
  Forum forum;
  ::testing::SignedIn ben{forum.server, "ben"};
  Forum::open(ben);
  const Names before = Forum::listed(ben);
  forum.server.gateway.forget();
  forum.server.gateway.drop({});
  remove_channel(forum.server.world, forum.server.channel(ben.app.state<forum::Feed>().archived.posts.at(0)));
  forum.server.weather = [](const Seen& seen) {
    return seen.path.starts_with(SEARCH) ? Fate::LateRequest : Fate::Fine;
  };
  for (int second = 0; second < 10; ++second) {
    clock.pass(std::chrono::seconds(1));
    forum.server.settle();
    CHECK(Forum::listed(ben) == before);
    CHECK(ben.shows("I have room for exactly one."));
  }
  forum.server.weather = {};
  forum.server.release();
  CHECK(Forum::listed(ben) == Names{RULES, LOAF, CAKE});
}

TEST_CASE_FIXTURE(Forum, "a post counts the replies that arrive") {
  ::testing::SignedIn ben{server, "ben"};
  open(ben);
  discord::testing::Channel& post = add_post("Salt");
  for (int i = 0; i < 7; ++i) post_message(server.world, post, server.person("ana"), object({{"content", "More"}}));
  CHECK(ben.shows("7"));
}

TEST_CASE_FIXTURE(Forum, "a post is found and opened by keyboard, and the list is where it was afterwards") {
  for (int i = 0; i < 20; ++i) add_post(fmt::format("Post {}", i));
  ::testing::SignedIn ben{server, "ben"};
  open(ben);
  const auto has_focus = [&](const char* name) {
    const WidgetNode* card = ben.screen.find(name);
    return card && ben.app.ctx().has_focus(card->id);
  };
  for (int i = 0; i < 18 && !has_focus("Post 9"); ++i) {
    ben.key(Key::Tab);
    ben.screen.advance(1);
    server.settle();
  }
  ben.key(Key::Enter);
  CHECK(store::channel(ben.app.store(), *app::place(ben.app).channel)->name == "Post 9");
  open(ben);
  ben.screen.advance(1);
  CHECK(ben.shows("About Post 9 and more"));
  CHECK(has_focus("Post 9"));

  ben.click("Post 9");
  open(ben);
  ben.screen.advance(1);
  CHECK(ben.shows("About Post 9 and more"));
}

TEST_CASE_FIXTURE(Forum, "who reads further down a forum sees no card move, until its beginning shows again") {
  for (int i = 0; i < 20; ++i) add_post(fmt::format("Post {}", i));
  ::testing::SignedIn ben{server, "ben"};
  open(ben);
  ben.screen.move({700, 500});
  const auto turn_wheel = [&](float by) {
    ben.screen.wheel({0, by});
    ben.screen.advance(1);
    server.settle();
  };
  const auto top_of = [&](const char* name) {
    const WidgetNode* card = ben.screen.find(name);
    return card ? card->rect.min.y : -1;
  };
  turn_wheel(-1000);
  const float before = top_of("Post 9");
  REQUIRE(before > 0);
  add_post("Salt");
  post_message(server.world, server.channel(add_post("Pepper").id), server.person("dan"), object({{"content", "No"}}));
  server.settle();
  CHECK(top_of("Post 9") == before);
  CHECK(listed(ben)[1] == "Pepper");
  turn_wheel(100'000);
  CHECK(ben.screen.find("Pepper"));
  CHECK(ben.screen.find("Salt"));

  turn_wheel(-1000);
  ben.type("Rye");
  CHECK(forum::searched_name(ben.app, QUESTIONS) == "Rye");
  CHECK(ben.screen.find("Sort & View"));
}

TEST_CASE_FIXTURE(Forum, "whoever may not read older messages isn't told that posts have lost their first one") {
  const auto denied = object({{"id", KITCHEN}, {"type", 0}, {"allow", "0"}, {"deny", "65536"}});
  change_channel(server.world, server.channel(QUESTIONS), object({{"permission_overwrites", json::list({denied})}}));
  ::testing::SignedIn ben{server, "ben"};
  open(ben);
  CHECK(ben.shows(LOAF));
  CHECK_FALSE(ben.shows("Original message was deleted"));
}

TEST_CASE_FIXTURE(Forum, "where the post that one writes in is deleted, the rest of the sentence searches nothing") {
  ::testing::SignedIn ben{server, "ben"};
  const Snowflake post = add_post("Bread").id;
  server.settle();
  open(ben, post);
  ben.type("Try");
  CHECK(app::draft(ben.app, post).text == "Try");
  remove_channel(server.world, server.channel(post));
  server.settle();
  CHECK(app::place(ben.app).channel == QUESTIONS);
  ben.type(" rye");
  CHECK(forum::searched_name(ben.app, QUESTIONS).empty());
  ben.key(Key::Tab);
  ben.type("oats");
  CHECK(forum::searched_name(ben.app, QUESTIONS) == "oats");
}

TEST_CASE_FIXTURE(Forum, "Escape in the message search leaves a new post alone") {
  ::testing::SignedIn ben{server, "ben"};
  open(ben);
  ben.type("Rye");
  ben.key(Key::Enter);
  ben.type("How much water?");
  ben.click("Search Kitchen Table");
  ben.key(Key::Escape);
  CHECK(ben.shows("How much water?"));
}

TEST_CASE_FIXTURE(Forum, "opening a forum marks it as read") {
  const Snowflake newest = add_post("Salt").id;
  server.channel(QUESTIONS).record.set("last_message_id", newest);
  ::testing::SignedIn ben{server, "ben"};
  open(ben);
  CHECK(server.until([&] { return server.person("ben").last_read[QUESTIONS] == newest; }));
}

TEST_CASE_FIXTURE(Forum, "tags and the order are asked of the service, the gallery is not") {
  ::testing::SignedIn ben{server, "ben"};
  open(ben);
  const auto choose = [&](const char* option) {
    ben.click("Sort & View");
    picture(ben, "sort");
    ben.click(option);
  };
  choose("Gallery");
  picture(ben, "gallery");
  CHECK(server.seen(SEARCH).size() == 2);
  choose("Date Posted");
  CHECK(listed(ben) == Names{RULES, CAKE, LOAF, KNIFE});

  ben.click("Baking");
  ben.click("Solved");
  CHECK(listed(ben) == Names{CAKE, LOAF});
  choose("Match All");
  CHECK(listed(ben) == Names{LOAF});

  ben.click("See all tags");
  picture(ben, "tags");
  ben.click("Clear all");
  ben.key(Key::Escape);
  CHECK(!ben.screen.find("Clear all"));
  choose("Reset to default");
  CHECK(listed(ben) == Names{RULES, LOAF, CAKE, KNIFE});
}

TEST_CASE_FIXTURE(Forum, "a media channel is always a gallery, and tells while it is being indexed") {
  ::testing::SignedIn ben{server, "ben"};
  const Snowflake media = add_forum(object({{"type", int(ChannelType::Media)}}));
  discord::testing::add_post(server.world, server.channel(media), server.person("dan"), object({{"name", "Crumb"}}),
                             {});
  server.fault(fmt::format("/channels/{}/threads/search?archived=true", media.value),
               {.status = 202, .message = "Not indexed yet"});
  open(ben, media);
  picture(ben, "media");
  CHECK(ben.shows("Couldn't load the posts: Not indexed yet"));
  CHECK(ben.screen.find("Crumb")->rect.height() > 200);
  ben.click("Sort & View");
  CHECK(!ben.shows("View as"));
}

TEST_CASE_FIXTURE(Forum, "an answer to an earlier filter is dropped") {
  ::testing::SignedIn ben{server, "ben"};
  server.fault(SEARCH + "?archived=true", {.kind = Fault::Stall});
  open(ben);
  CHECK(ben.shows("Loading posts…"));
  ben.click("Solved");
  server.release();
  CHECK(listed(ben) == Names{LOAF});
}

TEST_CASE_FIXTURE(Forum, "posts are searched by name once typing pauses") {
  ::testing::SignedIn ben{server, "ben"};
  open(ben);
  ben.click("Search or create a post…");
  ben.type("which");
  ben.type(" kni");
  CHECK(ben.shows("Searching…"));
  ben.screen.advance(0.3);
  CHECK(listed(ben) == Names{KNIFE});
  REQUIRE(server.seen(SEARCH + "?name=").size() == 1);
  CHECK(server.seen(SEARCH + "?name=")[0].path == SEARCH + "?name=which+kni&tag_setting=match_some");
  ben.type("x");
  ben.screen.advance(0.3);
  CHECK(ben.shows("No posts match."));
}

TEST_CASE_FIXTURE(Forum, "posts that can't be loaded are told, and can be tried again") {
  ::testing::SignedIn ben{server, "ben"};
  server.fault(SEARCH + "?archived=true", {.status = 400});
  open(ben);
  picture(ben, "failed");
  CHECK(listed(ben).size() == 3);
  ben.click("Try again");
  CHECK(listed(ben).size() == 4);
}

TEST_CASE_FIXTURE(Forum, "a forum whose active posts can't be read isn't called empty") {
  ::testing::SignedIn ben{server, "ben"};
  const Snowflake ideas = add_forum({});
  server.fault(fmt::format("/channels/{}/threads/search?archived=false", ideas.value), {.status = 503});
  open(ben, ideas);
  CHECK(ben.shows("Couldn't load the posts"));
  ben.click("Try again");
  CHECK(ben.shows("There are no posts here yet."));
}

TEST_CASE_FIXTURE(Forum, "a page that fails costs only itself, and the list stays while it is loaded anew") {
  for (int i = 0; i < 30; ++i) add_post(fmt::format("Post {}", i), true);
  ::testing::SignedIn ben{server, "ben"};
  server.fault(SEARCH +
                   "?archived=true&sort_by=last_message_time&sort_order=desc&limit=25&tag_setting=match_some&offset=25",
               {.status = 503});
  open(ben);
  ben.screen.move({700, 500});
  for (int turn = 0; turn < 2; ++turn) {
    ben.screen.wheel({0, -100'000});
    ben.screen.advance(1);
    REQUIRE(ben.shows("Couldn't load the posts"));
  }
  CHECK(listed(ben).size() == 3 + 25);
  const size_t asked = server.seen(SEARCH).size();
  ben.click("Try again");
  CHECK(listed(ben).size() == 3 + 31);
  CHECK(server.seen(SEARCH).size() == asked + 1);

  // The user is away for so long that the answers have been dropped meanwhile.
  open(ben, discord::testing::GENERAL);
  ben.screen.advance(6 * 60);
  ben.click("Pinned Messages");
  ben.key(Key::Escape);
  server.fault(SEARCH, {.kind = Fault::Stall, .times = 2});
  open(ben);
  CHECK(listed(ben).size() == 3 + 31);
  CHECK(server.seen(SEARCH).size() > asked + 1);
  server.release();
  CHECK(listed(ben).size() == 3 + 31);
}

TEST_CASE_FIXTURE(Forum, "a long forum makes only the cards in sight, and loads archived posts when its end shows") {
  for (int i = 0; i < 260; ++i) add_post(fmt::format("Post {}", i), i < 30);
  ::testing::SignedIn ben{server, "ben"};
  open(ben);
  CHECK(server.seen(SEARCH + "?archived=false").size() == 8);
  CHECK(listed(ben).size() == 233 + 25);
  CHECK(ben.shows("About Post 259 and more"));
  CHECK(!ben.screen.find("Post 245"));

  SUBCASE("by the wheel") {
    ben.screen.move({700, 500});
    for (int turn = 0; turn < 3; ++turn) {
      ben.screen.wheel({0, -100'000});
      ben.screen.advance(1);
      for (int i = 0; i < 10; ++i) server.settle();
    }
    CHECK(listed(ben).size() == 233 + 31);
    CHECK(ben.shows(KNIFE));
  }
  SUBCASE("by Tab") {
    ben.app.ctx().request_focus(ben.screen.find("Post 259")->id);
    for (int i = 0; i < 19; ++i) {
      ben.screen.advance(1);
      server.settle();
      ben.key(Key::Tab);
    }
    ben.key(Key::Enter);
    CHECK(store::channel(ben.app.store(), *app::place(ben.app).channel)->name == "Post 240");
  }
}

TEST_CASE_FIXTURE(Forum, "a new post needs its tag, survives a refusal with its file, and opens") {
  change_channel(server.world, server.channel(QUESTIONS), object({{"flags", channel_flag::POST_NEEDS_TAG}}));
  ::testing::SignedIn ben{server, "ben"};
  open(ben);
  ben.click("Search or create a post…");
  ben.type(" Rye ");
  ben.key(Key::Enter);
  ben.type("How much water, @dan? ");
  composer::attach(ben.app, QUESTIONS, {{"dough.txt", std::make_shared<const std::string>("wet")}});
  CHECK(ben.shows("Posts here need at least one tag."));
  picture(ben, "composer");
  ben.click("Post");
  CHECK(server.seen("/channels/113/attachments").empty());

  const auto pills = [&](const char* tag) { return std::ranges::count(ben.screen.widgets(), tag, &WidgetNode::label); };
  CHECK(pills("Solved") == pills("Baking") - 1);  // moderated
  const auto widgets = ben.screen.widgets();
  ben.app.ctx().request_focus(std::ranges::find(widgets, "Baking", &WidgetNode::label)->id);
  server.settle();
  ben.key(Key::Space);

  server.fault("/channels/113/threads", {.status = 403, .code = 50013, .method = "POST"});
  ben.click("Post");
  CHECK(app::place(ben.app).channel == QUESTIONS);
  CHECK(ben.shows("dough.txt"));
  ben.click("Post");
  const discord::testing::Channel& post = server.channel(*app::place(ben.app).channel);
  CHECK(post.record["name"].text() == "Rye");
  CHECK(post.record["applied_tags"].items().size() == 1);
  REQUIRE(post.messages.size() == 1);
  CHECK(post.messages[0]["content"].text() == "How much water, <@" + to_string(server.person("dan").id) + ">?");
  CHECK(post.messages[0]["attachments"].items()[0]["size"].integer() == 3);
  open(ben);
  CHECK(ben.shows("Search or create a post…"));
}

TEST_CASE_FIXTURE(Forum, "plug-ins change a post's first message and its files as they do any other") {
  ::testing::SignedIn ben{server, "ben"};
  for (const plindor::Plugin* plugin : {&plindor::plugins::ANONYMISE_FILE_NAMES, &plindor::plugins::CLEAR_URLS,
                                        &plindor::plugins::SILENT_MESSAGE_TOGGLE})
    app::plugin_host(ben.app).entries.push_back(
        {.plugin = plugin, .settings = {plugin->settings, {}}, .enabled = true});
  open(ben);
  ben.type("Rye");
  ben.key(Key::Enter);
  ben.type("https://example.com/a?utm_source=me&x=1");
  composer::attach(ben.app, QUESTIONS, {{"Ben Silva, Rua Augusta 12.txt", std::make_shared<const std::string>("wet")}});
  ben.click("Post");
  const discord::testing::Channel& post = server.channel(*app::place(ben.app).channel);
  REQUIRE(post.messages.size() == 1);
  CHECK(post.messages[0]["content"].text() == "https://example.com/a?x=1");
  CHECK_FALSE(post.messages[0]["attachments"].items()[0]["filename"].text().contains("Silva"));
  CHECK(server.seen("/channels/113/threads").back().body.contains("\"flags\":4096"));
}

TEST_CASE_FIXTURE(Forum, "a post that is too long stays whole, and one reads why") {
  ::testing::SignedIn ana{server, "ana"};
  open(ana);
  ana.type("Rice");
  ana.key(Key::Enter);
  toolkit::event::Paste paste;
  paste.text = std::string(2001, 'x');
  ana.screen.event(paste);
  ana.click("Post");
  CHECK(ana.shows("Your message is too long."));
  CHECK(app::draft(ana.app, QUESTIONS).thread.message == paste.text);
}

TEST_CASE_FIXTURE(Forum, "a picture that is pasted behind a post on its way goes where the words beside it go") {
  ::testing::SignedIn ben{server, "ben"};
  open(ben);
  ben.type("Rice");
  ben.key(Key::Enter);
  ben.type("How long?");
  server.fault("/channels/113/threads", {.kind = Fault::Stall});
  ben.click("Post");
  ben.type("Like this");
  const auto picture = std::make_shared<const std::string>("a picture");
  ben.screen.event(toolkit::event::Paste{.files = {{.name = "image.png", .bytes = picture}}});
  ben.settle();
  server.release();
  server.settle();
  const Snowflake post = *app::place(ben.app).channel;
  REQUIRE(app::draft(ben.app, post).text == "Like this");
  CHECK(composer::has_uploads(ben.app, post));
  CHECK_FALSE(composer::has_uploads(ben.app, QUESTIONS));
}

TEST_CASE_FIXTURE(Forum, "half a post goes on where it ended, whatever was opened meanwhile") {
  ::testing::SignedIn ben{server, "ben"};
  open(ben);
  ben.type("Rice");
  ben.key(Key::Enter);
  ben.type("How long");
  CHECK(listed(ben).size() == 4);  // the title isn't a search
  open(ben, discord::testing::GENERAL);
  open(ben);
  ben.type(" does it keep?");
  CHECK(ben.shows("How long does it keep?"));
}

TEST_CASE_FIXTURE(Forum, "a post that Escape has closed goes on with the next one, unless that has another title") {
  ::testing::SignedIn ben{server, "ben"};
  open(ben);
  ben.type("Rice");
  ben.key(Key::Enter);
  ben.key(Key::Escape);
  ben.click("New Post");
  ben.type("How long does");
  composer::attach(ben.app, QUESTIONS, {{"rice.txt", std::make_shared<std::string>("basmati")}});
  ben.key(Key::Escape);
  CHECK(forum::searched_name(ben.app, QUESTIONS).empty());
  ben.type("Oats");
  ben.key(Key::Enter);
  CHECK_FALSE(ben.shows("How long does"));
  ben.click("Cancel");
  ben.click("New Post");
  ben.type(" it keep?");
  CHECK(ben.shows("Rice"));
  CHECK(ben.shows("How long does it keep?"));
  CHECK(ben.shows("rice.txt"));
}

TEST_CASE_FIXTURE(Forum, "what was typed behind a post on its way outlasts Escape, and the end of the login") {
  ::testing::SignedIn ben{server, "ben"};
  open(ben);
  ben.type("Rice");
  ben.key(Key::Enter);
  ben.type("How long?");
  server.weather = [](const auto& request) {
    return request.method == "POST" ? discord::testing::Fate::LateAnswer : discord::testing::Fate::Fine;
  };
  ben.click("Post");
  ben.type("Cooked");
  ben.key(Key::Escape);
  server.weather = {};
  server.release();
  server.settle();
  app::session_ended(ben.app, "a test");
  server.settle();
  app::login_with_token(ben.app, server.person("ben").token, server.world.address);
  server.settle();
  open(ben);
  ben.click("New Post");
  CHECK(ben.shows("Cooked"));
}

TEST_CASE_FIXTURE(Forum, "whoever was writing posts in a forum that is deleted can copy them") {
  ::testing::SignedIn ben{server, "ben"};
  open(ben);
  ben.type("Oats");
  ben.key(Key::Enter);
  ben.type("Which ones?");
  ben.key(Key::Escape);
  ben.type("Rice");
  ben.key(Key::Enter);
  ben.type("How long does it keep?");
  remove_channel(server.world, server.channel(QUESTIONS));
  ben.settle();
  CHECK(ben.shows("How long does it keep?"));
  CHECK(ben.shows("Which ones?"));
  ben.click("Copy Text");
  CHECK_FALSE(ben.shows("How long does it keep?"));
}

TEST_CASE_FIXTURE(Forum, "what is typed on a tag goes where New Post has put the cursor") {
  ::testing::SignedIn ben{server, "ben"};
  open(ben);
  ben.type("Rice");
  ben.click("New Post");
  ben.click("Baking");
  ben.type("How long does it keep?");
  CHECK(app::draft(ben.app, QUESTIONS).thread.name == "Rice");
  CHECK(app::draft(ben.app, QUESTIONS).thread.message == "How long does it keep?");
}

TEST_CASE_FIXTURE(Forum,
                  "what is typed while a post is on its way is the next message in it, or stays with a refused one") {
  using namespace discord::testing;
  bool is_refused = false;
  SUBCASE("made") {}
  SUBCASE("refused") {
    is_refused = true;
  }
  ::testing::SignedIn ben{server, "ben"};
  open(ben);
  ben.type("Rice");
  ben.key(Key::Enter);
  ben.type("How long?");
  if (is_refused) server.fault("/channels/113/threads", {.status = 403, .code = 50013, .method = "POST"});
  server.weather = [](const Seen& request) { return request.method == "POST" ? Fate::LateAnswer : Fate::Fine; };
  ben.click("Post");
  REQUIRE(ben.shows("Posting…"));
  ben.type("Cooked");
  server.release();
  server.settle();
  ben.type(".");
  const Snowflake place = *app::place(ben.app).channel;
  CHECK((place == QUESTIONS) == is_refused);
  const drafts::Draft& draft = app::draft(ben.app, place);
  CHECK((is_refused ? draft.thread.message : draft.text) == (is_refused ? "How long? Cooked." : "Cooked."));
}

TEST_CASE_FIXTURE(Forum, "a post whose answer can't be read is found, and what was typed behind it goes there") {
  ::testing::SignedIn ben{server, "ben"};
  open(ben);
  ben.type("Rice");
  ben.key(Key::Enter);
  ben.type("How long?");
  // The gateway announces the post before it has a message, and the answer comes afterwards.
  server.gateway.mutate = [&](const json::Value& told) {
    const bool is_answer = told["name"] == "Rice" && !server.world.channels.rbegin()->second.messages.empty();
    return is_answer ? object({}) : told;
  };
  server.fault("/channels/113/threads", {.kind = Fault::Stall, .method = "POST"});
  ben.click("Post");
  ben.type("Cooked");
  server.release();
  ben.settle();
  const Snowflake post = server.world.channels.rbegin()->first;
  CHECK(app::place(ben.app).channel == post);
  CHECK(app::draft(ben.app, post).text == "Cooked");
}

TEST_CASE_FIXTURE(Forum, "a post that one writes loses a deleted tag, and can't be sent without the right") {
  ::testing::SignedIn ben{server, "ben"};
  open(ben);
  ben.type("Rice");
  ben.key(Key::Enter);
  ben.type("How long?");
  ben.click("Baking");
  REQUIRE(app::draft(ben.app, QUESTIONS).thread.tags.size() == 1);
  const json::Value silent = object({{"id", KITCHEN}, {"type", 0}, {"allow", "0"}, {"deny", "2048"}});
  change_channel(server.world, server.channel(QUESTIONS),
                 object({{"available_tags", json::list()}, {"permission_overwrites", json::list({silent})}}));
  CHECK(ben.shows("You do not have permission to send messages in this channel."));
  CHECK(app::draft(ben.app, QUESTIONS).thread.tags.empty());
  ben.click("Post");
  CHECK_FALSE(std::ranges::count(server.seen("/channels/113/threads"), "POST", &discord::testing::Seen::method));
  CHECK(ben.shows("How long?"));
}

TEST_CASE_FIXTURE(Forum, "in a locked post only moderators write") {
  const std::string refusal = "You do not have permission to send messages in this channel.";
  ::testing::SignedIn ana{server, "ana"}, ben{server, "ben"};
  for (::testing::SignedIn* client : {&ana, &ben}) {
    open(*client);
    client->click(RULES);
  }
  CHECK_FALSE(ana.shows(refusal));
  CHECK(ben.shows(refusal));
}

TEST_CASE_FIXTURE(Forum, "the answer to a closed post leaves the next one alone, and a refused one can be taken up") {
  using namespace discord::testing;
  bool is_refused = false;
  SUBCASE("made") {}
  SUBCASE("refused") {
    is_refused = true;
  }
  ::testing::SignedIn ben{server, "ben"};
  open(ben);
  ben.click("New Post");
  ben.type("First");
  ben.key(Key::Enter);
  ben.type("Hello");
  if (is_refused) server.fault("/channels/113/threads", {.status = 403, .code = 50013, .method = "POST"});
  server.weather = [](const Seen& request) { return request.method == "POST" ? Fate::LateAnswer : Fate::Fine; };
  ben.click("Post");
  CHECK(ben.shows("Posting…"));
  ben.key(Key::Escape);
  ben.click("New Post");
  ben.type("Second");
  server.release();
  CHECK(ben.shows("Second"));
  CHECK(app::place(ben.app).channel == QUESTIONS);
  ben.click("Cancel");
  ben.click("New Post");
  CHECK(app::draft(ben.app, QUESTIONS).thread.message == (is_refused ? "Hello" : ""));
}

TEST_CASE_FIXTURE(Forum, "a new forum shows its managers a checklist, which goes a minute after all is done") {
  ::testing::SignedIn ana{server, "ana"}, ben{server, "ben"};
  const json::Value send = discord::testing::permission_bits({SEND_MESSAGES});
  const Snowflake ideas = add_forum(
      object({{"topic", "Be kind"},
              {"permission_overwrites", json::list({object({{"id", KITCHEN}, {"deny", send}}),
                                                    object({{"id", discord::testing::COOKS}, {"allow", send}})})}}));
  open(ben, ideas);
  CHECK(ben.shows("There are no posts here yet."));
  CHECK(ben.shows("Search posts…"));
  CHECK(!ben.shows("Get Started"));
  open(ana, ideas);
  picture(ana, "checklist");
  CHECK(ana.shows("(1 of 5 Completed)"));
  CHECK(ana.shows("Cooks"));
  CHECK(!ana.shows("Guests"));
  ana.click("Set recommended permissions");
  CHECK(ana.shows("Overview"));
  ana.key(Key::Escape);

  change_channel(server.world, server.channel(ideas),
                 object({{"permission_overwrites", json::list()},
                         {"available_tags", json::list({object({{"name", "New"}, {"emoji_name", "🌱"}})})},
                         {"default_reaction_emoji", object({{"emoji_name", "👍"}})}}));
  discord::testing::add_post(server.world, server.channel(ideas), server.person("ana"), object({{"name", "Hello"}}),
                             {});
  CHECK(ana.shows("(5 of 5 Completed)"));
  ana.click("Collapse");
  CHECK(!ana.shows("Create tags"));
  ana.screen.advance(60);
  CHECK(!ana.shows("Get Started"));
}

TEST_CASE("a card features the forum's reaction, else the first of the most used") {
  const Message message{
      .reactions = {{1, true, {.name = "🔥"}}, {3, false, {.name = "👍"}}, {3, false, {.name = "❤"}}}};
  CHECK(forum::featured_reaction({}, message)->emoji.name == "👍");
  CHECK(!forum::featured_reaction({}, {}));
  CHECK(forum::featured_reaction({.default_reaction_emoji = DefaultReaction{.emoji_name = "🔥"}}, message)->me);
  CHECK(forum::featured_reaction({.default_reaction_emoji = DefaultReaction{Snowflake{7}, "🔥"}}, message)->count == 0);
}

TEST_CASE("a card's thumbnail is the first attached picture, else an embed's") {
  Message message{
      .attachments = {{.filename = "a.txt", .proxy_url = "a"}, {.filename = "b.png", .proxy_url = "b?ex=1"}}};
  message.embeds.resize(2);
  message.embeds[1].thumbnail = {.proxy_url = "c"};
  CHECK(forum::post_thumbnail_url(message, {144}) == "b?ex=1&width=144&height=144");
  message.attachments.pop_back();
  CHECK(forum::post_thumbnail_url(message, {600}) == "c?width=600&height=600");
}

TEST_CASE_FIXTURE(Forum, "a card gives no spoiler away") {
  Message message{.content = "see ||https://a.example||",
                  .attachments = {{.filename = "SPOILER_b.png", .proxy_url = "b"}}};
  message.embeds.resize(1);
  message.embeds[0].url = "https://a.example/";
  message.embeds[0].thumbnail = {.proxy_url = "c"};
  CHECK(forum::post_thumbnail_url(message, {144}).empty());
  CHECK(forum::post_thumbnail_url(message, {144, true}).starts_with("b?"));

  add_post("`a || b || c`: the ||butler|| did it ||");
  ::testing::SignedIn ben{server, "ben"};
  open(ben);
  CHECK(ben.shows("About `a || b || c`: the [SPOILER] did it || and more"));
}
