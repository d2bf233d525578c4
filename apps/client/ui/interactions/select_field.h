#pragma once

#include "discord/model/modal_form.h"
#include "ui/widgets/names.h"

namespace ui::interactions {

// The field of an application's form in which one or several options are chosen. Its list unfolds below it.
struct SelectField {
  SelectInput& input;
  bool& is_open;
  Id id;
  std::string_view label, placeholder;
  bool enabled = true;
};
void draw_select_field(Ui&, const SelectField&);

}
