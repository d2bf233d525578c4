#include "platform/capture/pipewire/client.h"

#include <cerrno>
#include <mutex>
#include <string_view>

#include <unistd.h>

#include "base/text/utf8.h"

namespace capture::pipewire {
namespace {

using namespace std::chrono_literals;

Node node_of(const spa_dict* properties) {
  const auto value = [&](const char* key) {
    const char* found = properties ? spa_dict_lookup(properties, key) : nullptr;
    return text::make_utf8(found ? found : "");
  };
  // Some compositors also call a shared screen a Video/Source.
  return {.name = value(PW_KEY_NODE_NAME),
          .description = value(PW_KEY_NODE_DESCRIPTION),
          .is_camera = value(PW_KEY_MEDIA_CLASS) == "Video/Source" && value(PW_KEY_MEDIA_ROLE) == "Camera"};
}

}

std::unique_ptr<Client> Client::connect(int socket) {
  static std::once_flag once;
  std::call_once(once, pw_init, nullptr, nullptr);

  std::unique_ptr<Client> client(new Client);
  client->loop_ = pw_thread_loop_new("talverno-pw", nullptr);
  if (client->loop_) client->context_ = pw_context_new(pw_thread_loop_get_loop(client->loop_), nullptr, 0);
  if (!client->context_ || pw_thread_loop_start(client->loop_) < 0) {
    if (socket >= 0) close(socket);
    return {};
  }

  std::unique_lock lock(*client);
  client->core_ = socket < 0 ? pw_context_connect(client->context_, nullptr, 0)
                             : pw_context_connect_fd(client->context_, socket, nullptr, 0);
  if (!client->core_) return {};
  client->listen();
  if (!client->round_trip()) return {};
  lock.unlock();
  return client;
}

Client::~Client() {
  if (loop_) pw_thread_loop_stop(loop_);
  if (registry_) pw_proxy_destroy(reinterpret_cast<pw_proxy*>(registry_));
  if (context_) pw_context_destroy(context_);  // also destroys the core
  if (loop_) pw_thread_loop_destroy(loop_);
}

bool Client::wait(std::chrono::milliseconds patience, const std::function<bool()>& is_done) {
  timespec deadline;
  pw_thread_loop_get_time(loop_, &deadline, std::chrono::nanoseconds(patience).count());
  while (!is_done() && !is_broken_)
    if (pw_thread_loop_timed_wait_full(loop_, &deadline) != 0) break;
  return is_done();
}

bool Client::round_trip() {
  const int question = pw_core_sync(core_, PW_ID_CORE, 0);
  return wait(5s, [&] { return answered_ == question; });
}

void Client::listen() {
  static constexpr pw_core_events CORE{.version = PW_VERSION_CORE_EVENTS,
                                       .done =
                                           [](void* self, uint32_t, int question) {
                                             Client& client = *static_cast<Client*>(self);
                                             client.answered_ = question;
                                             client.wake();
                                           },
                                       .error =
                                           [](void* self, uint32_t id, int, int code, const char*) {
                                             if (id != PW_ID_CORE || code != -EPIPE) return;
                                             Client& client = *static_cast<Client*>(self);
                                             client.is_broken_ = true;
                                             client.nodes_.clear();
                                             client.wake();
                                           }};
  static constexpr pw_registry_events REGISTRY{
      .version = PW_VERSION_REGISTRY_EVENTS,
      .global =
          [](void* self, uint32_t id, uint32_t, const char* type, uint32_t, const spa_dict* properties) {
            if (std::string_view(type) == PW_TYPE_INTERFACE_Node)
              static_cast<Client*>(self)->nodes_[id] = node_of(properties);
          },
      .global_remove =
          [](void* self, uint32_t id) {
            Client& client = *static_cast<Client*>(self);
            if (client.nodes_.erase(id)) client.wake();
          }};
  pw_core_add_listener(core_, &core_hook_, &CORE, this);
  registry_ = pw_core_get_registry(core_, PW_VERSION_REGISTRY, 0);
  pw_registry_add_listener(registry_, &registry_hook_, &REGISTRY, this);
}

}
