#include "ui/main_frame/home_pages.h"

#include "ui/chat/view_notices.h"
#include "ui/widgets/names.h"

namespace ui {

void draw_home_page(App&, Ui& ui) {
  chat::draw_no_channel_notice(ui);
}

}
