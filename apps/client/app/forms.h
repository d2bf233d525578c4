#pragma once

#include <cassert>
#include <concepts>
#include <functional>
#include <memory>
#include <tuple>
#include <type_traits>
#include <utility>

#include "app/requests.h"
#include "base/opening.h"

// Form recovery. For dialogs and panels that send what was typed or chosen in them. An answer must reach the form that
// asked, not another one of its kind that is open by then. So the state of a form has a member `Opening opening`, which
// also knows whether the form waits for an answer, and all its requests go through one of these functions.
//
// What was typed about a server or a channel is kept when the user loses that place: if they are kicked and let in
// again, the next form about it begins with their words. The same holds if the service ends their login and they sign
// in again. For this the state has a member function `kept`, which returns the fields to keep, as std::tie(name,
// reason), but no password, token or code. A form that only chooses or confirms, or isn't about a place, has none.
// Closing or sending a form drops its words. If they are still being sent when the form is set aside, they are kept
// until the answer, whatever account is in use by then, and come back if it is a refusal.
namespace app {

using base::Opening;

struct About {
  discord::model::Snowflake place;    // a server or a channel
  discord::model::Snowflake thing{};  // a member, a category
  size_t form = 0;                    // tells forms apart that share one state
  bool operator==(const About&) const = default;
};

// Opens `form` as state<Form>(). If the last form of its kind about the same thing was set aside, its words are back.
// Every form that keeps something must be opened by this.
template <class Form> void open_form(App&, const About&, Form form);

// Closes the form, but the next one about the same thing begins with its words: for a long form that Escape closes.
template <class Form> void put_form_away(App&);

void close_gone_forms(App&, toolkit::Context&);  // in every frame, before anything is drawn
void set_forms_aside(App&);                      // as the account is left

// app::request for the form in app.state<Form>(), which can't send anything else until the answer is there. `answered`
// is called as (App&, Form*, ApiResult<T>), with null if that form has been closed or opened anew.
template <class Form, class T, class Callback> void send(App&, const routes::Route<T>&, Callback answered);

// The callback for a form that doesn't use send, but app::create, an upload or a command.
// `find` is called as (App&) and returns a pointer to a form that is kept elsewhere, or null.
template <class Form, class Callback> auto for_form(App&, Callback answered);
template <class Find, class Callback> auto for_form(App&, Find find, Callback answered);

// For what the user picks elsewhere, such as a file or an emoji: `picked` is called as (App&, Form&, what it was) if
// the form that asked is still open.
template <class Form, class Callback> auto while_open(App&, Callback picked);
template <class Find, class Callback> auto while_open(App&, Find find, Callback picked);

using TypedWords = std::shared_ptr<const void>;
struct OpenForm {
  const char* type = nullptr;
  About about;
  Opening opening;
  std::function<TypedWords(App&)> close{};  // null: nothing was typed, or its user has closed it
};
TypedWords note_form(App&, OpenForm);  // returns the words that the last one left
void set_form_aside(App&, const char* type);
bool is_noted(App&, const char* type);

template <class... Field> std::tuple<Field...> copies(const std::tuple<Field&...>& fields) {
  return fields;
}

template <class Form>
concept KeepsWords = requires(Form& form) { form.kept(); };

template <class Form> auto kept_by(Form& form) {
  if constexpr (KeepsWords<Form>)
    return form.kept();
  else
    return std::tie();
}

template <class Form> void open_form(App& app, const About& about, Form form) {
  using Words = decltype(copies(form.kept()));
  const auto close = [opening = form.opening, untouched = copies(form.kept())](App& app) -> TypedWords {
    Form& form = app.state<Form>();
    if (form.opening != opening) return nullptr;
    Form closed = std::exchange(form, {});
    return closed.kept() == untouched ? nullptr : std::make_shared<Words>(closed.kept());
  };
  if (const auto typed = note_form(app, {&base::type_key<Form>, about, form.opening, close}))
    form.kept() = *static_cast<const Words*>(typed.get());
  app.state<Form>() = std::move(form);
}

template <class Form> void put_form_away(App& app) {
  set_form_aside(app, &base::type_key<Form>);
  app.state<Form>() = {};
}

template <class Form> Form* form_state(App& app) {
  return &app.state<Form>();
}

// Some answers can't be a refusal.
template <class... Answer> bool is_taken(const Answer&... answer) {
  return (... && [&] {
    if constexpr (std::constructible_from<bool, const Answer&>) return bool(answer);
    return true;
  }());
}

// Both halves of a Callback, of any type.
template <class Function> struct FormAnswer : Function {
  Afterwards afterwards;
};
template <class Function> FormAnswer(Function, Afterwards) -> FormAnswer<Function>;
Afterwards answer_words(const Opening& sent, const char* failure = CHANGE_FAILURE);

template <class Find, class Callback> auto for_form(App& app, Find find, Callback answered) {
  using Form = std::invoke_result_t<Find, App&>;
  const Opening asked = find(app)->opening;
  asked.set_sending(true);
  const auto hear = [asked, find, answered = std::move(answered)]<class... Answer>(App& app, Answer&&... answer)
    requires std::invocable<const Callback&, App&, Form, Answer...>
  {
    asked.set_sending(false);
    const Form form = find(app);
    const bool is_open = form && form->opening == asked;
    asked.set_arrived(!is_open && is_taken(answer...));
    answered(app, is_open ? form : nullptr, std::forward<Answer>(answer)...);
  };
  return FormAnswer{hear, answer_words(asked)};
}

template <class Form, class Callback> auto for_form(App& app, Callback answered) {
  assert(!KeepsWords<Form> || is_noted(app, &base::type_key<Form>));  // open_form wasn't used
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
