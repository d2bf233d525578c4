#include "ui/chat/message/link_rules.h"

#include <algorithm>
#include <string>
#include <string_view>

#include "base/text/characters.h"
#include "base/text/strings.h"
#include "store/message_words.h"

namespace ui::chat {
namespace {

using discord::model::Embed, discord::model::Message;

// Hosts whose pages show one picture each, and how the paths of these pages begin.
struct MediaPage {
  std::string_view host, path;
};
constexpr MediaPage MEDIA_PAGES[] = {
    {"tenor.com", "view/"}, {"giphy.com", "gifs/"}, {"giphy.com", "clips/"},
    {"klipy.com", "gifs/"}, {"klipy.com", "gif/"},  {"klipy.com", "clips/"},
};
constexpr std::string_view MEDIA_HOSTS[] = {"media.tenor.com", "c.tenor.com", "i.giphy.com", "static.klipy.com",
                                            "i.imgur.com"};
constexpr std::string_view PICTURE_ENDINGS[] = {".gif", ".gifv", ".png", ".jpg", ".jpeg", ".webp", ".avif"};

bool is_link(std::string_view text) {
  if (!text.starts_with("https://") && !text.starts_with("http://")) return false;
  return text::words(text).size() == 1;
}

bool is_media_link(std::string_view link) {
  link.remove_prefix(link.find("://") + 3);
  const size_t slash = link.find('/');
  std::string_view written_host = link.substr(0, slash);
  while (written_host.starts_with("www.")) written_host.remove_prefix(4);
  const std::string host = text::lower(written_host);
  std::string_view whole_path = slash == link.npos ? "" : link.substr(slash + 1);
  const std::string path = text::lower(whole_path.substr(0, whole_path.find_first_of("?#")));

  const bool is_media_page = std::ranges::any_of(
      MEDIA_PAGES, [&](const MediaPage& page) { return host == page.host && path.starts_with(page.path); });
  if (is_media_page || (host == "tenor.com" && path.contains("/view/"))) return true;
  if (std::ranges::find(MEDIA_HOSTS, host) != std::end(MEDIA_HOSTS) ||
      (host.starts_with("media") && host.ends_with(".giphy.com")))
    return true;
  return text::has_ending(path, PICTURE_ENDINGS);
}

}

bool is_bare_picture_link(const Message& message) {
  const bool shows_picture = std::ranges::any_of(
      message.embeds, [](const Embed& embed) { return embed.type == "image" || embed.type == "gifv"; });
  return shows_picture && is_link(text::trim(message.content));
}

const char* reply_placeholder(const Message& message) {
  const std::string_view content = text::trim(store::words_of(message));
  if (!content.empty() && !is_bare_picture_link(message) && !(is_link(content) && is_media_link(content)))
    return nullptr;
  const bool only_sticker = !message.sticker_items.empty() && message.attachments.empty() && message.embeds.empty();
  return only_sticker ? "Click to see sticker" : "Click to see attachment";
}

}
