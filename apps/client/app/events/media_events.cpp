#include "app/events/media_events.h"

#include "toolkit/context.h"

namespace app {

void bytes_served(App& app, const events::BytesServed& event) {
  app.ctx().put_bytes(event.address, *event.bytes);
}

}
