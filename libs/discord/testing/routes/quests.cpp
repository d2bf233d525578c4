// Quests and orbs. In the furnished world ana has some of both: a quest in each state.
#include <algorithm>

#include <fmt/format.h>

#include "base/carried.h"
#include "discord/testing/routes.h"

extern "C" const base::CarriedFile carried_demo_flower_mp4;

namespace discord::testing {
namespace {

using json::object, json::list, json::Value;

constexpr int64_t HOUR = 3600, DAY = 24 * HOUR;
constexpr char WATCH_VIDEO[] = "WATCH_VIDEO";

constexpr struct Offer {
  uint64_t id;
  const char *game, *publisher, *scene, *task;
  int seconds;
  int64_t ends_in;
  int orbs;  // 0: the reward is a decoration
} OFFERS[] = {
    {7001, "Harvest Hills", "Windmill Games", "hills", WATCH_VIDEO, 10, 9 * DAY, 350},
    {7002, "Night Watch", "Far Lantern", "night", "PLAY_ON_DESKTOP", 900, 30 * HOUR, 700},
    {7003, "Deep Blue", "Kelp & Co", "sea", "PLAY_ON_DESKTOP", 900, 20 * DAY, 0},
    {7004, "Pocket Reef", "Kelp & Co", "sea", "WATCH_VIDEO_ON_MOBILE", 30, 5 * DAY, 200},
    {7005, "Falling Stars", "Far Lantern", "night", "STREAM_ON_DESKTOP", 600, 3 * DAY, 700},
    {7006, "First Harvest", "Windmill Games", "hills", "PLAY_ON_DESKTOP", 900, -4 * DAY, 700},
};

Value reward_of(const Offer& offer) {
  const auto named = [](const std::string& name, const std::string& with_article) {
    return object({{"name", name}, {"name_with_article", with_article}});
  };
  if (offer.orbs == 0)
    return object({{"type", 3},
                   {"asset", "avatar-decoration-presets/bubbles.png"},
                   {"messages", named("Bubbles Avatar Decoration", "a Bubbles Avatar Decoration")}});
  const std::string orbs = fmt::format("{} Orbs", offer.orbs);
  return object({{"type", 4},
                 {"orb_quantity", offer.orbs},
                 {"premium_orb_quantity", offer.orbs * 6 / 5},
                 {"messages", named(orbs, orbs)}});
}

Value config_of(const Offer& offer) {
  Value task = object({{"type", offer.task}, {"target", offer.seconds}});
  if (offer.task == std::string_view(WATCH_VIDEO))
    task.set("assets", object({{"video", object({{"url", "quests/trailer.mp4"}, {"width", 960}, {"height", 540}})}}));
  return object(
      {{"starts_at", timestamp(-10 * DAY)},
       {"expires_at", timestamp(offer.ends_in)},
       {"application", object({{"id", Snowflake{offer.id}}, {"name", offer.game}, {"link", "https://example.com/"}})},
       {"assets", object({{"hero", fmt::format("scenes/{}.png", offer.scene)},
                          {"logotype_dark", fmt::format("scenes/{}_logo.png", offer.scene)}})},
       {"messages",
        object({{"quest_name", offer.game}, {"game_title", offer.game}, {"game_publisher", offer.publisher}})},
       {"task_config_v2", object({{"join_operator", "or"}, {"tasks", object({{offer.task, task}})}})},
       {"rewards_config", object({{"rewards", list({reward_of(offer)})}})}});
}

// Null: not accepted.
Value& status_of(Person& person, const Offer& offer) {
  return person.documents[fmt::format("quest {}", offer.id)];
}

void set_progress(Value& status, const Offer& offer, double seconds) {
  status.set("progress", object({{offer.task, object({{"value", seconds}})}}));
  if (seconds >= offer.seconds) status.set("completed_at", timestamp());
}

Value new_status() {
  return object({{"enrolled_at", timestamp()}, {"completed_at", nullptr}, {"claimed_at", nullptr}});
}

const Offer& named_offer(const Call& call) {
  const auto offer = std::ranges::find(OFFERS, call.id(0).value, &Offer::id);
  if (offer == std::end(OFFERS)) refuse(404, "404: Not Found");
  return *offer;
}

Answer list_quests(Call& call) {
  Value quests = list();
  for (const Offer& offer : OFFERS)
    quests.push(object({{"id", Snowflake{offer.id}},
                        {"config", config_of(offer)},
                        {"user_status", status_of(*call.me, offer)},
                        {"traffic_metadata_sealed", fmt::format("sealed-{}", offer.id)}}));
  return ok(object({{"quests", std::move(quests)}}));
}

Answer enroll(Call& call) {
  Value& status = status_of(*call.me, named_offer(call));
  if (status.kind() == json::Kind::Null) status = new_status();
  return ok(status);
}

Answer count_video_progress(Call& call) {
  const Offer& offer = named_offer(call);
  Value& status = status_of(*call.me, offer);
  if (status.kind() == json::Kind::Null) refuse(400, "You are not enrolled in this quest.");
  const auto seconds = call.body["timestamp"].number();
  if (!seconds) refuse_field("timestamp", "This field is required");
  set_progress(status, offer, std::max(*seconds, status["progress"][offer.task]["value"].number().value_or(0)));
  return ok(status);
}

Answer orb_balance(Call& call) {
  return ok(object({{"balance", call.me->documents["orbs"].integer().value_or(0)}}));
}

Answer trailer(Call&) {
  return {200, std::string(carried_demo_flower_mp4.text()), "video/mp4"};
}

void furnish_quests(World& world) {
  Person& ana = *world.person_by_name("ana");
  const auto played = [&](const Offer& offer, double seconds) -> Value& {
    Value& status = status_of(ana, offer) = new_status();
    set_progress(status, offer, seconds);
    return status;
  };
  played(OFFERS[2], 540);
  played(OFFERS[4], 600);
  played(OFFERS[5], 900).set("claimed_at", timestamp(-5 * DAY));
  ana.documents["orbs"] = 1450;
}

// clang-format off
constexpr Route ROUTES[] = {
    {"GET", "/quests/@me", list_quests},
    {"POST", "/quests/:/enroll", enroll},
    {"POST", "/quests/:/video-progress", count_video_progress},
    {"GET", "/users/@me/virtual-currency/balance", orb_balance},
    {"GET", "/cdn/quests/trailer.mp4", trailer, true},
};
// clang-format on

}

extern const Subject QUESTS{.routes = ROUTES, .furnish = furnish_quests};

}
