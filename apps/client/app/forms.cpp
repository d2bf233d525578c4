#include "app/forms.h"

#include <algorithm>
#include <vector>

#include "store/channels.h"
#include "store/guilds.h"

namespace app {
namespace {

struct LeftWords {
  const char* type;
  About about;
  TypedWords typed;
};

struct Forms {
  std::vector<OpenForm> open;  // or closed by their users since; one of each type
  std::vector<LeftWords> left;
};

bool is_there(const store::Store& store, const About& about) {
  return store::guild(store, about.place) || store::channel(store, about.place);
}

}

TypedWords note_form(App& app, OpenForm form) {
  auto& [open, left] = app.state<Forms>();
  const auto is_same = [&](const LeftWords& one) { return one.type == form.type && one.about == form.about; };
  const auto found = std::ranges::find_if(left, is_same);
  const TypedWords typed = found == left.end() ? nullptr : found->typed;
  if (typed) left.erase(found);
  std::erase_if(open, [&](const OpenForm& one) { return one.type == form.type; });
  open.push_back(std::move(form));
  return typed;
}

bool is_noted(App& app, const char* type) {
  const auto& open = app.state<Forms>().open;
  return std::ranges::find(open, type, &OpenForm::type) != open.end();
}

void close_gone_forms(App& app, toolkit::Context&) {
  auto& [open, left] = app.state<Forms>();
  std::erase_if(open, [&](const OpenForm& form) {
    if (is_there(app.store(), form.about)) return false;
    if (TypedWords typed = form.close(app)) left.emplace_back(form.type, form.about, std::move(typed));
    return true;
  });
}

}
