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

// What the user has written or deleted and the service hasn't accepted yet, by channel. A file for each account, which
// only its user can read.
namespace drafts {

using base::Opening, discord::model::AccountId, discord::model::FileUpload, discord::model::OutgoingMessage,
    discord::model::Snowflake;

struct ReplyTarget {
  std::optional<Snowflake> message;
  bool mention = true;
  std::string author{};  // shown above the message box, also when the message has been deleted
};

struct AttachedFile {
  FileUpload file;
  uint64_t size = 0;
  uint64_t number = 0;  // tells files of one name apart
  bool is_being_read = false;
};
AttachedFile attached(FileUpload, uint64_t size);
AttachedFile attached(FileUpload);  // asks the disk for the size

// A message's new text. It is kept until the service has accepted it, and may be edited again meanwhile.
struct Edit {
  std::string text;
  std::string original{};  // the message's own text, when the editor was opened
  bool is_open = true;
  std::string saved;                   // the text that is on its way to the service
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
  uint64_t session = 0;  // the session that hears the answer; in another one, the deletion is sent again
};

// What was typed into the form of a new thread or of a forum's new post. `opening` says whether it is on its way, also
// after a reload. If the program ended meanwhile, the next run looks for the thread at the service.
struct NewThread {
  std::string name, message;
  std::vector<Snowflake> tags;
  bool is_private = false;
  std::vector<FileUpload> files{};  // of a post that was put away
  Opening opening{};                // waits for the answer
  Snowflake newest_before{};        // the user's newest thread there when this was sent; 0: not sent
  bool empty() const { return name.empty() && message.empty() && !is_private; }
};

// What was typed into the dialog of a new poll. It is sent and looked for like a new thread.
struct NewPoll : discord::routes::NewPoll {
  Opening opening{};
  Snowflake newest_before{};
};

// A message on its way from the message box to the service. Its nonce identifies it.
struct SentMessage {
  enum State : uint8_t { Waits, IsOnItsWay, Failed };  // Waits: for its channel to be made or found
  OutgoingMessage message;
  State state = IsOnItsWay;
  std::string once_arrived{};  // shown as a toast then
  bool is_corrected = false;   // perhaps after it had left
  bool is_seen = false;        // the user has seen that it failed
};

// A message that the user has sent while something pasted into it is still being read.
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
  Opening opening{};    // waits for the answer
};

// A channel as the user last saw it, or a server alone. Used to name it after it has gone.
struct KnownPlace {
  std::string name, parent_name, guild_name;
  std::optional<Snowflake> guild, parent;
  discord::model::ChannelType type{};
  bool operator==(const KnownPlace&) const = default;
};

// What the user has sent or deleted, and the service hasn't answered yet.
struct Outbox {
  std::map<Snowflake, Deletion> deletions;  // by message
  std::vector<HeldMessage> held;            // the queue: the first waits for something pasted, the others for it
  std::vector<SentMessage> sent;
  std::vector<ScheduledText> scheduled;
};

// What the user is writing in a channel, and what is to be sent from there.
struct Draft {
  std::string text;     // in the message box
  ReplyTarget reply;    // what the text replies to
  int64_t send_at = 0;  // when the service is to send it, in Unix milliseconds; 0: at once
  std::vector<AttachedFile> files;
  std::map<Snowflake, Edit> edits;  // by message
  Outbox outbox;
  NewThread thread;
  std::vector<NewThread> put_away;  // closed by Escape, or sent: app/messages/new_threads.h
  std::optional<NewPoll> poll;      // its dialog shows with the channel
  std::string lost_files;           // names of the files that were lost when the last run ended
  KnownPlace place;                 // empty until the service has described it
  bool is_deleted = false;          // the place was deleted, as the service has said in this run
  bool is_given_up = false;         // the place has gone, and the user already knows
};

using Drafts = std::map<Snowflake, Draft>;

struct UnsentText {
  std::string_view text;  // may be empty, such as a poll's question whose dialog is open
  bool is_on_its_way = false;
};
std::vector<UnsentText> texts_in(const Draft&);
std::string names_of_files(const Draft&);

inline constexpr std::string_view NOTHING = "[]";  // the text of no drafts

// Attached files are left out. What was on its way counts as failed when it is read again, since its answer is lost.
std::string to_text(const Drafts&);
Drafts parse(std::string_view json);

// The file of an account. It isn't changed while the desktop's secrets are locked or unavailable.
bool are_locked();
std::optional<std::string> load(const AccountId&);     // none: unreadable for now, as in a folder of root
void save(const AccountId&, const std::string& text);  // as files::keep
bool wait_until_saved(const AccountId&);               // false: the disk hasn't taken it
bool are_kept(const AccountId&);                       // there is something to load, perhaps later

}
