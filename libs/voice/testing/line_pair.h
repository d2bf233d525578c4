#pragma once

#include <atomic>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <variant>
#include <vector>

#include "voice/session/track.h"
#include "voice/testing/weather.h"

namespace voice::testing {

// Two users joined without sockets, keys or server, on a made clock.
//
//   LinePair pair;
//   pair.a.add(sender), pair.b.add(receiver);
//   pair.a.set_weather({.loss = 0.05});
//   pair.set_flow(Flow::Flowing);
//   pair.run(2s);
class LinePair {
 public:
  class End final : public Line {
   public:
    void add(Track& track) { tracks_.push_back(&track); }
    void set_weather(const Weather& weather) { route_.set_weather(weather); }  // of what this end sends

    // To this end's tracks at once, as if from the server.
    void set_flow(Flow);
    void receive(const Peer&);
    void receive(const Rtp&);
    void receive_rtcp(std::string_view);

    const UserId user;
    Ssrcs ssrcs;
    bool fails_to_encrypt = false, fails_to_decrypt = false;  // otherwise frames pass as they are
    std::function<bool(const Rtp&)> loses;                    // in addition to the weather

    // What the tracks did. The other end gets what is said of speaking and video as a Peer.
    std::vector<Rtp> sent;
    std::vector<std::string> sent_rtcp;
    std::vector<uint8_t> said_speaking;
    std::vector<std::optional<VideoFormat>> said_video;
    int said_wants = 0;
    std::vector<VoiceEvent> events;
    std::optional<std::string> ended;

    Ssrcs own() override { return ssrcs; }
    void send(const Rtp&, const char* failure) override;
    void send_rtcp(std::string_view, const char* failure) override;
    Result<std::string> encrypt(Media, std::string_view) override;
    Result<std::string> decrypt(UserId, Media, std::string_view) override;
    void say_speaking(uint8_t flags) override;
    void say_video(std::optional<VideoFormat>) override;
    void say_wants() override { ++said_wants; }
    void report(VoiceEvent event) override { events.push_back(std::move(event)); }
    void end(std::string why) override;
    std::function<void()> waker() override;

   private:
    friend LinePair;
    End(LinePair& pair, UserId user, Ssrcs ssrcs) : user(user), ssrcs(ssrcs), pair_(pair) {}
    End& other() { return this == &pair_.a ? pair_.b : pair_.a; }
    std::optional<Time> next_due();
    void do_what_is_due();

    LinePair& pair_;
    std::vector<Track*> tracks_;
    Route route_;
    uint16_t transport_sequence_ = 0;
    std::multimap<Time, std::variant<Rtp, std::string, Peer>> arriving_;
    std::shared_ptr<std::atomic<bool>> is_woken_ = std::make_shared<std::atomic<bool>>();
  };

  End a{*this, 1, {101, 102, 103}}, b{*this, 2, {201, 202, 203}};

  void set_flow(Flow);  // of both
  Time now() const { return now_; }

  // Moves the clock on, with all ticks, wakes and arrivals. `before_tick` is where a test speaks or films.
  void run(Time::duration, const std::function<void()>& before_tick = {});

 private:
  Time now_{std::chrono::hours(1)};
  Time next_tick_ = now_ + TICK;
};

}
