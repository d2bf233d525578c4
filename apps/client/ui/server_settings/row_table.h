#pragma once

#include <initializer_list>
#include <optional>
#include <string_view>

#include "discord/model/user.h"
#include "text/i18n.h"
#include "toolkit/ui.h"
#include "ui/widgets/names.h"

// Tables of ruled rows: emoji, sounds, invites. A column's `left` is measured from the table's left edge.
namespace ui::server_settings {

struct TableColumn {
  const char* caption;
  float left;
};
void table_header(Ui&, std::initializer_list<TableColumn>);

struct TableRow {
  Rect rect;
  bool is_lit = false;

  Vec2 at(float left) const { return {rect.min.x + left, rect.center().y}; }
  Vec2 from_right(float distance) const { return {rect.max.x - distance, rect.center().y}; }
};
TableRow table_row(Ui&, float height);  // paints the highlight and the line below

void paint_cell(Ui&, Vec2 left_center, std::string_view text, float width);
void paint_uploader(Ui&, Vec2 left_center, const std::optional<User>&, float width);
void paint_rule_below(Ui&, const Rect&);

// A cross that shows while its row is lit or it has the focus.
struct DeleteButton {
  Vec2 center;
  std::string_view what;  // for screen readers and tests: "teapot: Delete"
  bool is_row_lit = false;
  bool is_busy = false;  // a spinner takes its place
  const char* tooltip = "Delete";
};
bool delete_button(Ui&, Id, const DeleteButton&);

}
