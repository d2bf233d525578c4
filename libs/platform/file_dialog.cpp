#include "platform/file_dialog.h"

#include <atomic>
#include <cctype>
#include <memory>
#include <string_view>

#include <fmt/format.h>

#include "base/log.h"
#include "platform/file_address.h"
#include "platform/portal.h"

namespace file_dialog {
namespace {

using portal::Options;

constexpr char CHOOSER[] = "org.freedesktop.portal.FileChooser";

std::string parent;  // as the portal names windows; empty: none

std::unexpected<base::Error> no_dialog(const sdbus::Error& error) {
  log::warn("platform", "the desktop's portal has no file dialog: {}", error.getMessage());
  return std::unexpected(base::Error{NO_PORTAL});
}

std::vector<std::filesystem::path> files_of(const Options& results) {
  std::vector<std::filesystem::path> files;
  const auto addresses = results.find("uris");
  if (addresses == results.end()) return files;
  for (const std::string& address : addresses->second.get<std::vector<std::string>>())
    if (auto path = platform::path_of(address)) files.push_back(std::move(*path));
  return files;
}

// The portal's patterns are case-sensitive: "*.[pP][nN][gG]".
std::string pattern_of(std::string_view extension) {
  std::string pattern = "*.";
  for (const unsigned char letter : extension)
    pattern += std::isalpha(letter) ? std::string{'[', char(std::tolower(letter)), char(std::toupper(letter)), ']'}
                                    : std::string(1, char(letter));
  return pattern;
}

sdbus::Variant filters_of(const Wanted& wanted) {
  constexpr uint32_t GLOB = 0;
  using Patterns = std::vector<sdbus::Struct<uint32_t, std::string>>;
  Patterns patterns;
  for (const std::string& extension : wanted.extensions) patterns.emplace_back(GLOB, pattern_of(extension));
  std::vector<sdbus::Struct<std::string, Patterns>> filters;
  filters.emplace_back(wanted.kind, patterns);
  return sdbus::Variant(filters);
}

void close(sdbus::IProxy& request) {
  try {
    request.callMethod("Close").onInterface("org.freedesktop.portal.Request").dontExpectReply();
  } catch (const sdbus::Error& error) {
    log::info("platform", "a file dialog can't be closed: {}", error.getMessage());
  }
}

class PortalDialog : public Dialog {
 public:
  PortalDialog(const char* method, const std::string& title, Options options, Answered answered) {
    request_ =
        portal::expect_answer(*bus(), options, [answered, state = state_](uint32_t refused, const auto& results) {
          if (state->exchange(State::Over) == State::Open)
            answered(refused ? std::vector<std::filesystem::path>() : files_of(results));
        });
    // Asynchronous, since the desktop may have to start its portal first.
    static const std::unique_ptr<sdbus::IProxy> chooser = portal::connect(*bus());
    chooser->callMethodAsync(method)
        .onInterface(CHOOSER)
        .withArguments(parent, title, options)
        .uponReplyInvoke([answered, state = state_](bus::Failure error, const sdbus::ObjectPath& request) {
          if (!error && *state == State::Closed) close(*sdbus::createProxy(*bus(), bus::Name(portal::NAME), request));
          if (error && state->exchange(State::Over) == State::Open) answered(no_dialog(*error));
        });
  }

  ~PortalDialog() override {
    if (auto open = State::Open; state_->compare_exchange_strong(open, State::Closed)) close(*request_);
  }

 private:
  // Closed: this program has closed it, maybe before the portal has shown it.
  enum class State : uint8_t { Open, Over, Closed };

  static portal::Bus& bus() {
    static portal::Bus bus;
    return bus;
  }

  const std::shared_ptr<std::atomic<State>> state_ = std::make_shared<std::atomic<State>>(State::Open);
  std::unique_ptr<sdbus::IProxy> request_;
};

std::unique_ptr<Dialog> ask(const char* method, const std::string& title, Options options, const Answered& answered) {
  try {
    return std::make_unique<PortalDialog>(method, title, std::move(options), answered);
  } catch (const sdbus::Error& error) {
    answered(no_dialog(error));
    return nullptr;
  }
}

}

void stay_above(void* x11_window) {
  parent = x11_window ? fmt::format("x11:{:x}", reinterpret_cast<uintptr_t>(x11_window)) : "";
}

std::unique_ptr<Dialog> open(const std::string& title, Answered answered, const Wanted& wanted) {
  Options options{{"multiple", sdbus::Variant(wanted.several)}};
  if (!wanted.extensions.empty()) options["filters"] = filters_of(wanted);
  return ask("OpenFile", title, std::move(options), answered);
}

std::unique_ptr<Dialog> save(const std::string& title, const std::string& file_name, Answered answered) {
  return ask("SaveFile", title, {{"current_name", sdbus::Variant(file_name)}}, answered);
}

}
