#include "platform/file_dialog.h"

#include <algorithm>
#include <map>
#include <memory>
#include <string_view>

#include <sdbus-c++/sdbus-c++.h>

#include "base/text/strings.h"
#include "platform/file_address.h"

namespace file_dialog {
namespace {

constexpr char PORTAL[] = "org.freedesktop.portal.Desktop", PORTAL_PATH[] = "/org/freedesktop/portal/desktop";
constexpr char REQUEST[] = "org.freedesktop.portal.Request", CHOOSER[] = "org.freedesktop.portal.FileChooser";

using Options = std::map<std::string, sdbus::Variant>;

std::vector<std::filesystem::path> files_of(const Options& results) {
  std::vector<std::filesystem::path> files;
  const auto addresses = results.find("uris");
  if (addresses == results.end()) return files;
  for (const std::string& address : addresses->second.get<std::vector<std::string>>())
    if (auto path = platform::path_of(address)) files.push_back(std::move(*path));
  return files;
}

// Where the portal answers, known before it is asked: ":1.42" and the token make the path.
std::string request_path(std::string sender, const std::string& token) {
  sender.erase(0, 1);
  std::ranges::replace(sender, '.', '_');
  return std::string(PORTAL_PATH) + "/request/" + sender + "/" + token;
}

void ask(const char* dialog, const std::string& title, Options options, Answered answered) {
  // They carry the last dialog's answer, so they go only when there is another.
  static std::unique_ptr<sdbus::IConnection> connection;
  static std::unique_ptr<sdbus::IProxy> portal, request;
  try {
    if (!connection) {
      connection = sdbus::createSessionBusConnection();
      connection->enterEventLoopAsync();
      portal = sdbus::createProxy(*connection, PORTAL, PORTAL_PATH);
    }
    const std::string token = "talverno_" + text::random_hex(8);
    request = sdbus::createProxy(*connection, PORTAL, request_path(connection->getUniqueName(), token));
    request->uponSignal("Response").onInterface(REQUEST).call([answered](uint32_t refused, const Options& results) {
      answered(refused ? std::vector<std::filesystem::path>() : files_of(results));
    });
    request->finishRegistration();

    // The desktop may have to start its portal first.
    options.emplace("handle_token", sdbus::Variant(token));
    portal->callMethodAsync(dialog)
        .onInterface(CHOOSER)
        .withArguments(std::string(), title, options)
        .uponReplyInvoke([answered](const sdbus::Error* error, const sdbus::ObjectPath&) {
          if (error) answered(std::unexpected(base::Error{error->getMessage()}));
        });
  } catch (const sdbus::Error& error) {
    answered(std::unexpected(base::Error{error.getMessage()}));
  }
}

}

void open(const std::string& title, Answered answered) {
  ask("OpenFile", title, {{"multiple", sdbus::Variant(true)}}, std::move(answered));
}

void save(const std::string& title, const std::string& file_name, Answered answered) {
  ask("SaveFile", title, {{"current_name", sdbus::Variant(file_name)}}, std::move(answered));
}

}
