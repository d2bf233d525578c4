#include "ui/chat/notices/interaction_notices.h"

#include "discord/model/flags.h"
#include "store/messages.h"
#include "style/fonts.h"
#include "style/legible.h"
#include "style/palette.h"
#include "ui/interactions/interactions.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/link_sentence.h"

namespace ui::chat {
namespace {

void draw_failure(Ui& ui) {
  const Colour danger = palette::current().danger;
  ui.spacing().x = 4;
  const Vec2 icon = ui.allocate({16, 16}).rect.center();
  ui.painter().circle(icon, 7, danger);
  ui.painter().text(icon, CENTER, "!", fonts::bold(11), palette::WHITE);
  ui.label(Text(i18n::translate("This interaction failed")).size(12).colour(palette::legible(danger)));
}

void draw_only_for_me(App& app, Ui& ui, const Message& message) {
  const palette::Palette& colours = palette::current();
  ui.spacing().x = 0;
  const Rect icon = ui.allocate({20, 16}).rect;
  paint_icon(ui.painter(), {icon.min.x + 8, icon.center().y}, icons::SHOW, 14, colours.text_muted);
  if (link_sentence(ui, "Only you can see this • {dismiss}", {{"dismiss", "Dismiss message"}}, fonts::plain(12),
                    colours.text_muted))
    app.later([channel = message.channel_id, id = message.id](App& app) {
      store::remove_message(app.store(), channel, id, store::AsOf::mine());
    });
}

}

void draw_interaction_notices(App& app, Ui& ui, const Message& message) {
  if (interactions::has_failed(app, message.id)) ui.row(draw_failure);
  if (!(message.flags & message_flag::ONLY_FOR_ME)) return;
  ui.space(1);
  ui.row([&](Ui& ui) { draw_only_for_me(app, ui, message); });
}

}
