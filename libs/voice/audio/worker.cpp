/*
 * Keeps a speaker and, where possible, a microphone open, and moves sound between them and the
 * call. run() repeats pass(), which handles stopping and resting, follows changed settings and
 * devices, opens what is missing and then lets the block pass do its work. Calls from other
 * threads only change shared state and, where the worker should react at once, ring its bell;
 * devices are opened and closed in pass(). The speaker leads: its failure closes both devices,
 * while a lost microphone is retried as the sound goes on.
 */
#include "voice/audio/worker.h"

#include "base/log.h"
#include "platform/thread_priority.h"

namespace voice::audio {
namespace {

using namespace std::chrono_literals;

constexpr const char* LOG = "voice::audio";

// Sound and commands wake the worker. By itself it only looks after the devices.
constexpr std::chrono::milliseconds SYSTEM_CHECK = 100ms, SHORT_BACK_OFF = 250ms, LONG_BACK_OFF = 5s;
constexpr auto QUIET_FOR = 10s;
constexpr int QUICK_ATTEMPTS = 24;
constexpr auto PROVEN_AFTER = 5s;  // a speaker that has run this long has its failures forgotten
constexpr auto MICROPHONE_RETRY = 2s, MICROPHONE_PATIENCE = 5s, TEST_PATIENCE = 2s;

// Asking for the level is also the sign of life: a holder who stops asking lets the test end after
// TEST_PATIENCE, and from then on level_db() gives none.
class RunningMicTest : public MicTest {
 public:
  explicit RunningMicTest(std::shared_ptr<Worker> worker) : worker_(std::move(worker)) { worker_->set_active(true); }
  ~RunningMicTest() override { worker_->stop(); }

  std::optional<float> level_db() override {
    if (worker_->shared.stop) return std::nullopt;
    worker_->keep_alive();
    return worker_->shared.level_db.load();
  }

 private:
  // Shared ownership keeps the stop flag and the level readable through the handle after run() has
  // returned.
  std::shared_ptr<Worker> worker_;
};

}

Worker::Worker(Controls& controls, audio_devices::Devices& devices, Use use, GiveUp give_up)
    : controls(controls),
      devices_(devices),
      use_(use),
      give_up_(std::move(give_up)),
      block_pass_(controls, shared, use) {}

void Worker::run() {
  if (use_ == Use::Call) thread_priority::raise(thread_priority::Kind::Audio, "audio worker");
  while (const auto rest = pass(std::chrono::steady_clock::now())) shared.worker_bell.wait_for(*rest);
}

std::optional<std::chrono::milliseconds> Worker::pass(Time now) {
  if (is_forgotten(now)) stop();
  // The devices are closed here and not in stop(), which any thread may call while a pass is using
  // them.
  if (shared.stop) {
    close_devices();
    return std::nullopt;
  }
  // Rounded up, since a remainder under 1 ms would become a rest of 0 and the loop would spin
  // until the back-off ends.
  if (now < backs_off_until_) return std::chrono::ceil<Rest>(backs_off_until_ - now);
  follow_settings(now);
  follow_system(now);
  follow_company(now);
  // While inactive, waiting sound is dropped so that it can't be played late, and a closed speaker
  // stays closed until the worker is active again.
  if (!shared.active) {
    shared.mixed.clear();
    block_pass_.show_level(SILENT_DB);
    return SYSTEM_CHECK;
  }

  // This comes before the failure check, so a speaker that ran for 5 s and then failed starts
  // again at attempt 1.
  if (speaker_ && now - *opened_at_ >= PROVEN_AFTER) attempts_ = 0;
  if (speaker_ && speaker_->failure) return give_up_speaker(now);
  if (!speaker_)
    if (const auto opened = open_devices(now); !opened) return wait_for_speaker(now, opened.error().text);
  watch_microphone(now);
  block_pass_.run(speaker_->callback, microphone_ ? &microphone_->callback : nullptr);
  return SYSTEM_CHECK;
}

void Worker::set_active(bool is_active) {
  // The track calls this on every change of flow, often with the same value, and a repeat must not
  // start new epochs or a resync.
  if (shared.active.exchange(is_active) == is_active) return;
  if (!is_active) {
    ++shared.microphone_epoch;
    ++shared.speaker_epoch;
    shared.resync = true;
  }
  shared.worker_bell.ring();
}

bool Worker::play(const Block& block) {
  const bool has_room = shared.mixed.push(block);
  shared.worker_bell.ring();
  return has_room;
}

void Worker::set_alone(bool is_alone) {
  if (shared.alone.exchange(is_alone) != is_alone) shared.worker_bell.ring();
}

void Worker::set_muted(bool microphone, bool speaker) {
  // The track calls this on every tick, so only a real change may get past the exchanges.
  if (shared.microphone_muted.exchange(microphone) != microphone) {
    ++shared.microphone_epoch;
    shared.resync = true;
  }
  if (shared.speaker_muted.exchange(speaker) == speaker) return;
  ++shared.speaker_epoch;
  shared.worker_bell.ring();
}

void Worker::stop() {
  // The flag is set before the bell rings; the other way round the worker could wake, see no stop
  // and go back to rest.
  shared.stop = true;
  shared.worker_bell.ring();
}

bool Worker::is_forgotten(Time now) {
  // The counter starts at 1 and the seen value at 0, so the first pass always counts as a sign of
  // life. Otherwise a test would be measured from the clock's zero and could end at once.
  if (const uint64_t keepalive = keepalive_; std::exchange(keepalive_seen_, keepalive) != keepalive)
    kept_alive_at_ = now;
  return use_ == Use::MicTest && now - kept_alive_at_ >= TEST_PATIENCE;
}

void Worker::follow_settings(Time now) {
  const uint64_t generation = controls.device_settings_generation();
  // The generation is noted even without a speaker, because open_devices() reads the settings
  // afresh anyway.
  if (std::exchange(settings_seen_, generation) == generation || !speaker_) return;
  const AudioSettings settings = controls.audio();
  if (settings.output_device != speaker_wish_) return close_devices();
  if (settings.input_device == microphone_wish_) return;
  // Only the microphone is replaced, so playback isn't interrupted. The retry time of now lets
  // watch_microphone() open the new one in this same pass if the worker is active.
  microphone_wish_ = settings.input_device;
  microphone_.reset();
  microphone_retry_at_ = now;
}

// The sound server silently moves the stream of an unplugged device elsewhere. That is noticed here, too.
void Worker::follow_system(Time now) {
  // Blocks wake the worker far more often than the list of devices needs reading, so it is read at
  // most once per 100 ms.
  if (!speaker_ || now < next_system_check_) return;
  next_system_check_ = now + SYSTEM_CHECK;
  const audio_devices::List list = devices_.list();
  if (!is_superseded(*speaker_, speaker_wish_, list) &&
      !(microphone_ && is_superseded(*microphone_, microphone_wish_, list)))
    return;
  log::info(LOG, "voice audio: the device to use changed; reopening audio devices");
  close_devices();
}

// A user who is alone in a channel, or deafened, may stay so for hours, so the sound system may call less often. When
// somebody joins, the speaker is quick again before they have keys. While others are there the microphone stays quick,
// since what it heard before the user unmuted is private.
void Worker::follow_company(Time now) {
  const bool is_unheard = use_ == Use::Call && (shared.alone || shared.speaker_muted);
  // As long as quick sound is needed this moves along with the clock. Alone from second 0, the
  // delay turns long at second 10; when somebody joins, the difference falls to 0 and the same
  // pass makes it short.
  if (!speaker_ || !is_unheard || controls.audio().listen_to_mic) needed_at_ = now;
  const Delay delay = now - needed_at_ >= QUIET_FOR ? Delay::Long : Delay::Short;
  const Delay own_delay = shared.alone ? delay : Delay::Short;
  if (microphone_ && std::exchange(microphone_delay_, own_delay) != own_delay)
    microphone_->stream->set_delay(own_delay);
  if (std::exchange(speaker_delay_, delay) == delay || !speaker_) return;
  const auto before = std::move(speaker_);  // kept until the next one is open
  // A microphone is never kept without a speaker. If the worker is active, the same pass goes on
  // to open both again.
  if (!try_speaker(now)) microphone_.reset();
}

// Rests for the whole time, however often the worker is woken meanwhile.
Worker::Rest Worker::back_off(Time now, Rest rest) {
  backs_off_until_ = now + rest;
  return rest;
}

Worker::Rest Worker::give_up_speaker(Time now) {
  log::warn(LOG, "voice audio: speaker error: {}", speaker_->failure.load());
  log::warn(LOG, "voice audio: speaker stream failed; reopening (attempt {})", ++attempts_);
  close_devices();
  // From a fresh count, attempts 1 to 23 rest 250 ms each, nearly 6 s in all; the 24th rests 5 s
  // and starts the count anew.
  if (attempts_ < QUICK_ATTEMPTS) return back_off(now, SHORT_BACK_OFF);
  attempts_ = 0;
  return back_off(now, LONG_BACK_OFF);
}

Result<void> Worker::open_devices(Time now) {
  const AudioSettings settings = controls.audio();
  speaker_wish_ = settings.output_device;
  microphone_wish_ = settings.input_device;
  if (const auto opened = try_speaker(now); !opened) return opened;
  if (!std::exchange(speaker_error_, "").empty()) log::info(LOG, "voice audio: audio devices recovered");
  // The missing microphone is logged but not returned as an error, since the caller would take
  // that for a missing speaker and back off.
  if (const auto opened = try_microphone(now); !opened) {
    microphone_error_ = opened.error().text;
    log::warn(LOG, "voice audio: microphone unavailable ({}); listen-only, retrying every 2 s", microphone_error_);
  }
  return {};
}

Result<void> Worker::try_speaker(Time now) {
  auto speaker = open_speaker(devices_, speaker_wish_, speaker_delay_, shared);
  if (!speaker) return std::unexpected(speaker.error());
  speaker_ = std::move(*speaker);
  opened_at_ = now;
  if (use_ == Use::Call) controls.lacks_speaker = false;
  shared.mixed.clear();  // played now, it would only be late
  return {};
}

Worker::Rest Worker::wait_for_speaker(Time now, const std::string& why) {
  // The same reason is logged once, however many attempts fail with it.
  if (std::exchange(speaker_error_, why) != why)
    log::warn(LOG, "voice audio: could not open audio devices: {}; retrying", why);
  // A speaker that was open once may come back, so it is tried every 5 s without end. One that
  // never opened gets 24 rests of 250 ms, about 6 s, and the next failure gives up.
  if (opened_at_) {
    if (use_ == Use::Call) controls.lacks_speaker = true;
    attempts_ = 0;
    return back_off(now, LONG_BACK_OFF);
  }
  if (attempts_++ < QUICK_ATTEMPTS) return back_off(now, SHORT_BACK_OFF);
  stop();
  if (give_up_) give_up_(why);
  // Without a rest, the next pass sees the stop flag at once and ends the loop.
  return 0ms;
}

void Worker::watch_microphone(Time now) {
  if (!microphone_) {
    if (now < microphone_retry_at_) return;
    const auto opened = try_microphone(now);
    if (!opened && std::exchange(microphone_error_, opened.error().text) != opened.error().text)
      log::warn(LOG, "voice audio: microphone still unavailable: {}", microphone_error_);
    return;
  }

  // Only a callback proves that the microphone works. Opening it doesn't clear lacks_microphone,
  // because an open stream may still deliver nothing.
  const uint64_t callbacks = microphone_->callback.callbacks;
  if (std::exchange(microphone_callbacks_, callbacks) != callbacks) {
    microphone_heard_at_ = now;
    note_microphone(true);
  }
  if (const char* failure = microphone_->failure)
    log::warn(LOG, "voice audio: microphone error: {}", failure);
  else if (now - microphone_heard_at_ >= MICROPHONE_PATIENCE)
    log::warn(LOG, "voice audio: microphone delivered no audio for 5 s");
  else
    return;
  log::warn(LOG, "voice audio: microphone stream lost; reopening it every 2 s");
  microphone_.reset();
  microphone_retry_at_ = now + MICROPHONE_RETRY;
  note_microphone(false);
}

void Worker::note_microphone(bool is_there) {
  if (use_ == Use::Call) controls.lacks_microphone = !is_there;
}

Result<void> Worker::try_microphone(Time now) {
  // Set before the attempt, so that failed ones are also 2 s apart.
  microphone_retry_at_ = now + MICROPHONE_RETRY;
  auto microphone = open_microphone(devices_, microphone_wish_, Delay::Short, shared);
  if (!microphone) {
    note_microphone(false);
    return std::unexpected(microphone.error());
  }
  microphone_ = std::move(*microphone);
  // Opening counts as a sign of life, which gives the new microphone the full 5 s to deliver its
  // first sound.
  microphone_heard_at_ = now;
  microphone_callbacks_ = 0;
  microphone_error_.clear();
  microphone_delay_ = Delay::Short;
  block_pass_.forget_echo();
  shared.resync = true;
  return {};
}

void Worker::close_devices() {
  // The microphone goes first, so that it never outlasts the speaker.
  microphone_.reset();
  speaker_.reset();
  block_pass_.show_level(SILENT_DB);
}

std::unique_ptr<MicTest> start_mic_test(std::shared_ptr<Worker> worker) {
  return std::make_unique<RunningMicTest>(std::move(worker));
}

}
