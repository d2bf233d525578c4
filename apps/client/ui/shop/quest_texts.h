#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "discord/commerce/quests.h"

// Which quests the page lists, and what their cards say.
namespace ui::shop {

using discord::commerce::Quest;

enum class QuestTab : uint8_t { Available, Claimed };

// Quests in progress come first, then new ones, then completed ones.
std::vector<const Quest*> listed_quests(const std::vector<Quest>&, QuestTab, int64_t now_ms);

struct RewardTexts {
  std::string title;       // "Claim 700 Orbs"
  std::string task;        // "Watch the video to win 700 Orbs!"
  std::string multiplier;  // "x2.0" where Nitro raises the reward
};
RewardTexts reward_texts(const Quest&, bool has_nitro);

std::string expiry_line(const Quest&, int64_t now_ms);  // empty: it has no end
bool is_video_quest(const Quest&);
bool is_mobile_only(const Quest&);

}
