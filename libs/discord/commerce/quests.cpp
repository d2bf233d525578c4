#include "discord/commerce/quests.h"

#include <algorithm>

#include <fmt/format.h>

#include "base/json/record.h"
#include "discord/addresses.h"

namespace discord::commerce {

constexpr json::Fields quest_app_fields{
    json::field<&QuestApp::id>("id"),
    json::field<&QuestApp::name>("name"),
    json::nullable<&QuestApp::link>("link"),
};

constexpr json::Fields quest_assets_fields{
    json::nullable<&QuestAssets::hero>("hero"),
    json::nullable<&QuestAssets::logotype_dark>("logotype_dark"),
    json::nullable<&QuestAssets::game_tile_dark>("game_tile_dark"),
};

constexpr json::Fields quest_messages_fields{
    json::field<&QuestMessages::quest_name>("quest_name"),
    json::field<&QuestMessages::game_title>("game_title"),
    json::field<&QuestMessages::game_publisher>("game_publisher"),
};

constexpr json::Fields quest_video_asset_fields{
    json::field<&QuestVideoAsset::url>("url"),
    json::field<&QuestVideoAsset::width>("width"),
    json::field<&QuestVideoAsset::height>("height"),
};

constexpr json::Fields quest_task_assets_fields{
    json::field<&QuestTaskAssets::video>("video"),
    json::field<&QuestTaskAssets::video_low_res>("video_low_res"),
};

constexpr json::Fields quest_task_fields{
    json::field<&QuestTask::type>("type"),
    json::field<&QuestTask::target>("target"),
    json::field<&QuestTask::assets>("assets"),
};

constexpr json::Fields quest_tasks_fields{
    json::field<&QuestTasks::tasks>("tasks"),
    json::field<&QuestTasks::join_operator>("join_operator"),
};

constexpr json::Fields quest_reward_messages_fields{
    json::field<&QuestRewardMessages::name>("name"),
    json::field<&QuestRewardMessages::name_with_article>("name_with_article"),
};

constexpr json::Fields quest_reward_fields{
    json::field<&QuestReward::type>("type"),
    json::field<&QuestReward::sku_id>("sku_id"),
    json::nullable<&QuestReward::asset>("asset"),
    json::field<&QuestReward::messages>("messages"),
    json::field<&QuestReward::orb_quantity>("orb_quantity"),
    json::field<&QuestReward::premium_orb_quantity>("premium_orb_quantity"),
};

constexpr json::Fields quest_rewards_fields{
    json::field<&QuestRewards::rewards>("rewards"),
    json::nullable<&QuestRewards::rewards_expire_at>("rewards_expire_at"),
};

constexpr json::Fields quest_cta_fields{
    json::nullable<&QuestCta::link>("link"),
    json::nullable<&QuestCta::button_label>("button_label"),
};

constexpr json::Fields quest_config_fields{
    json::field<&QuestConfig::starts_at>("starts_at"),
    json::field<&QuestConfig::expires_at>("expires_at"),
    json::field<&QuestConfig::application>("application"),
    json::field<&QuestConfig::assets>("assets"),
    json::field<&QuestConfig::messages>("messages"),
    json::field<&QuestConfig::task_config_v2>("task_config_v2"),
    json::field<&QuestConfig::rewards_config>("rewards_config"),
    json::field<&QuestConfig::cta_config>("cta_config"),
};

constexpr json::Fields quest_progress_fields{json::field<&QuestProgress::value>("value")};

constexpr json::Fields quest_user_status_fields{
    json::nullable<&QuestUserStatus::enrolled_at>("enrolled_at"),
    json::nullable<&QuestUserStatus::completed_at>("completed_at"),
    json::nullable<&QuestUserStatus::claimed_at>("claimed_at"),
    json::field<&QuestUserStatus::progress>("progress"),
};

constexpr json::Fields quest_fields{
    json::field<&Quest::id>("id"),
    json::field<&Quest::config>("config"),
    json::field<&Quest::user_status>("user_status"),
    json::nullable<&Quest::traffic_metadata_sealed>("traffic_metadata_sealed"),
};

constexpr json::Fields quest_list_fields{json::field<&QuestList::quests>("quests")};

namespace {

constexpr std::string_view WATCH_VIDEO = "WATCH_VIDEO";
constexpr std::string_view TASKS_BY_PREFERENCE[] = {
    "PLAY_ON_DESKTOP",       WATCH_VIDEO, "STREAM_ON_DESKTOP", "PLAY_ACTIVITY", "ACHIEVEMENT_IN_ACTIVITY",
    "WATCH_VIDEO_ON_MOBILE",
};

// `value` is a whole address, a path at the media host, or a bare name in the quest's own folder there.
std::string media_url(const Quest& quest, std::string_view value) {
  if (value.starts_with("http")) return std::string(value);
  if (value.contains('/')) return fmt::format("{}/{}", addresses::MEDIA, value);
  return fmt::format("{}/assets/quests/{}/{}", addresses::MEDIA, quest.id.value, value);
}

std::string picture_url(const Quest& quest, std::string_view value) {
  return value.empty() || value == "PLACEHOLDER" ? "" : media_url(quest, value);
}

const QuestProgress* progress_on(const Quest& quest, const std::string& task) {
  if (!quest.user_status) return nullptr;
  const auto progress = quest.user_status->progress.find(task);
  return progress == quest.user_status->progress.end() ? nullptr : &progress->second;
}

}

bool is_enrolled(const Quest& quest) {
  return quest.user_status && !quest.user_status->enrolled_at.empty();
}

bool is_completed(const Quest& quest) {
  return quest.user_status && !quest.user_status->completed_at.empty();
}

bool is_claimed(const Quest& quest) {
  return quest.user_status && !quest.user_status->claimed_at.empty();
}

const std::pair<const std::string, QuestTask>* primary_task(const Quest& quest) {
  if (!quest.config.task_config_v2 || quest.config.task_config_v2->tasks.empty()) return nullptr;
  const auto& tasks = quest.config.task_config_v2->tasks;
  for (const std::string_view name : TASKS_BY_PREFERENCE)
    if (const auto task = tasks.find(std::string(name)); task != tasks.end()) return &*task;
  return &*tasks.begin();
}

const QuestProgress* primary_progress(const Quest& quest) {
  const auto* task = primary_task(quest);
  return task ? progress_on(quest, task->first) : nullptr;
}

float progress_fraction(const Quest& quest) {
  const auto* task = primary_task(quest);
  const QuestProgress* progress = primary_progress(quest);
  if (!task || !progress || task->second.target == 0) return 0;
  return float(std::clamp(progress->value / double(task->second.target), 0.0, 1.0));
}

std::string page_url(const Quest& quest) {
  return fmt::format("{}/quests/{}", addresses::WEB, quest.id.value);
}

std::string hero_url(const Quest& quest) {
  return picture_url(quest, quest.config.assets.hero);
}

std::string logotype_url(const Quest& quest) {
  return picture_url(quest, quest.config.assets.logotype_dark);
}

std::string reward_picture_url(const Quest& quest, const QuestReward& reward) {
  const std::string own = picture_url(quest, reward.asset);
  return own.empty() ? picture_url(quest, quest.config.assets.game_tile_dark) : own;
}

std::optional<QuestVideo> quest_video_url(const Quest& quest) {
  if (!quest.config.task_config_v2) return {};
  const auto& tasks = quest.config.task_config_v2->tasks;
  const auto task = tasks.find(std::string(WATCH_VIDEO));
  if (task == tasks.end() || !task->second.assets) return {};
  const auto& assets = *task->second.assets;
  const auto& video = assets.video_low_res ? assets.video_low_res : assets.video;
  if (!video || !video->url.ends_with(".mp4")) return {};
  const QuestProgress* progress = progress_on(quest, task->first);
  return QuestVideo{media_url(quest, video->url), video->width, video->height, task->second.target,
                    progress ? progress->value : 0};
}

const json::Table QuestApp::table = json::table<quest_app_fields>;
const json::Table QuestAssets::table = json::table<quest_assets_fields>;
const json::Table QuestMessages::table = json::table<quest_messages_fields>;
const json::Table QuestVideoAsset::table = json::table<quest_video_asset_fields>;
const json::Table QuestTaskAssets::table = json::table<quest_task_assets_fields>;
const json::Table QuestTask::table = json::table<quest_task_fields>;
const json::Table QuestTasks::table = json::table<quest_tasks_fields>;
const json::Table QuestRewardMessages::table = json::table<quest_reward_messages_fields>;
const json::Table QuestReward::table = json::table<quest_reward_fields>;
const json::Table QuestRewards::table = json::table<quest_rewards_fields>;
const json::Table QuestCta::table = json::table<quest_cta_fields>;
const json::Table QuestConfig::table = json::table<quest_config_fields>;
const json::Table QuestProgress::table = json::table<quest_progress_fields>;
const json::Table QuestUserStatus::table = json::table<quest_user_status_fields>;
const json::Table Quest::table = json::table<quest_fields>;
const json::Table QuestList::table = json::table<quest_list_fields>;

}
