#include "ui/chat/message_list.h"

#include "store/store.h"
#include "ui/widgets/names.h"

namespace ui::chat {

void draw_message_list(App& app, Ui& ui, const Channel& channel) {
  const auto history = app.store()->histories.find(channel.id);
  if (history == app.store()->histories.end()) return;
  const ScrollArea area{
      .id = Id::of("messages", channel.id), .shrink_x = false, .shrink_y = false, .stick_to_end = true};
  area.show(ui, [&](Ui& ui) {
    for (const Message& message : history->second.messages) ui.label(message.content);
  });
}

}
