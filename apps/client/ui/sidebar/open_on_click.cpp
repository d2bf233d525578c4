/*
 * Turns a row's response into navigation: hovering over a row that is not open may load its
 * messages, and a click opens it. Both are put off through later(), with the id captured by value.
 */
#include "ui/sidebar/open_on_click.h"

#include "app/navigation.h"
#include "app/pointer_rest.h"
#include "store/channels.h"

namespace ui::sidebar {
namespace {

void prefetch(App& app, discord::model::Snowflake channel) {
  if (!app::comes_to_rest_on(app, toolkit::Id::of("messages", channel))) return;
  const auto* known = store::channel(app.store(), channel);
  if (known && holds_messages(known->type)) app.later([=](App& app) { app::load_messages(app, channel); });
}

}

void open_on_click(App& app, const toolkit::Response& row, discord::model::Snowflake channel, bool is_open) {
  if (row.hovered() && !is_open) prefetch(app, channel);
  if (row.clicked()) app.later([=](App& app) { app::open_channel(app, channel); });
}

}
