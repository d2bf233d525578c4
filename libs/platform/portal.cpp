#include "platform/portal.h"

#include <algorithm>

#include "base/log.h"
#include "base/text/strings.h"

namespace portal {
namespace {

// The path at which the portal answers, made from the sender's name (":1.42") and the token. So it is known before the
// question.
std::string request_path(std::string sender, const std::string& token) {
  sender.erase(0, 1);
  std::ranges::replace(sender, '.', '_');
  return std::string(PATH) + "/request/" + sender + "/" + token;
}

void serve(sdbus::IConnection& connection) {
  try {
    connection.enterEventLoop();
  } catch (const sdbus::Error& error) {
    log::info("platform", "the session bus is gone: {}", error.getMessage());
  }
}

}

Bus::Bus() : thread_(serve, std::ref(*connection_)) {}

Bus::~Bus() {
  connection_->leaveEventLoop();
  thread_.join();
}

std::unique_ptr<sdbus::IProxy> connect(sdbus::IConnection& bus) {
  return sdbus::createProxy(bus, bus::Name(NAME), sdbus::ObjectPath(PATH));
}

std::unique_ptr<sdbus::IProxy> expect_answer(sdbus::IConnection& bus, Options& options, Answered answered) {
  const std::string token = "talverno_" + text::random_hex(8);
  options.emplace("handle_token", sdbus::Variant(token));
  const sdbus::ObjectPath path(request_path(bus.getUniqueName(), token));
  auto request = sdbus::createProxy(bus, bus::Name(NAME), path);
  request->uponSignal("Response").onInterface("org.freedesktop.portal.Request").call(std::move(answered));
  bus::listen(*request);
  return request;
}

}
