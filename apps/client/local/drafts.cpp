#include "local/drafts.h"

#include <algorithm>
#include <atomic>
#include <ranges>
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
  std::optional<Snowflake> message;  // the one edited or replied to; for a new thread or poll, newest_before
  bool mention = true;
  std::string nonce, name;
  Snowflake newest_before;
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

constexpr json::Fields written_fields{
    field<&Written::kind>("kind"),
    field<&Written::channel>("channel"),
    field<&Written::text>("text"),
    field<&Written::message>("message"),
    field<&Written::mention>("mention"),
    field<&Written::nonce>("nonce"),
    field<&Written::newest_before>("newest_before"),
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

// One kind of line in the file. `write` adds all of a draft's lines of that kind, `read` puts one back into a draft.
struct Kind {
  const char* name;
  void (*write)(const Draft&, std::vector<Written>&);
  void (*read)(Draft&, Written&&);
};

void write_box(const Draft& draft, std::vector<Written>& lines) {
  std::string box;
  for (const HeldMessage& held : draft.outbox.held) box += held.written.text + "\n";
  if (box += draft.text; box.empty()) return;
  lines.push_back(
      {.text = std::move(box), .message = draft.reply.message, .mention = draft.reply.mention, .at = draft.send_at});
}
void read_box(Draft& draft, Written&& line) {
  draft.text = std::move(line.text);
  draft.reply = {line.message, line.mention};
  draft.send_at = line.at;
}

void write_scheduled(const Draft& draft, std::vector<Written>& lines) {
  for (const ScheduledText& later : draft.outbox.scheduled)
    if (!later.opening.has_arrived()) lines.push_back({.text = later.text, .at = later.send_at});
}
void read_scheduled(Draft& draft, Written&& line) {
  draft.outbox.scheduled.push_back({std::move(line.text), line.at});
}

void write_edits(const Draft& draft, std::vector<Written>& lines) {
  for (const auto& [message, edit] : draft.edits)
    if (edit.is_changed())
      lines.push_back({.text = edit.text, .message = message, .is_corrected = edit.is_saving() || edit.is_cut_off});
}
void read_edit(Draft& draft, Written&& line) {
  if (!line.message) return;
  Edit& edit = draft.edits[*line.message];
  edit.text = std::move(line.text);
  edit.is_cut_off = line.is_corrected;
}

void write_deletions(const Draft& draft, std::vector<Written>& lines) {
  for (const auto& [message, deletion] : draft.outbox.deletions) lines.push_back({.message = message});
}
void read_deletion(Draft& draft, Written&& line) {
  if (line.message) draft.outbox.deletions[*line.message];
}

Written written(const NewThread& thread) {
  return {.text = thread.message,
          .message = thread.newest_before,
          .name = thread.name,
          .tags = thread.tags,
          .is_private = thread.is_private};
}
NewThread thread_of(Written&& line) {
  return {.name = std::move(line.name),
          .message = std::move(line.text),
          .tags = std::move(line.tags),
          .is_private = line.is_private,
          .newest_before = line.message.value_or(Snowflake{})};
}
void write_thread(const Draft& draft, std::vector<Written>& lines) {
  if (!draft.thread.empty()) lines.push_back(written(draft.thread));
}
void read_thread(Draft& draft, Written&& line) {
  draft.thread = thread_of(std::move(line));
}
void write_put_away(const Draft& draft, std::vector<Written>& lines) {
  for (const NewThread& thread : draft.put_away)
    if (!thread.newest_before.value) lines.push_back(written(thread));
}
void write_begun(const Draft& draft, std::vector<Written>& lines) {
  for (const NewThread& thread : draft.put_away)
    if (thread.newest_before.value) lines.push_back(written(thread));
}
void read_put_away(Draft& draft, Written&& line) {
  draft.put_away.push_back(thread_of(std::move(line)));
}

void write_poll(const Draft& draft, std::vector<Written>& lines) {
  const auto& poll = draft.poll;
  if (!poll || !has_words(*poll)) return;
  lines.push_back({.text = poll->question,
                   .message = poll->newest_before,
                   .at = poll->duration_hours,
                   .answers = poll->answers,
                   .allow_multiselect = poll->allow_multiselect});
}
void read_poll(Draft& draft, Written&& line) {
  draft.poll = {{std::move(line.text), std::move(line.answers), uint32_t(line.at), line.allow_multiselect},
                {},
                line.message.value_or(Snowflake{})};
}

void write_sent(const Draft& draft, std::vector<Written>& lines) {
  for (const SentMessage& sent : draft.outbox.sent) {
    const auto& answered = sent.message.message_reference;
    if (sent.message.content.empty()) continue;
    lines.push_back({.text = sent.message.content,
                     .message = answered ? std::optional(answered->message_id) : std::nullopt,
                     .mention = !sent.message.allowed_mentions,
                     .nonce = sent.message.nonce,
                     .newest_before = sent.message.newest_before,
                     .is_corrected = sent.is_corrected,
                     .is_seen = sent.is_seen});
  }
}
void read_sent(Draft& draft, Written&& line) {
  SentMessage& sent = draft.outbox.sent.emplace_back();
  sent.state = SentMessage::Failed;
  sent.is_corrected = line.is_corrected;
  sent.is_seen = line.is_seen;
  sent.message.channel_id = line.channel;
  sent.message.content = std::move(line.text);
  sent.message.nonce = std::move(line.nonce);
  sent.message.newest_before = line.newest_before;
  const auto copy = discord::model::id_from(sent.message.nonce);
  if (auto edit = draft.edits.extract(copy.value_or(Snowflake{}))) sent.message.content = edit.mapped().text;
  if (line.message) sent.message.message_reference = {.message_id = *line.message, .channel_id = line.channel};
  if (!line.mention) sent.message.allowed_mentions.emplace();
}

void write_files(const Draft& draft, std::vector<Written>& lines) {
  if (std::string files = names_of_files(draft); !files.empty()) lines.push_back({.text = std::move(files)});
}
void read_files(Draft& draft, Written&& line) {
  draft.lost_files = std::move(line.text);
}

void write_place(const Draft& draft, std::vector<Written>& lines) {
  const KnownPlace& place = draft.place;
  if (lines.empty() || place == KnownPlace()) return;
  lines.push_back({.text = place.guild_name,
                   .name = place.name,
                   .parent_name = place.parent_name,
                   .guild = place.guild,
                   .parent = place.parent,
                   .type = place.type,
                   .is_given_up = draft.is_given_up});
}
void read_place(Draft& draft, Written&& line) {
  draft.place = {.name = std::move(line.name),
                 .parent_name = std::move(line.parent_name),
                 .guild_name = std::move(line.text),
                 .guild = line.guild,
                 .parent = line.parent,
                 .type = line.type};
  draft.is_given_up = line.is_given_up;
}

constexpr Kind KINDS[] = {
    {"box", write_box, read_box},
    {"scheduled", write_scheduled, read_scheduled},
    {"edit", write_edits, read_edit},  // before "sent", which may take them over
    {"deletion", write_deletions, read_deletion},
    {"thread", write_thread, read_thread},
    {"put_away", write_put_away, read_put_away},
    {"begun", write_begun, read_put_away},
    {"poll", write_poll, read_poll},
    {"sent", write_sent, read_sent},
    {"files", write_files, read_files},
    {"place", write_place, read_place},  // last, since it is only written if there are other lines
};

void write_draft(json::Writer& writer, Snowflake channel, const Draft& draft) {
  std::vector<Written> lines;
  for (const Kind& kind : KINDS) {
    const size_t before = lines.size();
    kind.write(draft, lines);
    for (Written& line : lines | std::views::drop(before)) {
      line.kind = kind.name;
      line.channel = channel;
      written_fields.write(writer, line);
    }
  }
}

}

AttachedFile attached(FileUpload file, uint64_t size) {
  static std::atomic<uint64_t> numbers = 0;
  return {std::move(file), size, ++numbers};
}

AttachedFile attached(FileUpload file) {
  const uint64_t size = size_of(file).value_or(0);
  return attached(std::move(file), size);
}

std::vector<UnsentText> texts_in(const Draft& draft) {
  std::vector<UnsentText> texts;
  for (const SentMessage& sent : draft.outbox.sent)
    texts.push_back({sent.message.content, sent.state != SentMessage::Failed});
  for (const HeldMessage& held : draft.outbox.held) texts.push_back({held.written.text, true});
  if (!draft.text.empty()) texts.push_back({draft.text});
  for (const auto& [message, edit] : draft.edits)
    if (edit.is_changed()) texts.push_back({edit.text, edit.is_saving() || !edit.gaps.empty()});
  for (const ScheduledText& later : draft.outbox.scheduled) texts.push_back({later.text, later.opening.is_sending()});
  if (const auto& poll = draft.poll) {
    texts.push_back({poll->question, poll->opening.is_sending()});
    for (const auto& answer : poll->answers) texts.push_back({answer.text, poll->opening.is_sending()});
  }
  const auto add_thread = [&](const NewThread& thread) {
    const bool is_sending = thread.opening.is_sending();
    texts.insert(texts.end(), {{thread.name, is_sending}, {thread.message, is_sending}});
  };
  std::ranges::for_each(draft.put_away, add_thread);
  if (!draft.thread.empty()) add_thread(draft.thread);
  return texts;
}

std::string names_of_files(const Draft& draft) {
  std::string names;
  const auto name = [&](const FileUpload& file) { names += (names.empty() ? "" : ", ") + file.name; };
  for (const AttachedFile& attached : draft.files) name(attached.file);
  for (const HeldMessage& held : draft.outbox.held) std::ranges::for_each(held.files, name);
  for (const SentMessage& sent : draft.outbox.sent) std::ranges::for_each(sent.message.attachments, name);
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
    const auto kind = std::ranges::find(KINDS, written.kind, &Kind::name);
    if (kind != std::end(KINDS)) kind->read(drafts[written.channel], std::move(written));
  }
  return drafts;
}

bool are_locked() {
  return !sealed_file::is_unlocked();
}

std::optional<std::string> load(const AccountId& account) {
  const files::Path file = data_folders::drafts_of_account(account);
  if (auto text = sealed_file::read(file)) return text;
  files::set_aside(file);  // a file that is there has lost its key for good, or is damaged
  return are_kept(account) ? std::nullopt : std::optional<std::string>(NOTHING);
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
  const auto file = std::filesystem::symlink_status(data_folders::drafts_of_account(account), problem);
  return file.type() != std::filesystem::file_type::not_found;  // also one that may not be seen
}

}
