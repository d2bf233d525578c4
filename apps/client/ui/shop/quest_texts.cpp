/*
 * Decides which quests a tab lists and in what order, and words the lines on their cards. The
 * functions keep no state: the quests, the time and whether the user has Nitro all come in as
 * arguments, so equal input gives equal output. Listing filters by claim and dates, then sorts by
 * progress. The card's texts start from the first reward, whose name or amount goes into both the
 * button's title and the sentence about the primary task.
 */
#include "ui/shop/quest_texts.h"

#include <algorithm>

#include <fmt/format.h>

#include "text/format/number_texts.h"
#include "text/format/time_texts.h"
#include "text/i18n.h"

namespace ui::shop {
namespace {

using namespace discord::commerce;

// The start is included and the end is not: a quest that expires exactly at `now_ms` is over. A
// date that gives no time sets no limit on its side.
bool is_running(const Quest& quest, int64_t now_ms) {
  const auto start = ::format::unix_ms_of(quest.config.starts_at), end = ::format::unix_ms_of(quest.config.expires_at);
  return (!start || *start <= now_ms) && (!end || now_ms < *end);
}

// Lower ranks are listed first. Completion is tested before enrolment because a completed quest
// may well be enrolled too, and would otherwise get 0.
int rank(const Quest* quest) {
  return is_completed(*quest) ? 2 : is_enrolled(*quest) ? 0 : 1;
}

std::string orbs(uint64_t count) {
  return i18n::translate_format("{n} Orbs", {{"n", ::format::thousands(count)}});
}

std::string task_line(const Quest& quest, const std::string& reward) {
  const auto* task = primary_task(quest);
  const std::string_view kind = task ? std::string_view(task->first) : "";
  // Rounds seconds up to whole minutes: 901 s gives (901 + 59) / 60 = 16, and 900 s gives 15. A
  // missing task or a target of 0 still reads as 1 minute.
  const uint64_t minutes = std::max<uint64_t>(task ? (task->second.target + 59) / 60 : 0, 1);
  const char* line = is_video_quest(quest)        ? "Watch the video to win {reward}!"
                     : kind.starts_with("PLAY")   ? "Play {game} for {minutes} minutes and win {reward}."
                     : kind.starts_with("STREAM") ? "Stream {game} to a friend for {minutes} minutes and win {reward}."
                                                  : "Complete the quest in {game} and win {reward}.";
  // The whole sentence is translated with its placeholders still in it, so a translation can place
  // the game, minutes and reward in its own order.
  return i18n::translate_format(line,
                                {{"game", quest.config.messages.game_title}, {"minutes", minutes}, {"reward", reward}});
}

}

// The result points into `quests`, so that vector must outlive it and must not be changed
// meanwhile. Dates aren't checked for claimed quests, which therefore stay listed after they
// expire.
std::vector<const Quest*> listed_quests(const std::vector<Quest>& quests, QuestTab tab, int64_t now_ms) {
  std::vector<const Quest*> listed;
  for (const Quest& quest : quests)
    if (tab == QuestTab::Claimed ? is_claimed(quest) : !is_claimed(quest) && is_running(quest, now_ms))
      listed.push_back(&quest);
  // Stable, so quests of equal rank keep the order in which they were given.
  std::ranges::stable_sort(listed, {}, rank);
  return listed;
}

RewardTexts reward_texts(const Quest& quest, bool has_nitro) {
  const auto& rewards = quest.config.rewards_config.rewards;
  // Only the first reward is named. Without rewards an empty one stands in, and the texts are
  // built around an empty name.
  const QuestReward reward = rewards.empty() ? QuestReward{} : rewards[0];
  const auto usual = reward.orb_quantity, raised = reward.premium_orb_quantity;
  std::string name = reward.messages.name, phrase = reward.messages.name_with_article, multiplier;
  // An amount for Nitro that equals the usual one falls through to the plain branch, so no "x1.0"
  // is shown.
  if (reward.type == ORBS_REWARD && has_nitro && raised && raised != usual) {
    name = phrase = orbs(*raised);
    // The guard keeps a missing or zero usual amount out of the division. 700 over 350 gives
    // "x2.0".
    if (usual.value_or(0) > 0) multiplier = fmt::format("x{:.1f}", double(*raised) / double(*usual));
  } else if (reward.type == ORBS_REWARD && usual) {
    // Only the title gets the number here. The task's sentence keeps the quest's own phrase, such
    // as "some Orbs".
    name = orbs(*usual);
  }
  return {i18n::translate_format("Claim {reward}", {{"reward", name}}), task_line(quest, phrase), multiplier};
}

std::string expiry_line(const Quest& quest, int64_t now_ms) {
  constexpr int64_t HOUR_MS = 3'600'000;
  const auto end = ::format::unix_ms_of(quest.config.expires_at);
  if (!end) return {};
  // Division drops the part of an hour: 47 h 59 min left reads as 47h, and 30 min gives 0, which
  // is raised to 1h. Exactly 48 hours left shows the date instead.
  if (const int64_t hours = (*end - now_ms) / HOUR_MS; hours >= 0 && hours < 48)
    return i18n::translate_format("Ends in {hours}h", {{"hours", std::max<int64_t>(hours, 1)}});
  return i18n::translate_format("Ends {date}", {{"date", ::format::date(*end, ::format::DateLength::DayAndMonth)}});
}

bool is_video_quest(const Quest& quest) {
  const auto* task = primary_task(quest);
  return task && task->first.starts_with("WATCH_VIDEO");
}

// A quest without a primary task is never mobile-only. That test also comes before the task config
// is dereferenced, so keep it first.
bool is_mobile_only(const Quest& quest) {
  return primary_task(quest) && std::ranges::all_of(quest.config.task_config_v2->tasks, [](const auto& task) {
           return task.first.ends_with("_ON_MOBILE");
         });
}

}
