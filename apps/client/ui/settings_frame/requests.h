#pragma once

#include "app/forms.h"
#include "app/pages.h"
#include "ui/settings_frame/page.h"

// Requests that belong to the open settings window.
namespace ui::settings_frame {

// Like app::load, but loads again whenever somebody else may have changed the data: each time the page is opened, after
// a refusal, and when the gateway reports a change of the server.
template <class T> app::Loaded<T> load(App&, const routes::Route<T>&);
uint64_t note_load(App&, const routes::Call&);  // the version that a page passes to app::load to get the same behaviour
void server_changed(App&, Snowflake guild);     // called for events of the gateway
void session_began(App&);                       // the gateway doesn't report what changed before its session

// If the request is refused, a toast shows `failure` with the error in its "{e}". An app::Refused in place of `failure`
// handles the refusal itself. `succeeded` is called as (App&, T, AsOf), and may leave out all but the first. If the
// window has closed meanwhile, both still get its target() and state(), and may send further requests, so that a save
// doesn't end halfway.
template <class T, class Failure, class Succeeded> void send(App&, const routes::Route<T>&, Failure failure,
                                                             Succeeded succeeded);

// Like `send`, for a dialog or another form of a page whose state is state<Form>(app): see app/forms.h. The form closes
// if its kept() is still what was sent. `succeeded` gets a Form* after the App: the form if its user has changed it
// meanwhile, otherwise null.
template <class Form, class T, class Succeeded>
void send_form(App&, const routes::Route<T>&, const char* failure, Succeeded succeeded);
template <class Form, class Callback> auto while_open(App&, Callback picked);  // for something picked elsewhere

// For a save whose `succeeded` sends more requests. If a reload ends the save halfway, a toast shows `failure`.
app::Afterwards rest_is_lost(const char* failure);

bool is_sending(App&, const routes::Call&);  // a request with that method, path and record

Opening opening(App&);  // of the window
void send_any(App&, const routes::Call&, const char* failure, app::Callback<void*> succeeded);
void send_any(App&, const routes::Call&, app::Refused, app::Callback<void*> succeeded);

template <class T> app::Loaded<T> load(App& app, const routes::Route<T>& route) {
  return app::load(app, route, note_load(app, route));
}

template <class T, class Failure, class Succeeded>
void send(App& app, const routes::Route<T>& route, Failure failure, Succeeded succeeded) {
  if constexpr (std::constructible_from<app::Callback<>, Succeeded>) {
    const app::Callback<> told(std::move(succeeded));
    send_any(app, route, failure, {[told](App& app, void*, AsOf as_of) { told(app, as_of); }, told.afterwards});
  } else {
    const app::Callback<T> told(std::move(succeeded));
    const auto read = [told](App& app, void* answer, AsOf as_of) {
      told(app, std::move(*static_cast<T*>(answer)), as_of);
    };
    send_any(app, route, failure, {read, told.afterwards});
  }
}

template <class Form> Form* form_of_page(App& app) {
  return &state<Form>(app);
}

template <class Form, class T, class Succeeded>
void send_form(App& app, const routes::Route<T>& route, const char* failure, Succeeded succeeded) {
  const Opening asked = state<Form>(app).opening;
  if (asked.is_sending()) return;
  asked.set_sending(true);
  const auto form =
      std::static_pointer_cast<Form>(state_slot(app, &base::type_key<Form>));  // the form may outlive its window
  const auto close = [=, sent = app::copies(app::kept_by(*form))]() -> Form* {
    asked.set_sending(false);
    if (form->opening != asked) return nullptr;
    if (app::kept_by(*form) != sent) return form.get();
    *form = {};
    return nullptr;
  };
  const auto refused = [=](App& app, const app::ApiError& error) {
    asked.set_sending(false);
    app::toast_failure(app, failure, error);
  };
  const auto taken = [=]<class... Answer>(App& app, Answer&&... answer)
    requires std::invocable<const Succeeded&, App&, Form*, Answer...>
  { succeeded(app, close(), std::forward<Answer>(answer)...); };
  const auto afterwards = [=](App& app, const auto&, const app::ApiError* refusal) {
    refusal ? refused(app, *refusal) : void(close());
  };
  send(app, route, refused, app::FormAnswer{taken, afterwards});
}

template <class Form, class Callback> auto while_open(App& app, Callback picked) {
  return app::while_open(app, form_of_page<Form>, std::move(picked));
}

}
