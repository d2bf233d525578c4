#include "ui/expression/frequent_emoji.h"

#include <algorithm>
#include <vector>

#include "app/settings/expression_settings.h"
#include "discord/settings_proto/frecency.h"
#include "local/remembered_lists.h"
#include "text/emoji/emoji.h"
#include "text/format/local_time.h"

namespace ui::expression {
namespace {

constexpr size_t MOST = 24, MOST_QUICK = 4;

struct FrequentEmoji {
  std::vector<std::string> recent = remembered_lists::frequent_emoji();
  static constexpr auto lives = app::Lives::Program;
};

// The emoji with which the account reacts most. They are sorted again after each use and whenever the settings change.
struct OfAccount {
  uint64_t version = 0;
  size_t reactions = 0;
  std::vector<std::string> emoji;
};

size_t count_uses(const discord::settings_proto::FrecencyMap& map) {
  size_t uses = 0;
  for (const auto& [key, entry] : map) uses += entry.total_uses;
  return uses;
}

const std::vector<std::string>& emoji_of_account(App& app) {
  auto& known = app.state<OfAccount>();
  const app::FrecencySettings* settings = app::expression_settings(app);
  if (!settings) return known.emoji;
  const size_t uses = count_uses(settings->reactions);
  if (known.version == settings->data_version && known.reactions == uses) return known.emoji;
  known = {settings->data_version, uses, {}};
  for (const std::string& key : frecent_keys(settings->reactions, uint64_t(format::now_ms()))) {
    if (known.emoji.size() == MOST_QUICK) break;
    if (const auto emoji = emoji::emoji_for_name(key)) known.emoji.emplace_back(*emoji);
  }
  return known.emoji;
}

// The same emoji may come with or without a variation selector.
std::string as_the_service_spells(std::string_view emoji) {
  return emoji::unicode_emoji_text(emoji).value_or(std::string(emoji));
}

}

std::span<const std::string> frequent_emoji(App& app, size_t most) {
  const auto& emoji = emoji_of_account(app);
  return emoji.size() >= most ? std::span(emoji).first(most) : recent_emoji(app, most);
}

std::span<const std::string> recent_emoji(App& app, size_t most) {
  const auto& recent = app.state<FrequentEmoji>().recent;
  return std::span(recent).first(std::min(most, recent.size()));
}

void note_emoji_used(App& app, std::string_view emoji) {
  auto& recent = app.state<FrequentEmoji>().recent;
  const std::string used = as_the_service_spells(emoji);
  std::erase_if(recent, [&](const std::string& known) { return as_the_service_spells(known) == used; });
  recent.insert(recent.begin(), used);
  if (recent.size() > MOST) recent.resize(MOST);
  remembered_lists::save_frequent_emoji(recent);
}

}
