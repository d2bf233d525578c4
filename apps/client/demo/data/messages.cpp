/*
 * Turns a piece of demo text into a message in the service's JSON form. build_message fills in the
 * fields of a plain message, sets the whole text as content, and then looks for a bracketed
 * opening at its start. The function that belongs to the opening runs last and sets content again,
 * because otherwise the bracketed word would stay visible. Ids decide the rest: the channel's
 * gives the server, the message's gives the time.
 */
#include "demo/data/messages.h"

#include <algorithm>
#include <charconv>

#include "base/text/characters.h"
#include "demo/data/embeds.h"
#include "discord/model/channel.h"
#include "discord/model/flags.h"
#include "discord/model/message_type.h"
#include "discord/model/type_numbers.h"
#include "text/format/local_time.h"

namespace demo {
namespace {

using json::list, json::object, json::Value;

struct Reaction {
  std::string_view emoji;
  int count;
  bool me = false;
};

// The null id goes with plain Unicode emoji, which are known by name alone.
Value build_reactions(std::initializer_list<Reaction> reactions) {
  Value built = list();
  for (const auto& [emoji, count, me] : reactions) {
    built.push(object({{"count", count}, {"me", me}, {"emoji", object({{"id", nullptr}, {"name", emoji}})}}));
  }
  return built;
}

// Reactions hang on how a text begins, so rewording one of these messages elsewhere drops its
// reactions without any error.
Value reactions_for(std::string_view text) {
  if (text.starts_with("Welcome to **TalVerno**")) return build_reactions({{"🐙", 5}, {"👍", 2, true}});
  if (text.starts_with("Markdown works")) return build_reactions({{"🔥", 3}});
  if (text.starts_with("party at")) return build_reactions({{"🐙", 2}, {"🎉", 1}});
  return list();
}

// Content and reactions are set together so that a second call also replaces the reactions. For
// "[[img]] party at noon" the first call finds none, and the call with the trimmed text finds two.
void set_content(Value& message, std::string_view text) {
  message.set("content", text);
  message.set("reactions", reactions_for(text));
}

void show_embed(Value& message, std::string_view content, Value embed) {
  set_content(message, content);
  message.set("embeds", list({std::move(embed)}));
}

void show_gif(Value& message, std::string_view gif) {
  show_embed(message, gif_page(gif), gif_embed(gif));
}

// The thread takes the id of the message it hangs on, so whoever reads the thread's history asks
// with this same id. The message count is fixed at 3 and has to agree with that history.
void start_thread(Value& message, std::string_view text) {
  set_content(message, text::trim(text));
  message.set("flags", message_flag::HAS_THREAD);
  // Dereferenced without a check: build_plain has to have set the id before this runs.
  const Snowflake id = *discord::model::id_from(message["id"]);
  message.set("thread", object({{"id", id},
                                {"type", int(discord::model::ChannelType::PublicThread)},
                                {"name", "Plugin ideas"},
                                {"guild_id", message["guild_id"]},
                                {"parent_id", message["channel_id"]},
                                {"message_count", 3},
                                {"last_message_id", Snowflake{id.value + 1}},
                                {"thread_metadata", object({{"archived", true},
                                                            {"archive_timestamp", message["timestamp"]},
                                                            {"auto_archive_duration", 1440},
                                                            {"locked", false}})}}));
}

// A forward has no content of its own. The text sits in a snapshot, dated an hour before the
// present moment.
void forward(Value& message, std::string_view text) {
  constexpr int64_t HOUR_MS = 3'600'000;
  set_content(message, "");
  message.set(
      "message_reference",
      object({{"type", reference_type::FORWARD}, {"channel_id", "12"}, {"guild_id", LOUNGE}, {"message_id", "1"}}));
  const Value original = object({{"content", text::trim(text)},
                                 {"timestamp", format::timestamp_of(now_ms() - HOUR_MS)},
                                 {"attachments", list()}});
  message.set("message_snapshots", list({object({{"message", original}})}));
}

// "823974530686648440:3:Screaming"
void show_sticker(Value& message, std::string_view text) {
  // Cuts off the part before the next colon. Without a colon, find gives npos and the part is all
  // that is left; the min then keeps remove_prefix within the text. "42:+2:a:b" gives "42", then
  // "+2", and leaves "a:b", so a name may contain colons.
  const auto take = [&text] {
    const std::string_view part = text.substr(0, text.find(':'));
    text.remove_prefix(std::min(part.size() + 1, text.size()));
    return part;
  };
  const std::string_view id = take();
  std::string_view number = take();
  // from_chars doesn't accept a leading plus.
  if (number.starts_with('+')) number.remove_prefix(1);
  uint8_t format = 1;
  const auto [end, error] = std::from_chars(number.data(), number.data() + number.size(), format);
  // "256" overflows the uint8_t, "2x" stops before the end and an empty part has no digits: all
  // become format 1.
  if (error != std::errc() || end != number.data() + number.size()) format = 1;
  set_content(message, "");
  message.set("sticker_items", list({object({{"id", id}, {"name", text}, {"format_type", format}})}));
}

struct EmbedKind {
  std::string_view name;
  std::string_view content;
  Value (*build)();
};
constexpr EmbedKind EMBED_KINDS[] = {
    {"rich", "", rich_embed},
    {"link", PAGE, link_embed},
    {"article", REPOSITORY, article_embed},
    {"vimeo", FILM, film_embed},
    {"soundcloud", TRACK, track_embed},
    {"spotify", SONG, song_embed},
    {"mp4", VIDEO_FILE, video_file_embed},
};

// Content is emptied first, so an unknown name such as "Rich" leaves an empty message rather than
// the bracketed text. Names are compared exactly.
void show_embed_kind(Value& message, std::string_view name) {
  set_content(message, "");
  if (name == "gallery") return message.set("embeds", gallery_embeds());
  if (name == "spoiler") return show_embed(message, fmt::format("the ending: ||{}||", PAGE), spoiler_embed());
  const auto kind = std::ranges::find(EMBED_KINDS, name, &EmbedKind::name);
  if (kind == std::end(EMBED_KINDS)) return;
  show_embed(message, kind->content, kind->build());
  // Has to follow show_embed, which resets the reactions.
  if (name == "rich") message.set("reactions", build_reactions({{"👍", 2, true}, {"🎉", 7}}));
}

// `rest`: the text after the opening, without the closing brackets if the opening doesn't contain them.
struct Directive {
  std::string_view opening;
  void (*apply)(Value& message, std::string_view rest);
};
// The first opening that matches wins. None of these is the beginning of another, so their order
// is free; a longer one that starts with an existing opening would have to stand before it.
constexpr Directive DIRECTIVES[] = {
    {"[[video]]", [](Value& message, std::string_view) { show_embed(message, MUSIC_VIDEO, music_video_embed()); }},
    {"[[token]]",
     [](Value& message, std::string_view) {
       show_embed(message, "", token_embed());
       message.set("components", token_buttons());
     }},
    {"[[gifv]]", [](Value& message, std::string_view) { show_gif(message, "xT9IgG50Fb7Mi0prBC"); }},
    {"[[gifv:", show_gif},
    {"[[gif:",
     [](Value& message, std::string_view gif) {
       set_content(message, "");
       message.set("attachments", list({gif_attachment(gif)}));
     }},
    {"[[img]]",
     [](Value& message, std::string_view text) {
       set_content(message, text::trim(text));
       message.set("attachments", list({picture_attachment()}));
     }},
    {"[[attvideo]]",
     [](Value& message, std::string_view) {
       set_content(message, "a video attachment, and a spoilered picture");
       message.set("attachments", video_attachments());
     }},
    {"[[thread]]", start_thread},
    {"[[fwd]]", forward},
    {"[[sticker:", show_sticker},
    {"[[embed:", show_embed_kind},
};

// A channel outside both servers, such as a private conversation, gets a null member, since roles
// only exist within a server.
Value build_plain(Snowflake id, Snowflake channel, Snowflake author) {
  const std::optional<Snowflake> guild = guild_of(channel);
  return object({{"id", id},
                 {"channel_id", channel},
                 {"guild_id", guild},
                 {"author", build_user(author)},
                 {"member", guild ? object({{"roles", member_role_ids(author, *guild)}}) : Value()},
                 {"timestamp", format::timestamp_of(created_ms(id))},
                 {"edited_timestamp", nullptr},
                 {"attachments", list()},
                 {"embeds", list()},
                 {"mentions", list()},
                 {"type", message_type::PLAIN}});
}

}

Value build_message(Snowflake id, Snowflake channel, Snowflake author, std::string_view text) {
  constexpr std::string_view CLOSING = "]]";
  Value message = build_plain(id, channel, author);
  set_content(message, text);
  for (const auto& [opening, apply] : DIRECTIVES) {
    if (!text.starts_with(opening)) continue;
    std::string_view rest = text.substr(opening.size());
    if (!opening.ends_with(CLOSING)) {
      // Without the closing brackets the message keeps its full text: "[[embed:rich" is shown as
      // written, and so is a text that goes on after the brackets.
      if (!rest.ends_with(CLOSING)) break;
      rest.remove_suffix(CLOSING.size());
    }
    apply(message, rest);
    break;
  }
  return message;
}

}
