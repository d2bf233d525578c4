#include "demo/data/embeds.h"

#include <chrono>

#include "demo/data/media.h"
#include "demo/data/people.h"
#include "discord/model/type_numbers.h"
#include "text/format/local_time.h"

namespace demo {
namespace {

using json::list, json::object, json::Value;
using namespace std::chrono_literals;

constexpr std::string_view SITE = "https://www.debian.org/";
constexpr std::string_view POST = "https://twitter.com/pebble/status/1750000000000000000";
constexpr std::string_view PAGE_TITLE = "Introduction";

struct Size {
  int width, height;
};
constexpr Size PICTURE{1200, 800}, VIDEO{960, 540}, GIF{480, 270}, STILL{1280, 720}, AVATAR{256, 256};

std::string ago(std::chrono::milliseconds age) {
  return format::timestamp_of(now_ms() - age.count());
}

Value image(std::string_view url, Size size) {
  return object({{"url", url}, {"width", size.width}, {"height", size.height}});
}

Value avatar_image(int number) {
  Value avatar = image(media::avatar(number), AVATAR);
  avatar.set("proxy_url", media::avatar(number));
  return avatar;
}

Value named(std::string_view name, std::string_view url) {
  return object({{"name", name}, {"url", url}});
}

Value with_icon(std::string_view key, std::string_view text, int avatar) {
  return object({{key, text}, {"icon_url", media::avatar(avatar)}, {"proxy_icon_url", media::avatar(avatar)}});
}

Value field(std::string_view name, std::string_view value, bool is_inline = true) {
  return object({{"name", name}, {"value", value}, {"inline", is_inline}});
}

Value button(int style, std::string_view id, std::string_view emoji, std::string_view label = {}) {
  Value button = object(
      {{"type", component_type::BUTTON}, {"style", style}, {"custom_id", id}, {"emoji", object({{"name", emoji}})}});
  if (!label.empty()) button.set("label", label);
  return button;
}

struct File {
  std::string_view id;
  std::string name;
  std::string_view url, preview, type;
  Size size;
};

Value attachment(const File& file) {
  return object({{"id", file.id},
                 {"filename", file.name},
                 {"size", media::file_at(file.url).size()},
                 {"url", file.url},
                 {"proxy_url", file.preview},
                 {"content_type", file.type},
                 {"width", file.size.width},
                 {"height", file.size.height}});
}

constexpr std::string_view TOKEN_REPORT = R"(🟣 Solana @ 🐋 Orca *(WP)*

**Token Stats:**
💰 **USD:** `$1.47`
🧢 **MC:** `$89.55M` ➡ `$210.77M` `[29d ATH]`
🫗 **LIQ:** `$630.49K` `[0.97× 1H]` · 😐
📊 **VOL:** `$285.27K` · Age: `[1034d]` 🙂
📉 **1H:** `$8.98K` · `[-1.0%]` 🅱️ `101` 🆂 `37` 😐

**Extra Stats:**
👥 **TH:** `50.59%`
🛡️ **AUDIT:** Mint ❔ · Freeze ✅
🔗 **LINKS:** [Website](https://example.com/orca) · [X](https://example.com/orca/x)

🔄 **REFRESHED:** <t:{}:R>

📌 **TIP:** [**Trade on Example!**](https://example.com/trade))";

}

std::string gif_page(std::string_view gif) {
  return fmt::format("https://giphy.com/gifs/{}", gif);
}

Value music_video_embed() {
  return object({{"type", "video"},
                 {"url", MUSIC_VIDEO},
                 {"color", 0xFF0000},
                 {"provider", named("YouTube", "https://www.youtube.com")},
                 {"author", named("Blender", "https://www.youtube.com/@BlenderOfficial")},
                 {"title", "Big Buck Bunny 60fps 4K"},
                 {"description", "A large and lovable rabbit deals with three tiny bullies."},
                 {"thumbnail", image(media::PREVIEW, STILL)},
                 {"video", image("https://www.youtube.com/embed/aqz-KE-bpKQ", STILL)}});
}

Value gif_embed(std::string_view gif) {
  const std::string animation = media::animation(gif);
  return object({{"type", "gifv"},
                 {"url", gif_page(gif)},
                 {"provider", object({{"name", "GIPHY"}})},
                 {"thumbnail", image(animation, GIF)},
                 {"video", image(media::animated_video(gif), GIF)}});
}

Value token_embed() {
  const int64_t refreshed = now_ms() / 1000 - 100'000;
  Value author = with_icon("name", "⬅️ TOKEN IMAGE", 2);
  author.remove("proxy_icon_url");
  Value footer = with_icon("text", "©2026 Example Tokens. Not financial advice.", 1);
  footer.remove("proxy_icon_url");
  return object({{"type", "rich"},
                 {"color", 0x5865F2},
                 {"author", author},
                 {"title", "$ORCA [$89.55M / -1.0%]"},
                 {"description", fmt::format(TOKEN_REPORT, refreshed)},
                 {"footer", footer}});
}

Value token_buttons() {
  const Value buttons =
      list({button(button_style::SECONDARY, "close", "❌"), button(button_style::SECONDARY, "copy", "📋", "Copy CA"),
            button(button_style::PRIMARY, "refresh", "🔄", "Refresh"),
            button(button_style::SECONDARY, "img", "🖼️", "Token Img")});
  return list({object({{"type", component_type::ACTION_ROW}, {"components", buttons}})});
}

Value rich_embed() {
  Value author = with_icon("name", "Pebble the Octopus", 0);
  author.set("url", "https://example.com/pebble");
  return object(
      {{"type", "rich"},
       {"color", 0x57F287},
       {"url", SITE},
       {"author", author},
       {"title", "Release notes: **TalVerno** embeds"},
       {"description", "A description with *markdown*, `code`, a [masked link](https://example.com/notes), a "
                       "mention <@1001> and a channel <#12>.\n> and a quote\n- a list item"},
       {"fields", list({field("Inline one", "first of three"), field("Inline two", "`second`"),
                        field("Inline three", "third"), field("Half", "two share a row"), field("Half", "as halves"),
                        field("Full width", "A field that isn't inline takes the whole row.", false)})},
       {"thumbnail", avatar_image(1)},
       {"image", image(media::PICTURE, PICTURE)},
       {"footer", with_icon("text", "Footer text", 2)},
       {"timestamp", ago(1h)}});
}

Value link_embed() {
  return object({{"type", "link"},
                 {"url", PAGE},
                 {"provider", named("Debian", SITE)},
                 {"title", PAGE_TITLE},
                 {"description", "Debian is a free operating system, made by people all over the world."},
                 {"thumbnail", avatar_image(3)}});
}

Value article_embed() {
  return object({{"type", "article"},
                 {"url", REPOSITORY},
                 {"provider", object({{"name", "GitHub"}})},
                 {"title", "GitHub - libsdl-org/SDL: Simple DirectMedia Layer"},
                 {"description", "Simple DirectMedia Layer - libsdl-org/SDL"},
                 {"thumbnail", image(media::PREVIEW, {1200, 600})}});
}

Value gallery_embeds() {
  Value author = with_icon("name", "Pebble (@pebble)", 4);
  author.set("url", "https://twitter.com/pebble");
  Value embeds = list({object({{"type", "rich"},
                               {"url", POST},
                               {"color", 0x1DA1F2},
                               {"author", author},
                               {"description", "Four pictures in one post."},
                               {"image", avatar_image(0)},
                               {"footer", with_icon("text", "Twitter", 5)},
                               {"timestamp", ago(25h)}})});
  for (int number : {1, 2, 3}) embeds.push(object({{"type", "rich"}, {"url", POST}, {"image", avatar_image(number)}}));
  return embeds;
}

Value spoiler_embed() {
  return object(
      {{"type", "link"}, {"url", PAGE}, {"title", PAGE_TITLE}, {"description", "Hidden until you click it."}});
}

Value film_embed() {
  return object({{"type", "video"},
                 {"url", FILM},
                 {"color", 0x1AB7EA},
                 {"provider", named("Vimeo", "https://vimeo.com/")},
                 {"author", named("Vimeo", "https://vimeo.com/staff")},
                 {"title", "The New Vimeo Player (You Know, For Videos)"},
                 {"thumbnail", image(media::PREVIEW, STILL)},
                 {"video", image("https://player.vimeo.com/video/76979871", STILL)}});
}

Value track_embed() {
  return object({{"type", "video"},
                 {"url", TRACK},
                 {"color", 0xFF5500},
                 {"provider", named("SoundCloud", "https://soundcloud.com")},
                 {"author", named("The Tentacles", "https://soundcloud.com/the-tentacles")},
                 {"title", "Eight Arms"},
                 {"description", "From the Deep Water album"},
                 {"thumbnail", image(media::avatar(5), {500, 500})},
                 {"video", image("https://w.soundcloud.com/player/?url=https%3A%2F%2Fsoundcloud.com%2Fthe-tentacles%2F"
                                 "eight-arms",
                                 {435, 400})}});
}

Value song_embed() {
  return object({{"type", "link"},
                 {"url", SONG},
                 {"provider", named("Spotify", "https://spotify.com/")},
                 {"title", "Low Tide"},
                 {"description", "The Tentacles · Deep Water · Song · 2024"},
                 {"thumbnail", image(media::avatar(4), {640, 640})}});
}

Value video_file_embed() {
  Value video = image(media::VIDEO, VIDEO);
  video.set("proxy_url", media::VIDEO);
  return object({{"type", "video"}, {"url", VIDEO_FILE}, {"video", video}, {"thumbnail", image(media::POSTER, VIDEO)}});
}

Value gif_attachment(std::string_view gif) {
  const std::string animation = media::animation(gif);
  return attachment({"901", fmt::format("{}.gif", gif), animation, animation, "image/gif", GIF});
}

Value picture_attachment() {
  return attachment({"900", "octopus.png", media::PICTURE, media::PICTURE, "image/png", PICTURE});
}

Value video_attachments() {
  return list({attachment({"901", "flower.mp4", media::VIDEO, media::POSTER, "video/mp4", VIDEO}),
               attachment({"902", "SPOILER_octopus.png", media::PICTURE, media::PICTURE, "image/png", PICTURE})});
}

}
