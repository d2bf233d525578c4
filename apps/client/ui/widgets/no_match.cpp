/*
 * Fills in a Response by hand, with the Ui's layer and whole area, so speak_choice has a place to
 * speak for.
 */
#include "ui/widgets/no_match.h"

#include "toolkit/groups.h"
#include "ui/widgets/label.h"

namespace ui {

void speak_no_match(Ui& ui, const Caption& text) {
  Response place;
  place.layer = ui.layer();
  place.rect = ui.max_rect();
  speak_choice(ui.ctx(), place, text.shown());
}

Response no_match(Ui& ui, const Caption& text) {
  speak_no_match(ui, text);
  return description(ui, text);
}

}
