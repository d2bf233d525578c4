#include <cstdint>
#include <memory>
#include <string_view>

#include <doctest/doctest.h>

#include "platform/capture/testing/x_server.h"
#include "shellglue/x11_drag.h"

// clang-format off: X11's macros take common words, so it comes last
#include <SDL.h>
#include <SDL_syswm.h>
#include <X11/Xatom.h>
// clang-format on

using shellglue::x11::Drag;

namespace {

// Makes SDL's events for the messages that another program sends while it drags something over a window.
struct Dragging {
  Atom atom(const char* name) const { return XInternAtom(display.get(), name, 0); }

  SDL_Event event(int type) {
    message.subsystem = SDL_SYSWM_X11;
    message.msg.x11.event.xany = {.type = type, .display = display.get(), .window = window};
    SDL_Event event{};
    event.syswm = {.type = SDL_SYSWMEVENT, .msg = &message};
    return event;
  }

  std::optional<Drag> enter(const char* first, const char* second) {
    const SDL_Event event = this->event(ClientMessage);
    XClientMessageEvent& native = message.msg.x11.event.xclient;
    native.message_type = atom("XdndEnter");
    native.data.l[2] = long(atom(first));
    native.data.l[3] = long(atom(second));
    return shellglue::x11::drag(event);
  }

  std::optional<std::string> drop(const char* format, std::string_view content) {
    XChangeProperty(display.get(), window, XA_PRIMARY, atom(format), 8, PropModeReplace,
                    reinterpret_cast<const uint8_t*>(content.data()), int(content.size()));
    const SDL_Event event = this->event(SelectionNotify);
    XSelectionEvent& native = message.msg.x11.event.xselection;
    native.requestor = window;
    native.selection = atom("XdndSelection");
    native.target = atom(format);
    native.property = XA_PRIMARY;
    return shellglue::x11::dropped_words(event);
  }

  const capture::testing::XServer screen;
  const std::unique_ptr<Display, int (*)(Display*)> display{XOpenDisplay(nullptr), XCloseDisplay};
  const Window window = XCreateSimpleWindow(display.get(), DefaultRootWindow(display.get()), 0, 0, 1, 1, 0, 0, 0);
  SDL_SysWMmsg message{};
};

}

TEST_CASE_FIXTURE(Dragging,
                  "x11: what is dragged over the window is told apart, and words that are no file come along") {
  CHECK(enter("text/uri-list", "text/x-moz-url") == Drag::FilesOver);  // some file managers offer both
  CHECK(enter("text/html", "text/uri-list") == Drag::WordsOver);
  CHECK(enter("UTF8_STRING", "text/plain") == Drag::WordsOver);
  CHECK_FALSE(enter("application/x-color", "image/png"));

  CHECK(drop("text/uri-list", "#a picture\r\nhttps://example.org/a%20b.png\r\nfile:///tmp/a\r\nhttps://c.org\r\n") ==
        "https://example.org/a%20b.png\nhttps://c.org");
  CHECK(drop("text/plain", "one\r\n\r\ntw\xFF") == "one\n\ntw\uFFFD");
}
