#include "app/messages/new_threads.h"

#include <algorithm>
#include <iterator>
#include <ranges>
#include <utility>

#include "app/creations.h"
#include "app/forms.h"
#include "app/keyboard.h"
#include "app/lost_places.h"
#include "app/messages/drafts.h"
#include "app/messages/mention_names.h"
#include "app/navigation.h"
#include "app/toasts.h"
#include "base/text/characters.h"
#include "base/text/shorten.h"
#include "store/channels.h"
#include "toolkit/context.h"

namespace app {
namespace {

NewThread* find_sent(App& app, Snowflake parent, const Opening& opening) {
  auto& away = draft(app, parent).put_away;
  const auto sent = std::ranges::find(away, opening, &NewThread::opening);
  return sent == away.end() ? nullptr : &*sent;
}

NewThread take_out(App& app, Snowflake parent, const NewThread& sent) {
  auto& away = draft(app, parent).put_away;
  const auto place = away.begin() + (&sent - away.data());
  NewThread taken = std::move(*place);
  away.erase(place);
  return taken;
}

// Puts what wasn't made back into the form, in front of what was typed there since.
void write_on(App& app, Snowflake parent, const NewThread& unsent) {
  NewThread sent = take_out(app, parent, unsent);
  Draft& draft = app::draft(app, parent);
  const NewThread typed = std::exchange(draft.thread, {});
  const bool has_both = !sent.message.empty() && !typed.message.empty();
  draft.thread = {.name = text::trim(typed.name).empty() ? sent.name : typed.name,
                  .message = sent.message + (has_both ? " " : "") + typed.message,
                  .tags = std::move(sent.tags),
                  .is_private = sent.is_private || typed.is_private};
  for (drafts::FileUpload& file : sent.files) draft.files.push_back(drafts::attached(std::move(file)));
}

// If the user has kept writing in the form, they mean the new thread: it opens with those words.
void go_on_in(App& app, Snowflake thread, Snowflake parent, const Moment& asked) {
  const bool has_waited = has_waited_since(app, asked) || app.ctx().has_focus(thread_message(app, parent));
  drafts::HeldMessage next = take_new_thread(app, parent);
  if (const auto* place = store::channel(app.store(), parent); place && discord::model::is_forum(place->type))
    std::ranges::move(std::exchange(draft(app, parent).files, {}), std::back_inserter(draft(app, thread).files));
  if (place(app).channel == parent && has_waited) open_channel(app, thread);
  give_back_draft(app, thread, std::move(next));
}

}

std::string name_of(App& app, Snowflake parent, const NewThread& thread) {
  constexpr size_t FROM_MESSAGE = 40;
  if (const std::string_view name = text::trim(thread.name); !name.empty()) return std::string(name);
  const std::string words = with_names(app.store(), {.channel_id = parent}, text::trim(thread.message));
  return std::string(text::first_characters(words.substr(0, words.find('\n')), FROM_MESSAGE));
}

NewThread* thread_on_its_way(App& app, Snowflake parent) {
  auto& away = draft(app, parent).put_away;
  const auto sent = std::ranges::find_if(
      away, [](const NewThread& one) { return one.opening.is_sending() && !one.opening.is_left(); });
  return sent == away.end() ? nullptr : &*sent;
}

void create_thread(App& app, Snowflake parent, const Ask& ask, const char* failure, ThreadMade made) {
  Draft& draft = app::draft(app, parent);
  // What is typed meanwhile is for the same people.
  NewThread& sent = draft.put_away.emplace_back(std::exchange(draft.thread, {.is_private = draft.thread.is_private}));
  const auto find = [parent, opening = sent.opening](App& app) { return find_sent(app, parent, opening); };
  const auto answered = [=, asked = now(app)](App& app, NewThread* sent, const ApiResult<json::Value>& answer,
                                              AsOf as_of) {
    if (!answer) toast_refused_words(app, parent, failure, answer.error());
    if (!sent) return;  // its place has gone
    const auto thread = answer ? take_thread(app, *answer, as_of) : std::nullopt;
    const bool has_form = !sent->opening.is_left();
    if (!thread) return has_form ? write_on(app, parent, *sent) : void();
    const NewThread taken = take_out(app, parent, *sent);
    if (has_form) go_on_in(app, *thread, parent, asked);
    if (made) made(app, *thread, taken);
  };
  const ListCreated list = threads_in(parent);
  sent.newest_before = newest_created(app, list);
  ask(app, answer_key(app, for_creation(app, name_of(app, parent, sent), list,
                                        {for_form(app, find, answered), answer_words(sent.opening, failure)})));
}

void take_up_thread(App& app, Snowflake parent) {
  const Draft& draft = app::draft(app, parent);
  if (!text::trim(draft.thread.name).empty() || !draft.thread.message.empty()) return;
  // Which threads of the last run have arrived is only known once the gateway has reported all threads.
  const bool knows_threads = !app.store()->gateway_session_id.empty();
  const auto is_unsent = [=](const NewThread& one) {
    return !one.opening.is_sending() && !one.opening.has_arrived() && (knows_threads || !one.newest_before.value);
  };
  const auto newest_first = draft.put_away | std::views::reverse;
  const auto last = std::ranges::find_if(newest_first, is_unsent);
  if (last != newest_first.end()) write_on(app, parent, *last);
}

void find_made_threads(App& app, toolkit::Context&) {
  if (!app.store()->me) return;
  for (const auto& [parent, draft] : own_drafts(app))
    for (const NewThread& sent : draft.put_away) {
      if (!sent.newest_before.value || sent.opening.is_sending()) continue;
      const auto thread = find_created(app, threads_in(parent), name_of(app, parent, sent), sent.newest_before);
      if (!thread) continue;
      const std::string first = take_out(app, parent, sent).message;
      const store::Channel* place = store::channel(app.store(), parent);
      if (place && discord::model::is_forum(place->type)) return;  // it was posted with its message
      give_back_draft(app, *thread, first);
      return toast(app, "Your message wasn't sent. It will be in the message box when you open the conversation.");
    }
}

}
