#include "testing/heard.h"

#include <algorithm>
#include <optional>
#include <set>
#include <tuple>

#include <fmt/format.h>

#include "shellglue/accessible_tree.h"
#include "toolkit/widget_details.h"

namespace testing {
namespace {

// A window may have two of these controls, since both do the same.
constexpr std::string_view OFTEN_TWICE[] = {"Close", "Message", "More", "View Full Profile", "Add Reaction"};

}

void listen(SignedIn& client) {
  toolkit::set_listener(client.screen.ctx(), true);
  client.settle();
}

screen_reader::Tree heard_window(SignedIn& client) {
  const toolkit::PlatformOutput output{.widgets = client.screen.widgets()};
  return shellglue::accessible_tree(client.screen.ctx(), output, {.title = "TalVerno"});
}

std::string heard(SignedIn& client) {
  std::string all;
  for (const screen_reader::Node& node : heard_window(client).nodes) {
    all += node.name;
    if (!node.description.empty()) all += " | " + node.description;
    all += '\n';
  }
  return all;
}

std::string alike_controls(SignedIn& client) {
  using screen_reader::Node, screen_reader::Role;
  const auto nodes = heard_window(client).nodes;
  // Buttons in different messages or parts of the window may have the same name: those are read out before their
  // buttons.
  std::set<std::tuple<uint32_t, Role, std::string, std::string, std::optional<bool>>> known;
  std::string faults;
  for (const Node& node : nodes) {
    const bool does_the_same = node.role == Role::Link || node.role == Role::Image;  // if they have the same name
    if (!node.is_clickable || !node.is_enabled || does_the_same || std::ranges::count(OFTEN_TWICE, node.name)) continue;
    if (!known.emplace(node.parent, node.role, node.name, node.description, node.is_expanded).second)
      faults += fmt::format("\n\"{}\" ({}) in \"{}\"", node.name, node.description, nodes[node.parent].name);
  }
  return faults;
}

}
