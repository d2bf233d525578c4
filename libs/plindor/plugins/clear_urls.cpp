/*
 * Removes tracking parameters from the links in a text that is about to be sent or saved as an
 * edit. Both hooks end in clean_links, which finds each link, cuts it off from the text around it
 * and puts the result of cleaned in its place. Neither hook vetoes the message.
 */
#include <algorithm>

#include <fmt/format.h>

#include "base/text/characters.h"
#include "base/text/strings.h"
#include "base/text/url.h"
#include "base/text/utf8.h"
#include "discord/model/outgoing_message.h"
#include "plindor/plugins/catalogue.h"
#include "plindor/plugins/tracking_rules.h"

namespace plindor::plugins {
namespace {

using Rules = std::vector<TrackingRule>;

constexpr SettingDef SETTINGS[] = {
    {"cleanEdits", "Clean edited messages", "Also clean links when you edit a message.", SettingDef::Bool{true}},
    {"customRules", "Extra rules",
     "One per line: `param`, `param@example.com`, `prefix*`, or `param@site.*` for any TLD.",
     SettingDef::Text{.placeholder = "ref@example.com", .multiline = true}},
};

// The beginning of the text, up to white space or an angle bracket.
std::string_view word_at(std::string_view text) {
  // The size is taken before the character is, so it excludes the character that ends the word.
  // Whole characters are read, not bytes, so that white space beyond ASCII ends a word too.
  for (std::string_view rest = text; !rest.empty();) {
    const size_t size = text.size() - rest.size();
    const char32_t next = text::take_character(rest);
    if (next == '<' || next == '>' || text::is_white_space(next)) return text.substr(0, size);
  }
  return text;
}

// Removes characters that end a sentence, a spoiler or a masked link, and don't belong to the link itself.
std::string_view without_punctuation(std::string_view link) {
  constexpr std::string_view PUNCTUATION = "!\"'*,.:;?]`|~";
  // A closing parenthesis goes only while there are more of them than opening ones: "v?si=1)"
  // loses its last character, "a_(b)" keeps it.
  auto unopened = std::ranges::count(link, ')') - std::ranges::count(link, '(');
  while (!link.empty() && (PUNCTUATION.contains(link.back()) || (link.back() == ')' && unopened-- > 0)))
    link.remove_suffix(1);
  return link;
}

void drop_tracking_pairs(text::Url& url, std::string_view host, const Rules& rules) {
  if (!url.query) return;
  auto pairs = text::split(*url.query, '&');
  // Without a match the query isn't joined again. Empty pairs are kept otherwise:
  // "a=1&&gclid=2&b=2" becomes "a=1&&b=2".
  if (!std::erase_if(pairs, [&](std::string_view pair) { return !keep_pair(rules, host, pair); })) return;
  // Also true if no pair is left. Resetting the query removes its "?" too.
  if (std::ranges::all_of(pairs, &std::string_view::empty))
    url.query.reset();
  else
    url.query = fmt::to_string(fmt::join(pairs, "&"));
}

// If nothing has to be removed, the link stays exactly as the user wrote it.
std::string cleaned(std::string_view link, const Rules& rules) {
  const auto written = text::parse_url(link);
  if (!written || !written->host) return std::string(link);
  std::string_view host = *written->host;
  while (host.starts_with("www.")) host.remove_prefix(4);

  text::Url url = *written;
  drop_tracking_pairs(url, host, rules);
  // Cuts the path from "/ref=" on: "/dp/1/ref=x" becomes "/dp/1". The max keeps the "/" of a path
  // that begins with it.
  if (const size_t ref = url.path.find("/ref="); ref != url.path.npos && host_matches(host, SHOP_SITE))
    url.path.resize(std::max<size_t>(ref, 1));
  return url == *written ? std::string(link) : to_string(url);
}

void clean_links(std::string& text, const PluginSettings& settings) {
  const std::string custom = settings.get_text("customRules");
  const Rules rules = collect_rules(custom);
  // npos is the largest size_t, so the min gives the nearer match, or npos if there is neither.
  for (size_t start = 0; (start = std::min(text.find("http://", start), text.find("https://", start))) != text.npos;) {
    const std::string_view word = word_at(std::string_view(text).substr(start)), link = without_punctuation(word);
    const std::string clean = cleaned(link, rules);
    text.replace(start, link.size(), clean);
    start += clean.size() + word.size() - link.size();
  }
}

bool clean_message(const PluginContext& context, OutgoingMessage& message) {
  clean_links(message.content, context.settings);
  return true;
}

bool clean_edit(const PluginContext& context, Snowflake, std::string& text) {
  if (context.settings.is_on("cleanEdits")) clean_links(text, context.settings);
  return true;
}

}

constinit const Plugin CLEAR_URLS{
    .info = {.id = "ClearURLs",
             .description =
                 "Removes tracking parameters (utm_*, fbclid, si, …) from links in your messages before they're sent.",
             .enabled_by_default = true},
    .settings = SETTINGS,
    .before_send = clean_message,
    .before_edit = clean_edit,
};

}
