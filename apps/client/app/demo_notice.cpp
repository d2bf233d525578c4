#include "app/demo_notice.h"

#include "app/toasts.h"
#include "backend/events/requests.h"

namespace app {

bool tell_demo_notice(App& app, const base::Error& error) {
  if (error.text != i18n::translate(events::DEMO_CHANGES_NOTHING)) return false;
  toast(app, events::DEMO_CHANGES_NOTHING);
  return true;
}

}
