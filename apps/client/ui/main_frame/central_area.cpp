#include "ui/main_frame/central_area.h"

#include "ui/chat/channel_view.h"
#include "ui/widgets/theme_gradient.h"

namespace ui {

void draw_central_area(App& app, Ui& ui) {
  paint_theme_gradient(ui.ctx(), ui.painter(), ui.max_rect(), 0, Pane::Base);
  chat::draw_channel_view(app, ui);
}

}
