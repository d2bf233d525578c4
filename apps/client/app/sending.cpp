#include "app/sending.h"

#include "backend/commands/requests.h"
#include "backend/link.h"
#include "discord/api/form.h"
#include "discord/routes/channels.h"
#include "store/channels.h"

namespace app {

using routes::Call;

void send(App& app, const Call& call, std::string key, Tries tries) {
  if (const discord::http::Form* form = call.form.get()) {
    commands::FormFile file{form->file_name, form->file, form->content_type};
    return send_command(app.link(), commands::MultipartUpload{key, call.path, form->fields, std::move(file)});
  }
  commands::HttpRequest request = command_for(call, std::move(key));
  request.tries = tries == Tries::UntilAnswered && call.is_for_now ? Tries::ForNow : tries;
  request.first = first_step(app, call);
  send_command(app.link(), std::move(request));
}

std::shared_ptr<commands::HttpRequest> first_step(App& app, const Call& call) {
  const store::Channel* thread = store::channel(app.store(), call.open_thread.value_or(routes::Snowflake{}));
  const bool is_archived = thread && thread->thread_metadata && thread->thread_metadata->archived;
  if (!call.first && !is_archived) return nullptr;
  auto first =
      std::make_shared<commands::HttpRequest>(command_for(call.first ? *call.first : routes::open_thread(thread->id)));
  first->tries = Tries::UntilAnswered;
  return first;
}

commands::HttpRequest command_for(const Call& call, std::string key) {
  return {.key = std::move(key),
          .method = call.method,
          .path = call.path,
          .body = call.body ? std::optional(*call.body) : std::nullopt,
          .reason = call.reason,
          .context = call.context,
          .rebase = call.rebase,
          .record = call.record,
          .is_leaving = call.is_leaving};
}

}
