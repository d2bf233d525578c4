#include "app/app.h"

#include <utility>
#include <vector>

#include "app/frame.h"
#include "backend/link.h"
#include "store/store.h"
#include "toolkit/context.h"

namespace app {
namespace {

struct Slot {
  Lives lives;
  std::shared_ptr<void> value;
};

}

struct Core {
  toolkit::Context ctx;
  std::unique_ptr<backend::Link> link;
  store::Store store;
  std::unordered_map<const char*, Slot> states;
  std::vector<Action> actions;
};

App::App(toolkit::Context& ctx, std::unique_ptr<backend::Link> link)
    : core_(std::make_unique<Core>(ctx, std::move(link))) {}

App::~App() {
  // States may use the link until they are destroyed.
  core_->states.clear();
}

store::Store& App::store() {
  return core_->store;
}

backend::Link& App::link() {
  return *core_->link;
}

toolkit::Context& App::ctx() {
  return core_->ctx;
}

void* App::slot(const char* key, Lives lives, std::shared_ptr<void> (*make)()) {
  const auto found = core_->states.find(key);
  if (found != core_->states.end()) return found->second.value.get();
  // Made before it is stored, since making it may ask for other states.
  std::shared_ptr<void> value = make();
  return core_->states.insert_or_assign(key, Slot{lives, std::move(value)}).first->second.value.get();
}

void App::end(Lives lives) {
  std::vector<std::shared_ptr<void>> ended;
  std::erase_if(core_->states, [&](auto& entry) {
    if (entry.second.lives > lives) return false;
    ended.push_back(std::move(entry.second.value));
    return true;
  });
}

void App::later(Action action) {
  core_->actions.push_back(std::move(action));
  core_->ctx.request_redraw();
}

void finish_pass(App& app, toolkit::Context&) {
  // What an action queues waits for the next pass, so that two of them can't keep each other going.
  for (const Action& action : std::exchange(app.core_->actions, {})) action(app);
}

}
