#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

#include "discord/model/message.h"

namespace ui::chat {

using discord::model::Message, discord::model::Snowflake;

// The height of each row of a list: as it was last drawn, or a guess before that. So the list knows the place of every
// row without drawing it.
class RowHeights {
 public:
  void follow(std::span<const Message>);  // from now on the rows are these messages; known heights stay

  size_t size() const { return rows_.size(); }
  Snowflake message(size_t row) const { return rows_[row].message; }
  int32_t day(size_t row) const { return rows_[row].day; }
  float height(size_t row) const { return rows_[row].height; }
  float top(size_t row) const;  // top(size()) is the end of the last row
  float total() const { return top(size()); }
  size_t at(float y) const;      // the row at y, or the nearest one; 0 if there are no rows
  size_t find(Snowflake) const;  // the first row that isn't older; size(): all are older

  // `look` stands for everything that a row's height depends on. When it changes, the row counts as not measured.
  bool is_measured(size_t row, uint64_t look) const { return rows_[row].look == look; }
  void set(size_t row, uint64_t look, float height);
  bool was_drawn(size_t row) const { return rows_[row].look != 0; }  // with this look or an earlier one

 private:
  struct Row {
    Snowflake message;
    uint64_t look = 0;  // 0: never drawn
    int32_t day = 0;
    float height = 0;
  };

  std::vector<Row> rows_;
  mutable std::vector<float> tops_;  // the tops calculated so far
};

}
