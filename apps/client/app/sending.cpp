#include "app/sending.h"

#include "backend/commands/requests.h"
#include "backend/link.h"
#include "discord/api/form.h"

namespace app {

using routes::Call;

void send(App& app, const Call& call, std::string key, Tries tries) {
  if (const discord::http::Form* form = call.form.get()) {
    commands::FormFile file{form->file_name, form->file, form->content_type};
    return send_command(app.link(), commands::MultipartUpload{key, call.path, form->fields, std::move(file)});
  }
  commands::HttpRequest request = command_for(call, std::move(key));
  request.tries = tries == Tries::UntilAnswered && call.is_for_now ? Tries::ForNow : tries;
  send_command(app.link(), std::move(request));
}

commands::HttpRequest command_for(const Call& call, std::string key) {
  return {.key = std::move(key),
          .method = call.method,
          .path = call.path,
          .body = call.body ? std::optional(*call.body) : std::nullopt,
          .reason = call.reason,
          .context = call.context,
          .rebase = call.rebase,
          .record = call.record};
}

}
