/*
 * Plays whole calls on a simulated clock, with every random choice drawn from the round's seed, so
 * that a failing seed can be replayed. A Round stands in for everything around next(): feed()
 * passes it an event, stores the new state and carries out the actions, which do no more than
 * change the round's own fields and schedule callbacks. pass() runs these callbacks and the
 * wake-ups in order of time, and they feed the next events. What the client sends goes through
 * send(), what the gateway says through say() and deliver(), and both wait while the line is
 * silent. After some random happenings the line is restored, and fault() compares the two sides.
 */
#include <algorithm>
#include <cstdlib>
#include <functional>
#include <map>
#include <random>

#include <doctest/doctest.h>
#include <fmt/format.h>

#include "calls/course.h"

// Random calls against a made-up service. Its answers come late and twice, and those of its different parts in any
// order. The line fails, moderators and a second device meddle. At rest the service, the call and what the user was
// told must agree. ROUNDS="FIRST COUNT" plays other rounds.
namespace voice_call::course {
namespace {

using namespace std::chrono_literals;
using std::chrono::milliseconds;

// The first three share a server, so a change among them is reported by one part of the service,
// while ELSEWHERE brings in a second and TALK is a conversation without a server. take_seat()
// ignores FULL without any answer.
constexpr Seat LOUNGE{Snowflake{1}, Snowflake{11}}, PORCH{Snowflake{1}, Snowflake{12}},
    FULL{Snowflake{1}, Snowflake{13}}, ELSEWHERE{Snowflake{2}, Snowflake{21}}, TALK{{}, Snowflake{31}};
constexpr const char* PHONE = "phone";

std::string tell(const Seat& seat) {
  return seat.channel ? std::to_string(seat.channel->value)
                      : fmt::format("none in {}", seat.guild.value_or(Snowflake{}).value);
}

class Round {
 public:
  explicit Round(unsigned seed) : numbers_(seed) { feed(gateway()); }

  // Two pauses in three are under 3 s, so that happenings hit what is still under way. The others
  // last up to 100 s, beyond the 60 s after which the gateway drops a session. The final 400 s let
  // timers and retries run out before fault() looks.
  void play(int happenings) {
    user_joins(LOUNGE);
    pass(milliseconds(below(4000)));
    for (int i = 0; i < happenings; ++i) {
      happen();
      pass(below(3) ? milliseconds(below(3000)) : milliseconds(below(100'000)));
    }
    set_line(true);
    pass(400s);
  }

  // Meant for the end of play(): in the middle of a join, these differences are normal. A fault
  // noted on the way comes first, as what follows may be its result.
  std::string fault() const {
    const bool has_seat = owner_ == session_;
    if (!fault_.empty()) return fault_;
    if (state_.wish && !std::holds_alternative<Connected>(state_.line)) return "still joining";
    if (state_.wish && !has_seat) return "thinks it is in a call, but has no seat";
    if (state_.wish && state_.wish->seat != seat_) return "shows another channel than its seat's";
    if (!state_.wish && has_seat) return "sits in a channel without a call";
    // An expected seat without a channel means that no call should be left, whereas no expectation
    // at all skips both of these checks.
    if (expected_ && state_.wish.has_value() != expected_->channel.has_value())
      return state_.wish ? "is in a call against the last wish" : "isn't in the call that was wanted last";
    if (expected_ && state_.wish && state_.wish->seat != *expected_) return "is in another call than was wanted last";
    return "";
  }

  std::string story;

 private:
  // The end must not be 0. All choices share one generator, so one more draw anywhere changes the
  // rest of the round for the same seed.
  unsigned below(unsigned end) { return numbers_() % end; }
  void note(std::string_view what) {
    story += fmt::format("\n{:7.2f} {}", std::chrono::duration<double>(now_ - Time()).count(), what);
  }

  // Time

  void later(Time::duration time, std::function<void()> what) { due_.emplace(now_ + time, std::move(what)); }

  void pass(Time::duration time) {
    const Time end = now_ + time;
    while (true) {
      // At equal times the wake-up goes before the callbacks. It is looked up anew in each turn,
      // since every feed() may have moved or removed it.
      const bool wakes = wake_at_ && *wake_at_ <= end && (due_.empty() || *wake_at_ <= due_.begin()->first);
      if (wakes) {
        now_ = std::max(now_, *wake_at_);
        feed(event::TimePassed{});
      } else if (!due_.empty() && due_.begin()->first <= end) {
        now_ = due_.begin()->first;
        const auto what = std::move(due_.begin()->second);
        due_.erase(due_.begin());
        what();
      } else {
        now_ = end;
        return;
      }
    }
  }

  // The client

  Gateway gateway() const { return {!is_connected_, connections_, session_}; }

  void feed(const Event& event) {
    Step step = next(std::move(state_), event, now_);
    state_ = std::move(step.state);
    wake_at_ = step.wake_at;
    // Time stands still within a step, so a wake-up that isn't later than now would keep pass()
    // from ever advancing.
    if (wake_at_ && *wake_at_ <= now_) fault_ = "wants to be woken at once, for ever";
    for (const Action& action : step.actions) std::visit([this](const auto& what) { carry_out(what); }, action);
  }

  void carry_out(const action::Ask& ask) {
    note("  asks for " + tell(ask.seat));
    if (!is_connected_) fault_ = "asks a gateway that is away";
    carry_out(action::CheckGateway{});  // as every such command does
    asks_for_ = ask.seat;
    has_asked_ = true;
    tell_service();
  }
  // The token is the pass number as text. Timers aren't cancelled, so both carry their attempt: if
  // attempt 5 has given way to 6, its 10 s timer finds another number in end_engine() and does
  // nothing.
  void carry_out(const action::Connect& start) {
    note(fmt::format("  connects, pass {}", start.server.token));
    engine_ = {start.attempt, std::atoi(start.server.token.c_str())};
    later(300ms, [this, attempt = start.attempt] { engine_arrives(attempt); });
    later(10s, [this, attempt = start.attempt] {
      if (!engine_.is_connected) end_engine(attempt, "timed out");
    });
  }
  void carry_out(const action::Disconnect&) {
    note("  disconnects");
    knows_flags_ = false;
    engine_ = {};
  }
  // Asked at 20 s on a working line, flow() sets last_passed_ to 20.1 s and the connection stays.
  // If nothing has come through by 25 s, it counts as lost, unless a newer connection has replaced
  // it.
  void carry_out(const action::CheckGateway&) {
    if (!is_connected_) return later(500ms, [this] { reconnect(); });
    later(100ms, [this] { flow(); });
    later(5s, [this, connection = connections_, asked = now_] {
      if (connection == connections_ && last_passed_ < asked) lose_gateway();
    });
  }
  // The answer comes behind the words already queued, or after the longest wait if these are
  // stuck. Both can happen, so next() may get the same AllHeard more than once.
  void carry_out(const action::HearAll& ask) {
    const auto answer = [this, question = ask.question] { feed(event::AllHeard{question}); };
    later(ask.longest, answer);
    send([this, answer] { say("heartbeat", answer); });
  }
  void carry_out(const action::KeepSeat&) { follow(); }
  // feed() has stored the new state already, so this reads the wish as it is after the step.
  // Otherwise the next mute would still name the seat asked for before.
  void carry_out(const action::FollowMove&) {
    note("  follows the move");
    asks_for_ = state_.wish->seat;
  }
  void carry_out(const action::End& end) {
    constexpr const char* WHY[] = {"removed", "joined elsewhere", "sent away", "gave up"};
    note(fmt::format("  ends: {} {}", WHY[end.why], end.reason));
    if (end.why == action::End::SentAway && !is_up_) expected_.reset();  // the user was told that the call ended
    engine_ = {};
  }

  // Sends the flags once each time the seat becomes certain again. Uncertainty clears
  // knows_flags_, so the next call in a certain state tells them anew.
  void follow() {
    const bool is_certain = !state_.gateway.is_away && !std::holds_alternative<SentAway>(state_.line);
    knows_flags_ &= is_certain;
    if (is_certain && !knows_flags_) tell_service();
  }

  // The service hears of a seat and the user's flags there together.
  void tell_service() {
    knows_flags_ = is_connected_;
    if (!knows_flags_) return;
    // A moderator's move may still be in words_ while a mute sends the old seat along and so takes
    // the move back. Either outcome is then right.
    if (others_were_last_ && !(passes() && words_.empty())) expected_.reset();  // the client can't know yet
    // The copy of asked_ lives as long as the message, so its use count shows whether one is still
    // on its way. A message from a session that has since been replaced changes nothing.
    send([this, seat = asks_for_, session = session_, under_way = asked_] {
      if (session == session_) seat.channel ? take_seat(seat, session) : leave_seat(seat.guild, session);
    });
  }

  // The line

  // TCP stays silent for as long again as the line was down. What it still held may arrive only after the next
  // connection.
  bool passes() const { return is_up_ && is_connected_ && now_ >= silent_until_; }

  void send(std::function<void()> arrive) {
    if (passes()) return later(50ms, std::move(arrive));
    held_.push_back(std::move(arrive));
  }

  void set_line(bool is_up) {
    if (std::exchange(is_up_, is_up) == is_up) return;
    note(is_up ? "THE LINE IS BACK" : "THE LINE IS DOWN");
    if (!is_up) {
      down_since_ = now_;
      // The engine survives an outage shorter than 21 s. Comparing down_since_ keeps the timer of
      // one outage from ending the engine in a later one.
      return later(21s, [this, since = now_, attempt = engine_.attempt] {
        if (!is_up_ && down_since_ == since) end_engine(attempt, "timed out");
      });
    }
    // Down at 100 s and back at 130 s, the old connection stays silent until 160 s in half of the
    // cases. A new connection isn't bound by this: reconnect() resets it.
    silent_until_ = now_ + (below(2) ? now_ - down_since_ : 0s);
    later(silent_until_ - now_, [this] { flow(); });
    later(60s, [this, connection = connections_] {
      if (connection == connections_ && !passes()) lose_gateway();
    });
    later(milliseconds(below(3000)), [this] { reconnect(); });
  }

  void flow() {
    if (!passes()) return;
    last_passed_ = now_;
    for (const auto& arrive : std::exchange(held_, {})) later(50ms, arrive);
    deliver();
  }

  void lose_gateway() {
    if (!is_connected_) return;
    note("the gateway is away");
    is_connected_ = knows_flags_ = false;
    away_since_ = now_;
    feed(gateway());
    // If the line is down by then, reconnect() does nothing, and set_line() schedules another try
    // once it is back.
    later(milliseconds(below(4000)), [this] { reconnect(); });
  }

  void reconnect() {
    if (is_connected_ || !is_up_) return;
    is_connected_ = true;
    silent_until_ = last_passed_ = now_;
    ++connections_;
    // Half of the time, what was sent into the old connection is lost. Otherwise flow() below lets
    // it arrive after the new connection stands.
    if (below(2)) held_.clear();
    const bool is_new_session = now_ - away_since_ > 60s || std::exchange(is_forgotten_, false);
    if (is_new_session) {
      if (woken_at_ && away_since_ <= *woken_at_ + 60s) expected_ = Seat();  // the user is asked whether to go back
      const std::string lost = std::exchange(session_, fmt::format("session {}", connections_));
      words_.clear();
      // The service frees the seat of the lost session without a word to the client, and the new
      // pass number invalidates its voice login.
      if (owner_ == lost) owner_.clear(), seat_ = {}, ++pass_;
      if (others_were_last_ && owner_ != PHONE) expected_.reset();  // nobody reports it
    }
    note("the gateway is back: " + session_);
    // A resumed session catches up on all missed words before next() learns that the gateway is
    // back. For a new session the queue is empty by now.
    deliver(true);
    feed(gateway());
    if (is_new_session && owner_ == PHONE)
      say("states", [this, seat = seat_] { feed(event::SeatTold{seat, PHONE, true}); });
    flow();
  }

  // What the service says

  struct Word {
    Time ready;
    std::function<void()> arrive;
    std::optional<Seat> seat;  // this client's, if the word is about one
  };

  // Each part of the service keeps its own order. A word may come twice.
  void say(const std::string& part, const std::function<void()>& arrive, std::optional<Seat> seat = {}) {
    Time& last = last_ready_[part];
    if (part == "heartbeat" && !words_.empty()) last = std::max(last, words_.back().ready);  // behind all others
    // Usually 50 ms, in one case of four up to 549 ms. The maximum keeps the order within a part:
    // if one word is ready at 400 ms, the next of that part can't be ready sooner, while another
    // part's may overtake both.
    last = std::max(last, now_ + milliseconds(50 + (below(4) ? 0 : below(500))));
    for (int times = below(8) ? 1 : 2; times > 0; --times) {
      // Inserting behind words of the same time keeps them in the order in which they were said.
      const auto later_ones = std::ranges::upper_bound(words_, last, {}, &Word::ready);
      words_.insert(later_ones, {last, arrive, seat});
    }
    later(last - now_, [this] { deliver(); });
  }

  void deliver(bool all = false) {
    while (!words_.empty() && (all || (passes() && words_.front().ready <= now_))) {
      last_passed_ = now_;
      const auto arrive = std::move(words_.front().arrive);
      words_.erase(words_.begin());
      arrive();
    }
  }

  void tell_seat(const Seat& seat, const std::string& session) {
    const auto arrive = [this, seat, session] {
      note(fmt::format("  hears {} of {}", tell(seat), session));
      feed(event::SeatTold{seat, session});
      if (has_wanted_seat(state_)) follow();
    };
    // Each server is a part of its own, so when the account changes servers, the new seat may be
    // heard of before the end of the old one.
    const std::string part = fmt::format("guild {}", seat.guild.value_or(Snowflake{}).value);
    say(part, arrive, session == session_ ? std::optional(seat) : std::nullopt);
  }

  // The service's seats

  void vacate() {
    // This must compare before the pass number changes. The dismissal comes 20 to 319 ms later, so
    // it may precede or follow the gateway's word. An engine still connecting isn't dismissed, but
    // fails in engine_arrives() on its outdated pass.
    if (engine_.pass == pass_ && engine_.is_connected)
      later(milliseconds(20 + below(300)),
            [this, attempt = engine_.attempt] { end_engine(attempt, "dismissed", true); });
    ++pass_;
  }

  void take_seat(const Seat& seat, const std::string& session) {
    if (seat == FULL) return;
    // Asking for the seat one already has is answered, but names no voice server. A client that
    // needs a new pass has to leave first.
    if (owner_ == session && seat_ == seat) return tell_seat(seat, session);
    if (!owner_.empty()) {
      if (seat_.guild != seat.guild) tell_seat({.guild = seat_.guild}, owner_);
      vacate();
    }
    seat_ = seat;
    owner_ = session;
    tell_seat(seat, session);
    if (session == session_)
      say("servers", [this, guild = seat.guild, pass = ++pass_] {
        note(fmt::format("  hears of pass {}", pass));
        feed(event::ServerNamed{guild, {std::to_string(pass), "a"}});
      });
  }

  void leave_seat(std::optional<Snowflake> guild, const std::string& session) {
    if (owner_ != session || seat_.guild != guild) return;
    vacate();
    owner_.clear();
    seat_ = {};
    tell_seat({.guild = guild}, session);
  }

  // The engine

  void engine_arrives(uint64_t attempt) {
    // While the line is down this tries again every 300 ms, until the 10 s timer of the same
    // attempt ends it.
    if (engine_.attempt != attempt || engine_.is_connected) return;
    if (!is_up_) return later(300ms, [this, attempt] { engine_arrives(attempt); });
    if (engine_.pass != pass_ || owner_ != session_) return end_engine(attempt, "the session is no longer valid");
    engine_.is_connected = true;
    note("  connected");
    feed(event::LineStands{attempt});
  }

  void end_engine(uint64_t attempt, const std::string& why, bool is_sent_away = false) {
    if (!attempt || engine_.attempt != attempt) return;
    if (is_sent_away && !is_up_) return later(1s, [=, this] { end_engine(attempt, why, true); });
    // Cleared before the event, as the answer to it may be a new Connect, whose engine would
    // otherwise be wiped out.
    engine_ = {};
    note("  the line ended: " + why);
    feed(event::LineEnded{attempt, why, is_sent_away});
    if (is_sent_away && has_wanted_seat(state_)) follow();
  }

  // What happens

  // What others do to the account counts as the last word only if the client had nothing under way.
  bool is_settled() const {
    // Nothing may be open on either side: no unanswered request in the state, no word queued, no
    // message on its way. A use count of 1 means that the round alone holds asked_.
    return state_.wish && has_asked_ && state_.told.asked.empty() && state_.told.strays.empty() && owner_ == session_ &&
           state_.wish->seat == seat_ && words_.empty() && asked_.use_count() == 1;
  }

  void user_joins(const Seat& seat) {
    if (state_.wish && state_.wish->seat == seat) return;
    note("USER JOINS " + tell(seat));
    // FULL never answers, so that wish has to end without a call.
    expected_ = seat == FULL ? Seat() : seat;
    // An earlier word about the same seat looks just like the answer.
    if (std::ranges::count(words_, seat, &Word::seat)) expected_.reset();
    others_were_last_ = false;
    woken_at_.reset();
    has_asked_ = false;
    engine_ = {};
    feed(event::Join{seat});
  }

  void happen() {
    // Taken before the happening changes anything, as now_expected() needs to know whether the
    // client was at rest until then.
    const bool was_settled = is_settled();
    const auto now_expected = [&](const Seat& seat) {
      expected_ = was_settled ? std::optional(seat) : std::nullopt;
      others_were_last_ = true;
    };
    // Of 15 equal chances, 4 toggle the line, 3 join, 2 hang up, and the other six happenings have
    // one each. One that doesn't fit the moment is skipped, but the pause after it still passes.
    switch (below(15)) {
    case 0:
    case 1:
    case 2:
    case 3:
      return set_line(!is_up_);
    case 4:
    case 5:
    case 6: {
      constexpr Seat SEATS[] = {LOUNGE, LOUNGE, PORCH, ELSEWHERE, TALK, FULL};
      return user_joins(SEATS[below(std::size(SEATS))]);
    }
    case 7:
    case 8:
      note("USER HANGS UP");
      expected_ = Seat();
      others_were_last_ = false;
      engine_ = {};
      return feed(event::Leave{});
    case 9:
      note("PHONE JOINS");
      now_expected({});
      return take_seat(below(2) ? LOUNGE : ELSEWHERE, PHONE);
    case 10:
      if (owner_ != PHONE) return;
      note("PHONE HANGS UP");
      return leave_seat(seat_.guild, PHONE);
    case 11: {
      if (owner_ != session_ || seat_.guild != LOUNGE.guild) return;
      const Seat to = seat_ == PORCH ? LOUNGE : PORCH;
      note("MODERATOR MOVES TO " + tell(to));
      now_expected(to);
      return take_seat(to, session_);
    }
    case 12:
      if (!state_.wish || !asks_for_.channel) return;
      note("USER MUTES");
      // If the service doesn't know the flags at present, nothing is sent now: follow() will send
      // them once the seat is certain.
      if (knows_flags_) tell_service();
      return;
    case 13:
      note("THE COMPUTER HAS SLEPT");
      woken_at_ = now_;
      is_forgotten_ = below(2);
      // The client hears of the sleep first and loses the gateway up to 6 s later, so it has to
      // act on a connection that may be dead already.
      feed(event::Woken{});
      return later(milliseconds(below(6000)), [this] { lose_gateway(); });
    default:
      if (owner_ != session_) return;
      note("MODERATOR DISCONNECTS");
      now_expected({});
      return leave_seat(seat_.guild, session_);
    }
  }

  std::mt19937 numbers_;
  // An unset Time lies 1000 hours back and so counts as long past, not as now.
  Time now_ = Time() + 1000h;
  // Callbacks due at the same time run in the order in which they were added. None is ever
  // withdrawn, so each has to check for itself whether it still applies.
  std::multimap<Time, std::function<void()>> due_;

  State state_;
  std::optional<Time> wake_at_;
  Seat asks_for_;
  bool has_asked_ = false;        // since the user joined
  bool knows_flags_ = false;      // the service
  std::optional<Seat> expected_;  // none: any outcome is right
  bool others_were_last_ = false;
  std::string fault_;

  bool is_up_ = true, is_connected_ = true;
  bool is_forgotten_ = false;  // the gateway has dropped the session; the client learns it on return
  std::optional<Time> woken_at_;
  Time down_since_, silent_until_, away_since_, last_passed_;
  uint64_t connections_ = 1;
  std::vector<std::function<void()>> held_;                     // what the client has sent
  const std::shared_ptr<int> asked_ = std::make_shared<int>();  // each question on its way to the service has a copy

  std::vector<Word> words_;
  std::map<std::string, Time> last_ready_;

  std::string session_ = "session 1", owner_;  // the session that has the seat
  Seat seat_;
  int pass_ = 0;  // the login that the voice server accepts

  // Attempt 0 stands for no engine, and end_engine() ignores it.
  struct Engine {
    uint64_t attempt = 0;
    int pass = 0;
    bool is_connected = false;
  } engine_;
};

}

TEST_CASE("the course of a call ends where its user wants, whatever line and service do") {
  unsigned first = 1, rounds = 2000;
  // "7 1" plays seed 7 alone, while "7" changes the first seed and keeps the count of 2000.
  if (const char* wanted = std::getenv("ROUNDS")) std::sscanf(wanted, "%u %u", &first, &rounds);
  std::map<std::string, std::pair<int, std::string>> faults;  // how often, and the shortest story
  for (unsigned seed = first; seed < first + rounds; ++seed) {
    Round round(seed);
    // From 1 to 8 happenings: seed 7 gets 8, seed 8 gets 1. The short rounds give faults a chance
    // of a short story.
    round.play(1 + int(seed % 8));
    const std::string fault = round.fault();
    if (fault.empty()) continue;
    auto& [times, story] = faults[fault];
    if (!times++ || round.story.size() < story.size()) story = fmt::format("seed {}{}", seed, round.story);
  }
  // FAIL_CHECK goes on after a failure, so one run reports every kind of fault found.
  for (const auto& [fault, how] : faults) FAIL_CHECK(fmt::format("{} times: {}\n{}", how.first, fault, how.second));
}

}
