/*
 * Decides which of an embed's media are shown and in what role, without drawing anything.
 * plan_media fills the plan from the thumbnail, then the image, then the video, and later steps
 * depend on earlier ones. largest_size then reads the finished plan.
 */
#include "ui/embeds/media_plan.h"

#include "base/text/characters.h"

namespace ui::embeds {
namespace {

constexpr std::string_view SKETCHFAB = "https://sketchfab.com", YOUTUBE = "https://www.youtube.com/";

// A missing width or height counts as zero, and media without a size get no place in the plan.
bool has_size(const EmbedMedia& media) {
  return media.width.value_or(0) && media.height.value_or(0);
}

std::string_view provider(const Embed& embed) {
  return embed.provider ? std::string_view(embed.provider->name) : std::string_view();
}

// Sketchfab's player shows a model that can be turned, not a film.
bool is_from_sketchfab(const Embed& embed) {
  // Reads embed.video unchecked, so call it only once the video is known to exist.
  return text::lower(provider(embed)).contains("sketchfab") || embed.video->url.starts_with(SKETCHFAB);
}

}

MediaPlan plan_media(const Embed& embed) {
  MediaPlan plan{.kind = embed.type.empty() ? std::string_view("rich") : embed.type};
  if (embed.thumbnail && has_size(*embed.thumbnail)) {
    const bool is_large = plan.kind == "image" || plan.kind == "article";
    (is_large ? plan.large : plan.thumbnail) = &*embed.thumbnail;
  }
  // Replaces a thumbnail that was chosen as the large picture above.
  if (embed.image && has_size(*embed.image)) plan.large = &*embed.image;
  if (plan.thumbnail) plan.poster = plan.thumbnail->proxy_url.empty() ? plan.thumbnail->url : plan.thumbnail->proxy_url;

  if (!embed.video) return plan;
  const EmbedMedia& video = *embed.video;
  // A thumbnail's address takes precedence; the still may be empty, and then the video is left out
  // below.
  if (!plan.thumbnail) plan.poster = still_of_video(video);
  const bool can_be_loaded =
      !video.proxy_url.empty() || video.url.starts_with("https:") || video.url.starts_with("bytes:");
  const bool has_poster = plan.thumbnail || !plan.poster.empty();
  if (has_size(video) && has_poster && can_be_loaded && !is_from_sketchfab(embed)) plan.video = &video;
  return plan;
}

std::string still_of_video(const EmbedMedia& video) {
  if (!has_size(video) || video.proxy_url.empty()) return {};
  // An address that already has a query is extended: "a.mp4?x=1" becomes "a.mp4?x=1&format=webp".
  return video.proxy_url + (video.proxy_url.contains('?') ? "&" : "?") + "format=webp";
}

Vec2 largest_size(const Embed& embed, const MediaPlan& plan) {
  constexpr Vec2 WIDE{400, 300}, TALL{400, 450};
  // A planned video has passed has_size, so both optional values are set here.
  const bool is_upright = plan.video && plan.video->height > plan.video->width;
  if (is_upright && (provider(embed) == "YouTube" || plan.video->url.starts_with(YOUTUBE))) return TALL;
  return provider(embed) == "TikTok" ? TALL : WIDE;
}

}
