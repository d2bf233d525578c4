#include "backend/task_context.h"

#include "backend/events/requests.h"
#include "text/i18n.h"

namespace backend {

void tell_failure(const SessionState& session, const char* english, const base::Error& error) {
  session.events.send(events::ErrorToast{i18n::translate_format(english, {{"e", error.text}})});
}

}
