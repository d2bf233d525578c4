#include "shellglue/x11_drag.h"

#include <algorithm>
#include <memory>
#include <string_view>
#include <utility>
#include <vector>

#include <X11/Xatom.h>
#include <X11/Xlib.h>

#include "shellglue/words_in_drop.h"
#include "shellglue/x11_event.h"

namespace shellglue::x11 {
namespace {

constexpr char ADDRESSES[] = "text/uri-list", TEXT[] = "text/plain", WEB_PAGE[] = "text/html";

struct Property {
  int format = 0;  // bits of each value
  unsigned long count = 0;
  std::unique_ptr<unsigned char, int (*)(void*)> values{nullptr, XFree};
};

Property read_property(Display* display, Window window, Atom name, Atom type) {
  constexpr long MOST = 1 << 20;  // times four bytes
  Property property;
  Atom found = 0;
  unsigned long rest = 0;
  unsigned char* values = nullptr;
  XGetWindowProperty(display, window, name, 0, MOST, 0, type, &found, &property.format, &property.count, &rest,
                     &values);
  property.values.reset(values);
  return property;
}

// XdndEnter names up to three formats. If there are more, a property of the source window lists them.
std::vector<Atom> offered_formats(const XClientMessageEvent& enter) {
  constexpr long HAS_MORE = 1;
  const auto& [source, flags, first, second, third] = enter.data.l;
  if (!(flags & HAS_MORE)) return {Atom(first), Atom(second), Atom(third)};
  const Property list =
      read_property(enter.display, Window(source), XInternAtom(enter.display, "XdndTypeList", 0), XA_ATOM);
  const auto* formats = reinterpret_cast<const Atom*>(list.values.get());
  return formats && list.format == 32 ? std::vector(formats, formats + list.count) : std::vector<Atom>();
}

std::optional<Drag> dragged_kind(const XClientMessageEvent& enter) {
  const std::vector<Atom> formats = offered_formats(enter);
  const auto offers = [&](const char* format) {
    return std::ranges::count(formats, XInternAtom(enter.display, format, 0)) > 0;
  };
  if (offers(ADDRESSES) && !offers(WEB_PAGE)) return Drag::FilesOver;
  return offers(ADDRESSES) || offers(TEXT) ? std::optional(Drag::WordsOver) : std::nullopt;
}

}

std::optional<Drag> drag(const SDL_Event& event) {
  const XEvent* native = x11_event(event);
  if (!native || native->type != ClientMessage) return {};
  Display* display = native->xclient.display;
  static const Atom enter = XInternAtom(display, "XdndEnter", 0), leave = XInternAtom(display, "XdndLeave", 0),
                    drop = XInternAtom(display, "XdndDrop", 0);
  const Atom what = native->xclient.message_type;
  if (what == enter) return dragged_kind(native->xclient);
  if (what == leave) return Drag::Away;
  if (what == drop) return Drag::LetGo;
  return {};
}

std::optional<std::string> dropped_words(const SDL_Event& event) {
  const XEvent* native = x11_event(event);
  if (!native || native->type != SelectionNotify) return {};
  const XSelectionEvent& answer = native->xselection;
  const auto atom = [&](const char* name) { return XInternAtom(answer.display, name, 0); };
  if (answer.selection != atom("XdndSelection") || !answer.property) return {};
  const bool is_list = answer.target == atom(ADDRESSES);
  if (!is_list && answer.target != atom(TEXT)) return {};
  const Property dropped = read_property(answer.display, answer.requestor, answer.property, AnyPropertyType);
  if (!dropped.values || dropped.format != 8) return {};
  return words_in_drop({reinterpret_cast<const char*>(dropped.values.get()), dropped.count}, is_list);
}

}
