#include "ui/widgets/app_logo.h"

#include <string>

#include <fmt/format.h>

namespace ui {
namespace {

// An eight-sided speech bubble with a "T" cut out of it.
constexpr std::string_view DRAWING =
    R"(<svg xmlns="http://www.w3.org/2000/svg" width="24" height="24" viewBox="0 0 24 24">)"
    R"(<path fill="#{:02X}{:02X}{:02X}" fill-rule="evenodd" d="M7.6 2h8.8a1.6 1.6 0 0 1 1.13.47l4 4A1.6 1.6 0 0 1 22 7.6)"
    R"(v6.8a1.6 1.6 0 0 1-.47 1.13l-4 4a1.6 1.6 0 0 1-1.13.47H9.8l-4.2 2.8a.7.7 0 0 1-1.1-.58v-3.72l-2.03-2.03)"
    R"(A1.6 1.6 0 0 1 2 14.34V7.6a1.6 1.6 0 0 1 .47-1.13l4-4A1.6 1.6 0 0 1 7.6 2Z)"
    R"(M7.2 6.6v2.7h3.4V16h2.8V9.3h3.4V6.6Z"/></svg>)";

}

void paint_app_logo(Ui& ui, const Rect& rect, Colour colour) {
  const std::string uri = fmt::format("bytes://talverno-{:02x}{:02x}{:02x}.svg", colour.r, colour.g, colour.b);
  // Made once for each colour; the loaders keep it.
  if (bool& known = ui.data().get_or_insert<bool>(Id::of("app_logo", uri)); !known) {
    ui.ctx().put_bytes(uri, fmt::format(fmt::runtime(DRAWING), colour.r, colour.g, colour.b));
    known = true;
  }
  Image{.uri = uri, .spinner = false}.paint(ui, rect);
}

}
