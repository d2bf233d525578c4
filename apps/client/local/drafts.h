#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/opening.h"
#include "discord/model/account_id.h"
#include "discord/model/channel.h"
#include "discord/model/file_upload.h"
#include "discord/model/outgoing_message.h"
#include "discord/routes/polls.h"
#include "toolkit/text_gaps.h"

// What a person has written or deleted and the service hasn't taken yet, by channel. A file for each account, which
// only its user can read.
namespace drafts {

using base::Opening, discord::model::AccountId, discord::model::FileUpload, discord::model::OutgoingMessage,
    discord::model::Snowflake;

struct ReplyTarget {
  std::optional<Snowflake> message;
  bool mention = true;
  std::string author{};  // whom the message box names, also when the message has been deleted
};

struct AttachedFile {
  FileUpload file;
  uint64_t size = 0;
  uint64_t number = 0;  // tells files of one name apart
  bool is_being_read = false;
};
AttachedFile attached(FileUpload, uint64_t size);
AttachedFile attached(FileUpload);  // asks the disk for the size

// A message's new text. It is kept until the service has taken it, and may be edited again meanwhile.
struct Edit {
  std::string text;
  std::string original{};  // the message's own text, when the editor was opened
  bool is_open = true;
  std::string saved;                   // on its way to the service
  uint32_t unanswered = 0;             // requests, as it may be saved again meanwhile
  bool is_orphan = false;              // the message was deleted meanwhile
  bool is_cut_off = false;             // the last run ended while it was being saved, which the user hasn't seen yet
  std::vector<toolkit::TextGap> gaps;  // it is saved once they are filled
  bool is_saving() const { return unanswered > 0; }
  bool is_changed() const { return text != original || is_saving() || !gaps.empty(); }
};

// A message that the user has deleted, until the service has answered.
struct Deletion {
  bool is_kept = false, has_overlay = false;  // by a plug-in: it stays in sight
  uint64_t session = 0;                       // that hears the answer; else it is to be asked for again
};

// What was typed into the form of a new thread or of a forum's new post. What was sent knows whether it is on its way,
// also after a reload; after the program's end it is looked for.
struct NewThread {
  std::string name, message;
  std::vector<Snowflake> tags;
  bool is_private = false;
  std::vector<FileUpload> files{};  // of a post that was put away
  Opening opening{};                // that waits for the answer
  Snowflake newest_before{};        // of the user's threads there when it was sent; 0: it wasn't
  bool empty() const { return name.empty() && message.empty() && !is_private; }
};

// What was typed into the dialog of a new poll, which is sent and looked for as a thread is.
struct NewPoll : discord::routes::NewPoll {
  Opening opening{};
  Snowflake newest_before{};
};

// A message on its way from the message box to the service. Its nonce tells it from others.
struct SentMessage {
  enum State : uint8_t { Waits, IsOnItsWay, Failed };  // Waits: for its channel to be made or found
  OutgoingMessage message;
  State state = IsOnItsWay;
  std::string once_arrived{};  // is told then
  bool is_corrected = false;   // perhaps after it had left
  bool is_seen = false;        // that it has failed
};

// A message as its user has sent it, until all that was pasted into it is there.
struct HeldMessage {
  toolkit::TextGaps written;
  std::vector<FileUpload> files;
  ReplyTarget reply;
  int64_t send_at = 0;         // as in the draft
  std::string once_arrived{};  // as in the message on its way
};

// A text that the service was asked to send later, until it has answered.
struct ScheduledText {
  std::string text;
  int64_t send_at = 0;  // Unix milliseconds
  Opening opening{};    // that waits for it
};

// A channel as its user last saw it, or a server alone: what tells of it once it has gone.
struct KnownPlace {
  std::string name, parent_name, guild_name;
  std::optional<Snowflake> guild, parent;
  discord::model::ChannelType type{};
  bool operator==(const KnownPlace&) const = default;
};

// What its user is done with, and the service hasn't answered yet.
struct Outbox {
  std::map<Snowflake, Deletion> deletions;  // by message
  std::vector<HeldMessage> held;            // the queue: the first waits for something pasted, the others for it
  std::vector<SentMessage> sent;
  std::vector<ScheduledText> scheduled;
};

// What its user is writing in a channel, and what is to leave from there.
struct Draft {
  std::string text;     // in the message box
  ReplyTarget reply;    // what that answers
  int64_t send_at = 0;  // when the service is to send it, in Unix milliseconds; 0: at once
  std::vector<AttachedFile> files;
  std::map<Snowflake, Edit> edits;  // by message
  Outbox outbox;
  NewThread thread;
  std::vector<NewThread> put_away;  // closed by Escape, or sent: app/messages/new_threads.h
  std::optional<NewPoll> poll;      // its dialog shows with the channel
  std::string lost_files;           // names of those that ended with the last run
  KnownPlace place;                 // none before the service has told of it
  bool is_deleted = false;          // that place, as the service has said in this run
  bool is_given_up = false;         // it has gone, and its user needs no more telling
};

using Drafts = std::map<Snowflake, Draft>;

struct UnsentText {
  std::string_view text;  // may be empty, such as a poll's question whose dialog is open
  bool is_on_its_way = false;
};
std::vector<UnsentText> texts_in(const Draft&);
std::string names_of_files(const Draft&);

inline constexpr std::string_view NOTHING = "[]";  // the text of no drafts

// Attached files are left out. What was on its way counts as failed when it is read again, since nobody will hear the
// answer.
std::string to_text(const Drafts&);
Drafts parse(std::string_view json);

// The file. While the desktop's secrets are locked, or nobody keeps any, it stays as it is.
bool are_locked();
std::optional<std::string> load(const AccountId&);     // none: not yet, as in a folder that belongs to root now
void save(const AccountId&, const std::string& text);  // as files::keep
bool wait_until_saved(const AccountId&);               // false: the disk hasn't taken it
bool are_kept(const AccountId&);                       // there is something to load, perhaps later

}
