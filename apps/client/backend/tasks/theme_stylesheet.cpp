#include "backend/tasks/theme_stylesheet.h"

#include <deque>

#include <fmt/format.h>

#include "backend/events/media.h"
#include "backend/network_side.h"
#include "base/text/characters.h"
#include "base/text/strings.h"
#include "base/text/utf8.h"
#include "net/http_client.h"
#include "plindor/theme/css_reader.h"
#include "plindor/theme/theme.h"
#include "text/i18n.h"

namespace backend {
namespace {

constexpr size_t MOST_IMPORTS = 12, MOST_TRIES = 48;  // a sheet may name thousands of addresses that never answer
constexpr int DEEPEST_IMPORT = 3;
constexpr std::string_view WEB_FONT_HOST = "fonts.googleapis.com";

// People copy the address of a file's page on GitHub, not that of the file.
std::string raw_link(std::string_view link) {
  constexpr std::string_view PAGES = "https://github.com/";
  link = text::trim(link);
  auto parts = link.starts_with(PAGES) ? text::split(link.substr(PAGES.size()), '/') : std::vector<std::string_view>();
  if (parts.size() < 4 || parts[2] != "blob") return std::string(link);
  parts.erase(parts.begin() + 2);
  return fmt::format("https://raw.githubusercontent.com/{}", fmt::join(parts, "/"));
}

std::unexpected<base::Error> failure(std::string_view text) {
  return std::unexpected(base::Error{std::string(text)});
}

net::Task<Result<std::string>> fetch_theme_text(std::string address) {
  if (!address.starts_with("https://")) co_return failure(i18n::translate("only https:// links are loaded"));
  const net::HttpClient client("TalVerno");
  const auto answer = co_await client.send({.url = std::move(address), .most_bytes = plindor::theme::MOST_SHEET_BYTES});
  if (!answer && answer.error().too_long) co_return failure(i18n::translate(plindor::theme::TOO_BIG));
  if (!answer) co_return failure(answer.error().text);
  if (answer->status >= 400) co_return failure(fmt::format("HTTP {}", answer->status));
  co_return text::make_utf8(answer->body);
}

}

net::Task<Result<std::string>> fetch_theme_css(std::string link, FetchText fetch) {
  auto css = co_await fetch(raw_link(link));
  if (!css) co_return css;

  std::deque<std::pair<std::string, int>> waiting;  // addresses, and how deep their imports are nested
  const auto queue_imports = [&](std::string_view sheet, int depth) {
    for (std::string& address : plindor::theme::collect_imports(sheet))
      if (!address.contains(WEB_FONT_HOST)) waiting.emplace_back(std::move(address), depth);
  };
  queue_imports(*css, 1);
  for (size_t fetched = 0, tries = 0; !waiting.empty() && fetched < MOST_IMPORTS && tries < MOST_TRIES; ++tries) {
    const auto [address, depth] = std::move(waiting.front());
    waiting.pop_front();
    const auto sheet = co_await fetch(address);
    if (!sheet) continue;
    if (depth < DEEPEST_IMPORT) queue_imports(*sheet, depth + 1);
    css->insert(0, *sheet + "\n");  // in front, so that a sheet overrides what it imports
    ++fetched;
  }
  co_return css;
}

// A theme outlasts accounts, so its answer is for whatever session runs.
net::Task<> fetch_theme_task(EventSender events, commands::LoadThemeSource load) {
  auto css = co_await fetch_theme_css(load.source, fetch_theme_text);
  events.for_session(0).send(events::ThemeImport{std::move(load.source), std::move(css)});
}

void load_theme_source(NetworkSide& side, commands::LoadThemeSource&& load) {
  net::spawn(fetch_theme_task(side.events, std::move(load)));
}

}
