/*
 * Draws the parts of a message besides its text, in a fixed order from attachments to components.
 * A message request ends at the count of its attachments.
 */
#include "ui/chat/cards/cards.h"

#include "store/channels.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "ui/chat/cards/attachments.h"
#include "ui/chat/cards/poll_card.h"
#include "ui/chat/cards/stickers.h"
#include "ui/embeds/components.h"
#include "ui/embeds/embed_list.h"
#include "ui/widgets/label.h"

namespace ui::chat {

void draw_cards(App& app, Ui& ui, const Message& message) {
  constexpr float NOTE = 14;
  // This must come first: the calls below would already load pictures.
  if (store::is_request(app.store(), message.channel_id)) return draw_attachment_count(ui, message, NOTE);
  draw_attachments(app, ui, message);
  draw_stickers(app, ui, message);
  draw_poll(app, ui, message);
  embeds::draw_embeds(app, ui, message);
  embeds::draw_components(app, ui, message);
}

// Draws nothing for zero attachments. Stickers, polls and embeds aren't counted.
void draw_attachment_count(Ui& ui, const Message& message, float size) {
  if (const size_t count = message.attachments.size())
    label(ui, i18n::translate_format("{n} attachment(s)", {{"n", count}}), fonts::plain(size),
          palette::current().text_muted);
}

}
