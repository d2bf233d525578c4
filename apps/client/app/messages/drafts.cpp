#include "app/messages/drafts.h"

#include <algorithm>
#include <chrono>
#include <iterator>
#include <ranges>

#include "app/account/session.h"
#include "app/awaited_channels.h"
#include "app/messages/outbox.h"
#include "app/navigation.h"
#include "app/toasts.h"
#include "base/text/characters.h"
#include "store/messages.h"
#include "toolkit/context.h"
#include "toolkit/keyboard.h"
#include "toolkit/text_gaps.h"

namespace app {
namespace {

using drafts::Drafts;
using std::chrono::steady_clock;
using namespace std::chrono_literals;

constexpr auto BETWEEN_WRITES = 2s;
constexpr char THREAD_NAME[] = "thread_name", THREAD_MESSAGE[] = "thread_message";

struct Account {
  Drafts drafts;
  std::optional<std::string> in_file;  // when this client last read or wrote it; none: it couldn't yet
  steady_clock::time_point compared_at;
};

struct Accounts {
  std::map<AccountId, Account> by_id;  // without a user: the demo
  AccountId signed_in;                 // in the last frame
  static constexpr auto lives = Lives::Program;
};

Account& account(App& app) {
  return app.state<Accounts>().by_id[app.state<Session>().account.value_or(AccountId{})];
}

toolkit::Id message_box_of(const AccountId& account, Snowflake channel) {
  return toolkit::Id::of("composer", channel, account.server, account.user);
}

bool awaits_paste(App& app, toolkit::Id field) {
  return toolkit::waiting_fields(app.ctx()).contains(field);
}

// Moves pastes that are still awaited to the field whose text now begins with the text they belong to.
void add_gaps(App& app, toolkit::Id field, toolkit::TextGaps added) {
  if (added.all.empty()) return;
  const auto [place, is_new] = toolkit::waiting_fields(app.ctx()).try_emplace(field);
  auto& gaps = place->second.gaps;
  if (is_new) gaps.text = std::move(added.text);
  gaps.all.insert(gaps.all.begin(), added.all.begin(), added.all.end());
}

void move_gaps(App& app, toolkit::Id from, toolkit::Id to) {
  if (auto field = toolkit::waiting_fields(app.ctx()).extract(from)) add_gaps(app, to, std::move(field.mapped().gaps));
}

// Text was inserted in front of what the user is writing: the cursor stays with their own words.
void push_cursor(App& app, toolkit::Id field, size_t characters) {
  auto& data = app.ctx().data();
  auto state = data.get_or(field, toolkit::TextEditState{});
  if (!state.selection) return;
  state.selection = {state.selection->anchor + characters, state.selection->cursor + characters};
  data.set(field, state);
}

// The text of one field now begins that of another. The keyboard and the cursor go along.
void go_on_in(toolkit::Context& ctx, toolkit::Id from, toolkit::Id to) {
  if (!ctx.has_focus(from)) return;
  ctx.data().set(to, ctx.data().get_or(from, toolkit::TextEditState{}));
  ctx.request_focus(to);
}

void put_before(App& app, toolkit::Id field, std::string& text, std::string_view words) {
  if (words.empty()) return;
  const std::string inserted = std::string(words) + (text.empty() ? "" : "\n");
  text.insert(0, inserted);
  push_cursor(app, field, text::length(inserted));
  auto& waiting = toolkit::waiting_fields(app.ctx());
  if (const auto place = waiting.find(field); place != waiting.end()) place->second.gaps.follow(text, inserted.size());
}

void give_back(App& app, toolkit::Id box, Draft& draft, drafts::HeldMessage held) {
  put_before(app, box, draft.text, held.written.text);
  add_gaps(app, box, std::move(held.written));
  for (drafts::FileUpload& file : held.files) draft.files.push_back(drafts::attached(std::move(file)));
  if (!draft.reply.message) draft.reply = held.reply;
  if (!draft.send_at) draft.send_at = held.send_at;
}

// Adds another draft for the same place: an older one, or one written while the place still went by another id.
void merge(App& app, toolkit::Id box, Draft& into, Draft&& other) {
  const auto append = [](auto& all, auto& more) { std::ranges::move(more, std::back_inserter(all)); };
  give_back(app, box, into, {.written = {std::move(other.text)}, .reply = other.reply, .send_at = other.send_at});
  append(into.files, other.files);
  into.edits.merge(other.edits);
  into.outbox.deletions.merge(other.outbox.deletions);
  append(into.outbox.held, other.outbox.held);
  append(into.outbox.sent, other.outbox.sent);
  append(into.outbox.scheduled, other.outbox.scheduled);
  if (into.thread.empty()) into.thread = std::move(other.thread);
  append(into.put_away, other.put_away);
  if (!into.poll) into.poll = std::move(other.poll);
  if (into.place != drafts::KnownPlace()) return;
  into.place = std::move(other.place);
  into.is_given_up = other.is_given_up;
}

// Nothing can be sent for an account that was left, so messages that wait for a paste go back to their message boxes.
void give_back_held(App& app, const AccountId& account, Drafts& drafts) {
  bool was_any = false;
  for (auto& [channel, draft] : drafts) {
    was_any |= !draft.outbox.held.empty();
    for (auto& held : std::exchange(draft.outbox.held, {}) | std::views::reverse)
      give_back(app, message_box_of(account, channel), draft, std::move(held));
    for (auto& [message, edit] : draft.edits) {
      if (edit.gaps.empty()) continue;
      edit.is_open = true;
      add_gaps(app, edit_field(message), {edit.text, std::exchange(edit.gaps, {})});
    }
  }
  if (was_any) toast(app, "Your message wasn't sent. It will be in the message box when you open the conversation.");
}

// False: it can't be read yet, so it isn't written either.
bool bring_into_file(App& app, const AccountId& id, Account& owner) {
  if (!id.user.value) return true;
  if (drafts::are_locked()) return false;
  owner.compared_at = steady_clock::now();
  std::string text = drafts::to_text(owner.drafts);
  if (text == owner.in_file) return true;
  auto found = drafts::load(id);
  if (!found) return false;
  if (found != owner.in_file) {
    drafts_read(app, id, *std::move(found));
    text = drafts::to_text(owner.drafts);
  }
  if (text != owner.in_file) drafts::save(id, text);
  owner.in_file = std::move(text);
  return true;
}

const Edit* find_edit(App& app, Snowflake channel, Snowflake message) {
  const auto& drafts = account(app).drafts;
  const auto place = drafts.find(channel);
  if (place == drafts.end()) return nullptr;
  const auto edit = place->second.edits.find(message);
  return edit == place->second.edits.end() ? nullptr : &edit->second;
}

}

Drafts& own_drafts(App& app) {
  return account(app).drafts;
}

Draft& draft(App& app, Snowflake channel) {
  return account(app).drafts[own_id(app, channel)];
}

// Undo must not bring back what another account has typed there.
toolkit::Id message_box(App& app, Snowflake channel) {
  return message_box_of(app.state<Session>().account.value_or(AccountId{}), channel);
}

toolkit::Id edit_field(Snowflake message) {
  return toolkit::Id::of("edit", message);
}

void for_each_draft(App& app, const std::function<void(Snowflake, Draft&)>& look) {
  for (auto& [id, owner] : app.state<Accounts>().by_id)
    for (auto& [channel, draft] : owner.drafts) look(channel, draft);
}

std::optional<DraftOfField> draft_of_field(App& app, toolkit::Id field) {
  for (auto& [id, owner] : app.state<Accounts>().by_id)
    for (auto& [channel, draft] : owner.drafts) {
      const toolkit::Id box = message_box_of(id, channel);
      const auto found = [&](DraftOfField::Part part, std::string& text) {
        return DraftOfField{draft, channel, part, text};
      };
      if (field == box) return found(DraftOfField::MessageBox, draft.text);
      if (field == box.with(THREAD_NAME)) return found(DraftOfField::ThreadName, draft.thread.name);
      if (field == box.with(THREAD_MESSAGE)) return found(DraftOfField::ThreadMessage, draft.thread.message);
      for (auto& [message, edit] : draft.edits)
        if (edit.is_open && field == edit_field(message)) return found(DraftOfField::Edit, edit.text);
    }
  return {};
}

toolkit::Id thread_name(App& app, Snowflake parent) {
  return message_box(app, parent).with(THREAD_NAME);
}

toolkit::Id thread_message(App& app, Snowflake parent) {
  return message_box(app, parent).with(THREAD_MESSAGE);
}

drafts::HeldMessage take_new_thread(App& app, Snowflake parent) {
  toolkit::waiting_fields(app.ctx()).erase(thread_name(app, parent));
  drafts::NewThread thread = std::exchange(draft(app, parent).thread, {});
  return {.written = toolkit::take_text(app.ctx(), thread_message(app, parent), thread.message)};
}

KnownDrafts known_drafts(App& app, const AccountId& id) {
  const Account& owner = app.state<Accounts>().by_id[id];
  return {owner.drafts, owner.in_file.has_value()};
}

void give_back_draft(App& app, Snowflake channel, std::string_view text) {
  put_before(app, message_box(app, channel), draft(app, channel).text, text);
}

void give_back_draft(App& app, Snowflake channel, drafts::HeldMessage held) {
  give_back(app, message_box(app, channel), draft(app, channel), std::move(held));
}

void move_draft(App& app, Snowflake from, Snowflake to) {
  auto& drafts = account(app).drafts;
  auto moved = drafts.extract(from);
  if (!moved) return;
  auto& data = app.ctx().data();
  const toolkit::Id box = message_box(app, to);
  if (drafts[to].text.empty()) data.set(box, data.get_or(message_box(app, from), toolkit::TextEditState{}));
  for (SentMessage& sent : moved.mapped().outbox.sent) sent.message.channel_id = to;
  merge(app, box, drafts[to], std::move(moved.mapped()));
  move_gaps(app, message_box(app, from), box);
}

void open_editor(App& app, Snowflake channel, Snowflake message, std::string_view content) {
  const std::string original(content);
  Edit& edit = draft(app, channel).edits.try_emplace(message, original, original).first->second;
  edit.is_open = true;
  app.state<EditorInUse>() = {message, true};
  add_gaps(app, edit_field(message), {edit.text, std::exchange(edit.gaps, {})});
}

const Edit* open_edit(App& app, Snowflake channel, Snowflake message) {
  const Edit* edit = find_edit(app, channel, message);
  return edit && edit->is_open ? edit : nullptr;
}

const std::string* edit_on_its_way(App& app, Snowflake channel, Snowflake message) {
  const Edit* edit = find_edit(app, channel, message);
  return edit && edit->is_saving() ? &edit->saved : nullptr;
}

void close_edit(App& app, Snowflake channel, Snowflake message) {
  auto& edits = draft(app, channel).edits;
  const auto edit = edits.find(message);
  if (edit == edits.end() || !edit->second.is_saving()) return end_edit(app, channel, message);
  edit->second.text = edit->second.saved;
  edit->second.is_open = false;
  app.state<EditorInUse>() = {};
}

void end_edit(App& app, Snowflake channel, Snowflake message) {
  draft(app, channel).edits.erase(message);
  if (auto& editor = app.state<EditorInUse>(); editor.message == message) editor = {};
}

void take_over_edit(App& app, Snowflake copy, Snowflake message) {
  for_each_draft(app, [=](Snowflake, Draft& draft) {
    auto edit = draft.edits.extract(copy);
    if (!edit) return;
    edit.key() = message;
    draft.edits.insert(std::move(edit));
  });
  if (auto& editor = app.state<EditorInUse>(); editor.message == copy) editor.message = message;
  move_gaps(app, edit_field(copy), edit_field(message));
  go_on_in(app.ctx(), edit_field(copy), edit_field(message));
}

bool hold_edit(App& app, Snowflake channel, Snowflake message) {
  const auto field = toolkit::waiting_fields(app.ctx()).extract(edit_field(message));
  if (!field || field.mapped().gaps.all.empty()) return false;
  Edit& edit = draft(app, channel).edits.at(message);
  field.mapped().gaps.follow(edit.text);
  edit.gaps = std::move(field.mapped().gaps.all);
  edit.is_open = false;
  app.state<EditorInUse>() = {};
  return true;
}

void edit_saved(App& app, Snowflake message) {
  for_each_draft(app, [=](Snowflake, Draft& draft) {
    const auto edit = draft.edits.find(message);
    if (edit == draft.edits.end() || !edit->second.unanswered || --edit->second.unanswered > 0) return;
    edit->second.original = std::exchange(edit->second.saved, {});
    if (!edit->second.is_open && edit->second.gaps.empty()) draft.edits.erase(edit);
  });
}

std::optional<Snowflake> edit_refused(App& app, Snowflake message) {
  std::optional<Snowflake> place;
  for_each_draft(app, [&](Snowflake channel, Draft& draft) {
    const auto edit = draft.edits.find(message);
    if (edit == draft.edits.end() || !edit->second.unanswered) return;
    place = channel;
    if (--edit->second.unanswered > 0) return;  // the last answer decides
    edit->second.saved.clear();
    edit->second.is_open = true;
    if (!edit->second.is_orphan) return;
    put_before(app, message_box(app, channel), draft.text, edit->second.text);
    draft.edits.erase(edit);
  });
  return place;
}

bool end_deletion(App& app, Snowflake message) {
  bool was_open = false;
  for_each_draft(app, [&](Snowflake, Draft& draft) { was_open |= draft.outbox.deletions.erase(message) > 0; });
  return was_open;
}

void rescue_edit(App& app, const store::Message& deleted) {
  Draft& draft = app::draft(app, deleted.channel_id);
  const auto edit = draft.edits.find(deleted.id);
  if (edit == draft.edits.end()) return;
  if (!edit->second.is_open) {
    edit->second.is_orphan = true;
    return;
  }
  toolkit::Context& ctx = app.ctx();
  const toolkit::Id field = edit_field(deleted.id), box = message_box(app, deleted.channel_id);
  auto left = toolkit::take_text(ctx, field, edit->second.text);
  if (left.text != deleted.content || !left.all.empty()) {
    give_back_draft(app, deleted.channel_id, {.written = std::move(left)});
    go_on_in(ctx, field, box);
  }
  if (ctx.has_focus(field) || ctx.has_focus(box)) toolkit::hold_enter(ctx);
  end_edit(app, deleted.channel_id, deleted.id);
}

void rescue_edits(App& app, Snowflake channel) {
  const store::HistoryState* history = store::history(app.store(), channel);
  if (!history || !history->is_live()) return;
  std::vector<Snowflake> gone;
  std::erase_if(draft(app, channel).edits, [&](const auto& entry) {
    const auto& [id, edit] = entry;
    const store::Message* message = store::message(app.store(), channel, id);
    if (!message && history->covers(id)) gone.push_back(id);
    // It was saved after all, when the last run ended.
    return message && message->content == edit.text && !edit.is_saving() && app.state<EditorInUse>().message != id;
  });
  for (const Snowflake message : gone) rescue_edit(app, {.id = message, .channel_id = channel});
}

std::string written_words(App& app, Snowflake channel) {
  const Draft& written = draft(app, channel);
  std::vector<drafts::UnsentText> lines = drafts::texts_in(written);
  for (const SentMessage& sent : written.outbox.sent)
    for (const drafts::FileUpload& file : sent.message.attachments) lines.push_back({file.name});
  std::string words;
  for (const auto& [text, is_on_its_way] : lines)
    if (!text.empty()) words.append(words.empty() ? "" : "\n").append(text);
  return words;
}

void tidy_draft(App& app, Snowflake channel) {
  auto& drafts = account(app).drafts;
  const auto place = drafts.find(channel);
  if (place == drafts.end()) return;
  Draft& draft = place->second;
  std::erase_if(draft.edits, [&](const auto& entry) {
    return !entry.second.is_changed() && !awaits_paste(app, edit_field(entry.first));
  });
  const toolkit::Id fields[]{message_box(app, channel), thread_name(app, channel), thread_message(app, channel)};
  const bool awaits_any = std::ranges::any_of(fields, [&](toolkit::Id field) { return awaits_paste(app, field); });
  if (drafts::texts_in(draft).empty() && draft.edits.empty() && draft.outbox.deletions.empty() && draft.files.empty() &&
      !draft.reply.message && !draft.send_at && !awaits_any)
    drafts.erase(place);
}

void keep_drafts(App& app, toolkit::Context& ctx) {
  auto& [accounts, signed_in] = app.state<Accounts>();
  const AccountId now_signed_in = app.state<Session>().account.value_or(AccountId{});
  if (const AccountId left = std::exchange(signed_in, now_signed_in); left != now_signed_in) {
    Account& owner = accounts[left];
    give_back_held(app, left, owner.drafts);
    bring_into_file(app, left, owner);
  }
  Account& owner = account(app);
  const auto left = owner.compared_at + BETWEEN_WRITES - steady_clock::now();
  if (left > 0s) return ctx.request_redraw_after(std::chrono::duration<double>(left).count());
  bring_into_file(app, now_signed_in, owner);
}

bool keep_drafts_now(App& app) {
  bool all_kept = true;
  for (auto& [id, owner] : app.state<Accounts>().by_id)
    all_kept &= bring_into_file(app, id, owner) ? drafts::wait_until_saved(id)
                                                : drafts::to_text(owner.drafts) == drafts::NOTHING;
  return all_kept;
}

void forget_drafts(App& app, const AccountId& id) {
  app.state<Accounts>().by_id.erase(id);
  if (id.user.value) drafts::save(id, std::string(drafts::NOTHING));
}

void drafts_read(App& app, const AccountId& id, std::string text) {
  Account& owner = app.state<Accounts>().by_id[id];
  Drafts before = drafts::parse(owner.in_file.value_or("")), now = drafts::parse(text);
  for (auto& [channel, draft] : now) {
    const auto is_as_before = [&, place = channel](const Draft& one) {
      return drafts::to_text({{place, one}}) == drafts::to_text({{place, before[place]}});
    };
    if (!draft.lost_files.empty() && draft.lost_files != before[channel].lost_files)
      toast_with_words(app,
                       i18n::translate_format("Attach again in {place}: {files}",
                                              {{"place", draft.place.name}, {"files", draft.lost_files}}),
                       "", toolkit::Id::of("lost_files", channel));
    if (is_as_before(draft)) continue;
    Draft& mine = owner.drafts[channel];
    if (is_as_before(mine)) mine = {};
    merge(app, message_box_of(id, channel), mine, std::move(draft));
  }
  owner.in_file = std::move(text);
  if (&owner != &account(app)) return;
  for (const auto& [channel, draft] : owner.drafts) find_arrived(app, channel);
  if (const auto open = place(app).channel) show_sent(app, *open);
}

}
