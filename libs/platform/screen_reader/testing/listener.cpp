/*
 * Plays a screen reader's side of the accessibility protocol over two private message buses. The
 * constructor starts the first bus, points the process's session address at it and answers there
 * whether anybody listens. listen() starts the second bus and announces the change; a program then
 * fetches the address, connects and calls Embed, which records its bus name. Only after that can
 * the methods that query the program reach it. Its signals arrive on the registry's event loop
 * thread and pile up until take_events() drains them.
 */
#include "platform/screen_reader/testing/listener.h"

#include <algorithm>
#include <cstdlib>
#include <mutex>
#include <stdexcept>
#include <thread>

#include <fmt/format.h>

#include "platform/bus.h"
#include "platform/capture/testing/daemon.h"

namespace screen_reader::testing {
namespace {

constexpr char DAEMON[] = "dbus-daemon --session --nofork --print-address";
constexpr char A11Y_BUS[] = "org.a11y.Bus", STATUS[] = "org.a11y.Status", REGISTRY[] = "org.a11y.atspi.Registry";
constexpr char KEYBOARD[] = "/org/a11y/atspi/registry/deviceeventcontroller";
constexpr char ROOT[] = "/org/a11y/atspi/accessible/root", TEXT[] = "org.a11y.atspi.Text";

using Key = sdbus::Struct<uint32_t, int32_t, int32_t, int32_t, int32_t, std::string, bool>;
using Reference = sdbus::Struct<std::string, sdbus::ObjectPath>;
using Item = sdbus::Struct<Reference, Reference, Reference, int32_t, int32_t, std::vector<std::string>, std::string,
                           uint32_t, std::string, std::vector<uint32_t>>;

}

struct Event {
  std::string what, path;
};

// The readers' bus with its registry.
struct Readers {
  // The order of the members matters: the address is the first line the daemon prints, both
  // connections need the address, and destruction in reverse order stops the daemon last.
  capture::testing::Daemon daemon{DAEMON};
  const std::string address = daemon.read_line();
  // registry runs the event loop that serves the handlers, while caller carries the blocking calls
  // made from the test's thread.
  std::unique_ptr<sdbus::IConnection> registry = sdbus::createSessionBusConnectionWithAddress(address),
                                      caller = sdbus::createSessionBusConnectionWithAddress(address);
  std::unique_ptr<sdbus::IObject> socket = sdbus::createObject(*registry, sdbus::ObjectPath(ROOT)),
                                  keyboard = sdbus::createObject(*registry, sdbus::ObjectPath(KEYBOARD));
  // Atomic because the test's thread sets it while the event loop's thread reads it.
  std::atomic<bool> takes_keys = false;

  // Guards program and events, which handlers write on the event loop's thread and the Listener's
  // methods use on another.
  std::mutex lock;
  std::string program;  // its name on the bus
  std::vector<Event> events;
  sdbus::Slot heard, heard_defunct;

  Readers() {
    bus::Interface offer(*socket, "org.a11y.atspi.Socket");
    // The handshake: the first field of the plug is the program's bus name, and the answer is the
    // registry's own name with its root object. A later Embed overwrites the name.
    offer.method("Embed", [this](Reference plug) {
      const std::scoped_lock held(lock);
      program = plug.get<0>();
      return Reference(std::string(registry->getUniqueName()), sdbus::ObjectPath(ROOT));
    });
    offer.publish();
    bus::Interface keys(*keyboard, "org.a11y.atspi.DeviceEventController");
    keys.method("NotifyListenersSync", [this](Key) { return takes_keys.load(); });
    keys.publish();
    // Handlers and matches are in place before the name is requested and the loop starts, so a
    // program that finds the registry also finds its methods.
    heard = bus::match(*registry, "type='signal',interface='org.a11y.atspi.Event.Object'",
                       [this](auto&& message) { hear(message); });
    // The object that is gone is named in the signal's body, so its path is read from there and
    // not from the message's own path.
    heard_defunct = bus::match(*registry, "type='signal',member='RemoveAccessible'", [this](auto&& message) {
      Reference gone;
      message >> gone;
      const std::scoped_lock held(lock);
      events.push_back({"defunct", gone.get<1>()});
    });
    registry->requestName(bus::Name(REGISTRY));
    registry->enterEventLoopAsync();
  }
  // Leaves the loop before any member is destroyed, since the handlers use the lock, the name and
  // the events.
  ~Readers() { registry->leaveEventLoop(); }

  // Turns a signal into one line. Detail "insert", first 5 and the string "abc" give "insert 5
  // abc"; without a detail the signal's member name comes first. The second number is read only to
  // reach the value after it.
  void hear(sdbus::Message& message) {
    std::string detail;
    int32_t first = 0, second = 0;
    sdbus::Variant value;
    message >> detail >> first >> second >> value;
    std::string what = detail.empty() ? message.getMemberName() : detail;
    what += fmt::format(" {}", first);
    if (value.containsValueOfType<std::string>()) what += " " + value.get<std::string>();
    const std::scoped_lock held(lock);
    events.push_back({std::move(what), message.getPath()});
  }

  // The lock covers just the reading of the name. The caller makes its call after the lock is
  // released, so handlers can go on recording events meanwhile.
  std::unique_ptr<sdbus::IProxy> object(const std::string& path) {
    const std::scoped_lock held(lock);
    return sdbus::createProxy(*caller, bus::Name(program), sdbus::ObjectPath(path));
  }
};

struct Buses {
  capture::testing::Daemon daemon{DAEMON};
  // Exists for its side effect: the variable must be set after the daemon has started and before
  // the next member connects, which looks the address up there.
  const int is_announced = setenv("DBUS_SESSION_BUS_ADDRESS", daemon.read_line().c_str(), 1);
  std::unique_ptr<sdbus::IConnection> service = sdbus::createSessionBusConnection(bus::Name(A11Y_BUS));
  std::unique_ptr<sdbus::IObject> status = sdbus::createObject(*service, sdbus::ObjectPath("/org/a11y/bus"));
  std::atomic<bool> listens = false;
  // Null until listen() and again after lose_bus().
  std::unique_ptr<Readers> readers;
};

Listener::Listener() : buses_(std::make_unique<Buses>()) {
  // An inherited address could lead a program to another bus without asking GetAddress.
  unsetenv("AT_SPI_BUS_ADDRESS");
  Buses& all = *buses_;
  bus::Interface status(*all.status, STATUS), bus(*all.status, A11Y_BUS);
  status.property("IsEnabled", [&all] { return all.listens.load(); });
  status.property("ScreenReaderEnabled", [] { return false; });
  bus.method("GetAddress", [&all] { return all.readers->address; });
  status.publish(bus);
  all.service->enterEventLoopAsync();
}

// Leaves the loop first, since its handlers refer to Buses. The address set afterwards names no
// usable bus, so later connections fail instead of looking for the daemon that is about to end.
Listener::~Listener() {
  buses_->service->leaveEventLoop();
  setenv("DBUS_SESSION_BUS_ADDRESS", "disabled:", 1);
}

void Listener::listen(bool on) {
  // The bus must exist before the signal goes out, because a program that reacts to it asks for
  // the address, which is read from readers. Turning off keeps the bus and the recorded events.
  if (on && !buses_->readers) buses_->readers = std::make_unique<Readers>();
  if (!on) {
    const std::scoped_lock held(buses_->readers->lock);
    buses_->readers->program.clear();  // it will announce itself again
  }
  buses_->listens = on;
  buses_->status->emitPropertiesChangedSignal(STATUS, {bus::Property("IsEnabled")});
}

// Also drops the recorded events and the name, and the next bus starts without taking keys.
// IsEnabled keeps its value and no signal is sent.
void Listener::lose_bus() {
  buses_->readers.reset();
}

bool Listener::has_program() const {
  if (!buses_->readers) return false;
  const std::scoped_lock held(buses_->readers->lock);
  return !buses_->readers->program.empty();
}

std::vector<Object> Listener::objects() {
  std::vector<Item> items;
  buses_->readers->object("/org/a11y/atspi/cache")
      ->callMethod("GetItems")
      .onInterface("org.a11y.atspi.Cache")
      .storeResultsTo(items);
  std::vector<Object> objects;
  for (const Item& item : items) {
    // The states come as two 32-bit words, the lower first: state 12 is bit 12 of the first word,
    // state 33 bit 1 of the second. at() throws if a word is absent.
    const auto& states = item.get<9>();
    objects.push_back({.path = item.get<0>().get<1>(),
                       .parent = item.get<2>().get<1>(),
                       .name = item.get<6>(),
                       .description = item.get<8>(),
                       .role = item.get<7>(),
                       .states = states.at(0) | uint64_t(states.at(1)) << 32,
                       .interfaces = item.get<5>()});
  }
  return objects;
}

Object Listener::find(std::string_view name) {
  // Fetches all objects anew on each call; if several share the name, the first one wins.
  for (Object& object : objects())
    if (object.name == name) return object;
  throw std::runtime_error(fmt::format("no object is called \"{}\"", name));
}

std::vector<std::string> Listener::take_events() {
  std::vector<Event> events;
  {
    // The lock must be released before objects(), which takes the same mutex through
    // Readers::object() and would otherwise block forever.
    const std::scoped_lock held(buses_->readers->lock);
    events.swap(buses_->readers->events);
  }
  // Names are looked up now, not when the event came, so an object that has since gone gets an
  // empty one, as in "defunct: ".
  const auto known = events.empty() ? std::vector<Object>() : objects();
  std::vector<std::string> told;
  for (const Event& event : events) {
    const auto object = std::ranges::find(known, event.path, &Object::path);
    told.push_back(fmt::format("{}: {}", event.what, object == known.end() ? "" : object->name));
  }
  return told;
}

void Listener::take_keys() {
  buses_->readers->takes_keys = true;
}

bool Listener::act(const Object& object, int action) {
  bool done = false;
  buses_->readers->object(object.path)
      ->callMethod("DoAction")
      .onInterface("org.a11y.atspi.Action")
      .withArguments(action)
      .storeResultsTo(done);
  return done;
}

std::string Listener::text(const Object& object) {
  std::string text;
  buses_->readers->object(object.path)
      ->callMethod("GetText")
      .onInterface(TEXT)
      .withArguments(0, -1)
      .storeResultsTo(text);
  return text;
}

std::string Listener::line_at_caret(const Object& object) {
  // The same number as Unit::Line.
  constexpr uint32_t LINE = 3;
  const auto proxy = buses_->readers->object(object.path);
  const auto caret = proxy->getProperty("CaretOffset").onInterface(TEXT).get<int32_t>();
  std::string line;
  int32_t begin = 0, end = 0;
  proxy->callMethod("GetStringAtOffset").onInterface(TEXT).withArguments(caret, LINE).storeResultsTo(line, begin, end);
  return line;
}

bool Listener::write(const Object& object, const std::string& text) {
  bool done = false;
  buses_->readers->object(object.path)
      ->callMethod("SetTextContents")
      .onInterface("org.a11y.atspi.EditableText")
      .withArguments(text)
      .storeResultsTo(done);
  return done;
}

std::string Listener::ask_wrongly(const std::string& path, const std::string& method, int32_t number) {
  const auto point = method.rfind('.');
  const std::string name = method.substr(point + 1);
  try {
    // Splits at the last dot: "org.a11y.atspi.Text.GetText" becomes the interface
    // "org.a11y.atspi.Text" and the method "GetText". As no results are stored, the call is sent
    // when the temporary is destroyed at the end of the statement, still inside the try. Without
    // an error the answer is an empty string.
    buses_->readers->object(path)->callMethod(name.c_str()).onInterface(method.substr(0, point)).withArguments(number);
  } catch (const sdbus::Error& error) {
    return error.getName();
  }
  return {};
}

}
