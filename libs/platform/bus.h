#pragma once

#include <optional>
#include <string>
#include <utility>
#include <vector>

#include <sdbus-c++/sdbus-c++.h>

// Everything in which versions 1 and 2 of sdbus-c++ differ. Private to this library.
namespace bus {

#if __has_include(<sdbus-c++/VTableItems.h>)

using Name = sdbus::ServiceName;
using Property = sdbus::PropertyName;
using Failure = std::optional<sdbus::Error>;  // of a call; none: the call succeeded

// An interface of an object on the bus. Other programs see it only once it is published.
class Interface {
 public:
  Interface(sdbus::IObject& object, const char* name) : object_(object), name_(name) {}
  void method(const char* name, auto body) {
    offers_.push_back(sdbus::registerMethod(name).implementedAs(std::move(body)));
  }
  void property(const char* name, auto getter) {
    offers_.push_back(sdbus::registerProperty(name).withGetter(std::move(getter)));
  }
  template <class... Values> void signal(const char* name) {
    offers_.push_back(sdbus::registerSignal(name).withParameters<Values...>());
  }
  void publish(auto&... others) {  // publishes all interfaces of one object at once
    object_.addVTable(std::move(offers_)).forInterface(name_);
    (others.publish(), ...);
  }

 private:
  sdbus::IObject& object_;
  const std::string name_;
  std::vector<sdbus::VTableItem> offers_;
};

inline void listen(sdbus::IProxy&) {}  // call it after the last signal has been registered

inline sdbus::Slot match(sdbus::IConnection& bus, const std::string& rule, auto heard) {
  return bus.addMatch(rule, std::move(heard), sdbus::return_slot);
}

inline bool process_next(sdbus::IConnection& bus) {
  return bus.processPendingEvent();
}

inline std::string caller(const sdbus::IObject& object) {
  return object.getCurrentlyProcessedMessage().getSender();
}

#else

using Name = std::string;
using Property = std::string;
using Failure = const sdbus::Error*;

class Interface {
 public:
  Interface(sdbus::IObject& object, const char* name) : object_(object), name_(name) {}
  void method(const char* name, auto body) {
    object_.registerMethod(name).onInterface(name_).implementedAs(std::move(body));
  }
  void property(const char* name, auto getter) {
    object_.registerProperty(name).onInterface(name_).withGetter(std::move(getter));
  }
  template <class... Values> void signal(const char* name) {
    object_.registerSignal(name).onInterface(name_).template withParameters<Values...>();
  }
  void publish(auto&...) { object_.finishRegistration(); }

 private:
  sdbus::IObject& object_;
  const std::string name_;
};

inline void listen(sdbus::IProxy& proxy) {
  proxy.finishRegistration();
}

inline sdbus::Slot match(sdbus::IConnection& bus, const std::string& rule, auto heard) {
  return bus.addMatch(rule, std::move(heard));
}

inline bool process_next(sdbus::IConnection& bus) {
  return bus.processPendingRequest();
}

inline std::string caller(const sdbus::IObject& object) {
  return object.getCurrentlyProcessedMessage()->getSender();
}

#endif

}
