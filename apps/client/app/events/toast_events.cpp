#include "app/events/toast_events.h"

#include "app/toasts.h"
#include "text/format/durations.h"

namespace app {

void error_toast(App& app, const events::ErrorToast& event) {
  toast_error(app, event.text);
}

void long_wait(App& app, const events::LongWait& event) {
  toast(app, i18n::translate_format("You're being rate limited. This will take another {time}.",
                                    {{"time", format::duration(event.time.count())}}));
}

}
