#include "platform/input_method.h"

#include <atomic>
#include <chrono>
#include <cstdlib>
#include <deque>
#include <map>
#include <mutex>
#include <string_view>
#include <utility>

#include <fmt/format.h>

#include "base/log.h"
#include "platform/portal.h"

namespace input_method {
namespace {

constexpr char FCITX[] = "org.freedesktop.portal.Fcitx";
constexpr char NAME[] = "org.freedesktop.portal.IBus", PATH[] = "/org/freedesktop/IBus",
               PORTAL[] = "org.freedesktop.IBus.Portal", CONTEXT[] = "org.freedesktop.IBus.InputContext";
constexpr uint32_t RELEASED = 1u << 30;
constexpr uint32_t X11_ADDS = 8;  // to the kernel's key codes
constexpr uint32_t SHOWS_COMPOSED_TEXT = 1, TELLS_FOCUS = 8;
constexpr std::chrono::seconds LONGEST_THOUGHT{3};  // after that, keys write without the input method

using Attributes = std::map<std::string, sdbus::Variant>;

// IBus sends a text with underlines and colours. A part with a background colour is the one being converted.
Composed read_text(const sdbus::Variant& text) try {
  constexpr uint32_t BACKGROUND = 3;
  using Looks = sdbus::Struct<std::string, Attributes, std::vector<sdbus::Variant>>;
  using Look = sdbus::Struct<std::string, Attributes, uint32_t, uint32_t, uint32_t, uint32_t>;
  const auto record = text.get<sdbus::Struct<std::string, Attributes, std::string, sdbus::Variant>>();
  Composed composed{.text = record.get<2>()};
  const sdbus::Variant& looks = record.get<3>();
  if (!looks.containsValueOfType<Looks>()) return composed;
  for (const sdbus::Variant& each : looks.get<Looks>().get<2>()) {
    const auto look = each.get<Look>();
    if (look.get<2>() != BACKGROUND) continue;
    composed.chosen_begin = look.get<4>();
    composed.chosen_end = look.get<5>();
  }
  return composed;
} catch (const sdbus::Error& error) {
  log::warn("platform", "input method: a text that isn't one: {}", error.getMessage());
  return {};
}

bool is_on_bus(const char* name) try {
  constexpr char BUS[] = "org.freedesktop.DBus", BUS_PATH[] = "/org/freedesktop/DBus";
  const auto connection = sdbus::createSessionBusConnection();
  const auto bus = sdbus::createProxy(*connection, bus::Name(BUS), sdbus::ObjectPath(BUS_PATH));
  bool has_owner = false;
  bus->callMethod("NameHasOwner")
      .onInterface(BUS)
      .withTimeout(std::chrono::seconds(1))
      .withArguments(std::string(name))
      .storeResultsTo(has_owner);
  return has_owner;
} catch (const sdbus::Error&) {
  return false;
}

}

// The bus runs callbacks under a lock that every call needs. So don't call the bus while holding `mutex`.
struct Conversation {
  std::function<void()> heard;
  std::optional<portal::Bus> bus;
  std::unique_ptr<sdbus::IProxy> daemon;
  sdbus::Slot owner_changes;
  std::mutex mutex;
  std::vector<std::shared_ptr<sdbus::IProxy>> contexts;  // the last one counts; a callback can't destroy its own
  // The first key is with the input method, since several at once would get out of order. None: the composition is to
  // be dropped.
  std::deque<std::optional<Key>> offered;
  bool is_focused = false, is_lost = true;
  std::atomic<bool> is_connecting = false;
  std::vector<Event> events;

  // The bus goes on with callbacks until all its listeners are destroyed.
  ~Conversation() {
    owner_changes.reset();
    daemon.reset();
    std::vector<std::shared_ptr<sdbus::IProxy>> last;
    const std::lock_guard lock(mutex);
    is_lost = true;
    last.swap(contexts);
  }

  void tell(Event event) {
    {
      const std::lock_guard lock(mutex);
      events.push_back(std::move(event));
    }
    heard();
  }

  // The daemon may be started after us, or be restarted.
  void follow_daemon() {
    owner_changes = bus::match(
        **bus, fmt::format("type='signal',sender='org.freedesktop.DBus',member='NameOwnerChanged',arg0='{}'", NAME),
        [this](auto&& change) {
          std::string name, old_owner, new_owner;
          change >> name >> old_owner >> new_owner;
          if (!old_owner.empty()) forget_context();
          if (!new_owner.empty()) connect();
        });
  }

  void connect() try {
    if (is_connecting.exchange(true)) return;
    daemon->callMethodAsync("CreateInputContext")
        .onInterface(PORTAL)
        .withArguments("TalVerno")
        .uponReplyInvoke([this](bus::Failure error, const sdbus::ObjectPath& path) {
          is_connecting = false;
          if (error) return log::info("platform", "no input method: {}", error->getMessage());
          open(path);
        });
  } catch (const sdbus::Error& error) {
    is_connecting = false;
    log::info("platform", "no input method: {}", error.getMessage());
  }

  void open(const sdbus::ObjectPath& path) try {
    const std::shared_ptr<sdbus::IProxy> context = sdbus::createProxy(**bus, bus::Name(NAME), path);
    const auto tell = [this, self = context.get()](Event event) {
      if (this->context().get() == self && !is_dropping()) this->tell(std::move(event));
    };
    context->uponSignal("CommitText").onInterface(CONTEXT).call([tell](const sdbus::Variant& text) {
      tell(Written{read_text(text).text});
    });
    context->uponSignal("UpdatePreeditText")
        .onInterface(CONTEXT)
        .call([tell](const sdbus::Variant& text, uint32_t cursor, bool is_visible) {
          Composed composed = is_visible ? read_text(text) : Composed();
          composed.cursor = cursor;
          tell(std::move(composed));
        });
    context->uponSignal("HidePreeditText").onInterface(CONTEXT).call([tell] { tell(Composed{}); });
    context->uponSignal("ForwardKeyEvent")
        .onInterface(CONTEXT)
        .call([tell](uint32_t keysym, uint32_t code, uint32_t modifiers) {
          tell(Key{keysym, code, modifiers & ~RELEASED, !(modifiers & RELEASED)});
        });
    bus::listen(*context);
    call(*context, "SetCapabilities", SHOWS_COMPOSED_TEXT | TELLS_FOCUS);
    {
      const std::lock_guard lock(mutex);
      contexts.push_back(context);
      is_lost = false;
      if (!is_focused) return;
    }
    call(*context, "FocusIn");
  } catch (const sdbus::Error& error) {
    log::info("platform", "no input method: {}", error.getMessage());
  }

  // Some methods write what they had composed when they are reset. All of it has arrived once they have seen another
  // key, even one that doesn't exist.
  void send(const std::optional<Key>& offer) try {
    constexpr Key NO_KEY{.keysym = 0xFFFFFF, .code = X11_ADDS, .pressed = false};
    const std::shared_ptr<sdbus::IProxy> context = this->context();
    if (!context) return;  // it was lost meanwhile, and all waiting keys with it
    if (!offer) call(*context, "Reset");
    const Key key = offer.value_or(NO_KEY);
    context->callMethodAsync("ProcessKeyEvent")
        .onInterface(CONTEXT)
        .withTimeout(LONGEST_THOUGHT)
        .withArguments(key.keysym, key.code - X11_ADDS, key.modifiers | (key.pressed ? 0 : RELEASED))
        .uponReplyInvoke([this, asked = context.get()](bus::Failure error, bool is_taken) {
          if (this->context().get() == asked) error ? lose() : await_texts(*asked, is_taken);
        });
  } catch (const sdbus::Error&) {
    lose();
  }

  // fcitx first answers, and writes right after that. So once another question is answered, everything it wrote has
  // arrived.
  void await_texts(sdbus::IProxy& asked, bool is_taken) try {
    asked.callMethodAsync("Ping")
        .onInterface("org.freedesktop.DBus.Peer")
        .withTimeout(LONGEST_THOUGHT)
        .uponReplyInvoke([this, &asked, is_taken](bus::Failure) {
          if (context().get() == &asked) go_on(is_taken);
        });
  } catch (const sdbus::Error&) {
    lose();
  }

  void go_on(bool is_taken) {
    bool goes_on = false;
    std::optional<Key> next;
    {
      const std::lock_guard lock(mutex);
      if (offered.front()) events.push_back(Answer{is_taken});
      offered.pop_front();
      goes_on = !offered.empty();
      if (goes_on) next = offered.front();
    }
    heard();
    if (goes_on) send(next);
  }

  // The daemon has ended, or takes too long.
  void lose() {
    forget_context();
    connect();
  }

  void forget_context() {
    tell(Composed{});
    {
      const std::lock_guard lock(mutex);
      is_lost = true;
      for (const auto& offer : std::exchange(offered, {}))
        if (offer) events.push_back(Answer{false});
    }
    heard();
  }

  bool offer(const std::optional<Key>& key) {
    {
      const std::lock_guard lock(mutex);
      if (is_lost) return false;
      offered.push_back(key);
      if (offered.size() > 1) return true;
    }
    send(key);
    return true;
  }

  bool is_dropping() {
    const std::lock_guard lock(mutex);
    return !offered.empty() && !offered.front();
  }

  std::shared_ptr<sdbus::IProxy> context() {
    const std::lock_guard lock(mutex);
    return is_lost ? nullptr : contexts.back();
  }

  template <class... Arguments>
  static void call(sdbus::IProxy& context, const char* method, const Arguments&... arguments) try {
    context.callMethodAsync(method).onInterface(CONTEXT).withArguments(arguments...).uponReplyInvoke([](bus::Failure) {
    });
  } catch (const sdbus::Error&) {
    // The next key will show whether it is lost.
  }
};

// From version 5 on, fcitx also answers under the names of IBus. It may be started after us. An older one that runs is
// left to SDL.
Daemon spoken_to() {
  static const Daemon daemon = [] {
    const char* const modifiers = std::getenv("XMODIFIERS");
    const std::string_view chosen = modifiers ? modifiers : "";
    if (chosen.contains("@im=ibus")) return Daemon::Ibus;
    const bool is_fcitx = chosen.contains("@im=fcitx") && (is_on_bus(NAME) || !is_on_bus(FCITX));
    return is_fcitx ? Daemon::Fcitx : Daemon::None;
  }();
  return daemon;
}

Client::Client(std::function<void()> heard) : conversation_(std::make_unique<Conversation>()) {
  conversation_->heard = std::move(heard);
  try {
    conversation_->bus.emplace();
    conversation_->daemon = sdbus::createProxy(**conversation_->bus, bus::Name(NAME), sdbus::ObjectPath(PATH));
    conversation_->follow_daemon();
    conversation_->connect();
  } catch (const sdbus::Error& error) {
    log::info("platform", "no input method: {}", error.getMessage());
  }
}

Client::~Client() = default;

bool Client::offer(const Key& key) {
  return conversation_->offer(key);
}

void Client::drop_composition() {
  conversation_->offer({});
}

void Client::focus(bool is_focused) {
  {
    const std::lock_guard lock(conversation_->mutex);
    conversation_->is_focused = is_focused;
  }
  if (const auto context = conversation_->context())
    Conversation::call(*context, is_focused ? "FocusIn" : "FocusOut");
  else if (is_focused && conversation_->daemon)
    conversation_->connect();
}

void Client::show_candidates_at(int x, int y, int width, int height) {
  if (const auto context = conversation_->context())
    Conversation::call(*context, "SetCursorLocation", x, y, width, height);
}

std::vector<Event> Client::take_events() {
  const std::lock_guard lock(conversation_->mutex);
  return std::exchange(conversation_->events, {});
}

}
