#pragma once

#include <string_view>

#include "app/app.h"
#include "app/keyboard.h"
#include "discord/model/modal_form.h"
#include "ui/widgets/names.h"

// The form with which an application answers a command or a click.
namespace ui::interactions {

// In place of the one that is open. To somebody who has gone on since they `asked` it shows when they next pause.
void open_form(App&, ModalForm, app::Moment asked);
bool is_form_open(App&);
void draw_form(App&, Context&);

// True: the form was waiting for that one.
bool finish_submission(App&, std::string_view nonce, bool succeeded);

}
