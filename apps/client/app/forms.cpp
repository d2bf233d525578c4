#include "app/forms.h"

#include <algorithm>
#include <vector>

#include "app/account/login_state.h"
#include "store/channels.h"
#include "store/guilds.h"

namespace app {
namespace {

struct LeftWords {
  const char* type;
  About about;
  Opening opening;  // knows whether they are still being sent
  TypedWords typed;
};

struct OpenForms {
  std::vector<OpenForm> all;  // one of each type; some may have been closed since
};

struct LeftForms {
  std::vector<LeftWords> all;
};

template <class Condition> void set_aside(App& app, Condition goes) {
  std::erase_if(app.state<OpenForms>().all, [&](const OpenForm& form) {
    if (!goes(form)) return false;
    if (TypedWords typed = form.close(app))
      login_state<LeftForms>(app).all.emplace_back(form.type, form.about, form.opening, std::move(typed));
    return true;
  });
}

}

TypedWords note_form(App& app, OpenForm form) {
  set_form_aside(app, form.type);  // one that is still open was neither closed nor sent
  auto& left = login_state<LeftForms>(app).all;
  std::erase_if(left, [](const LeftWords& one) { return one.opening.has_arrived(); });
  const auto is_wanted = [&](const LeftWords& one) {
    return one.type == form.type && one.about == form.about && !one.opening.is_sending();
  };
  const auto found = std::ranges::find_if(left, is_wanted);
  const TypedWords typed = found == left.end() ? nullptr : found->typed;
  if (typed) left.erase(found);
  app.state<OpenForms>().all.push_back(std::move(form));
  return typed;
}

void set_form_aside(App& app, const char* type) {
  set_aside(app, [&](const OpenForm& form) { return form.type == type; });
}

Afterwards answer_words(const Opening& sent, const char* failure) {
  return [=](App& app, const AccountId&, const ApiError* refusal) {
    sent.set_sending(false);
    sent.set_arrived(!refusal);
    if (refusal) toast_failure(app, failure, *refusal);
  };
}

bool is_noted(App& app, const char* type) {
  const auto& open = app.state<OpenForms>().all;
  return std::ranges::find(open, type, &OpenForm::type) != open.end();
}

void close_gone_forms(App& app, toolkit::Context&) {
  set_aside(app, [&](const OpenForm& form) {
    return !store::guild(app.store(), form.about.place) && !store::channel(app.store(), form.about.place);
  });
}

void set_forms_aside(App& app) {
  set_aside(app, [](const OpenForm&) { return true; });
}

}
