#pragma once

#include <optional>

#include "app/app.h"
#include "discord/model/snowflake.h"
#include "text/spelling/spellcheck.h"
#include "ui/widgets/draft_field.h"

// The message box's context menu.
namespace ui::composer {

void open_text_menu(App&, toolkit::Vec2 at, const DraftField&, std::optional<spellcheck::Range> misspelled);
void draw_text_menu(App&, DraftField);
bool text_menu_open(App&);

}
