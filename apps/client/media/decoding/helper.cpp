#include "media/decoding/helper.h"

#include <algorithm>
#include <future>
#include <system_error>
#include <thread>
#include <utility>

#include <poll.h>
#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include "imaging/decode.h"
#include "media/decoding/budget.h"
#include "media/net_images/decode_limits.h"
#include "media/video/animation_decode.h"
#include "platform/helper_process.h"

namespace decoding {
namespace {

using namespace std::chrono_literals;

constexpr const char* CLOSING = "the program is closing";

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

// The running program that makes the decoders. Its destructor ends it and all of them.
class Helper::Program {
 public:
  explicit Program(platform::HelperProcess process) : process_(process) {}
  Program(const Program&) = delete;
  ~Program() {
    end();
    close(process_.socket);
    const auto reap = [id = process_.id] { waitpid(id, nullptr, 0); };
    try {
      std::thread(reap).detach();
    } catch (const std::system_error&) {  // the system allows no more threads
      reap();
    }
  }

  void end() const { kill(-process_.id, SIGKILL); }

  bool is_alive() const {
    pollfd socket{.fd = process_.socket};
    return poll(&socket, 1, 0) == 0;  // it never writes, so the socket is only readable once it has ended
  }

  Result<std::unique_ptr<Wire>> make_decoder(Module module, size_t memory, Use use = Use::Files) const {
    int other_socket = -1;
    const auto end = Wire::make(other_socket, use == Use::CallVideo ? 5s : 60s);
    if (!end) return std::unexpected(end.error());
    hand_over(process_.socket, {module, memory, use, {other_socket, end->memory}});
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
  if (is_stopped_) return std::unexpected(base::Error{CLOSING});
  if (program_ && program_->is_alive()) return program_;
  const auto started = platform::start_helper("talverno-decoder", platform::HelperKind::Detached);
  if (!started) return std::unexpected(started.error());
  return program_ = std::make_shared<Program>(*started);
}

Result<Helper::Decoder> Helper::take_decoder(Module module, size_t memory) {
  const std::lock_guard lock(mutex_);
  std::erase_if(idle_, [](const Decoder& decoder) { return decoder.wire->is_closed(); });
  const auto found = std::ranges::find(idle_, module, &Decoder::module);
  if (found != idle_.end() && memory == FIRST_MEMORY) {
    Decoder decoder = std::move(*found);
    idle_.erase(found);
    return decoder;
  }
  if (memory > FIRST_MEMORY) idle_.clear();
  const auto program = running_program();
  if (!program) return std::unexpected(program.error());
  auto wire = (*program)->make_decoder(module, memory);
  if (!wire) return std::unexpected(wire.error());
  return Decoder{*program, module, memory, std::move(*wire), {}};
}

// A decoder with another amount of memory than usual was made for one file only, and ends here.
void Helper::give_back(Decoder decoder) {
  const std::lock_guard lock(mutex_);
  constexpr size_t MOST_IDLE = ALL_MEMORY / FIRST_MEMORY;
  decoder.used = Clock::now();
  if (is_stopped_ || decoder.memory != FIRST_MEMORY) return;
  idle_.push_back(std::move(decoder));
  if (idle_.size() > MOST_IDLE) idle_.erase(idle_.begin());
}

template <class T> struct Helper::Job {
  Order order;
  std::string key{};
  std::function<Result<T>(Wire&)> read;
  Take<T> take{};
};

template <class T> void Helper::add(File file, Job<T> job) {
  Workers::Job work{.owner = file.owner, .memory = FIRST_MEMORY, .weight = file.bytes.size()};
  work.ended = std::exchange(file.ended, {});
  work.run = [this, file = std::move(file), job = std::move(job)](size_t memory) {
    return file.is_wanted && !file.is_wanted() ? 0 : run(file, job, memory);
  };
  workers_.add(std::move(work));
}

// Returns how much memory the file needs, if that is more than `memory`.
template <class T> size_t Helper::run(const File& file, const Job<T>& job, size_t memory) {
  const Module module = module_for(job.order.kind, file.bytes);
  for (int tries = 0; tries < 3; ++tries) {
    auto decoder = take_decoder(module, memory);
    if (!decoder) {
      job.take(std::unexpected(decoder.error()));
      return 0;
    }
    Wire& wire = *decoder->wire;
    put_job(wire, job.order, job.key, file.bytes);
    wire.pass_turn();
    wire.wait_for_turn();
    const auto outcome = wire.take<Outcome>();
    if (outcome == Outcome::TooBig) {
      const auto needed = wire.take<uint64_t>();
      if (memory == FIRST_MEMORY && needed > memory && needed <= MOST_MEMORY) {  // it may ask for more once
        if (module != Module::Media) give_back(std::move(*decoder));  // a media decoder has already filled its memory
        return needed;
      }
      wire.give_up();
    }
    auto answer = job.read(wire);
    if (!wire.is_broken()) {
      if (outcome == Outcome::Done) give_back(std::move(*decoder));
      job.take(std::move(answer));
      return 0;
    }
    if (decoder->program->is_alive()) break;  // a file that ends its decoder isn't tried again
  }
  job.take(std::unexpected(base::Error{"the file takes too much memory or time"}));
  return 0;
}

template <class T> Result<T> Helper::wait_for(File file, Job<T> job) {
  // Answers with an error if the job is thrown away.
  struct Awaited {
    std::promise<Result<T>> answer;
    bool is_there = false;
    ~Awaited() {
      if (!is_there) answer.set_value(std::unexpected(base::Error{CLOSING}));
    }
  };
  auto awaited = std::make_shared<Awaited>();
  auto answer = awaited->answer.get_future();
  job.take = [awaited = std::move(awaited)](Result<T> taken) {
    awaited->is_there = true;
    awaited->answer.set_value(std::move(taken));
  };
  add(std::move(file), std::move(job));
  return answer.get();
}

namespace {

Order image_order(size_t most_pixels, bool with_colour) {
  return {.kind = Kind::Image, .with_colour = with_colour, .most_pixels = most_pixels};
}

auto image_reader(size_t most_pixels) {
  return [most_pixels](Wire& wire) { return take_image(wire, most_pixels); };
}

}

template <class T> Helper::Take<T> Helper::until_forgotten(Take<T> take) {
  return [this, take = std::move(take), since = forgotten_.load()](Result<T> answer) {
    if (forgotten_ == since) take(std::move(answer));
  };
}

void Helper::forget_all() {
  ++forgotten_;
}

void Helper::image(File file, size_t most_pixels, bool with_colour, Take<Image> take) {
  add<Image>(std::move(file), {.order = image_order(most_pixels, with_colour),
                               .read = image_reader(most_pixels),
                               .take = until_forgotten(std::move(take))});
}

void Helper::poster(File file, Take<Image> take) {
  add<Image>(std::move(file), {.order = {.kind = Kind::Poster},
                               .read = image_reader(net_images::FEWEST_KEPT_PIXELS),
                               .take = until_forgotten(std::move(take))});
}

void Helper::animation(File file, std::string key, Take<Animation> take) {
  add<Animation>(std::move(file), {.order = {.kind = Kind::Animation},
                                   .key = std::move(key),
                                   .read = take_animation,
                                   .take = until_forgotten(std::move(take))});
}

Result<Image> Helper::image(std::string_view file, size_t most_pixels, bool with_colour) {
  return wait_for<Image>({file}, {.order = image_order(most_pixels, with_colour), .read = image_reader(most_pixels)});
}

Result<Image> Helper::poster(std::string_view file) {
  return wait_for<Image>({file},
                         {.order = {.kind = Kind::Poster}, .read = image_reader(net_images::FEWEST_KEPT_PIXELS)});
}

Result<Animation> Helper::animation(std::string_view key, std::string_view file) {
  return wait_for<Animation>({file},
                             {.order = {.kind = Kind::Animation}, .key = std::string(key), .read = take_animation});
}

Result<Picture> Helper::picture(std::string_view file) {
  return wait_for<Picture>({file}, {.order = {.kind = Kind::Picture}, .read = take_picture});
}

Result<Sound> Helper::sound(std::string_view file, media::Owner owner) {
  return wait_for<Sound>({.bytes = file, .owner = owner}, {.order = {.kind = Kind::Sound}, .read = take_sound});
}

Result<std::shared_ptr<Wire>> Helper::player_decoder(size_t memory, bool is_sound) {
  constexpr media::Owner FILMS{1}, SOUNDS{2};  // the user has started them, whoever posted them
  struct Decoder {
    std::shared_ptr<const void> room;
    std::shared_ptr<Program> program;
    std::unique_ptr<Wire> wire;
  };
  auto room = workers_.reserve(is_sound ? SOUNDS : FILMS, memory);
  const std::lock_guard lock(mutex_);
  auto program = running_program();
  if (!program) return std::unexpected(program.error());
  if (!room) return std::unexpected(base::Error{"other files take all the memory"});
  auto wire = (*program)->make_decoder(Module::Media, memory, Use::Film);
  if (!wire) return std::unexpected(wire.error());
  const auto decoder = std::make_shared<Decoder>(std::move(room), std::move(*program), std::move(*wire));
  return std::shared_ptr<Wire>(decoder, decoder->wire.get());
}

Result<std::unique_ptr<Wire>> Helper::call_decoder() {
  const std::lock_guard lock(mutex_);
  const auto program = running_program();
  if (!program) return std::unexpected(program.error());
  return (*program)->make_decoder(Module::None, FOR_CALL_VIDEO, Use::CallVideo);
}

bool Helper::has_room_for(const File& file) const {
  return workers_.has_room_for(file.owner, file.bytes.size());
}

void Helper::when_idle(std::function<void()> work) {
  workers_.when_idle(std::move(work));
}

void Helper::rest() {
  constexpr auto SHORT = 3s, LONG = 15s;
  const std::unique_lock lock(mutex_, std::try_to_lock);
  if (!lock) return;  // another thread needs a decoder, and the interface thread doesn't wait
  const auto now = Clock::now();
  std::erase_if(idle_, [&](const Decoder& decoder) { return now - decoder.used > LONG; });
  for (const Decoder& decoder : idle_)
    if (now - decoder.used > SHORT) decoder.wire->clear();
  if (program_.use_count() == 1) program_.reset();  // no decoder is left
}

void Helper::stop() {
  {
    const std::lock_guard lock(mutex_);
    is_stopped_ = true;
    idle_.clear();
    if (program_) program_->end();
    program_.reset();
  }
  workers_.stop();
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
