#include "app/toasts.h"

#include "toolkit/context.h"

namespace app {
namespace {

void push(App& app, i18n::Caption text, bool error) {
  app.state<Toasts>().list.push_back({std::move(text), std::chrono::steady_clock::now(), error});
  app.ctx().request_redraw();
}

}

void toast(App& app, i18n::Caption text) {
  push(app, std::move(text), false);
}

void toast_error(App& app, i18n::Caption text) {
  push(app, std::move(text), true);
}

}
