#include <doctest/doctest.h>

#include "app/pages.h"
#include "app/requests.h"
#include "backend/commands/requests.h"
#include "backend/events/requests.h"
#include "backend/events/session.h"
#include "discord/routes/bans.h"
#include "discord/routes/building.h"
#include "store/guilds.h"
#include "testing/client.h"

namespace {

namespace routes = discord::routes;
using app::App, backend::commands::HttpRequest, discord::model::Snowflake;

constexpr Snowflake GUILD{10}, USER{7};

ApiResult<json::Value> refusal() {
  return std::unexpected(app::ApiError({"Unknown Guild"}, 404, 10004));
}

json::Value one_ban(const char* reason) {
  return json::list({json::object({{"reason", reason}})});
}

struct Requests : testing::Client {
  // The key of the request that was sent since the last call; empty: none was.
  std::string asked() {
    const std::string key = has_sent<HttpRequest>() ? sent<HttpRequest>().key : "";
    forget_sent();
    return key;
  }
  void answer(const std::string& key, ApiResult<json::Value> body) {
    receive(backend::events::RequestDone{key, std::move(body)});
  }
  // A frame that shows the guild's bans.
  app::Loaded<std::vector<discord::model::Ban>> show(Snowflake guild = GUILD) {
    app::Loaded<std::vector<discord::model::Ban>> bans;
    screen.frame([&](toolkit::Context&) { bans = app::load(app, routes::bans(guild)); });
    return bans;
  }
  void show_something_else() {
    screen.frames(2, [](toolkit::Context&) {});
  }
};

}

TEST_CASE_FIXTURE(Requests, "a request is answered once, and never after a change of account") {
  int answers = 0;
  const auto ask = [&] {
    app::request(app, routes::remove_ban(GUILD, USER), [&](App&, ApiResult<void> done) { answers += bool(done); });
    return asked();
  };
  const std::string key = ask();
  answer(key, json::Value());
  answer(key, json::Value());
  CHECK(answers == 1);

  const std::string late = ask();
  app.end(app::Lives::Account);
  answer(late, json::Value());
  CHECK(answers == 1);
}

TEST_CASE_FIXTURE(Requests, "an audit reason goes along unless it is blank") {
  app::request(app, routes::ban(GUILD, USER, 0, " \n"));
  CHECK(sent<HttpRequest>().reason.empty());
  app::request(app, routes::ban(GUILD, USER, 0, " rude "));
  CHECK(sent<HttpRequest>().reason == "rude");
}

TEST_CASE_FIXTURE(Requests, "what a save has changed stands until the gateway has caught up with it") {
  const auto tell = [&](const char* name) {
    const std::string guild = to_text(json::object({{"id", GUILD}, {"name", name}}));
    receive(backend::events::Gateway{discord::gateway::Dispatch{"GUILD_UPDATE", guild}});
    return store::guild(app.store(), GUILD)->name;
  };
  const routes::Route<json::Value> save(routes::Patch, routes::path("/guilds/{}", GUILD), routes::given_fields({}));
  app::request(app, save, [](App& app, const ApiResult<json::Value>& guild, app::AsOf as_of) {
    json::Reader reader(*guild);
    store::apply_guild_update(app.store(), reader, as_of);
  });
  CHECK(tell("older") == "older");
  answer(asked(), json::object({{"id", GUILD}, {"name", "mine"}}));
  CHECK(tell("newer") == "mine");
  answer(sent<backend::commands::CatchUp>().key, json::Value());
  CHECK(store::guild(app.store(), GUILD)->name == "newer");
}

TEST_CASE_FIXTURE(Requests, "a route with a form goes out as a multipart upload") {
  const auto bytes = std::make_shared<const std::string>("picture");
  const discord::http::Form form{{{"name", "wave"}}, "wave.png", "image/png", bytes};
  app::request(app, routes::Route<>(routes::Post, routes::path("/guilds/{}/stickers", GUILD), form));
  const auto upload = sent<backend::commands::MultipartUpload>();
  CHECK(upload.fields == form.fields);
  CHECK(upload.file.name == "wave.png");
  CHECK(upload.file.content_type == "image/png");
}

TEST_CASE_FIXTURE(Requests,
                  "a page is asked for once at a time, and an answer that a change has outrun doesn't count") {
  CHECK_FALSE(show());
  const std::string first = asked();
  show();
  CHECK(asked().empty());
  answer(first, one_ban("first"));
  const auto change = [&] {
    app::reload(app, routes::bans(GUILD, USER));  // any page of the list
    REQUIRE(show());
    return asked();
  };
  const std::string second = change();
  CHECK(change().empty());
  answer(second, one_ban("second"));
  CHECK(show()->front().reason == "first");
  const std::string third = asked();
  change();  // as in a server that never rests
  answer(third, one_ban("third"));
  CHECK(show()->front().reason == "third");
  app::find_loaded(app, routes::bans(GUILD))->clear();
  CHECK(show()->empty());
}

TEST_CASE_FIXTURE(Requests, "a page that changes all the time is asked for once a second") {
  int requests = 0;
  for (int tenth = 0; tenth < 100; ++tenth) {
    screen.advance(0.1);
    app::reload(app, routes::bans(GUILD));
    show();
    if (const std::string key = asked(); !key.empty()) answer(key, one_ban(std::to_string(++requests).c_str()));
  }
  CHECK(requests > 9);
  CHECK(requests < 20);
  CHECK(show()->front().reason == std::to_string(requests));
}

TEST_CASE_FIXTURE(Requests, "two places that show one page ask for it once, whatever either waits for") {
  const auto show_both = [&] {
    screen.frame([&](toolkit::Context&) {
      for (const uint64_t version : {1u, 2u}) app::load(app, routes::bans(GUILD), version);
    });
    return asked();
  };
  for (const char* reason : {"first", "second"}) {
    app::forget(app, routes::bans(GUILD));
    const std::string key = show_both();
    CHECK(show_both().empty());
    answer(key, one_ban(reason));
    CHECK(show_both().empty());
    REQUIRE(app::find_loaded(app, routes::bans(GUILD)));
    CHECK(app::find_loaded(app, routes::bans(GUILD))->front().reason == reason);
  }
}

TEST_CASE_FIXTURE(Requests, "only the answer to the latest question is taken, and what is forgotten shows no more") {
  std::vector<std::string> taken;
  const auto take = [&](App&, std::vector<discord::model::Ban>&& bans, app::AsOf) -> ApiResult<size_t> {
    taken.push_back(bans.front().reason);
    return bans.size();
  };
  const auto count = [&] {
    size_t count = 0;
    screen.frame([&](toolkit::Context&) {
      if (const auto bans = app::load(app, routes::bans(GUILD), take)) count = *bans;
    });
    return count;
  };
  count();
  const std::string older = asked();
  app::forget(app, routes::bans(GUILD));
  count();
  const std::string newer = asked();
  answer(older, one_ban("older"));
  answer(newer, one_ban("newer"));
  CHECK(count() == 1);
  CHECK(taken == std::vector<std::string>{"newer"});
  app::forget(app, routes::bans(GUILD));
  CHECK(count() == 0);
}

TEST_CASE_FIXTURE(Requests, "a page's error keeps status and code, and stays until there is a reason to ask anew") {
  show();
  answer(asked(), refusal());
  REQUIRE(show().error);
  CHECK(show().error->status == 404);
  CHECK(show().error->code == 10004);
  CHECK(asked().empty());

  SUBCASE("Try Again") {
    *show().again = true;
  }
  SUBCASE("opened anew") {
    show_something_else();
  }
  SUBCASE("reconnected") {
    receive(backend::events::Gateway{discord::gateway::Connected{}});
  }
  CHECK_FALSE(show().error);
  CHECK_FALSE(asked().empty());
}

TEST_CASE_FIXTURE(Requests, "a page keeps what it shows when its next request fails, and tries again by itself") {
  show();
  answer(asked(), one_ban("rude"));
  app::reload(app, routes::bans(GUILD));
  show();
  answer(asked(), std::unexpected(app::ApiError({"You are being rate limited."}, 429)));
  REQUIRE(show());
  CHECK(show()->front().reason == "rude");
  CHECK(asked().empty());
  screen.advance(15);
  show();
  answer(asked(), one_ban("sorry"));
  CHECK(show()->front().reason == "sorry");
}

TEST_CASE_FIXTURE(Requests, "a page that nobody has looked at for minutes is dropped") {
  show();
  answer(asked(), one_ban(""));
  show_something_else();
  show(Snowflake{11});
  CHECK(app::find_loaded(app, routes::bans(GUILD)));
  screen.advance(6 * 60);
  show(Snowflake{12});
  CHECK_FALSE(app::find_loaded(app, routes::bans(GUILD)));
}
