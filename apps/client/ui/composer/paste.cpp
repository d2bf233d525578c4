/*
 * Brings content that arrives late to the text whose gap has the same number. After a frame is
 * drawn, `take_arrivals` offers each arrival to the held messages, then to the edits, then to the
 * waiting fields, and the first one that has the gap takes it. An arrival without content means
 * that nothing will come: its gap is closed with no words and the user is told. Before the next
 * frame is drawn, `hold_presses` decides from the same map of waiting fields whether a form still
 * has to wait. The rest shows the user that something is awaited.
 */
#include "ui/composer/paste.h"

#include <algorithm>
#include <optional>

#include "app/messages/drafts.h"
#include "app/messages/message_actions.h"
#include "app/messages/send_message.h"
#include "app/toasts.h"
#include "store/channels.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "toolkit/text_editor.h"
#include "toolkit/text_gaps.h"
#include "ui/composer/notice_bar.h"
#include "ui/composer/uploads.h"
#include "ui/profile/popout_host.h"
#include "ui/widgets/held_press.h"
#include "ui/widgets/input_queries.h"
#include "ui/widgets/label.h"
#include "ui/widgets/popout.h"

namespace ui::composer {
namespace {

using app::DraftOfField;
using toolkit::TextGaps, toolkit::WaitingField, toolkit::event::Arrival, toolkit::event::Paste;

void tell_that_it_never_comes(App& app, bool was_sent) {
  app::toast_error(app, was_sent ? "Your message wasn't sent: the program that you copied from doesn't answer."
                                 : "Nothing was pasted: the program that you copied from doesn't answer.");
}

// True: a message was waiting for it.
bool complete_message(App& app, const Arrival& arrival) {
  // Goes through the drafts of all channels, because the user may have opened another one since
  // the message was written.
  for (auto& [channel, draft] : app::own_drafts(app))
    for (drafts::HeldMessage& held : draft.outbox.held) {
      if (!held.written.fill(arrival.number, arrival.content ? arrival.content->text : "", held.written.text)) continue;
      if (arrival.content) {
        const auto& files = arrival.content->files;  // a scheduled message takes none: they wait for the next one
        held.send_at ? attach(app, channel, files) : attach(app, held.files, files);
        app.ctx().request_redraw();  // the message may be sent now
      } else {
        // The message goes back to the box instead of being sent incomplete. The loop is left
        // right afterwards, so `held` isn't used again.
        app::take_back(app, channel, held);
        tell_that_it_never_comes(app, true);
      }
      return true;
    }
  return false;
}

// True: an edit was waiting for it.
bool complete_edit(App& app, const Arrival& arrival) {
  for (auto& [channel, draft] : app::own_drafts(app))
    for (auto& [message, edit] : draft.edits) {
      // An edit keeps its text and its gaps apart. They are joined for this call: `fill` changes
      // `edit.text` directly, and the remaining gaps are written back below.
      TextGaps gaps{edit.text, edit.gaps};
      if (!gaps.fill(arrival.number, arrival.content ? arrival.content->text : "", edit.text)) continue;
      edit.gaps = std::move(gaps.all);
      // A closed edit is one that the user has already confirmed. It is saved when its last gap is
      // filled: with gaps 1 and 2, the arrival of 1 only changes the text, and that of 2 starts
      // the saving.
      const bool is_saved = !edit.is_open && arrival.content && edit.gaps.empty();
      // Opened again in two cases: right before it is saved, and when nothing comes, so that the
      // user can decide about the text that is left.
      edit.is_open |= is_saved || !arrival.content;
      // Runs later, so it captures the two ids by value and no reference into the drafts.
      if (is_saved) app.later([channel, message](App& app) { app::save_edit(app, channel, message); });
      if (!arrival.content) tell_that_it_never_comes(app, true);
      return true;
    }
  return false;
}

// A channel that the store doesn't know counts as one without posts.
bool has_posts(App& app, Snowflake id) {
  const auto* channel = store::channel(app.store(), id);
  return channel && is_forum(channel->type);
}

// The title field of a forum's new post also searches the forum, until the post is begun.
bool is_search(App& app, const DraftOfField& place) {
  return place.part == DraftOfField::ThreadName && place.draft.thread.empty() && has_posts(app, place.channel);
}

// The message box takes files in every channel, an edit in none. The title and text of a new
// thread take them only in a forum; elsewhere the files are dropped.
bool takes_files(App& app, const DraftOfField& place) {
  return place.part == DraftOfField::MessageBox || (place.part != DraftOfField::Edit && has_posts(app, place.channel));
}

// For a field that isn't on the screen or has no use for what was pasted.
void take_in(App& app, Context& ctx, toolkit::Id id, WaitingField& field, const Arrival& arrival) {
  if (!arrival.content) tell_that_it_never_comes(app, false);
  auto place = app::draft_of_field(app, id);
  // Without a place, words meant for the search are discarded below. Otherwise they would end up
  // in the title of the new post.
  if (place && is_search(app, *place)) place.reset();
  const std::string_view words = place && arrival.content ? std::string_view(arrival.content->text) : "";
  // `fill` is called even if there is no place for the words, because it also removes the gap. It
  // then works on a copy that is thrown away.
  std::string unused = field.gaps.text;
  const auto filled = field.gaps.fill(arrival.number, words, place ? place->text : unused);
  // The caret is stored apart from the text, so it has to be moved along when words are put in
  // before it.
  auto& cursor = ctx.data().get_or_insert<toolkit::TextEditState>(id).selection;
  if (cursor && filled) cursor = filled->moved(*cursor);
  if (!place || !arrival.content || !takes_files(app, *place)) return;
  // Compares addresses, not contents: the field may belong to another draft than the one
  // `app::draft` gives for this channel. Files are then added to that draft directly.
  const bool is_own = &place->draft == &app::draft(app, place->channel);
  if (is_own) return attach(app, place->channel, arrival.content->files);
  for (const auto& file : arrival.content->files) place->draft.files.push_back(drafts::attached(upload_of(file)));
}

// A number that nobody waits for any more, for instance after "Stop waiting", passes through all
// three steps and changes nothing.
void deliver(App& app, Context& ctx, const Arrival& arrival) {
  if (complete_message(app, arrival) || complete_edit(app, arrival)) return;
  for (auto& [id, field] : toolkit::waiting_fields(ctx))
    if (field.gaps.holds(arrival.number)) return take_in(app, ctx, id, field, arrival);
}

// Whether a form waits for this field. Messages and edits wait on their own, and other forms stop waiting when the user
// leaves them.
bool holds_form(App& app, toolkit::Id id, const WaitingField& field) {
  // This is asked before the frame is drawn, so a field on the screen still has the number of the
  // frame before. In frame 20 a field last drawn in 19 counts, and one last drawn in 18 is gone.
  if (field.pass + 1 < app.ctx().frame_nr()) return false;
  const auto place = app::draft_of_field(app, id);
  // Fields without a draft, such as a search, hold their form. The message field on a user's card
  // is the exception: its message can wait in the conversation.
  return place ? !place->waits_by_itself() : id != profile::direct_message_field(app);
}

// A field that has gone from the screen keeps waiting only if it has a draft.
void forget_closed_fields(App& app, Context& ctx) {
  auto& fields = toolkit::waiting_fields(ctx);
  // Fields with a draft are kept below in any case. For the others this mark means removal, even
  // if they were drawn in this frame.
  for (auto& [id, field] : fields)
    if (app::draft_of_field(app, id)) field.is_another = false;
  std::erase_if(fields, [&](const auto& entry) {
    const auto& [id, field] = entry;
    // Everything has been drawn by now, so a visible field has the number of this very frame,
    // unlike in `holds_form`.
    const bool is_shown = field.pass == ctx.frame_nr() && !field.is_another;
    return field.gaps.all.empty() || !(is_shown || app::draft_of_field(app, id));
  });
}

// Shorter waits show neither bar nor hint, so that a paste that is almost immediate causes no
// flicker.
constexpr double UNNOTICED = 0.3;  // seconds

struct WaitingBar {
  // When the current wait was first seen, in input time. Empty while nothing is awaited, so that
  // the next wait starts a new count.
  std::optional<double> since;
  static constexpr auto lives = app::Lives::Channel;
};

}

void await_dropped(App& app, Snowflake channel, uint64_t number) {
  const drafts::Draft& draft = app::draft(app, channel);
  const bool is_post = has_posts(app, channel);
  const std::string& text = is_post ? draft.thread.message : draft.text;
  const toolkit::Id id = is_post ? app::thread_message(app, channel) : app::message_box(app, channel);
  const auto cursor = app.ctx().data().get_or_insert<toolkit::TextEditState>(id).selection;
  // The caret counts characters and a gap counts bytes: behind "é" in UTF-8 the caret is at 1, but
  // the gap at 2. Without a caret the gap goes to the end.
  const size_t at = cursor ? toolkit::byte_of(text, cursor->cursor) : text.size();
  // Start and end are the same, so a drop replaces no selected text.
  toolkit::waiting_fields(app.ctx())[id].await({number, at, at}, text, app.ctx().input().time);
}

void take_pasted_files(App& app, Context& ctx, Snowflake channel) {
  std::erase_if(ctx.input().events, [&](const toolkit::Event& event) {
    const auto* paste = std::get_if<Paste>(&event);
    // Plain text and pastes that are still awaited stay in the input for the text field. A paste
    // with files is removed as a whole, including any text in it.
    if (!paste || paste->files.empty()) return false;
    attach(app, channel, paste->files);
    return true;
  });
}

void draw_waiting_bar(App& app, Ui& ui, Snowflake channel) {
  // A held message comes first: its wording is shown even if the box itself waits for something,
  // too.
  const bool is_sent = !app::draft(app, channel).outbox.held.empty();
  auto& since = app.state<WaitingBar>().since;
  if (!is_sent && !toolkit::waiting_fields(ui.ctx()).contains(app::message_box(app, channel))) return since.reset();
  if (!since) {
    since = ui.input().time;
    // Without input there might be no further frame, and the bar would not appear when the time is
    // up.
    ui.ctx().request_redraw_after(UNNOTICED);
  }
  if (ui.input().time - *since < UNNOTICED) return;
  const std::string_view text = i18n::translate(
      is_sent ? "Your message will be sent as soon as what you pasted has arrived." : "Waiting for what you pasted…");
  if (draw_notice_bar(ui, text, "Stop waiting")) app.later([channel](App& app) { app::stop_waiting(app, channel); });
}

void draw_waiting_hints(App& app, Context& ctx) {
  constexpr float GAP = 12, HEIGHT = 40;
  for (const auto& [id, field] : toolkit::waiting_fields(ctx)) {
    const auto shown = ctx.last_response(id);
    const auto place = app::draft_of_field(app, id);
    // Only for fields already drawn in this frame, so this has to run after them. Drafts that wait
    // by themselves get no hint.
    if (!shown || field.pass != ctx.frame_nr() || (place && place->waits_by_itself())) continue;
    const double waited = ctx.input().time - field.since;
    if (waited < UNNOTICED) {
      ctx.request_redraw_after(UNNOTICED - waited);
      continue;
    }
    const Rect& box = shown->rect;
    // With its lower edge at 700 a field needs 700 + 12 + 40 = 752 to be above the screen's lower
    // edge. Otherwise the hint goes above the field, with its own lower edge 12 over it.
    const bool has_room = box.max.y + GAP + HEIGHT < ctx.screen_rect().max.y;
    const Area hint{.id = id.with("waits"),
                    .order = Order::Tooltip,
                    .pos = Vec2{box.min.x, has_room ? box.max.y + GAP : box.min.y - GAP},
                    .pivot = has_room ? LEFT_TOP : LEFT_BOTTOM,
                    .interactable = false,
                    .constrain = true};
    hint.show(ctx, [](Ui& ui) {
      frames::popout(8).show(ui, [](Ui& ui) {
        label(ui, "Waiting for what you pasted…", fonts::medium(14), palette::current().header_primary);
      });
    });
  }
}

void hold_presses(App& app, Context& ctx) {
  // Both are references into shared state: whether any form waits, and the control whose press is
  // to be repeated once none does.
  auto& [form_waits, control] = held_press(ctx);
  const auto& fields = toolkit::waiting_fields(ctx);
  form_waits =
      std::ranges::any_of(fields, [&](const auto& field) { return holds_form(app, field.first, field.second); });
  const auto field = ctx.focused() ? fields.find(*ctx.focused()) : fields.end();
  const bool holds = field != fields.end() && field->second.one_line && holds_form(app, field->first, field->second);
  // Taking Enter out of the input keeps the form from seeing it in this frame. The field is
  // remembered instead.
  if (holds && consume_plain_enter(ctx.input())) control = field->first;
  if (!control || form_waits) return;
  constexpr toolkit::event::KeyPress ENTER{
      .key = toolkit::Key::Enter, .physical = {}, .pressed = true, .modifiers = {}};
  auto& events = ctx.input().events;
  // The held press is repeated as Enter, ahead of this frame's other events. If the focus has
  // moved elsewhere, the user has turned to something else and the press is forgotten.
  if (ctx.has_focus(*control)) events.insert(events.begin(), ENTER);
  control.reset();
}

void take_arrivals(App& app, Context& ctx) {
  for (const toolkit::Event& event : ctx.input().events) {
    const auto* arrival = std::get_if<Arrival>(&event);
    if (!arrival) continue;
    // Has to happen before the gap is closed and `hold_presses` runs again, or the form would be
    // sent without what was pasted.
    if (!arrival->content) held_press(ctx).control.reset();
    deliver(app, ctx, *arrival);
  }
  forget_closed_fields(app, ctx);
}

}
