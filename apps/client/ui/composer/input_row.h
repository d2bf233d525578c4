#pragma once

#include <optional>
#include <string>
#include <vector>

#include "app/app.h"
#include "discord/model/snowflake.h"
#include "toolkit/widgets.h"
#include "ui/expression/picker.h"
#include "ui/widgets/draft_field.h"

namespace ui::composer {

// What can be seen around the field, in words for a screen reader.
struct SpokenField {
  std::string name, explanation;
};

// What the message box passes to its lowest row: the text field and the buttons beside it.
struct InputRow {
  discord::model::Snowflake channel;
  DraftField draft;
  std::string_view placeholder;
  const SpokenField& spoken;
  std::optional<toolkit::CursorRange> kept_selection;  // so that a right click doesn't change it
};

struct InputAnswer {
  toolkit::TextEdit::Output field;
  bool send = false;                      // the button was clicked, with something to send
  bool apps = false;                      // its button was clicked
  std::optional<toolkit::Rect> attach;    // the rectangle of the button's icon, if it was clicked
  std::optional<expression::Tab> picker;  // its button was clicked
  toolkit::Rect picker_buttons;
};
InputAnswer draw_input_row(App&, toolkit::Ui&, const InputRow&);

}
