#include <doctest/doctest.h>

#include "base/json/parse.h"
#include "base/json/reader.h"
#include "discord/commerce/quests.h"
#include "discord/commerce/shop.h"
#include "discord/commerce/subscriptions.h"

namespace discord::commerce {

TEST_CASE("a quest with its tasks, progress and video") {
  auto list = *json::parse_as<QuestList>(R"({"quests": [{"id": "5", "config": {"id": "5", "expires_at": "2026-01-01",
    "assets": {"hero": "quests/5/hero.jpg", "logotype_dark": "PLACEHOLDER", "game_tile_dark": "tile.png"},
    "application": {"id": "3", "name": "Game"},
    "task_config_v2": {"join_operator": "or", "tasks": {
      "WATCH_VIDEO": {"type": "WATCH_VIDEO", "target": 40, "assets": {"video": {"url": "a.webm"},
                      "video_low_res": {"url": "quests/5/low.mp4", "width": 640, "height": 360}}},
      "STREAM_ON_DESKTOP": {"type": "STREAM_ON_DESKTOP", "target": 900}}}},
    "user_status": {"enrolled_at": "2025-12-01", "progress": {"WATCH_VIDEO": {"value": 10, "event_name": "x"}}}},
    {"id": "6", "user_status": null}], "excluded_quests": []})");
  Quest& quest = list.quests[0];
  CHECK(primary_task(quest)->first == "WATCH_VIDEO");
  CHECK(progress_fraction(quest) == 0.25f);
  CHECK(hero_url(quest) == "https://cdn.discordapp.com/quests/5/hero.jpg");
  CHECK(logotype_url(quest).empty());
  CHECK(reward_picture_url(quest, {}) == "https://cdn.discordapp.com/assets/quests/5/tile.png");
  CHECK(quest_video_url(quest)->url == "https://cdn.discordapp.com/quests/5/low.mp4");
  CHECK(quest_video_url(quest)->seconds == 40);
  CHECK_FALSE(primary_task(list.quests[1]));
  CHECK(progress_fraction(list.quests[1]) == 0);

  quest.config.task_config_v2->tasks.erase("WATCH_VIDEO");
  CHECK(primary_task(quest)->first == "STREAM_ON_DESKTOP");
  CHECK_FALSE(primary_progress(quest));
  CHECK_FALSE(quest_video_url(quest));
}

TEST_CASE("the shop's products show a picture by their kind") {
  const auto shop = *json::parse_as<Shop>(R"({"categories": [{"sku_id": "1", "name": "Sea", "products": [{"sku_id": "2",
    "items": [{"type": 0, "asset": "a"}, {"type": 1, "thumbnailPreviewSrc": "https://t"}, {"type": 2, "asset": "n/"},
              {"type": 3, "asset": "frame"}],
    "prices": {"0": {"country_prices": {"country_code": "US", "prices": [{"amount": 499, "currency": "usd", "exponent": 2}]}}}}]}]})");
  const ShopProduct& product = shop.categories[0].products[0];
  CHECK(image_url(product.items[0]).ends_with("/avatar-decoration-presets/a.png?size=160&passthrough=false"));
  CHECK(image_url(product.items[1]) == "https://t");
  CHECK(image_url(product.items[2]).ends_with("/assets/collectibles/n/static.png"));
  CHECK(image_url(product.items[3]).empty());
  CHECK(product.prices.at("0").country_prices.prices[0].exponent == 2);
  CHECK(json::parse_as<Subscription>(R"({"id": "1", "canceled_at": null, "items": [{"plan_id": "9"}]})")
            ->items[0]
            .plan_id == Snowflake{9});
}

}
