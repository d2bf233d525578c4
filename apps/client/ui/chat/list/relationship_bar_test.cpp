#include <doctest/doctest.h>

#include "app/navigation.h"
#include "app/people/friend_changes.h"
#include "store/relationships.h"
#include "testing/signed_in.h"

TEST_CASE("a second Enter or click on \"Accept\" doesn't end the friendship") {
  bool by_mouse = false;
  SUBCASE("Enter") {}
  SUBCASE("click") {
    by_mouse = true;
  }
  testing::Server server;
  const auto dan = server.person("dan").id;
  server.ask("dan", "PUT", "/users/@me/relationships/" + to_string(server.person("ana").id));
  const json::Value people = json::object({{"recipients", json::list({dan})}});
  const auto conversation =
      discord::testing::id_of(server.ask("ana", "POST", "/users/@me/channels", people).body["id"]);
  testing::SignedIn ana{server, "ana"};
  app::open_channel(ana.app, conversation);
  ana.settle();
  ana.app.ctx().request_focus(ana.screen.find("Accept")->id);
  if (by_mouse) {
    ana.click("Accept");
    ana.screen.advance(0.3);
    ana.screen.press();
    ana.frame();
    ana.screen.release();
    ana.settle();
  } else {
    for (int press = 0; press < 2; ++press) ana.key(toolkit::Key::Enter);
  }
  CHECK(store::relationship_type(ana.app.store(), dan) == store::RelationshipType::Friend);
  CHECK_FALSE(app::is_ending_friendship(ana.app, dan));
}
