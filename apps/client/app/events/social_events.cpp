#include "app/events/social_events.h"

#include "app/messages/removal.h"
#include "app/toasts.h"
#include "store/relationships.h"
#include "text/format/durations.h"

namespace app {

void ignore_changed(App& app, const events::IgnoreChanged& event) {
  if (event.error) {
    const char* text = event.ignored ? "Couldn't ignore them: {e}" : "Couldn't stop ignoring them: {e}";
    return toast_error(app, i18n::translate_format(text, {{"e", *event.error}}));
  }
  store::set_user_ignored(app.store(), event.user, event.ignored);
  toast(app, event.ignored ? "You're ignoring them now." : "You're no longer ignoring them.");
}

void error_toast(App& app, const events::ErrorToast& event) {
  toast_error(app, event.text);
}

void info_toast(App& app, const events::InfoToast& event) {
  toast(app, event.text);
}

void long_wait(App& app, const events::LongWait& event) {
  toast(app, i18n::translate_format("You're being rate limited. This will take another {time}.",
                                    {{"time", format::duration(event.time.count())}}));
}

}
