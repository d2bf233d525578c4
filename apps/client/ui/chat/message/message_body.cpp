#include "ui/chat/message/message_body.h"

#include "app/settings/account_document.h"
#include "discord/model/flags.h"
#include "discord/model/message_type.h"
#include "media/fairness/owner.h"
#include "store/channels.h"
#include "store/names.h"
#include "style/palette.h"
#include "ui/chat/cards/cards.h"
#include "ui/chat/cards/forwarded_copy.h"
#include "ui/chat/cards/thread_summary.h"
#include "ui/chat/message/inline_edit.h"
#include "ui/chat/message/link_rules.h"
#include "ui/chat/message/reactions_row.h"
#include "ui/chat/notices/automod_notices.h"
#include "ui/chat/notices/interaction_notices.h"
#include "ui/chat/notices/poll_result.h"
#include "ui/chat/notices/send_states.h"
#include "ui/chat/notices/system_lines.h"
#include "ui/chat/notices/system_notices.h"
#include "ui/rich_text/markdown_blocks.h"

namespace ui::chat {
namespace {

void draw_small_edited(Ui& ui, float size) {
  ui.label(Text(i18n::translate("(edited)")).size(size).colour(palette::current().text_muted));
}

void draw_earlier_versions(App& app, Ui& ui, const Message& message) {
  if (!message.show_edits_inline) return;
  const rich_text::TextLook look{.colour = palette::current().text_muted, .one_colour = true, .is_edited = true};
  for (const auto& version : message.edit_history)
    if (rich_text::draw_markdown(app, ui, message, version.content, look).marker_is_missing)
      draw_small_edited(ui, 10.5f);
}

// True: "(edited)" was drawn at the end of the text.
bool draw_text(App& app, Ui& ui, const Message& message, const BodyLook& look) {
  const bool shows_picture = is_bare_picture_link(message) && !store::is_request(app.store(), message.channel_id);
  if (message.content.empty() || shows_picture) return false;
  const bool is_edited = !message.edited_timestamp.empty();
  const rich_text::DrawnText text =
      rich_text::draw_markdown(app, ui, message, message.content,
                               {.colour = look.colour, .one_colour = look.one_colour, .is_edited = is_edited});
  return is_edited && !text.marker_is_missing;
}

bool draw_text_or_notice(App& app, Ui& ui, const Message& message, const BodyLook& look) {
  switch (message.type) {
  case message_type::PIN:
    draw_pin_notice(app, ui, message);
    return false;
  case message_type::THREAD_STARTED:
    draw_thread_notice(app, ui, message);
    return false;
  case message_type::POLL_RESULT:
    draw_poll_result(app, ui, message);
    return false;
  case message_type::FRIEND_ACCEPTED:
    draw_friend_notice(app, ui, message);
    return false;
  default:
    break;
  }
  if (!system_message_text(message, "")) return draw_text(app, ui, message, look);
  draw_system_line(app, ui, message);
  return false;
}

void draw_words(App& app, Ui& ui, const Message& message, const BodyLook& look) {
  draw_earlier_versions(app, ui, message);
  const bool marker_drawn = draw_text_or_notice(app, ui, message, look);
  draw_forwarded_copies(app, ui, message);
  draw_upload_line(ui, message);
  const bool was_edited =
      (!message.edited_timestamp.empty() && !message.content.empty()) || !message.edit_history.empty();
  draw_status_line(ui, message, was_edited && !marker_drawn);
}

std::optional<Rect> draw_thread(App& app, Ui& ui, const Message& message) {
  if (!(message.flags & message_flag::HAS_THREAD)) return {};
  const Channel* thread = store::channel(app.store(), message.id);  // a thread has the id of its first message
  if (!thread || !is_thread(thread->type)) return {};
  ui.space(4);
  return draw_thread_summary(app, ui, thread->id, store::channel_display_name(app.store(), *thread));
}

}

std::optional<ThreadAnchor> draw_message_body(App& app, Ui& ui, const Message& message, const BodyLook& look) {
  const media::PostedBy author(message.author.id);
  if (draw_automod_notice(app, ui, message)) return {};
  if (!look.is_preview && is_being_edited(app, message))
    draw_inline_edit(app, ui, message);
  else
    draw_words(app, ui, message, look);

  const float top = ui.cursor().y;
  draw_cards(app, ui, message);
  if (message.content.empty() && !message.edited_timestamp.empty() && message.edit_history.empty() && !message.deleted)
    draw_small_edited(ui, 10);
  draw_interaction_notices(app, ui, message);
  if (app::read_bool_setting(app, "render_reactions", true)) draw_reactions(app, ui, message);
  const auto card = draw_thread(app, ui, message);
  return card ? std::optional(ThreadAnchor{top, *card}) : std::nullopt;
}

}
