#pragma once

#include <cstdint>
#include <string>

#include "app/app.h"
#include "ui/widgets/names.h"

// The form that opens under a row of the Account page, and the verification that the service may ask for first.
namespace ui::settings {

enum class Editor : uint8_t { None, Username, Email, Password, Device };

Editor open_editor(App&);
void toggle_editor(App&, Editor);  // in place of another; the same again closes it
void ask_to_log_out_device(App&, std::string id_hash, std::string name);
void close_editor(App&);  // and forgets what was typed
bool is_editor_unsaved(App&);

void draw_editor(App&, Ui&, Editor);  // nothing unless that one is open

}
