#include "testing/heard.h"

#include "shellglue/accessible_tree.h"
#include "toolkit/widget_details.h"

namespace testing {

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

}
