/*
 * Goes through the controls of one layer and unfolds those that can be unfolded. What has opened
 * is found by comparing the ids on screen before and after the click or hover. A select box is
 * closed again with Escape, while a submenu stays open and is searched in the same way through the
 * layer of its new row. A check that doesn't hold throws a runtime_error with the opener's label.
 */
#include "testing/every_list.h"

#include <algorithm>
#include <set>

#include <fmt/format.h>

#include "testing/walk.h"

namespace testing {
namespace {

using toolkit::Id, toolkit::WidgetNode;

std::set<Id> ids_of_controls(SignedIn& client) {
  std::set<Id> ids;
  for (const WidgetNode& control : client.screen.widgets())
    if (control.kind != WidgetNode::Label) ids.insert(control.id);
  return ids;
}

void require(bool holds, const WidgetNode& opener, std::string_view complaint) {
  if (!holds) throw std::runtime_error(fmt::format("the list of \"{}\" {}", opener.label, complaint));
}

// A row of the list that has just opened.
WidgetNode new_row(SignedIn& client, const WidgetNode& opener, const std::set<Id>& before) {
  const auto controls = client.screen.widgets();
  // Searches from the back, so of several new controls this is the last one.
  const auto row = std::find_if(controls.rbegin(), controls.rend(), [&](const WidgetNode& control) {
    return control.kind != WidgetNode::Label && !before.contains(control.id);
  });
  require(row != controls.rend(), opener, "doesn't open");
  toolkit::Context& ctx = client.screen.ctx();
  const auto area = ctx.area_rect(row->layer);
  // A layer without an area passes.
  require(!area || ctx.screen_rect().contains(*area), opener, "is cut off by the window");
  return *row;
}

void open_select_box(SignedIn& client, const WidgetNode& box) {
  hover(client, box);  // scrolling may show new controls, too
  const std::set<Id> before = ids_of_controls(client);
  click(client, box);
  const WidgetNode row = new_row(client, box, before);
  walk(client, "press Escape");
  require(!client.screen.find(row.id), box, "stays open");
  require(client.screen.find(box.id), box, "takes its box along when it closes");
}

void open_submenu(SignedIn& client, const WidgetNode& opener) {
  // Taken before the hover, because the hover itself opens the submenu.
  const std::set<Id> before = ids_of_controls(client);
  hover(client, opener);
  open_every_list(client, new_row(client, opener, before).layer);
}

}

void open_every_list(SignedIn& client, Id layer) {
  for (const WidgetNode& control : client.screen.widgets()) {
    if (control.layer != layer || !control.enabled) continue;
    if (control.kind == WidgetNode::Select) open_select_box(client, control);
    // An opener that is already unfolded has another value and is skipped.
    if (control.value == "collapsed") open_submenu(client, control);
  }
}

}
