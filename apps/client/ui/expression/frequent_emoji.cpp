#include "ui/expression/frequent_emoji.h"

#include <algorithm>
#include <optional>
#include <vector>

#include "local/remembered_lists.h"

namespace ui::expression {
namespace {

constexpr size_t MOST = 24;

struct FrequentEmoji {
  std::vector<std::string> list = remembered_lists::frequent_emoji();
  static constexpr auto lives = app::Lives::Program;
};

}

std::span<const std::string> frequent_emoji(App& app, size_t most) {
  const auto& list = app.state<FrequentEmoji>().list;
  return std::span(list).first(std::min(most, list.size()));
}

void note_emoji_used(App& app, std::string_view emoji) {
  auto& list = app.state<FrequentEmoji>().list;
  const std::string used(emoji);
  std::erase(list, used);
  list.insert(list.begin(), used);
  if (list.size() > MOST) list.resize(MOST);
  remembered_lists::save_frequent_emoji(list);
}

}
