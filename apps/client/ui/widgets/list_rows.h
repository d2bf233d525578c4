#pragma once

#include <optional>
#include <string_view>

#include "ui/widgets/shades.h"

// Clickable rows and cards whose contents are the caller's.
namespace ui {

// The fill for lists of which one row stays selected, so that no other looks like it under the pointer.
Shades faint_when_lit();

struct ListRow {
  std::string_view name;   // for screen readers and tests
  std::optional<Id> id{};  // from the row's own data, where rows come and go
  float height = 36;
  bool selected = false;
  bool enabled = true;
  WidgetNode::Kind kind = WidgetNode::Button;  // Radio and Checkbox also tell whether it is selected
  float radius = 4;
  Vec2 inset{};                           // of the fill
  std::optional<Shades> fill{};           // else bg_hover when lit
  std::optional<Colour> selected_fill{};  // else bg_selected; transparent: as if not selected
  LineStyle line{};
};

// A row is as wide as the region. It paints its fill; the caller then paints into the response's rectangle.
Response list_row(Ui&, const ListRow&);

// The title of a section that a click folds and unfolds.
Response fold_row(Ui&, Id, const Caption& title, bool is_open);

}
