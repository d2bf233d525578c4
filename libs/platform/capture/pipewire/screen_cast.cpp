/*
 * Lets the user pick a monitor or window through the desktop's portal, and later opens the
 * PipeWire stream of that choice. pick_screen() makes a Session and runs pick(), which sends three
 * requests in a fixed order: the first yields the handle that the others need. Each goes through
 * ask(), which blocks until the answer arrives. pick() keeps the handle and the node's number for
 * open(), so the Session must stay alive until then.
 */
#include <condition_variable>
#include <mutex>

#include "base/text/strings.h"
#include "platform/capture/pipewire/node_stream.h"
#include "platform/pipewire_module.h"
#include "platform/portal.h"

// The desktop's ScreenCast portal.
namespace capture::pipewire {
namespace {

using namespace std::chrono_literals;
using portal::Options;

constexpr char SCREEN_CAST[] = "org.freedesktop.portal.ScreenCast";
constexpr uint32_t MONITOR = 1, WINDOW = 2, POINTER_EMBEDDED = 2;
constexpr uint32_t GRANTED = 0, CANCELLED = 1;
constexpr auto TIME_TO_PICK = 5min;
const base::Error NOT_STARTED{"Screen capture could not be started"};

// The portal ends the session when its connection closes.
class Session final : public PickedScreen {
 public:
  Result<void> pick() {
    const auto created =
        ask("CreateSession", {{"session_handle_token", sdbus::Variant("talverno_" + text::random_hex(8))}});
    if (!created) return std::unexpected(created.error());
    handle_ = sdbus::ObjectPath(created->at("session_handle").get<std::string>());

    // Both are bit sets. If the portal offers only 1, this gives 3 & 1 = 1, and windows are
    // neither asked for nor reported below.
    const uint32_t types = (MONITOR | WINDOW) & offered("AvailableSourceTypes");
    Options wish{{"types", sdbus::Variant(types)}};
    if (offered("AvailableCursorModes") & POINTER_EMBEDDED)
      wish.emplace("cursor_mode", sdbus::Variant(POINTER_EMBEDDED));
    if (const auto selected = ask("SelectSources", wish, handle_); !selected) return std::unexpected(selected.error());

    const auto started = ask("Start", {}, handle_, /* parent window */ std::string());
    if (!started) return std::unexpected(started.error());
    // Only the first stream counts. If the list is missing or empty, at() throws
    // std::out_of_range, which pick_screen() turns into an error.
    const auto stream = started->at("streams").get<std::vector<sdbus::Struct<uint32_t, Options>>>().at(0);
    const Options& about = std::get<1>(stream);
    node_ = std::get<0>(stream);
    // The portal of wlroots reports displays as windows. It doesn't offer windows, so check what it offers.
    is_window_ = types & WINDOW && about.contains("source_type") && about.at("source_type").get<uint32_t>() == WINDOW;
    return {};
  }

  bool was_cancelled() const { return was_cancelled_; }
  bool is_window() const override { return is_window_; }

  Result<std::unique_ptr<Stream>> open() override {
    sdbus::UnixFd socket;
    try {
      portal_->callMethod("OpenPipeWireRemote")
          .onInterface(SCREEN_CAST)
          .withArguments(handle_, Options())
          .storeResultsTo(socket);
    } catch (const sdbus::Error&) {
      return std::unexpected(base::Error{"The selected screen or window stopped sharing"});
    }
    // release() gives the descriptor away. Otherwise `socket` would close it at the end of this
    // method, while the client still reads from it.
    auto client = Client::connect(socket.release());
    auto stream = client ? open_node(std::move(client), node_, {}) : nullptr;
    if (!stream) return std::unexpected(base::Error{"The selected screen or window cannot be captured"});
    return stream;
  }

 private:
  uint32_t offered(const char* property) {
    return portal_->getProperty(property).onInterface(SCREEN_CAST).get<uint32_t>();
  }

  // The answer is a signal, and may come before the call returns.
  Result<Options> ask(const char* method, Options options, const auto&... arguments) {
    // The handler below refers to these four, so they are declared before `request` and outlive
    // it.
    std::mutex mutex;
    std::condition_variable answered;
    std::optional<uint32_t> outcome;
    Options results;
    const auto request = portal::expect_answer(*bus_, options, [&](uint32_t code, const Options& answer) {
      const std::lock_guard lock(mutex);
      outcome = code;
      results = answer;
      answered.notify_one();
    });
    sdbus::ObjectPath path;
    portal_->callMethod(method).onInterface(SCREEN_CAST).withArguments(arguments..., options).storeResultsTo(path);

    std::unique_lock lock(mutex);
    // The condition is checked before sleeping, so an answer that is already there isn't missed.
    answered.wait_for(lock, TIME_TO_PICK, [&] { return outcome.has_value(); });
    if (outcome == GRANTED) return results;
    // Silence counts as cancelling: after five minutes `outcome` is empty and becomes 1 here.
    // Another code, such as 2, leaves this false, and the caller gets the error.
    was_cancelled_ = outcome.value_or(CANCELLED) == CANCELLED;
    return std::unexpected(NOT_STARTED);
  }

  // Must stay above `portal_`, which is made from it and has to be destroyed first.
  const portal::Bus bus_;
  const std::unique_ptr<sdbus::IProxy> portal_ = portal::connect(*bus_);
  sdbus::ObjectPath handle_;
  uint32_t node_ = 0;
  bool is_window_ = false, was_cancelled_ = false;
};

}

Result<std::unique_ptr<PickedScreen>> pick_screen() {
  try {
    auto session = std::make_unique<Session>();
    const auto picked = session->pick();
    // Comes before the check for errors, because a cancelled pick returns an error too. Null tells
    // the caller that there is nothing to report.
    if (session->was_cancelled()) return nullptr;
    if (!picked) return std::unexpected(picked.error());
    return session;
  } catch (const sdbus::Error&) {
    return std::unexpected(base::Error{"The desktop could not start its screen-capture service"});
  } catch (const std::out_of_range&) {  // the answer lacks a required value
    return std::unexpected(NOT_STARTED);
  }
}

}
