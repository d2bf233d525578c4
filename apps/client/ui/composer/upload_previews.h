#pragma once

#include "app/app.h"
#include "local/drafts.h"
#include "toolkit/types.h"

namespace toolkit {
class Ui;
}

// The small pictures on the cards of attached files.
namespace ui::composer {

bool is_picture(const drafts::FileUpload&);  // judged by its name

bool paint_preview(App&, toolkit::Ui&, const toolkit::Rect&, const drafts::AttachedFile&);  // false: not a picture
void forget_preview(App&, uint64_t number);

}
