#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

#include "discord/model/message.h"

namespace ui::chat {

using discord::model::Message, discord::model::Snowflake;

// How high each row of a list is, as it was when last drawn; a guess before. With these a list knows where every row
// stands without drawing it.
class RowHeights {
 public:
  void follow(std::span<const Message>);  // the rows are these messages from now on; known heights stay

  size_t size() const { return rows_.size(); }
  Snowflake message(size_t row) const { return rows_[row].message; }
  int32_t day(size_t row) const { return rows_[row].day; }
  float height(size_t row) const { return rows_[row].height; }
  float top(size_t row) const;  // of size(): where the last one ends
  float total() const { return top(size()); }
  size_t at(float y) const;      // the row that holds y, else the nearest; 0 without rows
  size_t find(Snowflake) const;  // the first one that isn't older; size(): all are

  // `look` names everything that a row's height depends on: whoever changes it sees the row as not measured.
  bool is_measured(size_t row, uint64_t look) const { return rows_[row].look == look; }
  void set(size_t row, uint64_t look, float height);
  bool was_drawn(size_t row) const { return rows_[row].look != 0; }  // as it looks now or otherwise

 private:
  struct Row {
    Snowflake message;
    uint64_t look = 0;  // 0: never drawn
    int32_t day = 0;
    float height = 0;
  };

  std::vector<Row> rows_;
  mutable std::vector<float> tops_;  // sums, worked out as far as they were asked for
};

}
