/*
 * Loads messages ahead for a channel that the store knows and whose type holds messages, once the
 * pointer has come to rest.
 */
#include "ui/sidebar/prefetch.h"

#include "app/navigation.h"
#include "app/pointer_rest.h"
#include "store/channels.h"

namespace ui::sidebar {

void prefetch_on_hover(App& app, discord::model::Snowflake channel) {
  if (!app::comes_to_rest_on(app, toolkit::Id::of("messages", channel))) return;
  const auto* known = store::channel(app.store(), channel);
  if (known && holds_messages(known->type)) app.later([=](App& app) { app::load_messages(app, channel); });
}

}
