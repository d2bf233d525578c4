#include <doctest/doctest.h>

#include "base/json/value.h"
#include "discord/routes/messages.h"
#include "discord/routes/notification_settings.h"
#include "discord/routes/relationships.h"

using namespace discord::routes;

TEST_CASE("routes: of the notification settings only what changed is sent, a false and a mute without end included") {
  const GuildNotificationChanges changes{.mobile_push = false,
                                         .channels = {{Snowflake{12}, {.mute = Mute{true, -1, ""}}}}};
  CHECK(to_text(*change_guild_notifications({{Snowflake{10}, changes}}).body) ==
        R"({"guilds":{"10":{"channel_overrides":{"12":{"mute_config":{"end_time":null,"selected_time_window":-1},)"
        R"("muted":true}},"mobile_push":false}}})");
}

TEST_CASE("routes: a search names only the filters that are set") {
  CHECK(search_messages({}, {12}, {.content = "a&b", .has = {"link", "file"}, .pinned = false}).path ==
        "/channels/12/messages/search?content=a%26b&has=link&has=file&pinned=false"
        "&sort_by=timestamp&sort_order=desc&offset=0&include_nsfw=true");
}

TEST_CASE("routes: a friend is named as the account's kind has it") {
  constexpr const char* CASES[][2] = {{"bob#4998", R"({"discriminator":"4998","username":"bob"})"},
                                      {"bob", R"({"discriminator":null,"username":"bob"})"},
                                      {"#1234", R"({"discriminator":null,"username":"#1234"})"},
                                      {"bob#49", R"({"discriminator":null,"username":"bob#49"})"}};
  for (const auto& [name, body] : CASES) CHECK(to_text(*add_friend_by_name(name).body) == body);
}
