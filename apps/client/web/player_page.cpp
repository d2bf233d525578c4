#include "web/player_page.h"

#include <fmt/format.h>

#include "base/carried.h"

extern "C" const base::CarriedFile carried_player_bridge_js;

namespace web {
namespace {

constexpr char PAGE[] =
    R"(<!doctype html><html><head><meta charset="utf-8"><style>)"
    R"(html,body{{margin:0;height:100%;background:#{:06x};overflow:hidden}})"
    R"(iframe{{position:absolute;border:0;left:0;top:0;width:100vw;height:100vh}}</style></head><body>)"
    R"(<iframe id="f" src="{}" allow="autoplay; fullscreen; encrypted-media; clipboard-write; picture-in-picture" )"
    R"(allowfullscreen sandbox="allow-forms allow-popups allow-popups-to-escape-sandbox )"
    R"(allow-same-origin allow-scripts allow-presentation"></iframe><script>{}</script></body></html>)";

std::string escape_html(std::string_view text) {
  constexpr std::string_view SIGNS = "&\"<>", ENTITIES[] = {"&amp;", "&quot;", "&lt;", "&gt;"};
  std::string escaped;
  for (const char& c : text) escaped += SIGNS.contains(c) ? ENTITIES[SIGNS.find(c)] : std::string_view(&c, 1);
  return escaped;
}

}

std::string player_page_html(std::string_view address, uint32_t background) {
  return fmt::format(PAGE, background, escape_html(address), carried_player_bridge_js.text());
}

}
