#pragma once

#include <functional>
#include <optional>
#include <string_view>

#include "app/app.h"
#include "discord/model/message.h"
#include "local/drafts.h"
#include "toolkit/types.h"

// Drafts. What the user has written and not sent yet. Each text belongs to the place where it was typed: the account,
// the channel, and there either the message box, with the message that it replies to, or a message that is being
// edited. It stays there until it has arrived or the user deletes it, whatever is switched, deleted, refused or
// reloaded meanwhile.
namespace app {

using discord::model::AccountId, discord::model::Snowflake, drafts::Deletion, drafts::Draft, drafts::Edit,
    drafts::SentMessage;

drafts::Drafts& own_drafts(App&);                  // of the account that is signed in
Draft& draft(App&, Snowflake channel);             // empty if nothing is written there
toolkit::Id message_box(App&, Snowflake channel);  // the field, whose cursor is its TextEditState
toolkit::Id edit_field(Snowflake message);         // of a message that is being edited

// Visits the drafts of every account, not only of the one that is signed in.
void for_each_draft(App&, const std::function<void(Snowflake channel, Draft&)>&);

// The fields of a new thread's form, or of a forum's new post. Their texts are kept in the parent channel's draft.
toolkit::Id thread_name(App&, Snowflake parent);
toolkit::Id thread_message(App&, Snowflake parent);
drafts::HeldMessage take_new_thread(App&, Snowflake parent);  // empties it; returns its message with awaited pastes

// The draft whose text a field shows, or showed when something was pasted into it.
struct DraftOfField {
  enum Part : uint8_t { MessageBox, Edit, ThreadName, ThreadMessage };
  Draft& draft;
  Snowflake channel;
  Part part;
  std::string& text;
  bool waits_by_itself() const { return part == MessageBox || part == Edit; }  // after Enter, until pastes are there
};
std::optional<DraftOfField> draft_of_field(App&, toolkit::Id);

struct KnownDrafts {
  const drafts::Drafts& drafts;
  bool are_all;  // false: there may be more in its file
};
KnownDrafts known_drafts(App&, const AccountId&);

// Puts the text in front of what the message box holds by now. A user who is typing there can type on.
void give_back_draft(App&, Snowflake channel, std::string_view text);
void give_back_draft(App&, Snowflake channel, drafts::HeldMessage);  // with its files and awaited pastes
void move_draft(App&, Snowflake from, Snowflake to);

// Edits of messages. Several may be open. The keyboard is in one of them, or in the message box.
struct EditorInUse {
  std::optional<Snowflake> message;
  bool begins = false;  // its field takes the keyboard when it is next drawn
  static constexpr auto lives = Lives::Channel;
};
void open_editor(App&, Snowflake channel, Snowflake message, std::string_view content);
const Edit* open_edit(App&, Snowflake channel, Snowflake message);               // null: none, or it is being saved
const std::string* edit_on_its_way(App&, Snowflake channel, Snowflake message);  // the new text; null: none
void close_edit(App&, Snowflake channel, Snowflake message);                     // throws away what isn't being saved
void end_edit(App&, Snowflake channel, Snowflake message);     // throws away all of it, since the message goes
void take_over_edit(App&, Snowflake copy, Snowflake message);  // the message has replaced its local copy
bool hold_edit(App&, Snowflake channel, Snowflake message);    // true: it waits for something pasted into it
void edit_saved(App&, Snowflake message);
// Opens the editor again, and leaves the keyboard where it is. Returns the channel; none: nothing was waiting for this
// edit.
std::optional<Snowflake> edit_refused(App&, Snowflake message);

bool end_deletion(App&, Snowflake message);  // the service has answered; false: nothing was waiting for that

// What was typed into the editor of a message that somebody deleted goes to the message box.
void rescue_edit(App&, const discord::model::Message& deleted);
void rescue_edits(App&, Snowflake channel);  // of messages that the loaded history doesn't hold any more

// All that was written for a channel and hasn't arrived there, line by line, with the names of files that were sent.
std::string written_words(App&, Snowflake channel);

// Called when the user leaves a channel: drops edits that change nothing, and an empty draft.
void tidy_draft(App&, Snowflake channel);

// Drafts are kept when the account changes, and in a file from run to run. While the desktop's secrets are locked, that
// file stays as it is. Once they are open, its drafts are added to what was typed meanwhile.
void keep_drafts(App&, toolkit::Context&);  // in every frame; writes some time after a change
bool keep_drafts_now(App&);                 // false: this machine can't keep them, or not yet
void forget_drafts(App&, const AccountId&);

// Takes over what the last run, or another client in the same home folder, has left in the file.
void drafts_read(App&, const AccountId&, std::string text);

}
