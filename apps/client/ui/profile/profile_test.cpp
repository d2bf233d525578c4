#include <doctest/doctest.h>

#include "app/profiles.h"
#include "backend/commands/messages.h"
#include "backend/commands/presence.h"
#include "backend/commands/relationships.h"
#include "backend/commands/servers.h"
#include "demo/data/people.h"
#include "demo/data/profiles.h"
#include "store/users.h"
#include "testing/client.h"
#include "ui/main_frame/frame_pieces.h"
#include "ui/profile/full_profile_host.h"
#include "ui/profile/popout_host.h"
#include "ui/widgets/names.h"

namespace ui::profile {
namespace {

namespace commands = backend::commands;
namespace events = backend::events;

constexpr Vec2 AT{300, 60};

struct Profiles {
  testing::Client client;
  app::App& app = client.app;

  UserProfile profile_of(Snowflake user, std::optional<Snowflake> guild) {
    return *demo::build_profile(user, guild).as<UserProfile>();
  }
  const User& known(Snowflake user) { return *store::user(app.store(), user); }

  void open(Snowflake user, std::optional<Snowflake> guild = demo::LOUNGE) {
    toggle_user_popout(app, known(user), guild, AT);
    frames(2);
  }
  void open(UserProfile profile, std::optional<Snowflake> guild = demo::LOUNGE) {
    open(profile.user.id, guild);
    client.receive(events::ProfileLoaded{profile.user.id, guild, std::move(profile)});
    frames(3);
  }
  void frames(int n) {
    client.screen.frames(n, [this](Context& ctx) { draw_frame_pieces(app, ctx); });
  }
  void click(std::string_view label) {
    client.screen.click(label, [this](Context& ctx) { draw_frame_pieces(app, ctx); });
    frames(2);
  }
  bool painted(std::string_view text) { return client.screen.painted(text); }
};

}

TEST_CASE("profile popout: asks for the profile once and tells what it says") {
  Profiles profiles;
  profiles.open(demo::QUILL);
  CHECK(profiles.client.sent<commands::FetchProfile>().guild == demo::LOUNGE);
  CHECK(profiles.painted("Quill"));
  profiles.client.forget_sent();
  profiles.client.receive(
      events::ProfileLoaded{demo::QUILL, demo::LOUNGE, profiles.profile_of(demo::QUILL, demo::LOUNGE)});
  profiles.frames(3);
  CHECK_FALSE(profiles.client.has_sent<commands::FetchProfile>());
  for (const char* text : {"quill", "he/him", "2 Mutual Servers", "Feather"}) CHECK(profiles.painted(text));
}

}
