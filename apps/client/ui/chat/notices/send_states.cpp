#include "ui/chat/notices/send_states.h"

#include "style/fonts.h"
#include "style/legible.h"
#include "style/palette.h"
#include "text/format/time_texts.h"
#include "ui/chat/message/author.h"
#include "ui/chat/notices/system_lines.h"
#include "ui/rich_text/inline_spans.h"

namespace ui::chat {

void draw_upload_line(Ui& ui, const Message& message) {
  if (message.upload_count == 0) return;
  ui.row([&](Ui& ui) {
    ui.spinner();
    const std::string text = message.upload_count == 1
                                 ? std::string(i18n::translate("Uploading 1 file…"))
                                 : i18n::translate_format("Uploading {n} files…", {{"n", message.upload_count}});
    ui.label(Text(text).colour(palette::current().text_muted));
  });
}

void draw_status_line(Ui& ui, const Message& message, bool is_edited) {
  if (!is_edited && !message.deleted && !message.failed) return;
  const Colour danger = palette::legible(palette::current().danger);
  ui.row([&](Ui& ui) {
    if (is_edited) rich_text::draw_edited_marker(ui, message);
    if (message.deleted) ui.label(Text(i18n::translate("(deleted)")).size(10.5f).colour(danger));
    if (message.failed)
      ui.label(Text(i18n::translate("Failed to send. Right-click to delete.")).size(11.5f).colour(danger));
  });
}

void draw_system_line(App& app, Ui& ui, const Message& message) {
  const float size = fonts::chat_size();
  const Colour muted = palette::current().text_muted;
  const std::string_view who = author_name(app.store(), message);
  const std::string sentence = system_sentence(app, message).value_or("");
  std::string_view rest = sentence;
  ui.wrapping_row([&](Ui& ui) {
    ui.spacing() = {0, 2};
    if (!who.empty() && rest.starts_with(who)) {
      draw_author_link(app, ui, message);
      rest.remove_prefix(who.size());
    }
    ui.label(Text(rest).font(fonts::plain(size)).colour(muted));
    draw_message_time(ui, message);
  });
}

void draw_message_time(Ui& ui, const Message& message) {
  ui.space(4);
  Text time =
      Text(format::message_time(message.timestamp)).font(fonts::medium(12)).colour(palette::current().text_muted);
  Label{.text = std::move(time), .fit = Label::OneLine}.show(ui);
}

}
