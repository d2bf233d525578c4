/*
 * Checks the labels and rules for servers, the words for single values, the reading of typed
 * addresses and the translation of errors. The cases call the functions directly with small
 * hand-made values; only the last one changes shared state, the program's language.
 */
#include <doctest/doctest.h>

#include "text/format/service_labels.h"
#include "text/i18n.h"

using namespace format;

TEST_CASE("service labels: a server's badge, level and shop") {
  CHECK(guild_badge({}) == GuildBadge::None);
  // Even 30 boosts don't give the boosted badge, because that one goes by the tier and not by the
  // count.
  CHECK(guild_badge({.premium_subscription_count = 30, .features = {"COMMUNITY"}}) == GuildBadge::Community);
  CHECK(guild_badge({.premium_tier = 1, .features = {"COMMUNITY"}}) == GuildBadge::BoostedCommunity);
  CHECK(guild_badge({.features = {"COMMUNITY", "VERIFIED"}}) == GuildBadge::Verified);

  // 13 and 14 lie on both sides of the last threshold; 2 and 7 are the first counts of their
  // levels.
  for (const auto& [boosts, level] : {std::pair(1u, 0), {2u, 1}, {7u, 2}, {13u, 2}, {14u, 3}})
    CHECK(boost_level({.premium_subscription_count = boosts}) == level);
  CHECK(boost_level({.premium_tier = 9}) == 3);

  // The same possible shop is hidden or shown depending on the right to manage the server.
  CHECK(shows_shop({.features = {"CREATOR_STORE_PAGE"}}, false));
  CHECK_FALSE(shows_shop({.features = {"CREATOR_MONETIZABLE"}}, false));
  CHECK(shows_shop({.features = {"CREATOR_MONETIZABLE"}}, true));
}

TEST_CASE("service labels: words for values") {
  CHECK(status_label("dnd") == "Do Not Disturb");
  CHECK(status_label("Online") == "Offline");
  CHECK(channel_label(discord::model::ChannelType::Category, "général chat") == "GÉNÉRAL CHAT");
  CHECK(join_method("abc", 1).text == "abc");
  CHECK(join_method("", 6).text == "Vanity URL");
  // One more than the last known number.
  CHECK(join_method("", 8).text == "Unknown");
}

TEST_CASE("service labels: domains and queries as people type them") {
  for (const char* domain : {"example.com", " a@b.example.org "})
    CHECK_MESSAGE(looks_like_domain(domain), std::string(domain));
  for (const char* other : {"example.c", ".com", "example", "a.b@com"})
    CHECK_MESSAGE(!looks_like_domain(other), std::string(other));
  CHECK(url_query_value("https://a/b?x=1&code=a+b%21&code=2#c", "code") == "a b!");
  CHECK(url_query_value("https://a/b?code", "code") == "");
  // Here the '?' is part of the fragment, so "code" isn't found, whereas the bare "code" above is
  // found with an empty value.
  CHECK_FALSE(url_query_value("https://a/b?x=1#?code=3", "code"));
  CHECK_FALSE(url_query_value("b?code=3", "code"));
}

TEST_CASE("a cause is told in the user's language, without what the network says of it") {
  // The language belongs to the whole program, so the case must end by setting en-US again for
  // those that run after it.
  i18n::set_language("de");
  CHECK(format::cause("couldn't reach Discord (Could not resolve host: discord.com)") ==
        "Discord ist nicht erreichbar");
  CHECK(format::cause("Discord returned 403: Fehlende Rechte") == "Discord returned 403: Fehlende Rechte");
  i18n::set_language("en-US");
}
