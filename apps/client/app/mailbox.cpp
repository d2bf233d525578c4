#include "app/mailbox.h"

#include <mutex>
#include <thread>

#include <pthread.h>

#include "toolkit/context.h"

namespace app {
namespace {

struct Box {
  std::mutex lock;
  std::vector<Action> waiting;
};

struct Mail {
  std::shared_ptr<Box> box = std::make_shared<Box>();
};

struct MailForAnybody {
  std::shared_ptr<Box> box = std::make_shared<Box>();
  static constexpr auto lives = Lives::Program;
};

Mailbox mailbox_of(App& app, const std::shared_ptr<Box>& box) {
  return [address = std::weak_ptr(box), ctx = app.ctx()](Action action) {
    const auto box = address.lock();
    if (!box) return;
    const std::scoped_lock held(box->lock);
    box->waiting.push_back(std::move(action));
    ctx.request_redraw();
  };
}

void run(const char* name, std::function<void(const Mailbox&)> work, Mailbox post) {
  std::thread([name, work = std::move(work), post = std::move(post)] {
    pthread_setname_np(pthread_self(), name);
    work(post);
  }).detach();
}

}

Mailbox mailbox(App& app) {
  return mailbox_of(app, app.state<Mail>().box);
}

void run_in_thread(App& app, const char* name, std::function<void(const Mailbox&)> work) {
  run(name, std::move(work), mailbox(app));
}

void run_for_anybody(App& app, const char* name, std::function<void(const Mailbox&)> work) {
  run(name, std::move(work), mailbox_of(app, app.state<MailForAnybody>().box));
}

void open_mail(App& app, toolkit::Context&) {
  for (Box* box : {app.state<Mail>().box.get(), app.state<MailForAnybody>().box.get()}) {
    const std::scoped_lock held(box->lock);
    for (Action& action : std::exchange(box->waiting, {})) app.later(std::move(action));
  }
}

}
