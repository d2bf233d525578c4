/*
 * Runs the completion list for whichever text field is being written in, using one `Completion`
 * state per app. In a frame, `take_completion_keys` first claims keys on the strength of the list
 * drawn before, then the field is drawn, and `draw_completion` finds the word anew, applies those
 * keys and draws or inserts. Because the two halves talk through the state, calling them in
 * another order would apply keys to the wrong list. A separate function turns finished shortcodes
 * into emoji.
 */
#include "ui/composer/completion/completion.h"

#include <utility>

#include "app/member_requests.h"
#include "app/messages/outgoing_emoji.h"
#include "base/text/characters.h"
#include "local/prefs/chat.h"
#include "store/channels.h"
#include "ui/composer/completion/popup.h"
#include "ui/expression/frequent_emoji.h"
#include "ui/widgets/input_queries.h"

namespace ui::composer {
namespace {

using namespace toolkit;
using discord::model::Snowflake;

// Carries the list from one frame to the next. `count` and `query` describe the last draw and
// decide which keys are taken before the next one.
struct Completion {
  Id field{};  // the field that was last written in
  std::optional<Query> query;
  std::optional<size_t> dismissed;  // start of the word whose list the user has closed
  size_t selected = 0, count = 0;
  // Identifies the choice by what it would insert, since its row number can shift when the
  // suggestions change.
  std::string selected_insertion;
  ListKeys keys;
  std::optional<Rect> rect;
  uint64_t drawn = 0;  // the frame in which the list was drawn: its field may have gone since
  static constexpr auto lives = app::Lives::Channel;
};

void insert(App& app, const Query& query, const Suggestion& chosen, DraftField field) {
  // A space already behind the cursor is replaced along with the word, so completing "@al" in "@al
  // x" doesn't leave two spaces.
  const bool space_follows = field.between(query.cursor, query.cursor + 1) == " ";
  field.replace(query.start, query.cursor + space_follows, chosen.insertion + " ");
  field.ctx.request_focus(field.id);
  field.ctx.request_redraw();
  if (chosen.is_standard_emoji) expression::note_emoji_used(app, chosen.insertion);
  // This resets the caller's state too, so `query` and `chosen` must not refer into it;
  // `draw_completion` passes its own locals.
  app.state<Completion>() = {};
}

// The word at the cursor, if the field has the keyboard or the list is being clicked.
std::optional<Query> current_query(const Completion& completion, const DraftField& field) {
  const InputState& input = field.ctx.input();
  // A press on the list may take the focus from the field. Without this test the list would vanish
  // before the click was complete.
  const bool list_is_pressed = completion.rect && pointer_busy(input) && input.pointer.interact_pos &&
                               completion.rect->contains(*input.pointer.interact_pos);
  if (!field.ctx.has_focus(field.id) && !list_is_pressed) return {};
  const CursorRange selection = field.selection();
  return selection.empty() ? find_query(field.text, selection.cursor) : std::nullopt;
}

// The list changes while the user types or when the server finds more members. The selection stays on the same
// suggestion.
size_t selected_row(const Completion& completion, const std::vector<Suggestion>& suggestions) {
  const auto is_selected = [&](const Suggestion& each) { return each.insertion == completion.selected_insertion; };
  // The old row is tried first, so the selection stays put even if two suggestions insert the same
  // text. Otherwise the first match is taken, or row 0 if there is none.
  if (completion.selected < suggestions.size() && is_selected(suggestions[completion.selected]))
    return completion.selected;
  const auto found = std::ranges::find_if(suggestions, is_selected);
  return found == suggestions.end() ? 0 : size_t(found - suggestions.begin());
}

}

void take_completion_keys(App& app, const DraftField& field) {
  auto& completion = app.state<Completion>();
  if (completion.field != field.id) return;
  InputState& input = field.ctx.input();
  // Keys of the previous frame must not move the selection again.
  completion.keys = {};
  if (completion.count == 0) {
    // Tab after "@be" asks for a completion, so it must not leave the field even if there was nothing to offer.
    if (completion.query && !input.modifiers.shift) input.consume(Key::Tab);
    return;
  }
  completion.keys = ui::take_completion_keys(input, true);
  // The word's start is remembered rather than its text, so the list stays closed while the same
  // word grows.
  if (completion.keys.escape && completion.query) completion.dismissed = completion.query->start;
}

void draw_completion(App& app, Snowflake channel, DraftField field, const Rect& box) {
  auto& completion = app.state<Completion>();
  auto query = current_query(completion, field);
  if (completion.field != field.id) {
    if (!field.ctx.has_focus(field.id)) return;  // the list belongs to another field
    // A field that gains the focus takes over the state, and with it all traces of the other
    // field's list go.
    completion = {.field = field.id};
  }
  // A changed word starts again at the first row, while new results for the same word keep the
  // selection.
  if (query != completion.query) completion.selected_insertion.clear();
  completion.query = query;
  // Cleared before the early returns, so that a list that isn't drawn can't claim Enter or the
  // arrows next time.
  completion.count = 0;
  completion.rect.reset();
  // The dismissal ends when the cursor leaves the word or a word with another start is found.
  if (!query || completion.dismissed != query->start) completion.dismissed.reset();
  if (!query || completion.dismissed) return;

  if (const auto guild = store::guild_of(app.store(), channel); guild && query->trigger == '@')
    app::search_members(app, *guild, query->text);
  const auto suggestions = find_suggestions(app.store(), channel, *query, app.state<prefs::Chat>().skin_tone);
  if (suggestions.empty()) return;
  const auto count = ptrdiff_t(suggestions.size());
  completion.count = suggestions.size();
  const auto selected = ptrdiff_t(selected_row(completion, suggestions));
  // Wraps at both ends. One step up from row 0 of 5 is (-1 % 5 + 5) % 5 = 4; the types are signed
  // because `steps` can be negative.
  completion.selected = size_t(((selected + completion.keys.steps) % count + count) % count);
  if (completion.keys.accepted()) return insert(app, *query, suggestions[completion.selected], field);

  const auto answer = draw_popup(field.ctx, {.box = box,
                                             .heading = heading(*query, suggestions),
                                             .suggestions = suggestions,
                                             .selected = completion.selected,
                                             .by_keys = completion.keys.moved});
  completion.rect = answer.rect;
  completion.drawn = field.ctx.frame_nr();
  // Read after `draw_popup`, which may have moved `selected` to the row under the pointer.
  completion.selected_insertion = suggestions[completion.selected].insertion;
  if (answer.clicked) insert(app, *query, suggestions[*answer.clicked], field);
}

std::optional<Rect> completion_rect(App& app) {
  const auto& completion = app.state<Completion>();
  // A list drawn in frame 10 still counts as open in frame 12, but not in frame 13.
  return completion.drawn + 2 >= app.ctx().frame_nr() ? completion.rect : std::nullopt;
}

void turn_shortcode_into_emoji(App& app, Snowflake channel, DraftField field) {
  const size_t cursor = field.selection().cursor;
  // Looking at the character before the cursor keeps other edits from replacing shortcodes.
  if (cursor == 0 || field.between(cursor - 1, cursor) != ":") return;
  const std::string replaced =
      app::replace_shortcodes(app.store(), channel, field.text, app.state<prefs::Chat>().skin_tone);
  if (replaced == field.text) return;
  // For "a :octopus:" with the cursor at 11, the text shrinks from 11 characters to 3, so `grown`
  // is -8 and the cursor lands at 3. Unsigned lengths would wrap here.
  const auto grown = ptrdiff_t(text::length(replaced)) - ptrdiff_t(text::length(field.text));
  const auto at = size_t(std::max<ptrdiff_t>(0, ptrdiff_t(cursor) + grown));
  field.text = replaced;
  field.select({at, at});
}

}
