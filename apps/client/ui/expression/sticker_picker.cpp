/*
 * Runs the sticker picker: a search field, a grid of stickers in sections and a footer that
 * previews one of them. In each frame the search text is edited first, then the matching sections
 * are fetched, drawn and checked for a pick by click or Enter. The footer comes after the cells,
 * so it already shows the sticker that the pointer reached in this frame. A pick is sent only
 * later, through the app's queue, which also closes the picker.
 */
#include "ui/expression/sticker_picker.h"

#include <algorithm>
#include <utility>

#include "app/messages/drafts.h"
#include "app/messages/outgoing_emoji.h"
#include "app/messages/send_message.h"
#include "app/requests.h"
#include "app/toasts.h"
#include "base/text/characters.h"
#include "discord/routes/messages.h"
#include "local/prefs/applied.h"
#include "media/image_addresses.h"
#include "store/guilds.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "ui/expression/picker.h"
#include "ui/expression/preview_footer.h"
#include "ui/expression/search_field.h"
#include "ui/expression/sticker_sections.h"
#include "ui/widgets/no_match.h"
#include "ui/widgets/sticker_picture.h"

namespace ui::expression {
namespace {

struct StickerPicker {
  std::string search;
  // Kept as an id, because an index would point to another sticker once a search changes the list.
  std::optional<Snowflake> shown;  // the one last under the pointer
  static constexpr auto lives = app::Lives::Channel;
};

// Which stickers the user may send. Without Nitro they are only the server's own.
struct Rights {
  std::optional<Snowflake> guild;
  bool anywhere = false;

  // Where no guild is set, a sticker that has one is allowed only by way of `anywhere`.
  bool allow(const StickerEntry& sticker) const { return anywhere || guild == sticker.guild; }
};

void send_sticker(App& app, Snowflake channel, Snowflake sticker) {
  OutgoingMessage message{.channel_id = channel, .nonce = to_string(app::make_nonce())};
  // Takes the reply out of the draft, so the next message does not answer the same one again. The
  // copy is kept for the case that sending fails.
  const auto reply = std::exchange(app::draft(app, channel).reply, {});
  if (reply.message) {
    message.message_reference = {.message_id = *reply.message, .channel_id = channel};
    // Once a message on Discord carries allowed mentions, the author of the message replied to is
    // pinged only if that is asked for. Listing the three kinds keeps the other mentions working.
    if (!reply.mention) message.allowed_mentions = {.parse = {"users", "roles", "everyone"}};
  }
  app::request(app, routes::send_sticker(message, sticker), [=](App& app, const ApiResult<void>& answer) {
    if (!app::failed(app, answer, "Couldn't send the sticker: {error}")) return;
    // After a failure the reply returns to the draft, unless the user has chosen another one
    // meanwhile.
    if (auto& now = app::draft(app, channel).reply; !now.message) now = reply;
  });
  // None of this waits for the answer: the sticker is noted as used and the picker closes even if
  // the request fails afterwards.
  note_sticker_used(app, sticker);
  app::go_to_newest(app);
  close_picker(app);
}

// True: it was picked.
bool draw_cell(Ui& ui, const GridCell& cell, const StickerEntry& sticker, bool locked, StickerPicker& picker) {
  // A locked cell senses only the pointer, so it can be previewed in the footer but never reports
  // a click.
  const Response response = ui.interact(cell.rect, cell.id, locked ? Sense::hover() : Sense::clicks());
  const bool hovered = response.hovered();
  // Moving by arrow keys updates the footer as well. Nothing resets it when the pointer leaves, so
  // the last sticker stays.
  if (hovered || response.gained_focus()) picker.shown = sticker.id;
  if (hovered) {
    response.cursor(locked ? CursorShape::NotAllowed : CursorShape::PointingHand);
    if (!locked) ui.painter().rect(cell.rect.grown(-2), CornerRadii::same(8), palette::faint(26));
  }
  const bool moving = hovered && prefs::applied().chat.animate_stickers != prefs::AnimateStickers::Never;
  paint_sticker(ui, cell.rect.grown(-8),
                {sticker.id, sticker.format, moving, locked ? Colour{90, 90, 90, 90} : palette::WHITE});
  return response.describe(WidgetNode::Button, sticker.name).clicked();
}

void draw_footer(App& app, Ui& ui, const Rect& rect, const StickerSections& stickers, const Rights& rights,
                 const StickerPicker& picker) {
  if (stickers.items.empty()) return draw_preview_footer(ui, rect, {});
  const auto found = std::ranges::find(stickers.items, picker.shown, &StickerEntry::id);
  // The remembered sticker may be missing from the current results, or none may have been pointed
  // at yet; then the first one is shown. The check for an empty list above makes front() valid.
  const StickerEntry& sticker = found == stickers.items.end() ? stickers.items.front() : *found;
  const Guild* guild = store::guild(app.store(), sticker.guild);
  const std::string_view name = guild ? std::string_view(guild->name) : i18n::translate("a server");
  Preview preview{.title = sticker.name};
  preview.subtitle = rights.allow(sticker) ? i18n::translate_format("from {name}", {{"name", name}})
                                           : i18n::translate("Get Nitro to use stickers from other servers");
  if (guild) preview.source = icon_of(*guild);
  const auto format = sticker.format;
  preview.picture = media::sticker_url(sticker.id, format, {28, ui.ctx().pixels_per_point()}, false);
  draw_preview_footer(ui, rect, preview);
}

void draw_nothing(Ui& ui, const Rect& body, bool has_query) {
  const Caption text = has_query ? "No stickers match that search" : "No stickers here yet";
  speak_no_match(ui, text);
  ui.painter().text({body.center().x, body.min.y + 60}, CENTER, text.shown(), fonts::plain(14),
                    palette::current().text_muted);
}

}

// For the moment of opening only: called in every frame, it would wipe the search while the user
// types.
void open_stickers(App& app) {
  app.state<StickerPicker>() = {};
  forget_sticker_sections(app);
}

void draw_stickers(App& app, Ui& ui, const Places& places, Snowflake channel) {
  constexpr size_t COLUMNS = 4;
  auto& picker = app.state<StickerPicker>();
  const SearchAnswer search = draw_search_field(
      ui, places.search,
      {.text = picker.search, .id = "stickers", .hint = "Find the perfect sticker", .takes_focus = places.takes_focus});
  // With a new search the footer starts again at the first result.
  if (search.changed) picker.shown.reset();
  const app::EmojiRights emoji_rights = app::emoji_rights(app.store(), channel);
  const Rights rights{emoji_rights.guild, emoji_rights.anywhere};
  const StickerSections& stickers = sticker_sections(app, rights.guild, picker.search);
  // Blanks alone are no query, so Enter in a field of spaces sends nothing.
  const bool has_query = !text::trim(picker.search).empty();

  std::optional<Snowflake> picked;
  if (stickers.items.empty()) {
    draw_nothing(ui, places.body, has_query);
  } else {
    draw_sections(ui, places.body, {Id::of("sticker_picker"), stickers.sections, COLUMNS},
                  [&](Ui& ui, const GridCell& cell) {
                    // The entry numbers of the sections index this list directly, so both must
                    // come from the same StickerSections.
                    const StickerEntry& sticker = stickers.items[cell.entry];
                    if (draw_cell(ui, cell, sticker, !rights.allow(sticker), picker)) picked = sticker.id;
                  });
  }
  if (search.submitted && has_query) {
    // Enter passes over locked stickers: if the first two results are locked, the third is sent.
    // Should a cell be clicked in the same frame, this one replaces it.
    const auto first =
        std::ranges::find_if(stickers.items, [&](const StickerEntry& sticker) { return rights.allow(sticker); });
    if (first != stickers.items.end()) picked = first->id;
  }
  draw_footer(app, ui, places.footer, stickers, rights, picker);
  // Sending resets the reply and closes the picker, so it is put off rather than done in the
  // middle of drawing. The channel and the id are captured by value, since the locals are gone by
  // then.
  if (picked) app.later([channel, sticker = *picked](App& app) { send_sticker(app, channel, sticker); });
}

}
