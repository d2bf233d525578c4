#include "app/mailbox.h"

#include <mutex>
#include <thread>

#include <pthread.h>

#include "toolkit/context.h"

namespace app {
namespace {

struct Mail {
  struct Box {
    std::mutex lock;
    std::vector<Action> waiting;
  };
  std::shared_ptr<Box> box = std::make_shared<Box>();
};

}

Mailbox mailbox(App& app) {
  return [address = std::weak_ptr(app.state<Mail>().box), ctx = app.ctx()](Action action) {
    const auto box = address.lock();
    if (!box) return;
    const std::scoped_lock held(box->lock);
    box->waiting.push_back(std::move(action));
    ctx.request_redraw();
  };
}

void run_in_thread(App& app, const char* name, std::function<void(const Mailbox&)> work) {
  std::thread([name, work = std::move(work), post = mailbox(app)] {
    pthread_setname_np(pthread_self(), name);
    work(post);
  }).detach();
}

void open_mail(App& app, toolkit::Context&) {
  auto& box = *app.state<Mail>().box;
  const std::scoped_lock held(box.lock);
  for (Action& action : std::exchange(box.waiting, {})) app.later(std::move(action));
}

}
