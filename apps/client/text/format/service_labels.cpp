/*
 * Turns values of the service into words and decisions for the interface, and reads two things out
 * of typed or copied addresses. Nothing here keeps state: the functions search constant tables or
 * test a server's feature names, and the fixed English sentences pass through translate, so the
 * language set at the time of the call decides the result. A value that no table knows gets a
 * general word such as "Offline" or "Unknown", or is handed back as it came, rather than causing a
 * failure.
 */
#include "text/format/service_labels.h"

#include <algorithm>

#include "base/text/characters.h"
#include "base/text/encodings.h"
#include "base/text/strings.h"
#include "text/i18n.h"

namespace format {
namespace {

using discord::model::Guild;
using i18n::translate;

struct StatusLabel {
  std::string_view status;
  const char* label;
};
constexpr StatusLabel STATUS_LABELS[] = {
    {"online", "Online"}, {"mobile", "Online"}, {"idle", "Idle"}, {"dnd", "Do Not Disturb"}, {"invisible", "Invisible"},
};

// By the service's number for them, from 1.
constexpr const char* JOIN_METHODS[] = {"Bot",       "Integration", "Server Discovery", "Student Hub",
                                        "By Invite", "Vanity URL",  "Manual approval"};

// One of these features is enough for everybody to see the shop, whatever their rights.
constexpr std::string_view SHOPS[] = {"CREATOR_STORE_PAGE", "PRODUCTS_AVAILABLE_FOR_PURCHASE",
                                      "ROLE_SUBSCRIPTIONS_AVAILABLE_FOR_PURCHASE"};
// A server with one of these features may have an empty shop, which only those who manage the server see.
constexpr std::string_view POSSIBLE_SHOPS[] = {"CREATOR_MONETIZABLE", "CREATOR_MONETIZABLE_PROVISIONAL",
                                               "ROLE_SUBSCRIPTIONS_ENABLED"};

bool has_any(const Guild& guild, std::span<const std::string_view> features) {
  return std::ranges::any_of(features, [&](std::string_view feature) { return has_feature(guild, feature); });
}

}

// The status is compared exactly, so "Online" with a capital isn't found and reads as offline, as
// does an empty status.
std::string_view status_label(std::string_view status) {
  const auto label = std::ranges::find(STATUS_LABELS, status, &StatusLabel::status);
  return translate(label == std::end(STATUS_LABELS) ? "Offline" : label->label);
}

std::string cause(std::string_view error) {
  constexpr const char* WITHOUT_ANSWER[] = {"couldn't reach Discord", "couldn't read Discord's answer"};
  // Only the start is compared, so the details behind it are dropped: "couldn't reach Discord
  // (Could not resolve host…)" becomes the translated sentence alone. Other errors come back
  // unchanged.
  const auto known = std::ranges::find_if(WITHOUT_ANSWER, [&](const char* text) { return error.starts_with(text); });
  return std::string(known == std::end(WITHOUT_ANSWER) ? error : translate(*known));
}

std::string channel_label(discord::model::ChannelType type, std::string_view name) {
  return type == discord::model::ChannelType::Category ? text::upper(name) : "# " + std::string(name);
}

// The order decides: a verified server shows that badge even if it is a community too. The tier
// counts only for a community, and a missing tier counts as 0.
GuildBadge guild_badge(const Guild& guild) {
  if (has_feature(guild, "VERIFIED")) return GuildBadge::Verified;
  if (!has_feature(guild, "COMMUNITY")) return GuildBadge::None;
  return guild.premium_tier.value_or(0) ? GuildBadge::BoostedCommunity : GuildBadge::Community;
}

uint8_t boost_level(const Guild& guild) {
  // A tier that is present wins over the count of boosts, even if it is 0.
  if (guild.premium_tier) return std::min<uint8_t>(*guild.premium_tier, 3);
  const uint32_t boosts = guild.premium_subscription_count.value_or(0);
  // Each comparison adds 0 or 1: 13 boosts give 1 + 1 + 0 = 2, and 14 give 3.
  return uint8_t((boosts >= 2) + (boosts >= 7) + (boosts >= 14));
}

bool shows_shop(const Guild& guild, bool can_manage_guild) {
  return has_any(guild, SHOPS) || (can_manage_guild && has_any(guild, POSSIBLE_SHOPS));
}

// An invite code wins over the source type. A missing type becomes 0, which is below the first
// number and so unknown.
JoinMethod join_method(std::string_view invite_code, std::optional<int64_t> source_type) {
  if (!invite_code.empty()) return {true, std::string(invite_code)};
  const int64_t number = source_type.value_or(0);
  const bool is_known = 1 <= number && number <= int64_t(std::size(JOIN_METHODS));
  // Numbers start at 1 and the table at 0, so 6 reads entry 5, "Vanity URL". The range test must
  // come first, as 8 would read beyond the seven entries.
  return {false, std::string(translate(is_known ? JOIN_METHODS[number - 1] : "Unknown"))};
}

// The cases go from the closest relation to the loosest: is_here matters only to a member, and
// can_join only to somebody who isn't one.
std::string_view sticker_info(bool has_nitro, StickerSource source) {
  if (source.is_member && source.is_here)
    return has_nitro ? translate("This sticker is from this server. You can use it everywhere.")
                     : translate("This sticker is from this server. Get Nitro to use it everywhere.");
  if (source.is_member)
    return has_nitro ? translate("This sticker is from one of your servers. Type its name in the chat bar to use it.")
                     : translate("This sticker is from one of your servers. Get Nitro to use it everywhere.");
  if (source.can_join)
    return has_nitro ? translate("Want to use this sticker everywhere? Join the server.")
                     : translate("Want to use this sticker everywhere? Get Nitro and join the server.");
  return has_nitro ? translate("This sticker is from a server that is either invite-only or unavailable.")
                   : translate("This sticker is from a server that is either invite-only or unavailable. Learn more "
                               "about using custom stickers.");
}

bool looks_like_domain(std::string_view typed) {
  typed = text::trim(typed);
  const size_t dot = typed.rfind('.');
  // A leading dot has no name in front of it, so ".com" is refused.
  if (dot == typed.npos || dot == 0) return false;
  const std::string_view ending = typed.substr(dot + 1);
  return text::length(ending) >= 2 && !ending.contains('@');
}

std::optional<std::string> url_query_value(std::string_view address, std::string_view name) {
  // The fragment goes first, so that a '?' behind a '#' can't start a query.
  address = address.substr(0, address.find('#'));
  const size_t query = address.find('?');
  // Without a ':' before the query, as in "b?code=3", the text isn't taken for a full address.
  if (query == address.npos || !address.substr(0, query).contains(':')) return {};
  for (const std::string_view pair : text::split(address.substr(query + 1), '&')) {
    // A pair without '=' is all name: for "code", npos is cut down to 4. The second min below then
    // keeps the start at 4 instead of 5, where substr would throw, and the value is empty. The
    // first pair with the name wins.
    const size_t equals = std::min(pair.find('='), pair.size());
    if (text::form_decode(pair.substr(0, equals)) != name) continue;
    return text::form_decode(pair.substr(std::min(equals + 1, pair.size())));
  }
  return {};
}

}
