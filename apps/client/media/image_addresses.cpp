#include "media/image_addresses.h"

#include <algorithm>
#include <cmath>
#include <utility>
#include <variant>

#include <fmt/format.h>

#include "discord/addresses.h"
#include "discord/model/channel.h"
#include "discord/model/guild.h"
#include "discord/model/type_numbers.h"
#include "discord/model/user.h"
#include "local/prefs/applied.h"
#include "toolkit/context.h"

namespace media {
namespace {

using discord::addresses::MEDIA, discord::addresses::MEDIA_PROXY;

constexpr std::string_view ANIMATION = ".gif";

// Folders of the media host that also have a still picture of each animation.
constexpr std::string_view FOLDERS_WITH_STILLS[] = {"/avatars/", "/banners/",    "/icons/",
                                                    "/emojis/",  "/role-icons/", "/guild-tag-badges/"};

Motion motion;
CurrentFrame current_frame;

bool may_move() {
  return motion.images && !prefs::applied().reduces_motion();
}

// Lottie stickers have no picture file: even their still picture has to be drawn first.
std::string drawing_frame(std::string_view address) {
  return current_frame ? current_frame(address).value_or("") : "";
}

bool has_still(std::string_view address) {
  return address.starts_with(MEDIA) && address.substr(MEDIA.size()).starts_with('/') &&
         std::ranges::any_of(FOLDERS_WITH_STILLS, [&](std::string_view folder) { return address.contains(folder); });
}

std::string still_of(std::string_view address) {
  if (!has_still(address)) return std::string(address) + "#still";
  const size_t query = std::min(address.find('?'), address.size());
  std::string_view path = address.substr(0, query);
  while (path.ends_with(ANIMATION)) path.remove_suffix(ANIMATION.size());
  return fmt::format("{}.png{}", path, address.substr(query));
}

}

std::string still_image_url(std::string_view address) {
  if (!address.substr(0, address.find_first_of("?#")).ends_with(ANIMATION)) return std::string(address);
  address = address.substr(0, address.find('#'));
  auto frame = moving_frame(address);
  return frame ? std::move(*frame) : still_of(address);
}

std::optional<std::string> moving_frame(std::string_view address) {
  return address.empty() || !may_move() || !current_frame ? std::nullopt : current_frame(address);
}

std::string guild_icon_url(const discord::model::Guild& guild, uint32_t size) {
  if (guild.icon.empty()) return {};
  return fmt::format("{}/icons/{}/{}.png?size={}", MEDIA, guild.id.value, guild.icon, size);
}

std::string group_icon_url(const discord::model::Channel& group, uint32_t size) {
  if (!group.icon) return {};
  return fmt::format("{}/channel-icons/{}/{}.png?size={}", MEDIA, group.id.value, *group.icon, size);
}

std::string custom_emoji_url(discord::model::Snowflake id, bool animated, uint32_t size) {
  std::string still = fmt::format("{}/emojis/{}.webp?size={}", MEDIA, id.value, size);
  auto frame = animated && motion.emoji ? moving_frame(still + "&animated=true") : std::nullopt;
  return std::move(frame).value_or(std::move(still));
}

std::string sticker_url(discord::model::Snowflake id, uint8_t format, StickerSize size, bool moving) {
  const auto picture = [&](std::string_view ending) {
    return fmt::format("{}/stickers/{}.{}?size={}", MEDIA_PROXY, id.value, ending,
                       size.pixels_per_point > 1 ? 320 : 160);
  };
  const auto moving_or = [&](const std::string& moving_address, std::string still) {
    auto frame = moving ? moving_frame(moving_address + "#anim") : std::nullopt;
    return frame ? std::move(*frame) : std::move(still);
  };
  switch (format) {
  case discord::model::sticker_format::PNG:
    return picture("png");
  case discord::model::sticker_format::APNG:
    return moving_or(picture("png"), picture("png") + "&passthrough=false");
  case discord::model::sticker_format::GIF:
    return moving_or(picture("gif"), picture("gif"));
  case discord::model::sticker_format::LOTTIE: {
    // Lottie stickers are drawn in the size in which they are shown.
    const auto pixels = std::clamp(std::lround(size.width * size.pixels_per_point), 16l, 512l);
    const std::string drawing = fmt::format("{}/stickers/{}.json#lottie={}", MEDIA, id.value, pixels);
    return drawing_frame(moving && may_move() ? drawing : drawing + ",still");
  }
  }
  return {};
}

std::optional<std::string> avatar_decoration_url(const discord::model::User& user, bool animate) {
  const auto& decoration = user.avatar_decoration_data;
  if (!decoration || decoration->asset.empty()) return {};
  const auto address = [&](bool animated) {
    return fmt::format("{}/avatar-decoration-presets/{}.png?size=96&passthrough={}", MEDIA, decoration->asset,
                       animated);
  };
  const bool can_move = decoration->asset.size() > 1 && decoration->asset.starts_with("a_");
  auto frame = animate && can_move ? moving_frame(address(true)) : std::nullopt;
  return frame ? std::move(*frame) : address(false);
}

std::string role_icon_url(discord::model::Snowflake role, std::string_view icon, uint32_t size) {
  return fmt::format("{}/role-icons/{}/{}.png?size={}", MEDIA, role.value, icon, size);
}

std::string with_size_param(std::string_view address, uint32_t size) {
  constexpr std::string_view PARAMETER = "size=";
  const size_t found = address.find(PARAMETER);
  if (found == address.npos) return std::string(address);
  const size_t begin = found + PARAMETER.size();
  const size_t end = std::min(address.find_first_not_of("0123456789", begin), address.size());
  return fmt::format("{}{}{}", address.substr(0, begin), size, address.substr(end));
}

std::string profile_effect_uri(std::string_view address, float width) {
  constexpr float STEP = 64, WIDEST = 640;
  const float rounded = std::min(std::ceil(std::max(width, STEP) / STEP) * STEP, WIDEST);
  return fmt::format("{}#@effect={:.0f}", address, rounded);
}

std::string still_url_when_ready(toolkit::Context& ctx, std::optional<std::string_view> preferred,
                                 std::string_view fallback, toolkit::Vec2 size) {
  if (preferred) {
    std::string still = still_image_url(*preferred);
    const toolkit::SizeHint hint{.pixels = size, .scale = ctx.pixels_per_point()};
    if (std::holds_alternative<toolkit::Texture>(ctx.load_texture(still, hint))) return still;
  }
  return std::string(fallback);
}

void set_motion(Motion allowed) {
  motion = allowed;
}

void play_animations(CurrentFrame frame) {
  current_frame = std::move(frame);
}

}
