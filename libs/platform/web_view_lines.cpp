#include "platform/web_view_lines.h"

#include <cerrno>

#include <unistd.h>

#include "base/json/parse.h"
#include "base/json/value.h"

namespace platform::web_lines {
namespace {

using json::object, json::Value;

Value written(const PixelBox& box) {
  return object({{"x", box.x}, {"y", box.y}, {"width", box.width}, {"height", box.height}});
}

Value written(const WebPage& page) {
  return object({{"order", "load"},
                 {"address", page.address},
                 {"html", page.html},
                 {"background", page.background},
                 {"frame", page.frame}});
}

Value written(const WebSettings& settings) {
  return object({{"order", "open"},
                 {"parent", settings.parent},
                 {"page", written(settings.page)},
                 {"origins", settings.origins},
                 {"script", settings.script},
                 {"user_agent", settings.user_agent},
                 {"data_folder", settings.data_folder},
                 {"takes_keyboard", settings.takes_keyboard}});
}

Value written(const WebPlace& place) {
  Value covers = json::list();
  for (const PixelBox& cover : place.covers) covers.push(written(cover));
  return object({{"order", "place"},
                 {"box", written(place.box)},
                 {"visible", written(place.visible)},
                 {"scale", place.scale},
                 {"covers", std::move(covers)}});
}

Value written(Hide) {
  return object({{"order", "hide"}});
}

Value written(ReleaseKeyboard) {
  return object({{"order", "release"}});
}

PixelBox box_in(const Value& box) {
  const auto pixels = [&](std::string_view key) { return int(box[key].number().value_or(0)); };
  return {pixels("x"), pixels("y"), pixels("width"), pixels("height")};
}

WebPage page_in(const Value& page) {
  return {std::string(page["address"].text()), std::string(page["html"].text()),
          uint32_t(page["background"].integer().value_or(0)), std::string(page["frame"].text())};
}

WebPlace place_in(const Value& order) {
  WebPlace place{box_in(order["box"]), box_in(order["visible"]), float(order["scale"].number().value_or(1))};
  for (const Value& cover : order["covers"].items()) place.covers.push_back(box_in(cover));
  return place;
}

WebSettings settings_in(const Value& order) {
  WebSettings settings{.parent = order["parent"].integer().value_or(0),
                       .page = page_in(order["page"]),
                       .script = std::string(order["script"].text()),
                       .user_agent = std::string(order["user_agent"].text()),
                       .data_folder = std::string(order["data_folder"].text()),
                       .takes_keyboard = order["takes_keyboard"].boolean()};
  for (const Value& origin : order["origins"].items()) settings.origins.emplace_back(origin.text());
  return settings;
}

}

std::string line_of(const Order& order) {
  return to_text(std::visit([](const auto& one) { return written(one); }, order)) + '\n';
}

std::string line_of(const WebEvent& event) {
  return to_text(object({{"kind", int(event.kind)},
                         {"address", event.address},
                         {"text", event.text},
                         {"by_click", event.by_click}})) +
         '\n';
}

std::optional<Order> read_order(std::string_view line) {
  const Value order = json::parse(line).value_or(Value());
  const std::string_view name = order["order"].text();
  if (name == "open") return settings_in(order);
  if (name == "load") return page_in(order);
  if (name == "place") return place_in(order);
  if (name == "hide") return Hide{};
  if (name == "release") return ReleaseKeyboard{};
  return {};
}

std::optional<WebEvent> read_event(std::string_view line) {
  const Value event = json::parse(line).value_or(Value());
  const auto kind = event["kind"].integer();
  if (!kind || *kind > WebEvent::Ended) return {};
  return WebEvent{WebEvent::Kind(*kind), std::string(event["address"].text()), std::string(event["text"].text()),
                  event["by_click"].boolean()};
}

std::optional<std::string> next_line(int socket, std::string& pending) {
  constexpr size_t LONGEST = 1 << 20;
  while (!pending.contains('\n')) {
    char bytes[16384];
    const ssize_t count = read(socket, bytes, sizeof bytes);
    if (count < 0 && errno == EINTR) continue;
    if (count <= 0 || pending.size() > LONGEST) return {};
    pending.append(bytes, size_t(count));
  }
  const size_t end = pending.find('\n');
  std::string line = pending.substr(0, end);
  pending.erase(0, end + 1);
  return line;
}

}
