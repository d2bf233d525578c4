#include <mutex>

#include "platform/capture/pipewire/formats.h"
#include "platform/capture/pipewire/node_stream.h"
#include "platform/pipewire_module.h"

namespace capture::pipewire {
namespace {

std::optional<uint32_t> find_camera(Client& client, uint64_t id) {
  const std::lock_guard lock(client);
  for (const auto& [number, node] : client.nodes())
    if (node.is_camera && camera_id(node.name) == id) return number;
  return {};
}

std::vector<CameraMode> modes_of(Client& client, uint32_t number, Size wanted) {
  struct Offers {
    Size wanted;
    std::vector<CameraMode> modes;
  } offers{.wanted = wanted};
  static constexpr pw_node_events EVENTS{
      .version = PW_VERSION_NODE_EVENTS,
      .param = [](void* gathered, int, uint32_t, uint32_t, uint32_t, const spa_pod* format) {
        Offers& offers = *static_cast<Offers*>(gathered);
        if (const auto mode = format ? read_mode(format, offers.wanted) : std::nullopt) offers.modes.push_back(*mode);
      }};

  const std::lock_guard lock(client);
  void* proxy = pw_registry_bind(client.registry(), number, PW_TYPE_INTERFACE_Node, PW_VERSION_NODE, 0);
  if (!proxy) return {};
  auto* node = static_cast<pw_node*>(proxy);
  spa_hook hook{};
  pw_node_add_listener(node, &hook, &EVENTS, &offers);
  pw_node_enum_params(node, 0, SPA_PARAM_EnumFormat, 0, MOST_MODES, nullptr);
  client.round_trip();
  spa_hook_remove(&hook);
  pw_proxy_destroy(static_cast<pw_proxy*>(proxy));
  return offers.modes;
}

}

std::vector<Camera> list_cameras() {
  const auto client = Client::connect();
  if (!client) return {};
  const std::lock_guard lock(*client);
  std::vector<Camera> cameras;
  for (const auto& [number, node] : client->nodes())
    if (node.is_camera && cameras.size() < MOST_CAMERAS)
      cameras.push_back({camera_id(node.name), node.description.empty() ? "Camera" : node.description});
  return cameras;
}

Result<std::unique_ptr<Stream>> open_camera(uint64_t id, Size wanted) {
  auto client = Client::connect();
  const auto node = client ? find_camera(*client, id) : std::nullopt;
  if (!node) return std::unexpected(base::Error{CAMERA_IS_MISSING});
  const auto mode = best_mode(modes_of(*client, *node, wanted), wanted);
  auto stream = mode ? open_node(std::move(client), *node, mode) : nullptr;
  if (!stream) return std::unexpected(base::Error{CAMERA_IS_BUSY});
  return stream;
}

}
