#include "ui/chat/message/inline_edit.h"

#include <algorithm>
#include <utility>

#include "app/messages/chat_orders.h"
#include "app/messages/drafts.h"
#include "app/messages/message_actions.h"
#include "base/text/characters.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "text/sentence.h"
#include "toolkit/keyboard.h"
#include "toolkit/text_gaps.h"
#include "ui/chat/actions/confirm_dialog.h"
#include "ui/composer/completion/completion.h"
#include "ui/rich_text/inline_tokens.h"
#include "ui/widgets/open_layers.h"

namespace ui::chat {
namespace {

enum class Ending : uint8_t { None, Cancelled, Saved };

// The edit is over, so the message box gets the next key.
void finish(App& app, Snowflake channel, Snowflake message, Ending ending) {
  const auto emptied = ending == Ending::Saved ? app::save_edit(app, channel, message) : std::nullopt;
  if (ending == Ending::Cancelled) app::close_edit(app, channel, message);
  if (!app::open_edit(app, channel, message)) app.state<app::ComposerOrders>().focus = true;
  if (emptied) ask_to_delete(app, channel, *emptied);
}

// An editor in use gets what is typed, and Escape, even if no field has the keyboard.
bool take_keyboard(App& app, Context& ctx, Snowflake message, Id field, const std::string& text) {
  auto& editor = app.state<app::EditorInUse>();
  if (ctx.has_focus(field) && editor.message != message) editor = {message};
  if (editor.message != message) return false;
  if (std::exchange(editor.begins, false)) {
    const size_t end = text::length(text);
    ctx.data().set(field, TextEditState{CursorRange{end, end}});
    ctx.request_focus(field);
  } else {
    take_words(app.ctx(), field);
  }
  return true;
}

Ending draw_hint(Ui& ui, bool awaits_paste) {
  Ending ending = Ending::None;
  ui.row([&](Ui& ui) {
    constexpr float SIZE = 11.5f;
    ui.spacing().x = 0;
    if (awaits_paste)
      ui.label(Text(std::string(i18n::translate("Waiting for what you pasted…")) + "  ")
                   .size(SIZE)
                   .colour(palette::current().text_normal));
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
  return app::open_edit(app, message.channel_id, message.id);
}

void draw_inline_edit(App& app, Ui& ui, const Message& message) {
  app::Edit& begun = app::draft(app, message.channel_id).edits.at(message.id);
  std::string& typed = begun.text;
  const Id field = app::edit_field(message.id);
  const bool is_in_use = take_keyboard(app, ui.ctx(), message.id, field, typed);
  const DraftField draft{ui.ctx(), field, typed};
  if (ui.ctx().has_focus(field)) composer::take_completion_keys(app, draft);
  Ending ending = Ending::None;
  if (is_in_use && ui.input().key_pressed(Key::Escape) && !open_layers::any(ui.ctx())) ending = Ending::Cancelled;
  if (ui.ctx().has_focus(field) && ui.input().consume(Key::Enter)) ending = Ending::Saved;

  const Frame box{.inner = Margin::xy(12, 8), .corners = CornerRadii::same(8), .fill = palette::current().input_bg};
  bool is_changed = false;
  const Response shown = box.show(ui, [&](Ui& ui) {
    const TextEdit edit{.text = typed,
                        .name = i18n::translate("Edit Message"),
                        .id = field,
                        .multiline = true,
                        .width = ui.available_width(),
                        .font = fonts::plain(15)};
    const Response written = rich_text::place_with_tokens(ui, edit, app.store(), message).response;
    written.describe(WidgetNode::TextEdit, i18n::translate("Edit Message"), typed);
    is_changed = written.changed();
  });
  if (is_changed) composer::turn_shortcode_into_emoji(app, message.channel_id, draft);
  begun.is_cut_off &= !ui.is_visible(shown.rect);
  composer::draw_completion(app, message.channel_id, draft, shown.rect);
  ending = std::max(ending, draw_hint(ui, toolkit::waiting_fields(ui.ctx()).contains(field)));
  if (ending == Ending::None) return;
  app.later([channel = message.channel_id, id = message.id, ending](App& app) { finish(app, channel, id, ending); });
}

}
