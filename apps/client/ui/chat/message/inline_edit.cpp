#include "ui/chat/message/inline_edit.h"

#include "app/messages/chat_orders.h"
#include "app/messages/message_actions.h"
#include "app/navigation.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "text/sentence.h"
#include "ui/chat/actions/confirm_dialog.h"
#include "ui/widgets/input_queries.h"
#include "ui/widgets/popout.h"

namespace ui::chat {
namespace {

enum class Ending : uint8_t { None, Cancelled, Saved };

void save(App& app) {
  const auto channel = app::place(app).channel;
  const auto emptied = app::save_edit(app);
  if (emptied && channel) ask_to_delete(app, *channel, *emptied);
}

Ending draw_hint(Ui& ui) {
  Ending ending = Ending::None;
  ui.row([&](Ui& ui) {
    constexpr float SIZE = 11.5f;
    ui.spacing().x = 0;
    for (const auto& [text, gap] : i18n::pieces_of("escape to {cancel} • enter to {save}")) {
      if (!gap)
        ui.label(Text(text).size(SIZE).colour(palette::current().text_muted));
      else if (text == "cancel" && ui.link(Text(i18n::translate("cancel")).size(SIZE)).clicked())
        ending = Ending::Cancelled;
      else if (text == "save" && ui.link(Text(i18n::translate("save")).size(SIZE)).clicked())
        ending = Ending::Saved;
    }
  });
  return ending;
}

}

bool is_being_edited(App& app, const Message& message) {
  return app.state<app::MessageEdit>().message == message.id;
}

void draw_inline_edit(App& app, Ui& ui, const Message& message) {
  auto& edit = app.state<app::MessageEdit>();
  const Id field = Id::of("edit", message.id);
  Ending ending = Ending::None;
  if (ui.input().key_pressed(Key::Escape) && !popout::any_open(ui.ctx())) ending = Ending::Cancelled;
  if (ui.ctx().has_focus(field) && ui.input().consume(Key::Enter)) ending = Ending::Saved;

  const Frame box{.inner = Margin::xy(12, 8), .corners = CornerRadii::same(8), .fill = palette::current().input_bg};
  box.show(ui, [&](Ui& ui) {
    const Response text = TextEdit{.text = edit.text,
                                   .id = field,
                                   .multiline = true,
                                   .width = ui.available_width(),
                                   .font = fonts::plain(15),
                                   .frame = false}
                              .show(ui);
    if (std::exchange(edit.started, false)) text.request_focus();
  });
  const Ending clicked = draw_hint(ui);
  ending = std::max(ending, clicked);
  if (ending == Ending::Saved) app.later(save);
  if (ending == Ending::Cancelled) app.later([](App& app) { app.state<app::MessageEdit>() = {}; });
}

}
