#include "ui/composer/composer.h"

#include "style/palette.h"
#include "ui/widgets/names.h"

namespace ui::composer {

void draw(App& app, Ui& ui, const Channel&) {
  ui.painter().rect(ui.allocate({ui.available_width(), 52}).rect, CornerRadii::same(8), app.palette().input_bg);
}

}
