#include "local/drafts.h"

#include <algorithm>
#include <atomic>
#include <utility>

#include "base/files.h"
#include "base/json/record.h"
#include "local/data_folders.h"
#include "platform/sealed_file.h"

namespace drafts {
namespace {

using json::field;

// A line of the file.
struct Written {
  std::string kind;
  Snowflake channel;
  std::string text;
  std::optional<Snowflake> message;  // edited or answered
  bool mention = true;
  std::string nonce, name;
  std::vector<Snowflake> tags;
  bool is_private = false;
  int64_t at = 0;
  std::vector<discord::model::PollMedia> answers;
  bool allow_multiselect = false;
  bool is_corrected = false, is_seen = false;
  std::string parent_name;
  std::optional<Snowflake> guild, parent;  // of the channel, and its type
  discord::model::ChannelType type{};
  bool is_given_up = false;
};

constexpr const char *BOX = "box", *EDIT = "edit", *SENT = "sent", *SCHEDULED = "scheduled", *THREAD = "thread",
                     *PUT_AWAY = "put_away", *BEGUN = "begun", *POLL = "poll", *FILES = "files", *PLACE = "place";

constexpr json::Fields written_fields{
    field<&Written::kind>("kind"),
    field<&Written::channel>("channel"),
    field<&Written::text>("text"),
    field<&Written::message>("message"),
    field<&Written::mention>("mention"),
    field<&Written::nonce>("nonce"),
    field<&Written::name>("name"),
    field<&Written::tags>("tags"),
    field<&Written::is_private>("is_private"),
    field<&Written::at>("at"),
    field<&Written::answers>("answers"),
    field<&Written::allow_multiselect>("allow_multiselect"),
    field<&Written::is_corrected>("is_corrected"),
    field<&Written::is_seen>("is_seen"),
    field<&Written::parent_name>("parent_name"),
    field<&Written::guild>("guild"),
    field<&Written::parent>("parent"),
    field<&Written::type>("type"),
    field<&Written::is_given_up>("is_given_up"),
};

bool has_words(const discord::routes::NewPoll& poll) {
  const auto is_written = [](const discord::model::PollMedia& answer) { return !answer.text.empty(); };
  return !poll.question.empty() || std::ranges::any_of(poll.answers, is_written);
}

void write_draft(json::Writer& writer, Snowflake channel, const Draft& draft) {
  bool has_any = false;
  const auto write = [&](Written written) {
    has_any = true;
    written.channel = channel;
    written_fields.write(writer, written);
  };
  std::string box;
  for (const HeldMessage& held : draft.held) box += held.written.text + "\n";
  if (box += draft.text; !box.empty())
    write({.kind = BOX,
           .text = std::move(box),
           .message = draft.reply.message,
           .mention = draft.reply.mention,
           .at = draft.send_at});
  for (const ScheduledText& later : draft.scheduled)
    write({.kind = SCHEDULED, .text = later.text, .at = later.send_at});
  for (const auto& [message, edit] : draft.edits)
    if (edit.is_changed()) write({.kind = EDIT, .text = edit.text, .message = message});
  if (const NewThread& thread = draft.thread; !thread.empty())
    write({.kind = THREAD,
           .text = thread.message,
           .name = thread.name,
           .tags = thread.tags,
           .is_private = thread.is_private});
  for (const NewThread& post : draft.put_away)
    write({.kind = PUT_AWAY, .text = post.message, .name = post.name, .tags = post.tags});
  for (const BegunThread& begun : draft.begun_threads)
    write({.kind = BEGUN,
           .text = begun.message,
           .message = begun.newest_before,
           .name = begun.name,
           .is_private = begun.is_private});
  if (const auto& poll = draft.poll; poll && has_words(*poll))
    write({.kind = POLL,
           .text = poll->question,
           .at = poll->duration_hours,
           .answers = poll->answers,
           .allow_multiselect = poll->allow_multiselect});
  for (const SentMessage& sent : draft.sent) {
    const auto& answered = sent.message.message_reference;
    if (sent.message.content.empty()) continue;
    write({.kind = SENT,
           .text = sent.message.content,
           .message = answered ? std::optional(answered->message_id) : std::nullopt,
           .mention = !sent.message.allowed_mentions,
           .nonce = sent.message.nonce,
           .is_corrected = sent.is_corrected,
           .is_seen = sent.is_seen});
  }
  if (std::string files = names_of_files(draft); !files.empty()) write({.kind = FILES, .text = std::move(files)});
  if (const KnownPlace& place = draft.place; has_any && place != KnownPlace())
    write({.kind = PLACE,
           .text = place.guild_name,
           .name = place.name,
           .parent_name = place.parent_name,
           .guild = place.guild,
           .parent = place.parent,
           .type = place.type,
           .is_given_up = draft.is_given_up});
}

void put(Drafts& drafts, Written written) {
  Draft& draft = drafts[written.channel];
  if (written.kind == BOX) {
    draft.text = std::move(written.text);
    draft.reply = {written.message, written.mention};
    draft.send_at = written.at;
  } else if (written.kind == SCHEDULED) {
    draft.scheduled.push_back({std::move(written.text), written.at});
  } else if (written.kind == EDIT && written.message) {
    draft.edits[*written.message].text = std::move(written.text);
  } else if (written.kind == THREAD) {
    draft.thread = {std::move(written.name), std::move(written.text), std::move(written.tags), written.is_private};
  } else if (written.kind == PUT_AWAY) {
    draft.put_away.push_back({std::move(written.name), std::move(written.text), std::move(written.tags)});
  } else if (written.kind == BEGUN) {
    draft.begun_threads.push_back(
        {std::move(written.name), std::move(written.text), written.is_private, written.message.value_or(Snowflake{})});
  } else if (written.kind == POLL) {
    draft.poll = {std::move(written.text), std::move(written.answers), uint32_t(written.at), written.allow_multiselect};
  } else if (written.kind == FILES) {
    draft.lost_files = std::move(written.text);
  } else if (written.kind == PLACE) {
    draft.place = {.name = std::move(written.name),
                   .parent_name = std::move(written.parent_name),
                   .guild_name = std::move(written.text),
                   .guild = written.guild,
                   .parent = written.parent,
                   .type = written.type};
    draft.is_given_up = written.is_given_up;
  } else if (written.kind == SENT) {
    SentMessage& sent = draft.sent.emplace_back();
    sent.state = SentMessage::Failed;
    sent.is_corrected = written.is_corrected;
    sent.is_seen = written.is_seen;
    sent.message.channel_id = written.channel;
    sent.message.content = std::move(written.text);
    sent.message.nonce = std::move(written.nonce);
    const auto copy = discord::model::id_from(sent.message.nonce);
    if (auto edit = draft.edits.extract(copy.value_or(Snowflake{}))) sent.message.content = edit.mapped().text;
    if (written.message)
      sent.message.message_reference = {.message_id = *written.message, .channel_id = written.channel};
    if (!written.mention) sent.message.allowed_mentions.emplace();
  }
}

}

AttachedFile attached(FileUpload file, uint64_t size) {
  static std::atomic<uint64_t> numbers = 0;
  return {std::move(file), size, ++numbers};
}

AttachedFile attached(FileUpload file) {
  std::error_code error;
  const auto* bytes = std::get_if<std::shared_ptr<const std::string>>(&file.source);
  const uint64_t size =
      bytes ? (*bytes)->size() : std::filesystem::file_size(std::get<std::filesystem::path>(file.source), error);
  return attached(std::move(file), error ? 0 : size);
}

std::vector<UnsentText> texts_in(const Draft& draft) {
  std::vector<UnsentText> texts;
  for (const SentMessage& sent : draft.sent) texts.push_back({sent.message.content, sent.state != SentMessage::Failed});
  for (const HeldMessage& held : draft.held) texts.push_back({held.written.text, true});
  if (!draft.text.empty()) texts.push_back({draft.text});
  for (const auto& [message, edit] : draft.edits)
    if (edit.is_changed()) texts.push_back({edit.text, edit.is_saving() || !edit.gaps.empty()});
  for (const ScheduledText& later : draft.scheduled) texts.push_back({later.text});
  if (draft.poll) {
    texts.push_back({draft.poll->question});
    for (const auto& answer : draft.poll->answers) texts.push_back({answer.text});
  }
  for (const BegunThread& begun : draft.begun_threads) texts.push_back({begun.message});
  const auto add_thread = [&](const NewThread& thread) {
    texts.insert(texts.end(), {{thread.name}, {thread.message}});
  };
  std::ranges::for_each(draft.put_away, add_thread);
  if (!draft.thread.empty()) add_thread(draft.thread);
  return texts;
}

std::string names_of_files(const Draft& draft) {
  std::string names;
  const auto name = [&](const FileUpload& file) { names += (names.empty() ? "" : ", ") + file.name; };
  for (const AttachedFile& attached : draft.files) name(attached.file);
  for (const HeldMessage& held : draft.held) std::ranges::for_each(held.files, name);
  for (const SentMessage& sent : draft.sent) std::ranges::for_each(sent.message.attachments, name);
  for (const NewThread& post : draft.put_away) std::ranges::for_each(post.files, name);
  return names;
}

std::string to_text(const Drafts& drafts) {
  json::Writer writer;
  writer.begin_list();
  for (const auto& [channel, draft] : drafts) write_draft(writer, channel, draft);
  writer.end_list();
  return writer.take();
}

Drafts parse(std::string_view text) {
  json::Reader reader(text);
  Drafts drafts;
  for (json::Items item(reader); item.next();) {
    Written written;
    if (!written_fields.read(reader, written, "Draft")) break;
    put(drafts, std::move(written));
  }
  return drafts;
}

bool are_locked() {
  return !sealed_file::is_unlocked();
}

std::string load(const AccountId& account) {
  if (auto text = sealed_file::read(data_folders::drafts_of_account(account))) return *std::move(text);
  files::set_aside(data_folders::drafts_of_account(
      account));  // if there is one, its key has gone for good, or somebody has damaged it
  return std::string(NOTHING);
}

void save(const AccountId& account, const std::string& text) {
  if (text == NOTHING)
    files::remove_tree(data_folders::drafts_of_account(account));
  else
    sealed_file::keep(data_folders::drafts_of_account(account), text);
}

bool wait_until_saved(const AccountId& account) {
  return files::wait_until_kept(data_folders::drafts_of_account(account));
}

bool are_kept(const AccountId& account) {
  std::error_code problem;
  return std::filesystem::exists(data_folders::drafts_of_account(account), problem);
}

}
