#pragma once

#include <string_view>

#include "app/app.h"
#include "app/keyboard.h"
#include "discord/model/modal_form.h"
#include "ui/widgets/names.h"

// The form with which an application answers a command or a click.
namespace ui::interactions {

// Opens a form in place of the open one. If the user has done something else since they `asked`, it shows at their next
// pause.
void open_form(App&, ModalForm, app::Moment asked);
bool is_form_open(App&);
void draw_form(App&, Context&);

// Ends the sending of the form with that nonce. False: the form isn't waiting for it.
bool finish_submission(App&, std::string_view nonce, bool succeeded);

}
