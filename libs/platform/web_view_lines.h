#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <variant>

#include "platform/web_view.h"

// What the client and the web view's helper tell each other: a line of JSON each, over the helper's standard input,
// which is a socket. The settings come first, so no secret of theirs stands on a command line.
namespace platform::web_lines {

struct Hide {};
struct ReleaseKeyboard {};
using Order = std::variant<WebSettings, WebPage, WebPlace, Hide, ReleaseKeyboard>;

std::string line_of(const Order&);
std::string line_of(const WebEvent&);
std::optional<Order> read_order(std::string_view line);
std::optional<WebEvent> read_event(std::string_view line);

// Waits for a whole line; `pending` keeps what came after it. None: the other side has gone, or never ends its line.
std::optional<std::string> next_line(int socket, std::string& pending);

}
