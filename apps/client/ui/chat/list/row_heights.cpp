#include "ui/chat/list/row_heights.h"

#include <algorithm>

#include "ui/chat/list/row_grouping.h"

namespace ui::chat {
namespace {

// If a guess is too low, more rows are drawn before they come into view, and a screen full of embeds takes long.
float guessed_height(const Message& message) {
  constexpr float USUAL = 48, LINE = 18, CARD = 40, FIELD = 9;  // three fields may share a row
  constexpr size_t LONG_LINE = 160;
  const auto lines = std::max(message.content.size() / LONG_LINE, size_t(std::ranges::count(message.content, '\n')));
  float height = USUAL + LINE * float(lines);
  for (const auto& embed : message.embeds) height += CARD + FIELD * float(embed.fields.size());
  return height;
}

}

void RowHeights::follow(std::span<const Message> messages) {
  if (std::ranges::equal(messages, rows_, {}, &Message::id, &Row::message)) return;
  std::vector<Row> rows;
  rows.reserve(messages.size());
  auto known = rows_.begin();
  for (const Message& message : messages) {
    while (known != rows_.end() && known->message < message.id) ++known;
    if (known != rows_.end() && known->message == message.id)
      rows.push_back(*known);
    else
      rows.push_back({.message = message.id, .day = local_day(message.timestamp), .height = guessed_height(message)});
  }
  rows_ = std::move(rows);
  tops_.clear();
}

float RowHeights::top(size_t row) const {
  if (tops_.empty()) tops_.push_back(0);
  while (tops_.size() <= row) tops_.push_back(tops_.back() + rows_[tops_.size() - 1].height);
  return tops_[row];
}

size_t RowHeights::at(float y) const {
  if (rows_.empty()) return 0;
  total();
  const auto below = std::upper_bound(tops_.begin() + 1, tops_.begin() + ptrdiff_t(rows_.size()), y);
  return size_t(below - tops_.begin()) - 1;
}

size_t RowHeights::find(Snowflake message) const {
  return size_t(std::ranges::lower_bound(rows_, message, {}, &Row::message) - rows_.begin());
}

void RowHeights::set(size_t row, uint64_t look, float height) {
  rows_[row].look = look;
  if (rows_[row].height == height) return;
  rows_[row].height = height;
  if (tops_.size() > row + 1) tops_.resize(row + 1);
}

}
