#include "testing/nameless.h"

#include <map>

#include <fmt/format.h>

#include "toolkit/inside.h"
#include "toolkit/widget_details.h"

namespace testing {
namespace {

using toolkit::Id, toolkit::WidgetNode, toolkit::WidgetRecord;

// The texts inside a control, which help to find its code.
std::string texts_in(SignedIn& client, const toolkit::Rect& rect) {
  std::string texts;
  for (const auto& text : client.screen.texts())
    if (rect.contains(text.rect.center())) texts += " " + text.text;
  return texts;
}

}

std::string nameless_controls(SignedIn& client) {
  constexpr float TITLE_BAR = 32;  // its buttons have their own shortcuts
  std::map<Id, WidgetNode> told;
  for (WidgetNode& widget : client.screen.widgets()) told.insert_or_assign(widget.id, widget);
  std::string faults;
  for (const WidgetRecord& record : state_of(client.screen.ctx()).now.widgets) {
    if (!record.placed || !record.enabled || !record.rect.intersect(record.clip).positive()) continue;
    const auto widget = told.find(record.id);
    const auto complain = [&](std::string_view complaint) {
      faults +=
          fmt::format("\n{} at {:.0f}, {:.0f}, {:.0f} by {:.0f}:{}", complaint, record.rect.min.x, record.rect.min.y,
                      record.rect.width(), record.rect.height(), texts_in(client, record.rect));
    };
    const bool has_name = widget != told.end() && !widget->second.label.empty();
    if (record.sense.focusable && !has_name) complain("a control without a name");
    if (record.sense.focusable || !has_name || record.rect.max.y <= TITLE_BAR) continue;
    // Some lists are walked with the arrow keys of the text field above them.
    const bool is_walked = told.contains(toolkit::choice_id(widget->second.layer));
    if (widget->second.enabled && is_control(widget->second.kind) && !is_walked)
      complain(fmt::format("the keyboard doesn't reach \"{}\"", widget->second.label));
  }
  return faults;
}

}
