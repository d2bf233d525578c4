#include <algorithm>
#include <cerrno>
#include <cstring>
#include <utility>

#include <fcntl.h>
#include <fmt/format.h>
#include <linux/videodev2.h>
#include <poll.h>
#include <sys/ioctl.h>
#include <sys/mman.h>
#include <unistd.h>

#include "base/text/utf8.h"
#include "platform/capture/camera_modes.h"

namespace capture::v4l2 {
namespace {

constexpr int DEVICE_NUMBERS = 256, BUFFERS = 4, MOST_FAILURES_IN_A_ROW = 3;
constexpr v4l2_buf_type CAPTURE = V4L2_BUF_TYPE_VIDEO_CAPTURE;

struct Format {
  Layout layout;
  uint32_t code;
};
constexpr Format FORMATS[]{{Layout::Yuy2, V4L2_PIX_FMT_YUYV},   {Layout::Nv12, V4L2_PIX_FMT_NV12},
                           {Layout::I420, V4L2_PIX_FMT_YUV420}, {Layout::Bgrx, V4L2_PIX_FMT_XBGR32},
                           {Layout::Bgr, V4L2_PIX_FMT_BGR24},   {Layout::Mjpeg, V4L2_PIX_FMT_MJPEG}};

class Device {
 public:
  explicit Device(const std::string& path) : file(open(path.c_str(), O_RDWR | O_NONBLOCK | O_CLOEXEC)) {}
  Device(const Device&) = delete;
  ~Device() {
    if (file >= 0) close(file);
  }

  template <class T> bool ask(unsigned long request, T& record) const {
    int answer;
    do answer = ioctl(file, request, &record);
    while (answer < 0 && errno == EINTR);
    return answer >= 0;
  }

  const int file;
};

struct Found {
  Camera camera;
  std::string path;
};

template <size_t SIZE> std::string text_of(const uint8_t (&field)[SIZE]) {
  return text::make_utf8(std::string(field, std::ranges::find(field, 0)));
}

std::vector<Found> find_cameras() {
  constexpr uint32_t NEEDED = V4L2_CAP_VIDEO_CAPTURE | V4L2_CAP_STREAMING;
  std::vector<Found> found;
  std::vector<std::string> buses;
  for (int number = 0; number < DEVICE_NUMBERS && found.size() < MOST_CAMERAS; ++number) {
    const std::string path = fmt::format("/dev/video{}", number);
    v4l2_capability about{};
    if (!Device(path).ask(VIDIOC_QUERYCAP, about) || (about.device_caps & NEEDED) != NEEDED) continue;

    // The device's number may change, but its bus doesn't. An infrared camera has the same bus as the normal camera
    // beside it, so they are counted.
    const std::string name = text_of(about.card), bus = text_of(about.bus_info);
    const std::string key = fmt::format("v4l2:{}|{}", bus, std::ranges::count(buses, bus));
    buses.push_back(bus);
    found.push_back({{camera_id(key), name.empty() ? "Camera" : name}, path});
  }
  return found;
}

double fastest_rate(const Device& device, uint32_t code, Size size) {
  double fastest = 0;
  v4l2_frmivalenum interval{.pixel_format = code, .width = size.width, .height = size.height};
  for (; interval.index < MOST_MODES && device.ask(VIDIOC_ENUM_FRAMEINTERVALS, interval); ++interval.index) {
    const v4l2_fract time = interval.type == V4L2_FRMIVAL_TYPE_DISCRETE ? interval.discrete : interval.stepwise.min;
    fastest = std::max(fastest, double(time.denominator) / std::max(time.numerator, 1u));
  }
  return fastest > 0 ? fastest : CAMERA_FRAMES_PER_SECOND;
}

std::vector<CameraMode> modes_of(const Device& device, Size wanted) {
  std::vector<CameraMode> modes;
  for (const auto [layout, code] : FORMATS) {
    v4l2_frmsizeenum sizes{.pixel_format = code};
    for (; sizes.index < MOST_MODES && device.ask(VIDIOC_ENUM_FRAMESIZES, sizes); ++sizes.index) {
      const Size size = sizes.type == V4L2_FRMSIZE_TYPE_DISCRETE
                            ? Size{sizes.discrete.width, sizes.discrete.height}
                            : Size{std::min(wanted.width, sizes.stepwise.max_width),
                                   std::min(wanted.height, sizes.stepwise.max_height)};
      modes.push_back({layout, size, fastest_rate(device, code, size)});
    }
  }
  return modes;
}

class CameraStream final : public Stream {
 public:
  explicit CameraStream(const std::string& path) : device_(path) {}
  ~CameraStream() override {
    for (const auto buffer : buffers_) munmap(buffer.data(), buffer.size());
  }

  bool start(Size wanted) {
    const auto mode = best_mode(modes_of(device_, wanted), wanted);
    v4l2_buf_type type = CAPTURE;
    return mode && set_mode(*mode) && map_buffers() && device_.ask(VIDIOC_STREAMON, type);
  }

  Size size() override { return shape_.size; }

  Result<void> next(std::chrono::milliseconds patience, const Take& take) override {
    pollfd ready{.fd = device_.file, .events = POLLIN};
    if (poll(&ready, 1, patience.count()) <= 0) return {};

    std::optional<v4l2_buffer> newest;
    for (v4l2_buffer buffer = blank(); device_.ask(VIDIOC_DQBUF, buffer); buffer = blank()) {
      if (newest) device_.ask(VIDIOC_QBUF, *newest);
      newest = buffer;
    }
    failures_ = newest ? 0 : failures_ + 1;
    if (failures_ == MOST_FAILURES_IN_A_ROW) return std::unexpected(base::Error{"The camera stopped sending pictures"});
    if (!newest) return {};

    RawPicture picture = shape_;
    const auto memory = buffers_.at(newest->index);
    picture.bytes = memory.first(std::min<size_t>(newest->bytesused, memory.size()));
    if (!(newest->flags & V4L2_BUF_FLAG_ERROR)) take(picture);
    device_.ask(VIDIOC_QBUF, *newest);
    return {};
  }

 private:
  static v4l2_buffer blank(uint32_t index = 0) { return {.index = index, .type = CAPTURE, .memory = V4L2_MEMORY_MMAP}; }

  bool set_mode(const CameraMode& mode) {
    const uint32_t code = std::ranges::find(FORMATS, mode.layout, &Format::layout)->code;
    v4l2_format format{.type = CAPTURE};
    v4l2_pix_format& pixels = format.fmt.pix;
    pixels = {.width = mode.size.width, .height = mode.size.height, .pixelformat = code, .field = V4L2_FIELD_NONE};
    if (!device_.ask(VIDIOC_S_FMT, format) || pixels.pixelformat != code) return false;
    shape_ = {.layout = mode.layout, .size = {pixels.width, pixels.height}, .stride = pixels.bytesperline};

    v4l2_streamparm rate{.type = CAPTURE};
    rate.parm.capture.timeperframe = {1, CAMERA_FRAMES_PER_SECOND};
    device_.ask(VIDIOC_S_PARM, rate);  // a camera that refuses keeps its own rate
    return true;
  }

  bool map_buffers() {
    v4l2_requestbuffers request{.count = BUFFERS, .type = CAPTURE, .memory = V4L2_MEMORY_MMAP};
    if (!device_.ask(VIDIOC_REQBUFS, request)) return false;
    for (uint32_t index = 0; index < request.count; ++index) {
      v4l2_buffer buffer = blank(index);
      if (!device_.ask(VIDIOC_QUERYBUF, buffer)) return false;
      void* memory = mmap(nullptr, buffer.length, PROT_READ, MAP_SHARED, device_.file, buffer.m.offset);
      if (memory == MAP_FAILED) return false;
      buffers_.emplace_back(static_cast<uint8_t*>(memory), buffer.length);
      if (!device_.ask(VIDIOC_QBUF, buffer)) return false;
    }
    return !buffers_.empty();
  }

  const Device device_;  // closing it stops the camera
  RawPicture shape_;
  std::vector<std::span<uint8_t>> buffers_;
  int failures_ = 0;
};

}

std::vector<Camera> list_cameras() {
  std::vector<Camera> cameras;
  for (Found& found : find_cameras()) cameras.push_back(std::move(found.camera));
  return cameras;
}

Result<std::unique_ptr<Stream>> open_camera(uint64_t id, Size wanted) {
  for (const Found& found : find_cameras()) {
    if (found.camera.id != id) continue;
    auto stream = std::make_unique<CameraStream>(found.path);
    if (!stream->start(wanted)) return std::unexpected(base::Error{CAMERA_IS_BUSY});
    return stream;
  }
  return std::unexpected(base::Error{CAMERA_IS_MISSING});
}

}
