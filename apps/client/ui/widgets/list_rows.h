#pragma once

#include <optional>
#include <string_view>

#include "ui/widgets/shades.h"

// Clickable rows and cards whose contents the caller draws.
namespace ui {

// The fill for lists in which one row stays selected. It is faint, so that a row under the pointer doesn't look
// selected.
Shades faint_when_lit();

struct ListRow {
  std::string_view name;   // for screen readers and tests
  std::optional<Id> id{};  // from the row's data, if rows come and go
  float height = 36;
  bool selected = false;
  bool enabled = true;
  WidgetNode::Kind kind = WidgetNode::Button;  // Radio and Checkbox also say whether it is selected
  float radius = 4;
  Vec2 inset{};                           // of the fill
  std::optional<Shades> fill{};           // otherwise bg_hover when lit
  std::optional<Colour> selected_fill{};  // otherwise bg_selected; transparent: as if not selected
  LineStyle line{};
};

// A row is as wide as the region. It paints its fill; the caller then paints into the response's rectangle.
Response list_row(Ui&, const ListRow&);

// The title of a section; a click folds or unfolds the section.
Response fold_row(Ui&, Id, const Caption& title, bool is_open);

}
