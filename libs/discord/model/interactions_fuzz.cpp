// What applications offer: their command index, and their forms.
#include "base/json/parse.h"
#include "base/json/reader.h"
#include "discord/model/modal_form.h"
#include "discord/model/slash_command.h"

// Feeds arbitrary bytes to the JSON parser and then to the readers of command indexes and modal
// forms, also calling the functions that work on their results, so that a crash in any of them
// shows up.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* bytes, size_t size) {
  using namespace discord::model;
  const auto value = json::parse({reinterpret_cast<const char*>(bytes), size});
  if (!value) return 0;
  if (const auto index = value->as<CommandIndex>())
    for (const auto& command : index->commands) command_display_name(*command);
  if (const auto form = modal_form_from(*value))
    for (const ModalField& field : form->fields) is_valid(field);
  return 0;
}
