#include "media/decoding/helper.h"

#include <algorithm>
#include <thread>
#include <utility>

#include <poll.h>
#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include "imaging/decode.h"
#include "media/net_images/decode_limits.h"
#include "media/video/animation_decode.h"
#include "platform/helper_process.h"

namespace decoding {
namespace {

using namespace std::chrono_literals;

Module module_for(Kind kind, std::string_view file) {
  const imaging::Format format = imaging::format_of(file);
  const bool can_move =
      format == imaging::Format::Gif || format == imaging::Format::Png || format == imaging::Format::WebP;
  if (kind == Kind::Image || kind == Kind::Picture || can_move) return Module::None;
  return kind == Kind::Animation && video::is_sticker(file) ? Module::Lottie : Module::Media;
}

std::mutex offered_mutex;
std::weak_ptr<Helper> offered;

}

// Makes the decoders, and ends with them.
class Helper::Program {
 public:
  explicit Program(platform::HelperProcess process) : process_(process) {}
  Program(const Program&) = delete;
  ~Program() {
    end();
    close(process_.socket);
    std::thread([id = process_.id] { waitpid(id, nullptr, 0); }).detach();
  }

  void end() const { kill(-process_.id, SIGKILL); }

  bool is_alive() const {
    pollfd socket{.fd = process_.socket};
    return poll(&socket, 1, 0) == 0;  // it never says anything
  }

  Result<std::unique_ptr<Wire>> make_decoder(Module module, bool is_for_big) const {
    int other_socket = -1;
    const auto end = Wire::make(other_socket);
    if (!end) return std::unexpected(end.error());
    hand_over(process_.socket, {module, is_for_big, {other_socket, end->memory}});
    close(other_socket);
    return std::make_unique<Wire>(*end);
  }

 private:
  const platform::HelperProcess process_;
};

Helper::Helper() = default;

Helper::~Helper() {
  stop();
}

void Helper::start() {
  const std::lock_guard lock(mutex_);
  (void)running_program();
}

// Called with the lock held.
Result<std::shared_ptr<Helper::Program>> Helper::running_program() {
  if (is_stopped_) return std::unexpected(base::Error{"the program is closing"});
  if (program_ && program_->is_alive()) return program_;
  const auto started = platform::start_helper("talverno-decoder", platform::HelperKind::Detached);
  if (!started) return std::unexpected(started.error());
  return program_ = std::make_shared<Program>(*started);
}

Result<Helper::Decoder> Helper::take_decoder(Module module, bool is_for_big) {
  const std::lock_guard lock(mutex_);
  std::erase_if(idle_, [](const Decoder& decoder) { return decoder.wire->is_closed(); });
  const auto found = std::ranges::find(idle_, module, &Decoder::module);
  if (found != idle_.end() && !is_for_big) {
    Decoder decoder = std::move(*found);
    idle_.erase(found);
    return decoder;
  }
  const auto program = running_program();
  if (!program) return std::unexpected(program.error());
  auto wire = (*program)->make_decoder(module, is_for_big);
  if (!wire) return std::unexpected(wire.error());
  return Decoder{*program, module, std::move(*wire), {}};
}

void Helper::give_back(Decoder decoder) {
  const std::lock_guard lock(mutex_);
  decoder.used = Clock::now();
  if (!is_stopped_) idle_.push_back(std::move(decoder));
}

template <class Take>
auto Helper::ask(const Order& order, std::string_view key, std::string_view file, Take take)
    -> std::invoke_result_t<Take, Wire&> {
  std::unique_lock is_big(big_pictures_, std::defer_lock);
  for (int tries = 0; tries < 3; ++tries) {
    auto decoder = take_decoder(module_for(order.kind, file), is_big.owns_lock());
    if (!decoder) return std::unexpected(decoder.error());
    Wire& wire = *decoder->wire;
    put_job(wire, order, key, file);
    wire.pass_turn();
    wire.wait_for_turn();
    const auto outcome = wire.take<Outcome>();
    if (outcome == Outcome::TooBig && !is_big) {
      give_back(std::move(*decoder));
      is_big.lock();
      continue;
    }
    auto answer = take(wire);
    if (!wire.is_broken()) {
      if (outcome == Outcome::Done && !is_big) give_back(std::move(*decoder));
      return answer;
    }
    if (decoder->program->is_alive()) break;  // a file that ends its decoder isn't tried again
  }
  return std::unexpected(base::Error{"the file takes too much memory or time"});
}

Result<Image> Helper::image(std::string_view file, size_t most_pixels, bool with_colour) {
  return ask({.kind = Kind::Image, .with_colour = with_colour, .most_pixels = most_pixels}, {}, file,
             [&](Wire& wire) { return take_image(wire, most_pixels); });
}

Result<Image> Helper::poster(std::string_view file) {
  return ask({.kind = Kind::Poster}, {}, file,
             [](Wire& wire) { return take_image(wire, net_images::FEWEST_KEPT_PIXELS); });
}

Result<Animation> Helper::animation(std::string_view key, std::string_view file) {
  return ask({.kind = Kind::Animation}, key, file, take_animation);
}

Result<Picture> Helper::picture(std::string_view file) {
  return ask({.kind = Kind::Picture}, {}, file, take_picture);
}

Result<Sound> Helper::sound(std::string_view file) {
  return ask({.kind = Kind::Sound}, {}, file, take_sound);
}

void Helper::rest() {
  constexpr auto SHORT = 3s, LONG = 15s;
  const std::unique_lock lock(mutex_, std::try_to_lock);
  if (!lock) return;  // somebody needs one, and the interface waits for nobody
  const auto now = Clock::now();
  std::erase_if(idle_, [&](const Decoder& decoder) { return now - decoder.used > LONG; });
  for (const Decoder& decoder : idle_)
    if (now - decoder.used > SHORT) decoder.wire->clear();
  if (program_.use_count() == 1) program_.reset();  // no decoder is left
}

void Helper::stop() {
  const std::lock_guard lock(mutex_);
  is_stopped_ = true;
  idle_.clear();
  if (program_) program_->end();
  program_.reset();
}

std::shared_ptr<Helper> shared_helper() {
  const std::lock_guard lock(offered_mutex);
  const auto helper = offered.lock();
  return helper ? helper : std::make_shared<Helper>();
}

void offer(const std::shared_ptr<Helper>& helper) {
  const std::lock_guard lock(offered_mutex);
  offered = helper;
}

}
