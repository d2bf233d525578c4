#pragma once

#include <chrono>
#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/result.h"
#include "voice/call/voice_event.h"

// Calls, cameras and streams as the client holds them. Handles never wait, and any thread may use them. Dropping one
// ends its call, camera or stream.
namespace voice {

using UserId = uint64_t;
using Redraw = std::function<void()>;  // called from any thread

// Called from a thread of the engine, one event at a time, Ended last.
using Report = std::function<void(VoiceEvent)>;

struct Login {
  std::string endpoint;  // as the service named it
  std::string token, session_id;
  UserId user = 0;
  uint64_t server = 0;
  uint64_t channel = 0;  // not used for a stream
};

constexpr uint16_t LOUDEST_PERCENT = 200;  // of a person or a stream

struct CallSettings {
  uint32_t bitrate = 64000;  // kept within 8000 to 384000
  bool self_mute = false, self_deaf = false;
  std::map<UserId, uint16_t> percent;  // volumes; 100 for users who aren't in it
};

struct Picture {
  std::shared_ptr<const uint8_t[]> rgba;  // null: the video is too large to be shown
  uint32_t width = 0, height = 0;
  uint64_t number = 0;  // each new picture has another one
};

struct VideoStats {
  std::string codec = "H264";
  std::string backend;  // "OpenH264"; empty: none yet
  uint64_t dropped_frames = 0, key_frame_requests = 0;
  uint32_t width = 0, height = 0;
  float frames_per_second = 0;
  uint32_t kilobits_per_second = 0;
};

struct ShareSource {
  std::string id;  // "display:1", "window:7", "camera:3"
  std::string name;
  bool is_window = false;
  std::shared_ptr<void>
      grant{};  // from the desktop's picker: the id is good, and the desktop says "sharing", while it is held
};

struct ShareWish {
  std::string source_id;
  uint32_t height = 720, frames_per_second = 30;
  bool with_audio = false;
};

struct AudioDevice {
  std::string id, name;
};

struct AudioDeviceList {
  std::vector<AudioDevice> inputs, outputs;
  std::optional<std::string> default_input_name, default_output_name;
};

struct Sound {
  int channels = 0;
  std::vector<float> samples;  // 48 kHz; the channels take turns
};

class VideoFeed {
 public:
  virtual ~VideoFeed() = default;
  virtual std::optional<Picture> latest() = 0;  // for the user's own video, this also requests the next preview
  virtual VideoStats stats() = 0;
};

class CameraFeed : public VideoFeed {
 public:
  virtual std::optional<std::string> failure() = 0;  // why it has stopped, for example unplugged
};

class OwnStream : public VideoFeed {
 public:
  virtual void stop() = 0;
};

class WatchedStream : public VideoFeed {
 public:
  virtual void stop() = 0;
  virtual void set_volume(uint16_t percent) = 0;
};

// The cameras of the others. One that nobody has seen in the last seconds isn't decoded.
class RemoteVideoFrames {
 public:
  virtual ~RemoteVideoFrames() = default;
  virtual std::optional<Picture> latest(UserId, bool is_seen = true) = 0;
  virtual void set_box(UserId, uint32_t width, uint32_t height) = 0;  // where it is shown: pictures fit into it
};

class MicTest {
 public:
  virtual ~MicTest() = default;

  // None: the test has given up. Keep asking: the test ends when nobody has asked for 2 s.
  virtual std::optional<float> level_db() = 0;
};

// Its streams end together with the call.
class VoiceCall {
 public:
  virtual ~VoiceCall() = default;

  // Call this again for another server: the old connection ends without a failure, and camera and streams go on.
  virtual void connect(Login, Report) = 0;
  virtual void apply(CallSettings) = 0;

  virtual bool set_camera(std::shared_ptr<CameraFeed>) = 0;  // null: off. False: the connection has ended
  virtual std::shared_ptr<RemoteVideoFrames> remote_video() = 0;

  virtual std::shared_ptr<OwnStream> go_live(Login, ShareWish, Report) = 0;
  virtual std::shared_ptr<WatchedStream> watch(Login, Report) = 0;
};

class Engine {
 public:
  virtual ~Engine() = default;

  virtual std::unique_ptr<VoiceCall> make_call(CallSettings, Redraw) = 0;
  virtual std::unique_ptr<MicTest> test_microphone() = 0;

  // These may wait: never call them on an event loop or the interface thread.
  virtual AudioDeviceList audio_devices() = 0;
  virtual std::optional<Sound> read_ogg_opus(std::string_view file) = 0;
  virtual Result<std::vector<ShareSource>> cameras() = 0;
  virtual Result<std::vector<ShareSource>> share_sources() = 0;
  virtual Result<std::optional<ShareSource>> pick_source() = 0;  // in the desktop's own picker. None: cancelled
  virtual std::optional<Picture> thumbnail(std::string source_id, uint32_t most_width) = 0;
  virtual Result<std::shared_ptr<CameraFeed>> open_camera(std::string source_id, Redraw) = 0;

  // At exit: gives the threads of dropped handles this long to say goodbye.
  virtual void finish(std::chrono::milliseconds) = 0;
};

Result<Engine*> engine();  // the first call loads it, in some 12 ms
Engine* loaded_engine();   // null: nobody has needed it

bool desktop_picks_source();  // Wayland: pick_source() in place of share_sources()

}
