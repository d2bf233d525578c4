/*
 * Turns one forum post into the data its card shows. post_card fills in what the post's channel
 * alone can tell, then looks up the first message and, if the store has it, lets add_starter add
 * the author, preview, picture and reaction. The spoiler setting in CardOptions steers both the
 * preview and the choice of picture.
 */
#include "ui/forum/post_card.h"

#include <algorithm>

#include <fmt/format.h>

#include "app/messages/mention_names.h"
#include "base/text/characters.h"
#include "base/text/utf8.h"
#include "store/message_words.h"
#include "store/messages.h"
#include "store/names.h"
#include "store/users.h"
#include "text/format/durations.h"
#include "text/i18n.h"
#include "text/markdown/without_spoilers.h"
#include "ui/widgets/author_look.h"

namespace ui::forum {
namespace {

using namespace discord::model;
using markdown::without_spoilers;

// The age is read out of the id. At exactly 30 days (2,592,000,000 ms) the text changes to the
// fixed one; the 64-bit factor is needed because that product doesn't fit into a 32-bit int.
std::string age_text(Snowflake id) {
  constexpr int64_t MONTH_MS = int64_t{30} * 24 * 3'600'000;
  const int64_t made = created_ms(id), now = format::now_ms();
  return now - made >= MONTH_MS ? std::string(i18n::translate(">30d ago")) : format::time_ago(made, now);
}

// Each run of white space, line breaks included, becomes one space: "a \n\n b" gives "a b". The
// limit is tested between characters, so none is cut in half: at 999 bytes, a four-byte character
// still goes in and makes 1003.
std::string on_one_line(std::string_view text) {
  constexpr size_t MORE_THAN_FITS = 1000;  // bytes
  std::string line;
  text = text::trim(text);
  while (!text.empty() && line.size() < MORE_THAN_FITS) {
    const char32_t character = text::take_character(text);
    if (!text::is_white_space(character))
      text::append_utf8(line, character);
    else if (!line.ends_with(' '))
      line += ' ';
  }
  return line;
}

// True only if each mention of the address is inside a spoiler; one outside is enough for false.
// Slashes at the end are dropped so that an address typed without them still matches.
bool is_linked_in_spoiler(const Message& message, const Embed& embed) {
  std::string_view address = embed.url;
  while (address.ends_with('/')) address.remove_suffix(1);
  return message.content.contains(address) && !without_spoilers(message.content).contains(address);
}

// Attachments win over embeds, and an embed's image over its thumbnail. The result is a view into
// the message.
std::string_view first_picture(const Message& message, bool shows_spoilers) {
  const auto image = std::ranges::find_if(message.attachments, [=](const Attachment& file) {
    return is_image(file) && (shows_spoilers || !is_spoiler(file));
  });
  if (image != message.attachments.end() && !image->proxy_url.empty()) return image->proxy_url;
  for (const Embed& embed : message.embeds)
    if (const auto& media = embed.image ? embed.image : embed.thumbnail;
        media && (shows_spoilers || !is_linked_in_spoiler(message, embed)))
      return media->proxy_url;
  return {};
}

void add_starter(PostCard& card, const store::Store& store, const Channel& forum, const Message& starter,
                 const CardOptions& options) {
  card.author = &store::author(store, starter);
  card.author_name = author_name(store, starter);
  const std::string_view words = store::words_of(starter);
  const std::string content = options.shows_spoilers ? std::string(words) : without_spoilers(words);
  card.preview = on_one_line(app::mentions_to_plain_text(store, starter, content));
  card.thumbnail_url = post_thumbnail_url(starter, options);
  card.reaction = featured_reaction(forum, starter);
}

// A post without a read state, or with nothing marked as read, counts as read. Otherwise ids are
// compared, as newer messages have larger ones: read up to 50 with a last message of 60 is unread.
bool is_unread(const store::Store& store, const Channel& post) {
  const auto read = store->read_states.find(post.id);
  return read != store->read_states.end() && read->second.last_message_id &&
         read->second.last_message_id < post.last_message_id;
}

}

PostCard post_card(const store::Store& store, const Feed& feed, const Channel& forum, const Channel& post,
                   const CardOptions& options) {
  PostCard card{.title = store::channel_display_name(store, post),
                .tags = tags_of(forum, post),
                .created_text = age_text(post.id),
                .activity_text = age_text(feed.filter.by_creation ? post.id : last_activity(post)),
                .reply_count = post.message_count,
                .unread = is_unread(store, post),
                .pinned = is_pinned(post),
                .locked = post.thread_metadata && post.thread_metadata->locked};

  // The first message has the post's id. A post that was opened has it in the store, where edits and reactions arrive.
  const Message* starter = store::message(store, post.id, post.id);
  // A missing message alone may just not be loaded yet, so it counts as deleted only when the
  // store knows about the post's beginning.
  card.is_starter_deleted = !starter && store::knows_first_message(store, post.id);
  if (starter) add_starter(card, store, forum, *starter, options);
  return card;
}

// Keeps the order in which the post lists its tags. The pointers lead into the forum's own tag
// list.
std::vector<const ForumTag*> tags_of(const Channel& forum, const Channel& post) {
  std::vector<const ForumTag*> tags;
  for (const Snowflake id : post.applied_tags)
    if (const auto tag = std::ranges::find(forum.available_tags, id, &ForumTag::id); tag != forum.available_tags.end())
      tags.push_back(&*tag);
  return tags;
}

std::optional<Reaction> featured_reaction(const Channel& forum, const Message& starter) {
  const std::vector<Reaction>& reactions = starter.reactions;
  // A default that has neither an id nor a name counts as none.
  if (const auto& usual = forum.default_reaction_emoji; usual && (usual->emoji_id || !usual->emoji_name.empty())) {
    const ReactionEmoji emoji{usual->emoji_id, usual->emoji_name};
    const auto used =
        std::ranges::find_if(reactions, [&](const Reaction& one) { return same_emoji(one.emoji, emoji); });
    return used == reactions.end() ? Reaction{.emoji = emoji} : Reaction{used->count, used->me, emoji};
  }
  if (reactions.empty()) return {};
  // With equal counts, the first one wins. The empty case has to be gone by here, as there would
  // be nothing to dereference.
  return *std::ranges::max_element(reactions, {}, &Reaction::count);
}

std::string post_thumbnail_url(const Message& starter, const CardOptions& options) {
  const std::string_view picture = first_picture(starter, options.shows_spoilers);
  if (picture.empty()) return {};
  // An address that already has a query is continued with '&': at 144 px, "cat.png?a=1" becomes
  // "cat.png?a=1&width=144&height=144", while "cat.png" gets "?width=144&height=144".
  return fmt::format("{0}{1}width={2}&height={2}", picture, picture.contains('?') ? '&' : '?', options.thumbnail_px);
}

}
