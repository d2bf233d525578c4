#include "platform/tray/tray.h"

#include <atomic>
#include <mutex>
#include <optional>
#include <thread>
#include <utility>

#include <poll.h>
#include <pthread.h>
#include <sys/eventfd.h>
#include <unistd.h>

#include "base/log.h"
#include "platform/tray/bus_objects.h"

namespace tray {

// The data that the program and the thread exchange.
struct Exchange {
  struct Orders {
    std::optional<Look> look;
    std::optional<Menu> menu;
    std::optional<Notification> notification;
    bool ends_notification = false;  // the last one, not `notification`
  };

  const int bell = eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK);  // wakes the thread
  std::atomic<bool> is_shown = false, is_over = false;

  std::mutex lock;
  Orders orders;
  std::vector<Event> events;
  std::function<void()> wake;

  ~Exchange() { close(bell); }

  void order(auto change) {
    const std::scoped_lock held(lock);
    if (is_over) return;
    change(orders);
    eventfd_write(bell, 1);
  }

  Orders take_orders() {
    const std::scoped_lock held(lock);
    eventfd_t rings = 0;
    eventfd_read(bell, &rings);
    return std::exchange(orders, {});
  }

  void report(Event event) {
    const std::scoped_lock held(lock);
    if (is_over) return;
    events.push_back(event);
    wake();
  }
};

namespace {

void serve(Exchange& exchange, Look look, Menu items) {
  const auto bus = sdbus::createSessionBusConnection();
  const Report report = [&](Event event) { exchange.report(event); };
  MenuObject menu(*bus, std::move(items), report);
  StatusItem item(*bus, std::move(look), report, exchange.is_shown);
  Notifier notifier(*bus, report);
  while (!exchange.is_over) {
    auto orders = exchange.take_orders();
    if (orders.look) item.set(std::move(*orders.look));
    if (orders.menu) menu.set(std::move(*orders.menu));
    if (orders.ends_notification) notifier.end();
    if (orders.notification) notifier.show(std::move(*orders.notification));
    while (bus::process_next(*bus)) {
    }
    const auto wanted = bus->getEventLoopPollData();
    pollfd watched[]{{wanted.fd, wanted.events, 0}, {exchange.bell, POLLIN, 0}};
    if (!exchange.is_over) poll(watched, std::size(watched), wanted.getPollTimeout());
  }
}

void run_thread(std::shared_ptr<Exchange> exchange, Look look, Menu menu) {
  pthread_setname_np(pthread_self(), "talverno-tray");
  try {
    serve(*exchange, std::move(look), std::move(menu));
  } catch (const sdbus::Error& error) {
    log::warn("talverno::tray", "tray: no icon and no notifications: {}", error.getMessage());
  }
  exchange->is_shown = false;
  exchange->is_over = true;
}

}

Tray::Tray(Look look, Menu menu, std::function<void()> wake) : exchange_(std::make_shared<Exchange>()) {
  exchange_->wake = std::move(wake);
  // Never joined: a bus that doesn't answer must not keep the program from ending. The icon disappears with the
  // connection.
  std::thread(run_thread, exchange_, std::move(look), std::move(menu)).detach();
}

Tray::~Tray() {
  const std::scoped_lock held(exchange_->lock);
  exchange_->is_over = true;
  exchange_->wake = {};
  eventfd_write(exchange_->bell, 1);
}

bool Tray::is_shown() const {
  return exchange_->is_shown;
}

void Tray::set_look(Look look) {
  exchange_->order([&](Exchange::Orders& orders) { orders.look = std::move(look); });
}

void Tray::set_menu(Menu menu) {
  exchange_->order([&](Exchange::Orders& orders) { orders.menu = std::move(menu); });
}

void Tray::notify(Notification notification) {
  exchange_->order([&](Exchange::Orders& orders) { orders.notification = std::move(notification); });
}

void Tray::end_notification() {
  exchange_->order([](Exchange::Orders& orders) {
    orders.notification.reset();
    orders.ends_notification = true;
  });
}

std::vector<Event> Tray::take_events() {
  const std::scoped_lock held(exchange_->lock);
  return std::exchange(exchange_->events, {});
}

}
