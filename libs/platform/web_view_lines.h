#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <variant>

#include "platform/web_view.h"

// The messages between the client and the web view's helper: lines of JSON over the helper's standard input, which is a
// socket. The settings are the first message, so that none of their secrets is on a command line.
namespace platform::web_lines {

struct Hide {};
struct ReleaseKeyboard {};
using Order = std::variant<WebSettings, WebPage, WebPlace, Hide, ReleaseKeyboard>;

std::string line_of(const Order&);
std::string line_of(const WebEvent&);
std::optional<Order> read_order(std::string_view line);
std::optional<WebEvent> read_event(std::string_view line);

// Waits for a whole line; `pending` keeps what came after it. None: the other side has ended, or its line is too long.
std::optional<std::string> next_line(int socket, std::string& pending);

}
