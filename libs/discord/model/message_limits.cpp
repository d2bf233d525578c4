/*
 * Trims a message in place so that laying it out has a bounded cost. The text has a limit of its
 * own; the cards, reactions and stickers below it draw on one shared allowance of letters and
 * parts. What is taken first is served first, so the order of the calls decides what is lost when
 * the allowance runs out.
 */
#include "discord/model/message_limits.h"

#include <algorithm>

#include "base/text/characters.h"
#include "base/text/shorten.h"
#include "discord/model/message.h"

namespace discord::model {
namespace {

// What the cards below one text may hold in all. The service allows 6000 letters in embeds and 4000 in components;
// ten embeds of 25 fields are the most parts.
class Allowance {
 public:
  template <class T> void take(std::vector<T>& parts) {
    // The whole list is paid for before its items are entered. Ten embeds leave 1990 of 2000 parts
    // for all their fields.
    const size_t kept = std::min(parts.size(), parts_);
    parts.erase(parts.begin() + ptrdiff_t(kept), parts.end());
    parts_ -= kept;
    for (T& part : parts) take(part);
  }

 private:
  void take(std::string& text) {
    text.resize(text::first_bytes(text, letters_).size());
    // Counts bytes, although the name says letters. Once it reaches 0, later texts become empty
    // but their parts remain.
    letters_ -= text.size();
  }

  void take(Embed& embed) {
    take(embed.title);
    take(embed.description);
    if (embed.author) take(embed.author->name);
    if (embed.provider) take(embed.provider->name);
    if (embed.footer) take(embed.footer->text);
    take(embed.fields);
  }
  void take(EmbedField& field) {
    take(field.name);
    take(field.value);
  }

  void take(Component& component) {
    for (std::string* text : {&component.label, &component.content, &component.placeholder, &component.description})
      take(*text);
    take(component.options);
    take(component.items);
    take(component.components);
    for (auto* part : {&component.accessory, &component.component})
      if (*part) {
        // The part is shared, so a copy is trimmed and put in its place; other holders keep the
        // full one.
        auto own = std::make_shared<Component>(**part);
        take(*own);
        *part = std::move(own);
      }
  }
  void take(SelectOption& option) {
    take(option.label);
    take(option.description);
  }
  void take(MediaItem& item) { take(item.description); }

  void take(Attachment& file) { take(file.description); }
  void take(Reaction& reaction) { take(reaction.emoji.name); }
  void take(StickerItem& sticker) { take(sticker.name); }
  void take(PollAnswer& answer) { take(answer.poll_media.text); }
  // Lets the template accept snapshots. They still use up parts, one each.
  void take(MessageSnapshot&) {}  // has limits of its own

  size_t letters_ = 64 << 10, parts_ = 2000;
};

}

void keep_within_limits(Message& message) {
  constexpr size_t LONGEST = 8000;  // letters, twice what the service takes
  // The byte count is the cheap test and spares most messages the count of characters.
  message.is_cut = message.content.size() > LONGEST && text::length(message.content) > LONGEST;
  if (message.is_cut) message.content = text::shortened(message.content, LONGEST);

  // Made anew for each message, so one message can't use up another's share.
  Allowance allowance;
  allowance.take(message.attachments);
  allowance.take(message.embeds);
  allowance.take(message.components);
  allowance.take(message.reactions);
  allowance.take(message.sticker_items);
  allowance.take(message.message_snapshots);
  if (message.poll) allowance.take(message.poll->answers);
}

}
