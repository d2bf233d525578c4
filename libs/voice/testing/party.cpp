#include "voice/testing/party.h"

#include <algorithm>
#include <thread>

#include <fmt/format.h>

#include "voice/session/engine.h"

namespace voice::testing {
namespace {

using namespace std::chrono_literals;

// Short, since a lost packet or a late thread breaks a tone's phase.
constexpr size_t WINDOW = SAMPLE_RATE / 10;
constexpr float LOUDNESS = 0.15f, AUDIBLE = LOUDNESS / 2, INAUDIBLE = LOUDNESS / 10;
constexpr float VOICES[]{410, 670, 1090, 1490, 1870, 2330, 2810}, DESKTOP_ABOVE = 3000;

FakeSources::Setup with_sound(FakeSources::Setup setup, float hertz) {
  if (!setup.desktop_sound) setup.desktop_sound = tone(hertz, LOUDNESS);
  return setup;
}

}

bool eventually(const std::function<bool()>& is_so, std::chrono::seconds limit) {
  for (const Time end = Time::clock::now() + limit; !is_so(); std::this_thread::sleep_for(10ms))
    if (Time::clock::now() > end) return false;
  return true;
}

void Events::operator()(VoiceEvent event) const {
  const std::lock_guard lock(log_->mutex);
  log_->events.push_back(std::move(event));
}

bool Events::connects() const {
  return eventually([&] { return !all<Connected>().empty() || has_ended(); }) && !has_ended();
}

std::string Events::end() const {
  if (!eventually([&] { return has_ended(); })) return "it goes on";
  const std::optional<Failure> failure = all<Ended>().front().failure;
  return failure ? failure->text : "stopped";
}

Member::Member(VoiceServer& server, UserId user, FakeSources::Setup setup)
    : user(user),
      sources(with_sound(std::move(setup), desktop_tone())),
      engine(make_engine(controls, devices, sources)),
      server_(server) {
  controls.set_server(server.address(), "a test");
  controls.open_decoder_process = video::open_software_decoder;
  devices.say(tone(voice(), LOUDNESS));
}

float Member::voice() const {
  return VOICES[(user - 1) % std::size(VOICES)];
}

float Member::desktop_tone() const {
  return voice() + DESKTOP_ABOVE;
}

void Member::join(uint64_t server) {
  if (!call) call = engine->make_call({}, [] {});
  events = {};
  call->connect(login(server, CHANNEL), events);
}

Login Member::login(uint64_t server, uint64_t group) {
  const std::string session = fmt::format("session-{}-{}", user, ++logins_);
  const Admission admission = server_.admit(server, group, user, session);
  return {admission.endpoint, admission.token, session, user, server, group};
}

void Member::show_camera() {
  call->set_camera(engine->open_camera("camera:1", [] {}).value());
}

std::shared_ptr<OwnStream> Member::go_live(uint64_t stream_server, Report report, std::string source_id) {
  return call->go_live(login(stream_server, stream_server - 1), {.source_id = std::move(source_id), .with_audio = true},
                       std::move(report));
}

std::shared_ptr<WatchedStream> Member::watch(uint64_t stream_server, Report report) {
  return call->watch(login(stream_server, stream_server - 1), std::move(report));
}

bool Member::hears(const std::vector<float>& tones) {
  constexpr int WINDOWS_WANTED = 3;
  size_t next = listen() + 1;
  std::vector<int> windows(tones.size());
  return eventually([&] {
    for (const size_t end = listen(); next < end; ++next)
      for (size_t i = 0; i < tones.size(); ++i) windows[i] += strength_in(next, tones[i]) > AUDIBLE;
    return std::ranges::min(windows) >= WINDOWS_WANTED;
  });
}

bool Member::stops_hearing(float tone) {
  constexpr int WINDOWS_WANTED = 5;
  size_t next = listen();
  int in_a_row = 0;
  return eventually([&] {
    for (const size_t end = listen(); next < end; ++next)
      in_a_row = strength_in(next, tone) < INAUDIBLE ? in_a_row + 1 : 0;
    return in_a_row >= WINDOWS_WANTED;
  });
}

bool Member::sees(UserId other) {
  return sees_moving([frames = call->remote_video(), other] { return frames->latest(other); });
}

bool Member::sees_moving(const std::function<std::optional<Picture>()>& latest) {
  constexpr int NUMBERS_WANTED = 5;
  uint32_t last = 0;
  int rising = 0;
  return eventually([&] {
    const auto picture = latest();
    const uint32_t number = picture ? Clip::number_in(*picture).value_or(last) : last;
    if (number != last) rising = number > last ? rising + 1 : 0;
    last = number;
    return rising >= NUMBERS_WANTED;
  });
}

float Member::loudest_ever(float tone) {
  float loudest = 0;
  for (size_t window = 0, end = listen(); window < end; ++window)
    loudest = std::max(loudest, strength_in(window, tone));
  return loudest;
}

size_t Member::listen() {
  const std::vector<float> more = devices.take_heard();
  heard_.insert(heard_.end(), more.begin(), more.end());
  return heard_.size() / WINDOW;
}

float Member::strength_in(size_t window, float tone) const {
  return strength_of(tone, std::span(heard_).subspan(window * WINDOW, WINDOW));
}

}
