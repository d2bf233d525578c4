#include <filesystem>
#include <fstream>

#include <doctest/doctest.h>

#include "base/json/reader.h"
#include "discord/api/server.h"
#include "discord/model/activity.h"
#include "discord/model/application.h"
#include "discord/model/attachment.h"
#include "discord/model/captcha.h"
#include "discord/model/embed.h"
#include "discord/model/file_upload.h"
#include "discord/model/message.h"
#include "discord/model/outgoing_message.h"
#include "discord/model/profile.h"

namespace discord::model {

TEST_CASE("addresses of pictures and pages") {
  const auto media = [](const std::string& rest) { return "https://cdn.discordapp.com/" + rest; };
  CHECK(avatar_url({.id = {5}, .avatar = "a_1"}, 48) == media("avatars/5/a_1.png?size=48"));
  CHECK(avatar_url({.id = {9ull << 22}, .discriminator = "0"}, 48) == media("embed/avatars/3.png"));
  CHECK(avatar_url({.id = {1}, .discriminator = "0007"}, 48) == media("embed/avatars/2.png"));

  User user{
      .clan = PrimaryGuild{.identity_guild_id = Snowflake{10}, .identity_enabled = true, .tag = "HIVE", .badge = "b"}};
  CHECK(guild_tag(user)->badge_url == media("guild-tag-badges/10/b.png?size=32"));
  user.primary_guild = PrimaryGuild{.identity_guild_id = Snowflake{11}, .identity_enabled = false, .tag = "OLD"};
  CHECK_FALSE(guild_tag(user));  // hides the clan as well
  CHECK_FALSE(server_tag_guild(user));
  user.collectibles = Collectibles{Nameplate{.asset = "nameplates/sea/", .palette = "violet"}};
  CHECK(nameplate_url(user) == media("assets/collectibles/nameplates/sea/static.png"));
  CHECK(nameplate_color(user) == 0x730BC8);

  CHECK(path_segment({.id = Snowflake{5}, .name = "wave"}) == "wave:5");
  CHECK(path_segment({.id = Snowflake{5}}) == "_:5");
  CHECK(path_segment({.name = "✅"}) == "%E2%9C%85");
  CHECK(application_icon_url({.id = {3}, .icon = "i"}) == media("app-icons/3/i.png?size=64"));

  const Activity game{.application_id = Snowflake{3}};
  CHECK(activity_asset_url(game, "77") == media("app-assets/3/77.png?size=160"));
  CHECK(activity_asset_url(game, "mp:external/x/y.png") == "https://media.discordapp.net/external/x/y.png");
  CHECK(activity_asset_url({}, "77").empty());
  CHECK(activity_asset_url(game, "other:77").empty());

  CHECK(web_link({.id = {3}, .channel_id = {2}, .guild_id = Snowflake{1}}) ==
        discord::server::base_url() + "/channels/1/2/3");
  CHECK(web_link({.id = {3}, .channel_id = {2}}) == discord::server::base_url() + "/channels/@me/2/3");
  CHECK(profile_url({.type = "github", .name = "a/../b"}) == "https://github.com/a%2F..%2Fb");
  CHECK(profile_url({.type = "steam", .id = "76", .name = "x"}) == "https://steamcommunity.com/profiles/76");
  CHECK(profile_url({.type = "epicgames", .name = "x"}).empty());
}

TEST_CASE("what an attachment or an embed shows") {
  CHECK(is_image({.filename = "a.txt", .content_type = "image/avif"}));
  CHECK_FALSE(is_image({.filename = "a.png", .content_type = "text/plain"}));
  CHECK(is_image({.filename = "A.JPEG"}));
  CHECK_FALSE(is_image({.filename = "png"}));
  CHECK(gif_source({.image = EmbedMedia{.url = "https://x/a.gif?b=c.png", .proxy_url = "https://p/a.gif"}}) ==
        "https://p/a.gif");
  CHECK(gif_source({.image = EmbedMedia{.url = "https://x/a.png#.gif"}}).empty());
}

TEST_CASE("a profile's colours, banner and games are the server's before the user's") {
  UserProfile profile{.user = {.id = {5}, .banner = "old"}};
  CHECK(banner_url(profile).ends_with("/banners/5/old.png?size=600"));
  profile.user_profile = ProfileMeta{.banner = "a_new", .theme_colors = std::vector<uint32_t>{1, 2}};
  CHECK(banner_url(profile).ends_with("/a_new.gif?size=600"));
  CHECK(theme_colors(profile) == std::pair(1u, 2u));
  profile.guild_member_profile = ProfileMeta{.theme_colors = std::vector<uint32_t>{7}};
  CHECK(theme_colors(profile) == std::pair(7u, 7u));
  profile.widgets = {{{"played_games", {{.game_id = {1}}, {.game_id = {2}}}}},
                     {{"favorite_games", {{.game_id = {2}}, {}}}}};
  CHECK(game_collection_ids(profile) == std::vector<Snowflake>{{2}, {1}});
}

TEST_CASE("votes count up and down, never below nothing") {
  Poll poll;
  apply_vote(poll, 3, true, true);
  apply_vote(poll, 3, true, false);
  CHECK(poll.results->answer_counts[0].count == 2);
  CHECK(poll.results->answer_counts[0].me_voted);
  for (int i = 0; i < 3; ++i) apply_vote(poll, 3, false, true);
  CHECK(poll.results->answer_counts[0].count == 0);
  CHECK_FALSE(poll.results->answer_counts[0].me_voted);
}

TEST_CASE("a refused request may ask for a captcha") {
  const auto asked = [](std::string_view text) { return parse_captcha_request(text); };
  const auto challenge = asked(
      R"(Discord returned 400: {"captcha_sitekey": "a-b_1", "captcha_rqtoken": "", "captcha_service": "turnstile"})");
  CHECK(challenge->sitekey == "a-b_1");
  CHECK(challenge->rqtoken == "");
  CHECK_FALSE(challenge->rqdata);
  CHECK(challenge->service == CaptchaService::Turnstile);
  CHECK(asked(R"({"captcha_sitekey": "k", "captcha_service": 5})")->service == CaptchaService::HCaptcha);
  CHECK_FALSE(asked(R"({"captcha_sitekey": "k", "captcha_service": "other"})"));
  CHECK_FALSE(asked(R"({"captcha_sitekey": "k\"+alert"})"));
  CHECK_FALSE(asked(R"({"captcha_sitekey": "k"} more)"));
  CHECK_FALSE(asked("no body"));
}

TEST_CASE("the body of a new message holds what it has") {
  OutgoingMessage message{.channel_id = {5}, .content = "hi", .nonce = "7"};
  CHECK(json::to_text(to_json(message)) == R"({"content":"hi","nonce":"7","tts":false})");
  message.flags = 4096;
  message.message_reference =
      OutgoingReference{.guild_id = Snowflake{1}, .message_id = {3}, .channel_id = {5}, .type = 1};
  message.allowed_mentions = AllowedMentions{.parse = {"users", "roles"}};
  CHECK(json::to_text(to_json(message)) ==
        R"({"allowed_mentions":{"parse":["users","roles"],"replied_user":false},"content":"hi","flags":4096,)"
        R"("message_reference":{"channel_id":"5","guild_id":"1","message_id":"3","type":1},"nonce":"7","tts":false})");
}

TEST_CASE("a game's cover is an address in one of two places") {
  const auto cover = [](std::string_view text) {
    json::Reader reader(text);
    AppInfo app;
    return read_game_entry(reader, app) ? to_string(app.id) + " " + app.game_cover : "none";
  };
  CHECK(cover(R"({"id": "5", "media": {"cover_url": "u"}})") == "5 u");
  CHECK(cover(R"({"id": 5, "media": {"cover": {"type": "url", "value": "v"}}})") == "5 v");
  CHECK(cover(R"({"id": "5", "media": {"cover": {"type": "hash", "value": "v"}}})") == "5 ");
  CHECK(cover(R"({"id": null})") == "none");
}

TEST_CASE("a file to upload is read when it is sent") {
  const auto path = std::filesystem::temp_directory_path() / "talverno_upload_test";
  std::ofstream(path) << "bytes";
  CHECK(**load_bytes({"a", path}) == "bytes");
  std::filesystem::remove(path);
  CHECK(load_bytes({"a", path}).error().text.contains(path.string()));
  CHECK_FALSE(load_bytes({"a", std::filesystem::temp_directory_path()}));
  CHECK(**load_bytes({"a", std::make_shared<const std::string>("held")}) == "held");
}
}
