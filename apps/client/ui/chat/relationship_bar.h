#pragma once

#include "app/app.h"
#include "ui/widgets/names.h"

namespace discord::model {
struct User;
}

namespace ui::chat {

// Where direct messages begin: what one has in common with them, and what one may do about them.
void draw_relationship_bar(App&, Ui&, const User&);

}
