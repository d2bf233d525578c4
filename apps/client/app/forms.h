#pragma once

#include <concepts>
#include <type_traits>
#include <utility>

#include "app/requests.h"
#include "base/opening.h"

// Dialogs and panels that send what was typed or chosen in them. An answer belongs to the sending that asked, not to
// whatever form of that kind stands open by then. So the state of a form has a member `Opening opening`, which also
// knows whether it waits, and whatever it asks for goes through one of these.
namespace app {

using base::Opening;

// app::request from the form that is app.state<Form>(), which waits meanwhile and sends nothing else. `answered` is
// called as (App&, Form*, ApiResult<T>): null when the form that asked has been closed, or opened anew.
template <class Form, class T, class Callback> void send(App&, const routes::Route<T>&, Callback answered);

// The same for another way to ask, such as app::create, an upload or a command: makes the callback that it takes.
// `find` is called as (App&) and points to a form that lives elsewhere, or to none.
template <class Form, class Callback> auto for_form(App&, Callback answered);
template <class Find, class Callback> auto for_form(App&, Find find, Callback answered);

// For what the user picks elsewhere, such as a file or an emoji: `picked` is called as (App&, Form&, what it was) if
// the form that asked is still open.
template <class Form, class Callback> auto while_open(App&, Callback picked);
template <class Find, class Callback> auto while_open(App&, Find find, Callback picked);

template <class Form> Form* form_state(App& app) {
  return &app.state<Form>();
}

template <class Find, class Callback> auto for_form(App& app, Find find, Callback answered) {
  using Form = std::invoke_result_t<Find, App&>;
  const Opening asked = find(app)->opening;
  asked.set_sending(true);
  return [asked, find, answered = std::move(answered)]<class... Answer>(App& app, Answer&&... answer)
    requires std::invocable<const Callback&, App&, Form, Answer...>
  {
    asked.set_sending(false);
    const Form form = find(app);
    answered(app, form && form->opening == asked ? form : nullptr, std::forward<Answer>(answer)...);
  };
}

template <class Form, class Callback> auto for_form(App& app, Callback answered) {
  return for_form(app, form_state<Form>, std::move(answered));
}

template <class Form, class T, class Callback>
void send(App& app, const routes::Route<T>& route, Callback answered) {
  if (!app.state<Form>().opening.is_sending()) request(app, route, for_form<Form>(app, std::move(answered)));
}

template <class Find, class Callback> auto while_open(App& app, Find find, Callback picked) {
  return [asked = find(app)->opening, find, picked = std::move(picked)](App& app, const auto& what) {
    if (auto* form = find(app); form && form->opening == asked) picked(app, *form, what);
  };
}

template <class Form, class Callback> auto while_open(App& app, Callback picked) {
  return while_open(app, form_state<Form>, std::move(picked));
}

}

namespace ui {
using app::Opening;
}
