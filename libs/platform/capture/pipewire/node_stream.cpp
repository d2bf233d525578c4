#include "platform/capture/pipewire/node_stream.h"

#include <algorithm>
#include <mutex>
#include <utility>

#include <spa/buffer/meta.h>
#include <spa/param/param.h>

#include "platform/capture/pipewire/formats.h"

namespace capture::pipewire {
namespace {

using namespace std::chrono_literals;

constexpr auto TIME_TO_AGREE = 10s, TIME_FOR_FIRST_PICTURE = 2s;
constexpr int ENOUGH_BUFFERS = 4;  // one is kept here, one is on its way here and one on its way back

// Empty: the buffer only reports the pointer, or is damaged.
std::span<const uint8_t> bytes_of(const spa_buffer& buffer) {
  if (buffer.n_datas == 0) return {};
  const spa_data& block = buffer.datas[0];
  if (!block.data || block.chunk->flags & SPA_CHUNK_FLAG_CORRUPTED || block.chunk->offset > block.maxsize) return {};
  return {static_cast<const uint8_t*>(block.data) + block.chunk->offset,
          std::min(block.chunk->size, block.maxsize - block.chunk->offset)};
}

// A window's picture may be in a corner of a buffer as large as the screen.
RawPicture cropped(RawPicture picture, const spa_buffer& buffer) {
  const auto* crop =
      static_cast<spa_meta_region*>(spa_buffer_find_meta_data(&buffer, SPA_META_VideoCrop, sizeof(spa_meta_region)));
  if (!crop || !spa_meta_region_is_valid(crop) || (picture.layout != Layout::Bgrx && picture.layout != Layout::Rgbx))
    return picture;
  const auto [corner, size] = crop->region;
  if (picture.stride == 0) picture.stride = size_t{picture.size.width} * 4;
  const size_t skipped = corner.y * picture.stride + corner.x * size_t{4};
  if (corner.x < 0 || corner.y < 0 || skipped > picture.bytes.size()) return picture;
  picture.size = {size.width, size.height};
  picture.bytes = picture.bytes.subspan(skipped);
  return picture;
}

class NodeStream final : public Stream {
 public:
  NodeStream(std::unique_ptr<Client> client, uint32_t node) : client_(std::move(client)), node_(node) {}
  ~NodeStream() override {
    const std::lock_guard lock(*client_);
    if (stream_) pw_stream_destroy(stream_);
  }

  bool start(const std::optional<CameraMode>& camera) {
    const std::lock_guard lock(*client_);
    stream_ = pw_stream_new(client_->core(), "TalVerno",
                            pw_properties_new(PW_KEY_MEDIA_TYPE, "Video", PW_KEY_MEDIA_CATEGORY, "Capture",
                                              PW_KEY_MEDIA_ROLE, camera ? "Camera" : "Screen", nullptr));
    if (!stream_ || has_ended()) return false;
    listen();

    uint8_t memory[1024];
    spa_pod_builder builder{.data = memory, .size = sizeof memory};
    const spa_pod* format = camera ? camera_format(builder, *camera) : screen_format(builder);
    // Without DONT_RECONNECT, another source, perhaps a camera, would replace this one when it ends.
    const auto flags =
        pw_stream_flags(PW_STREAM_FLAG_AUTOCONNECT | PW_STREAM_FLAG_DONT_RECONNECT | PW_STREAM_FLAG_MAP_BUFFERS);
    if (pw_stream_connect(stream_, PW_DIRECTION_INPUT, node_, flags, &format, 1) < 0) return false;

    client_->wait(TIME_TO_AGREE, [&] { return mode_ || has_ended(); });
    if (mode_) client_->wait(TIME_FOR_FIRST_PICTURE, [&] { return newest_ || has_ended(); });
    if (!mode_ || has_ended()) return false;
    size_ = newest_ ? picture().size : mode_->size;
    return true;
  }

  Size size() override { return size_; }

  Result<void> next(std::chrono::milliseconds patience, const Take& take) override {
    const std::lock_guard lock(*client_);
    client_->wait(patience, [&] { return newest_ || has_ended(); });
    if (has_ended()) return std::unexpected(base::Error{"PipeWire has lost the source"});
    if (!newest_) return {};
    take(picture());
    give_back();
    return {};
  }

 private:
  bool has_ended() const { return has_failed_ || !client_->nodes().contains(node_); }

  RawPicture picture() const {
    const spa_buffer& buffer = *newest_->buffer;
    const size_t stride = std::max(buffer.datas[0].chunk->stride, 0);
    return cropped({.layout = mode_->layout, .size = mode_->size, .stride = stride, .bytes = bytes_of(buffer)}, buffer);
  }

  void give_back() {
    if (newest_) pw_stream_queue_buffer(stream_, std::exchange(newest_, nullptr));
  }

  void keep_newest() {
    while (pw_buffer* buffer = pw_stream_dequeue_buffer(stream_)) {
      if (mode_ && !bytes_of(*buffer->buffer).empty()) std::swap(buffer, newest_);
      if (buffer) pw_stream_queue_buffer(stream_, buffer);
    }
    client_->wake();
  }

  void agree(const spa_pod* format) {
    give_back();
    mode_ = format ? read_mode(format) : std::nullopt;
    client_->wake();
    if (!mode_) return;

    uint8_t memory[512];
    spa_pod_builder builder{.data = memory, .size = sizeof memory};
    const spa_pod* wishes[]{
        static_cast<spa_pod*>(spa_pod_builder_add_object(
            &builder, SPA_TYPE_OBJECT_ParamBuffers, SPA_PARAM_Buffers, SPA_PARAM_BUFFERS_buffers,
            SPA_POD_CHOICE_RANGE_Int(ENOUGH_BUFFERS, 1, 32), SPA_PARAM_BUFFERS_dataType,
            SPA_POD_CHOICE_FLAGS_Int(1 << SPA_DATA_MemPtr | 1 << SPA_DATA_MemFd))),
        static_cast<spa_pod*>(spa_pod_builder_add_object(&builder, SPA_TYPE_OBJECT_ParamMeta, SPA_PARAM_Meta,
                                                         SPA_PARAM_META_type, SPA_POD_Id(SPA_META_VideoCrop),
                                                         SPA_PARAM_META_size, SPA_POD_Int(sizeof(spa_meta_region))))};
    pw_stream_update_params(stream_, wishes, std::size(wishes));
  }

  void listen() {
    static constexpr pw_stream_events EVENTS{
        .version = PW_VERSION_STREAM_EVENTS,
        .state_changed =
            [](void* self, pw_stream_state, pw_stream_state state, const char*) {
              NodeStream& stream = *static_cast<NodeStream*>(self);
              stream.has_failed_ |= state == PW_STREAM_STATE_ERROR || state == PW_STREAM_STATE_UNCONNECTED;
              stream.client_->wake();
            },
        .param_changed =
            [](void* self, uint32_t id, const spa_pod* value) {
              if (id == SPA_PARAM_Format) static_cast<NodeStream*>(self)->agree(value);
            },
        .remove_buffer =
            [](void* self, pw_buffer* buffer) {
              if (pw_buffer*& newest = static_cast<NodeStream*>(self)->newest_; newest == buffer) newest = nullptr;
            },
        .process = [](void* self) { static_cast<NodeStream*>(self)->keep_newest(); }};
    pw_stream_add_listener(stream_, &hook_, &EVENTS, this);
  }

  const std::unique_ptr<Client> client_;
  const uint32_t node_;
  pw_stream* stream_ = nullptr;
  spa_hook hook_{};
  std::optional<CameraMode> mode_;
  Size size_;
  pw_buffer* newest_ = nullptr;  // kept from the source until it is taken or a newer one comes
  bool has_failed_ = false;
};

}

std::unique_ptr<Stream> open_node(std::unique_ptr<Client> client, uint32_t node,
                                  const std::optional<CameraMode>& camera) {
  auto stream = std::make_unique<NodeStream>(std::move(client), node);
  return stream->start(camera) ? std::move(stream) : nullptr;
}

}
