/*
 * Builds a private desktop for tests: a session bus, a PipeWire server and a session manager as
 * child programs, and within this process a portal and sources that paint one colour. The
 * constructor sets environment variables that lead PipeWire and D-Bus clients of this process to
 * these servers, so it has to run before they connect. A source's node number, passed to
 * answer_picker(), is what the portal names when a client starts a cast. The client then gets a
 * socket to the private server and reads the source's buffers there.
 */
#include "platform/capture/testing/wayland_desktop.h"

#include <algorithm>
#include <atomic>
#include <cstdlib>
#include <mutex>
#include <thread>

#include <spa/buffer/meta.h>
#include <spa/param/param.h>
#include <sys/socket.h>
#include <sys/un.h>

#include "base/files.h"
#include "base/text/strings.h"
#include "platform/capture/pipewire/client.h"
#include "platform/capture/pipewire/formats.h"
#include "platform/capture/testing/daemon.h"
#include "platform/portal.h"

namespace capture::testing {
namespace {

using namespace std::chrono_literals;
using portal::Options;

constexpr char SCREEN_CAST[] = "org.freedesktop.portal.ScreenCast";

// A PipeWire stream that offers pictures of `buffer_` size, of which only the top left part of
// `shown_` size counts. Its thread triggers the pictures; the stream's callbacks agree on buffers
// and fill them.
class Source final : public VirtualSource {
 public:
  Source(pw_properties* about, Size buffer, Size shown, uint32_t rgb) : buffer_(buffer), shown_(shown), rgb_(rgb) {
    // Static, because the listener keeps only a pointer to this table. A change of state wakes the
    // wait() below, so that it looks at the state again.
    static constexpr pw_stream_events EVENTS{
        .version = PW_VERSION_STREAM_EVENTS,
        .state_changed = [](void* self, pw_stream_state, pw_stream_state,
                            const char*) { static_cast<Source*>(self)->client_->wake(); },
        .param_changed =
            [](void* self, uint32_t id, const spa_pod* value) {
              // A null value means that the format was withdrawn, so there is nothing to size
              // buffers for.
              if (id == SPA_PARAM_Format && value) static_cast<Source*>(self)->ask_for_buffers();
            },
        .add_buffer = [](void* self, pw_buffer*) { ++static_cast<Source*>(self)->buffers_; },
        .remove_buffer = [](void* self, pw_buffer*) { --static_cast<Source*>(self)->buffers_; },
        .process = [](void* self) { static_cast<Source*>(self)->fill_buffer(); }};

    const std::lock_guard lock(*client_);
    // The stream takes over `about`, so nobody else may free it.
    stream_ = pw_stream_new(client_->core(), "source", about);
    pw_stream_add_listener(stream_, &hook_, &EVENTS, this);
    uint8_t memory[1024];
    spa_pod_builder builder{.data = memory, .size = sizeof memory};
    const spa_pod* format = pipewire::camera_format(builder, {.layout = Layout::Bgrx, .size = buffer});
    // As the driver, this stream sets the pace, so pictures come only when drive() triggers them.
    // Mapping gives fill_buffer() an address to write to.
    pw_stream_connect(stream_, PW_DIRECTION_OUTPUT, PW_ID_ANY,
                      pw_stream_flags(PW_STREAM_FLAG_DRIVER | PW_STREAM_FLAG_MAP_BUFFERS), &format, 1);
    // Before the stream is paused, the server hasn't given it a node, and the number read next
    // would be invalid.
    client_->wait(20s, [&] { return pw_stream_get_state(stream_, nullptr) == PW_STREAM_STATE_PAUSED; });
    node_ = pw_stream_get_node_id(stream_);
    driver_ = std::jthread([this](std::stop_token stop) { drive(stop); });
  }

  ~Source() override {
    // Stops the thread and joins it. This must happen before locking, since drive() may need the
    // lock for its last round and could then never end.
    driver_ = {};
    const std::lock_guard lock(*client_);
    pw_stream_destroy(stream_);
    client_->round_trip();
  }

  uint32_t node() const override { return node_; }
  // Shows from the next buffer on; those already queued keep the old colour. `rgb_` is atomic, as
  // the thread that fills buffers reads it.
  void paint(uint32_t rgb) override { rgb_ = rgb; }
  int buffers() const override { return buffers_; }

 private:
  void drive(const std::stop_token& stop) {
    // About 30 pictures a second. The lock is held only within the body, so callbacks and other
    // threads get their turn during the sleep.
    for (; !stop.stop_requested(); std::this_thread::sleep_for(33ms)) {
      const std::lock_guard lock(*client_);
      if (pw_stream_get_state(stream_, nullptr) == PW_STREAM_STATE_STREAMING) pw_stream_trigger_process(stream_);
    }
  }

  void ask_for_buffers() {
    uint8_t memory[512];
    spa_pod_builder builder{.data = memory, .size = sizeof memory};
    // Asks for 2 to 32 buffers of one block each. A window of 200 x 100 has a buffer of 300 x 150,
    // so 180000 bytes. Without the second wish, the buffers would have no room for the crop that
    // fill_buffer() writes.
    const spa_pod* wishes[]{
        static_cast<spa_pod*>(spa_pod_builder_add_object(
            &builder, SPA_TYPE_OBJECT_ParamBuffers, SPA_PARAM_Buffers, SPA_PARAM_BUFFERS_buffers,
            SPA_POD_CHOICE_RANGE_Int(2, 2, 32), SPA_PARAM_BUFFERS_blocks, SPA_POD_Int(1), SPA_PARAM_BUFFERS_size,
            SPA_POD_Int(buffer_.width * buffer_.height * 4))),
        static_cast<spa_pod*>(spa_pod_builder_add_object(&builder, SPA_TYPE_OBJECT_ParamMeta, SPA_PARAM_Meta,
                                                         SPA_PARAM_META_type, SPA_POD_Id(SPA_META_VideoCrop),
                                                         SPA_PARAM_META_size, SPA_POD_Int(sizeof(spa_meta_region))))};
    pw_stream_update_params(stream_, wishes, std::size(wishes));
  }

  void fill_buffer() {
    pw_buffer* buffer = pw_stream_dequeue_buffer(stream_);
    // The reader still holds all buffers, so this picture is skipped.
    if (!buffer) return;
    const spa_data& block = buffer->buffer->datas[0];
    // Rows are `buffer_.width` apart, though only `shown_.width` pixels of each are painted: with
    // 300 and 200, the second row starts at pixel 300. On a little-endian machine, 0xFF0000 lies
    // in memory as 00 00 FF 00, which is red in Bgrx.
    for (size_t y = 0; y < shown_.height; ++y)
      std::fill_n(static_cast<uint32_t*>(block.data) + y * buffer_.width, shown_.width, rgb_.load());
    *block.chunk = {.size = buffer_.width * buffer_.height * 4, .stride = int(buffer_.width * 4)};
    // The chunk above describes the whole buffer, and only this crop tells the reader which part
    // to show. It is null if the reader didn't agree to it.
    if (void* crop = spa_buffer_find_meta_data(buffer->buffer, SPA_META_VideoCrop, sizeof(spa_meta_region)))
      static_cast<spa_meta_region*>(crop)->region = {.size = {shown_.width, shown_.height}};
    pw_stream_queue_buffer(stream_, buffer);
  }

  const Size buffer_, shown_;
  std::atomic<uint32_t> rgb_;
  std::atomic<int> buffers_ = 0;
  const std::unique_ptr<pipewire::Client> client_ = pipewire::Client::connect();
  pw_stream* stream_ = nullptr;
  spa_hook hook_{};
  uint32_t node_ = 0;
  std::jthread driver_;
};

// Answers each request at once, without a dialog. The handlers run on the bus's own thread, while
// a test sets `node` and `source_types` from another, so both are atomic.
class Portal {
 public:
  explicit Portal(const files::Path& pipewire_socket) {
    bus::Interface offer(*object_, SCREEN_CAST);
    offer.method("CreateSession", [this](const Options& options) {
      return answer(options, 0, {{"session_handle", sdbus::Variant(std::string("/session"))}});
    });
    offer.method("SelectSources",
                 [this](const sdbus::ObjectPath&, const Options& options) { return answer(options, 0, {}); });
    offer.method("Start", [this](const sdbus::ObjectPath&, const std::string&, const Options& options) {
      // The source is called a window even after offer_displays_only(), so a client has to compare
      // it with what was offered.
      const std::vector streams{
          sdbus::Struct<uint32_t, Options>(node.load(), Options{{"source_type", sdbus::Variant(2u)}})};
      // Without a node the code is 1, which a client takes as cancelled by the user.
      return answer(options, node == 0, {{"streams", sdbus::Variant(streams)}});
    });
    // The path is captured by value, since the constructor's argument is gone when a client calls.
    offer.method("OpenPipeWireRemote", [pipewire_socket](const sdbus::ObjectPath&, const Options&) {
      sockaddr_un address{.sun_family = AF_UNIX};
      // copy() adds no null byte. It stops one byte before the end of the zeroed array, so the
      // path stays terminated.
      pipewire_socket.string().copy(address.sun_path, sizeof address.sun_path - 1);
      const int file = socket(AF_UNIX, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0);
      connect(file, reinterpret_cast<sockaddr*>(&address), sizeof address);
      // Hands the descriptor over. Without adopt_fd, UnixFd would hold a duplicate, and this one
      // would stay open.
      return sdbus::UnixFd(file, sdbus::adopt_fd);
    });
    offer.property("AvailableSourceTypes", [this] { return source_types.load(); });
    offer.property("AvailableCursorModes", [] { return 3u; });
    offer.publish();
    bus_->enterEventLoopAsync();
  }
  // Ends the bus's thread before the members that the handlers use are destroyed.
  ~Portal() { bus_->leaveEventLoop(); }

  // Asks the bus whether the connection that last sent a request still exists. The bus doesn't
  // give a unique name to a second connection, so a newer client can't be mistaken for it.
  bool has_client() {
    const std::lock_guard lock(mutex_);
    bool is_there = false;
    const auto bus = sdbus::createSessionBusConnection();
    sdbus::createProxy(*bus, bus::Name("org.freedesktop.DBus"), sdbus::ObjectPath("/org/freedesktop/DBus"))
        ->callMethod("NameHasOwner")
        .onInterface("org.freedesktop.DBus")
        .withArguments(client_)
        .storeResultsTo(is_there);
    return is_there;
  }

  std::atomic<uint32_t> node = 0, source_types = 3;

 private:
  // Sends the result as a signal from the request's path, before the method returns that path. So
  // a client must listen before it calls.
  sdbus::ObjectPath answer(const Options& options, uint32_t refused, const Options& results) {
    const std::lock_guard lock(mutex_);
    client_ = bus::caller(*object_);
    // The path follows from the caller's name and token, so the client can work it out beforehand:
    // ":1.42" with token "abc" ends in "/request/1_42/abc".
    std::string sender = client_.substr(1);
    std::ranges::replace(sender, '.', '_');
    const sdbus::ObjectPath path(std::string(portal::PATH) + "/request/" + sender + "/" +
                                 options.at("handle_token").get<std::string>());
    sdbus::createObject(*bus_, path)
        ->emitSignal("Response")
        .onInterface("org.freedesktop.portal.Request")
        .withArguments(refused, results);
    return path;
  }

  const std::unique_ptr<sdbus::IConnection> bus_ = sdbus::createSessionBusConnection(bus::Name(portal::NAME));
  const std::unique_ptr<sdbus::IObject> object_ = sdbus::createObject(*bus_, sdbus::ObjectPath(portal::PATH));
  std::mutex mutex_;
  std::string client_;
};

}

// Destroyed from the bottom up: the portal leaves the bus, and the session manager stops before
// the server, and both before the bus. Keep this order.
struct WaylandDesktop::State {
  const files::Path folder = std::filesystem::temp_directory_path() / ("talverno-pipewire-" + text::random_hex(4));
  std::optional<Daemon> bus, server, session_manager;
  std::optional<Portal> portal;
};

WaylandDesktop::WaylandDesktop() : state_(std::make_unique<State>()) {
  const files::Path& folder = state_->folder;
  std::filesystem::create_directories(folder);
  setenv("PIPEWIRE_RUNTIME_DIR", folder.c_str(), 1);
  // The bus prints its address once it listens, so read_line() also waits until it is ready.
  setenv("DBUS_SESSION_BUS_ADDRESS",
         state_->bus.emplace("dbus-daemon --session --nofork --print-address").read_line().c_str(), 1);
  // Keeps the user's own settings and state out, and puts the server's socket into the folder.
  // `env` replaces itself with the program, so the process id that Daemon knows stays right.
  const std::string at_home =
      "env -u XDG_CONFIG_HOME -u XDG_STATE_HOME HOME=" + folder.string() + " XDG_RUNTIME_DIR=" + folder.string();
  state_->server.emplace(at_home + " pipewire");
  // Waits until the server accepts a connection, with up to 2000 pauses of 10 ms, about 20
  // seconds. The session manager needs a running server.
  for (int tries = 0; tries < 2000 && !pipewire::Client::connect(); ++tries) std::this_thread::sleep_for(10ms);
  // WirePlumber should only connect nodes, not look for real devices. Version 0.5 has a profile for that, version 0.4 a
  // file.
  const char* policy = std::system("wireplumber --help | grep -q profile") == 0 ? " -p policy" : " -c policy.conf";
  state_->session_manager.emplace(at_home + " wireplumber" + policy);
  state_->portal.emplace(folder / "pipewire-0");
}

WaylandDesktop::~WaylandDesktop() {
  // A copy, since reset() destroys the original. The programs must have stopped before their
  // folder is removed.
  const files::Path folder = state_->folder;
  state_.reset();
  files::remove_tree(folder);
  unsetenv("PIPEWIRE_RUNTIME_DIR");
  // Isn't just unset, because clients would then look for the user's real bus. With this address
  // they fail to connect.
  setenv("DBUS_SESSION_BUS_ADDRESS", "disabled:", 1);
}

std::unique_ptr<VirtualSource> WaylandDesktop::plug_in_camera(const std::string& name, Size size, uint32_t rgb) {
  return std::make_unique<Source>(pw_properties_new(PW_KEY_MEDIA_CLASS, "Video/Source", PW_KEY_MEDIA_ROLE, "Camera",
                                                    PW_KEY_NODE_NAME, name.c_str(), PW_KEY_NODE_DESCRIPTION,
                                                    name.c_str(), nullptr),
                                  size, size, rgb);
}

std::unique_ptr<VirtualSource> WaylandDesktop::cast_window(Size size, uint32_t rgb) {
  // The buffer is larger than the window, so a reader that ignores the crop gets pictures of the
  // wrong size.
  return std::make_unique<Source>(pw_properties_new(PW_KEY_MEDIA_CLASS, "Video/Source", nullptr),
                                  Size{size.width + 100, size.height + 50}, size, rgb);
}

// Holds for each later Start request until the next call. Without a node, the user seems to have
// cancelled.
void WaylandDesktop::answer_picker(std::optional<uint32_t> node) {
  state_->portal->node = node.value_or(0);
}

void WaylandDesktop::offer_displays_only() {
  state_->portal->source_types = 1;
}

bool WaylandDesktop::is_sharing() const {
  return state_->portal->has_client();
}

}
