/*
 * Checks the listing and the wording of quests against a fixed time, so that no result depends on
 * the clock. Small helpers build dates relative to that time and a quest with an Orbs reward; the
 * cases then compare the results of the public functions with literal strings. The last case turns
 * to the progress reported along with a quest's video.
 */
#include <doctest/doctest.h>

#include "text/format/local_time.h"
#include "ui/shop/quest_texts.h"

namespace ui::shop {
namespace {

using namespace discord::commerce;

// This moment lies in the middle of November, which the checks for "/11" rely on.
constexpr int64_t NOW = 1'700'000'000'000, MINUTE = 60'000, HOUR = 60 * MINUTE;

std::string in(int64_t ms) {
  return ::format::timestamp_of(NOW + ms);
}

// The usual reward is 350 Orbs. Passing 350 as `with_nitro` too makes a quest that Nitro doesn't
// raise.
Quest orb_quest(const char* task, uint64_t seconds, uint64_t with_nitro = 700) {
  const QuestReward reward{
      .type = ORBS_REWARD, .messages = {"Orbs", "some Orbs"}, .orb_quantity = 350, .premium_orb_quantity = with_nitro};
  return {.config = {.messages = {.game_title = "Chess"},
                     .task_config_v2 = QuestTasks{.tasks = {{task, {.target = seconds}}}},
                     .rewards_config = {.rewards = {reward}}}};
}

}

TEST_CASE("running quests are listed by how far they are, claimed ones apart") {
  // Quests 3 and 7 sit exactly on the borders: one ends now and is left out, the other starts now
  // and is listed. Quest 2 has dates that can't be read, which set no limit, and quest 4 starts a
  // minute too late. Quest 6 has expired but is claimed, so its own tab still shows it.
  const std::vector<Quest> quests{
      {.id = {1}, .user_status = QuestUserStatus{.enrolled_at = "x", .completed_at = "x"}},
      {.id = {2}, .config = {.starts_at = "soon", .expires_at = "never"}},
      {.id = {3}, .config = {.expires_at = in(0)}},
      {.id = {4}, .config = {.starts_at = in(MINUTE)}},
      {.id = {5}, .user_status = QuestUserStatus{.enrolled_at = "x"}},
      {.id = {6}, .config = {.expires_at = in(-HOUR)}, .user_status = QuestUserStatus{.claimed_at = "x"}},
      {.id = {7}, .config = {.starts_at = in(0)}},
  };
  const auto ids = [&](QuestTab tab) {
    std::string digits;
    for (const Quest* quest : listed_quests(quests, tab, NOW)) digits += to_string(quest->id);
    return digits;
  };
  // 5 is enrolled, 2 and 7 are new and keep their given order, and 1 is completed.
  CHECK(ids(QuestTab::Available) == "5271");
  CHECK(ids(QuestTab::Claimed) == "6");
}

TEST_CASE("a quest's last two days are counted in hours") {
  const auto line = [](int64_t left) { return expiry_line({.config = {.expires_at = in(left)}}, NOW); };
  CHECK(line(30 * MINUTE) == "Ends in 1h");
  // 47 hours and 59 minutes are cut down to 47, not rounded up to 48.
  CHECK(line(48 * HOUR - MINUTE) == "Ends in 47h");
  // Exactly 48 hours is the first value that shows a date. Only the end of the text is compared,
  // which leaves the rest of the wording free.
  CHECK(line(48 * HOUR).ends_with("/11"));
  CHECK(line(-2 * HOUR).ends_with("/11"));
  CHECK(expiry_line({}, NOW).empty());
}

TEST_CASE("a card names the task, and the reward that this user gets") {
  // The first case rounds 901 seconds up to 16 minutes and has no Nitro. The second gets the
  // raised amount in both texts. The third has Nitro, but both amounts are 350, so there is no
  // multiplier. The last has neither task nor reward, and shows that the texts still come out,
  // with gaps where names would be.
  const struct {
    Quest quest;
    bool has_nitro;
    std::string title, task, multiplier;
  } CASES[] = {
      {orb_quest("PLAY_ON_DESKTOP", 901), false, "Claim 350 Orbs", "Play Chess for 16 minutes and win some Orbs.", ""},
      {orb_quest("WATCH_VIDEO_ON_MOBILE", 30), true, "Claim 700 Orbs", "Watch the video to win 700 Orbs!", "x2.0"},
      {orb_quest("STREAM_ON_DESKTOP", 900, 350), true, "Claim 350 Orbs",
       "Stream Chess to a friend for 15 minutes and win some Orbs.", ""},
      {Quest{}, true, "Claim ", "Complete the quest in  and win .", ""},
  };
  for (const auto& each : CASES) {
    const RewardTexts texts = reward_texts(each.quest, each.has_nitro);
    CHECK(texts.title == each.title);
    CHECK(texts.task == each.task);
    CHECK(texts.multiplier == each.multiplier);
  }
}

TEST_CASE("time played in the game doesn't count as time of the video") {
  // The quest gets two tasks with different progress, 50 for playing and 5 for the video, so
  // mixing them up would show.
  Quest quest = orb_quest("PLAY_ON_DESKTOP", 900);
  quest.config.task_config_v2->tasks["WATCH_VIDEO"] = {.target = 60,
                                                       .assets = QuestTaskAssets{.video = QuestVideoAsset{"a.mp4"}}};
  quest.user_status = QuestUserStatus{.progress = {{"PLAY_ON_DESKTOP", {50}}, {"WATCH_VIDEO", {5}}}};
  CHECK(quest_video_url(quest)->watched == 5);
}

}
