#include "calls/course.h"

#include <algorithm>
#include <utility>

namespace voice_call::course {
namespace {

using namespace std::chrono_literals;

constexpr std::chrono::seconds PAUSES[] = {1s, 2s, 4s, 8s, 15s};
constexpr auto ANSWER_PATIENCE = 2s, JOIN_PATIENCE = 20s, LEAVE_PATIENCE = 3s, STABLE_AFTER = 30s;
constexpr auto CHECK_GATEWAY_EVERY = 4s;
constexpr auto DISMISSAL_PATIENCE = 6s, GATEWAY_PATIENCE = 6s;  // long enough to notice a dead gateway
constexpr auto ANSWERS_PATIENCE = 20s;                          // for late answers from a line that has failed
constexpr auto NEXT_WORD_PATIENCE = 1s;                         // for reports that belong together
constexpr auto WAKING = 60s;  // a gateway lost this soon after a sleep was lost because of it
using Guild = std::optional<Snowflake>;

constexpr const char* GATEWAY_RENEWED = "the connection to Discord was renewed";

// One event, and what follows from it.
class Turn {
 public:
  Turn(State state, Time now)
      : step_{.state = std::move(state)},
        now_(now),
        wish_(step_.state.wish),
        told_(step_.state.told),
        line_(step_.state.line) {}

  void hear(const event::Join&);
  void hear(const event::Leave&);
  void hear(const Gateway&);
  void hear(const event::SeatTold&);
  void hear(const event::ServerNamed&);
  void hear(const event::AllHeard&);
  void hear(const event::LineStands&);
  void hear(const event::LineEnded&);
  void hear(const event::Woken&);
  void hear(const event::TimePassed&) {}

  Step finish();

 private:
  bool is_over(Time);  // if not, the course goes on at that time
  bool is_gateway_away() const { return step_.state.gateway.is_away; }
  bool has_wanted_seat() const { return course::has_wanted_seat(step_.state); }
  void lose_seat();
  void check_gateway();
  uint64_t hear_all(std::chrono::seconds longest);  // returns the question that an event::AllHeard will answer
  void ask(Seat);

  Seat seat_in(Guild) const;
  void put_seat(const Seat&);
  std::optional<Seat> last_asked(Guild) const;
  bool take_answer(const Seat&);  // false: we haven't asked for it
  void hear_of_another(const event::SeatTold&);
  void removed();
  void moved(const Seat&);

  void drop_line();
  void end(action::End::Why, std::string reason = {});
  void pause(std::string reason, Time until);
  void fail(const std::string& reason);
  void begin_anew();

  void pursue();
  void leave_what_is_left();
  void connect();
  void join();
  void go_on(const NoLine&) {}
  void go_on(const Pause&);
  void go_on(const Leaving&);
  void go_on(const Joining&);
  void go_on(const Connecting&);
  void go_on(const Connected&);
  void go_on(const SentAway&);

  Step step_;
  const Time now_;
  std::optional<Wish>& wish_;
  Told& told_;
  Line& line_;
};

std::optional<uint64_t> attempt_of(const Line& line) {
  if (const auto* connecting = std::get_if<Connecting>(&line)) return connecting->attempt;
  if (const auto* connected = std::get_if<Connected>(&line)) return connected->attempt;
  return {};
}

bool Turn::is_over(Time time) {
  if (now_ >= time) return true;
  step_.wake_at = std::min(step_.wake_at.value_or(time), time);
  return false;
}

void Turn::check_gateway() {
  step_.state.gateway_checked_at = now_;
  step_.actions.push_back(action::CheckGateway{});
}

uint64_t Turn::hear_all(std::chrono::seconds longest) {
  const uint64_t question = ++step_.state.last_number;
  step_.actions.push_back(action::HearAll{question, longest});
  check_gateway();
  return question;
}

void Turn::ask(Seat seat) {
  told_.asked.push_back(seat);
  told_.asked_at = now_;
  told_.server.reset();
  step_.actions.push_back(action::Ask{seat});
}

// What the user does

void Turn::hear(const event::Join& join) {
  drop_line();
  wish_ = Wish{.seat = join.seat};
  // When a user returns to a seat, an older report about it may still arrive and look like the answer.
  if (has_wanted_seat() || std::ranges::count(told_.asked, join.seat))
    std::ranges::copy(told_.asked, std::back_inserter(told_.strays));
  line_ = Pause{.until = now_};
}

void Turn::hear(const event::Leave&) {
  drop_line();
  wish_.reset();
}

// What the gateway reports

void Turn::hear(const Gateway& now) {
  State& state = step_.state;
  const Gateway before = std::exchange(state.gateway, now);
  const bool is_new_session = now.session != before.session;
  const bool has_returned = !now.is_away && (before.is_away || now.returns != before.returns);
  if (now.is_away && !before.is_away) state.gateway_lost_at = now_;
  if (is_new_session) {
    if (!before.session.empty()) state.lost_sessions.push_back(before.session);
    told_ = {};  // the service knows no seat of the new session
  }
  if (has_returned) std::ranges::move(std::exchange(told_.asked, {}), std::back_inserter(told_.strays));
  if (auto* connected = std::get_if<Connected>(&line_); connected && has_returned) connected->unheard.reset();
  // The service has forgotten the seat while the computer slept. Somebody else may have opened the computer since.
  if (wish_ && wish_->woken_at && is_new_session && state.gateway_lost_at <= *wish_->woken_at + WAKING)
    return end(action::End::Slept);
  const auto* connecting = std::get_if<Connecting>(&line_);
  const auto* away = std::get_if<SentAway>(&line_);
  const bool goes_on = std::holds_alternative<Connected>(line_) || (away && away->has_left) ||
                       (connecting && connecting->since >= state.gateway_lost_at);  // begun after the loss
  if (wish_ && (is_new_session || (has_returned && !goes_on)))
    begin_anew();
  else if (has_returned && has_wanted_seat())
    step_.actions.push_back(action::KeepSeat{});
}

void Turn::hear(const event::SeatTold& word) {
  const std::string& ours = step_.state.gateway.session;
  if (!word.session.empty() && !ours.empty() && word.session != ours) return hear_of_another(word);
  told_.at = now_;
  const bool is_new = seat_in(word.seat.guild) != word.seat;
  const bool is_answer = is_new && take_answer(word.seat);  // a repeated report is no answer
  put_seat(word.seat);
  if (word.seat.channel) told_.is_elsewhere = false;
  if (!wish_ || word.seat.guild != wish_->seat.guild) return;
  if (has_wanted_seat()) {
    if (is_answer && !last_asked(word.seat.guild)) wish_->was_granted = true;
  } else if (is_answer || !wish_->was_granted) {
    lose_seat();
  } else if (is_new) {
    word.seat.channel ? moved(word.seat) : removed();
  }
}

Seat Turn::seat_in(Guild guild) const {
  const auto seat = std::ranges::find(told_.seats, guild, &Seat::guild);
  return seat == told_.seats.end() ? Seat{.guild = guild} : *seat;
}

void Turn::put_seat(const Seat& seat) {
  std::erase_if(told_.seats, [&](const Seat& old) { return old.guild == seat.guild; });
  if (seat.channel) told_.seats.push_back(seat);
}

std::optional<Seat> Turn::last_asked(Guild guild) const {
  const auto asked = std::ranges::find(told_.asked.rbegin(), told_.asked.rend(), guild, &Seat::guild);
  return asked == told_.asked.rend() ? std::nullopt : std::optional(*asked);
}

// The seat was lost to something older than the user's wish. The wish still holds, so the call joins again.
void Turn::lose_seat() {
  if (!attempt_of(line_)) return;
  drop_line();
  line_ = Joining{now_};
  step_.actions.push_back(action::Disconnect{});
}

bool Turn::take_answer(const Seat& seat) {
  const auto answered = std::ranges::find(told_.asked, seat);
  if (answered == told_.asked.end())
    return std::ranges::count(told_.strays, seat) || (!seat.channel && !told_.strays.empty());
  if (is_gateway_away()) return true;  // its report may be older than the question
  const auto is_done = [&](const Seat& earlier) { return earlier.guild == seat.guild; };
  told_.asked.erase(std::remove_if(told_.asked.begin(), answered + 1, is_done), answered + 1);
  return true;
}

// The account has one seat for all its clients.
void Turn::hear_of_another(const event::SeatTold& word) {
  if (word.is_at_beginning && !told_.seats.empty()) return;  // older than ours
  const bool is_lost = std::ranges::count(step_.state.lost_sessions, word.session);
  if (!is_lost) told_.is_elsewhere = word.seat.channel.has_value();
  if (!word.seat.channel) return;
  put_seat({.guild = word.seat.guild});
  if (!wish_ || !told_.seats.empty()) return;  // another server will say whether our seat is gone
  if (wish_->was_granted && !is_lost) return end(action::End::JoinedElsewhere);
  lose_seat();  // perhaps to a join of ours that a bad line had held back
}

void Turn::removed() {
  // Joining another channel on another device leaves this one first. The next report says where the user went.
  auto* away = std::get_if<SentAway>(&line_);
  const bool may_be_thrown_out = wish_->seat.guild.has_value();
  if (!away && !may_be_thrown_out && !told_.is_elsewhere) {
    away = &line_.emplace<SentAway>(SentAway{{}, Time::max()});
    step_.actions.push_back(action::KeepSeat{});
  }
  if (!away) return end(told_.is_elsewhere ? action::End::JoinedElsewhere : action::End::Removed);
  away->until = std::min(away->until, now_ + NEXT_WORD_PATIENCE);
  away->has_left = true;
}

void Turn::moved(const Seat& seat) {
  wish_->seat = seat;
  wish_->is_moving = true;
  step_.actions.push_back(action::FollowMove{*seat.channel});
  if (std::holds_alternative<Connecting>(line_) || std::holds_alternative<SentAway>(line_)) line_ = Joining{now_};
}

void Turn::hear(const event::ServerNamed& word) {
  if (!wish_ || word.guild != wish_->seat.guild || (told_.server == word.server && !wish_->is_moving)) return;
  told_.server = word.server;
  wish_->is_moving = false;
  if (attempt_of(line_) || std::holds_alternative<SentAway>(line_)) line_ = Joining{now_};
}

void Turn::hear(const event::AllHeard& answer) {
  if (auto* pause = std::get_if<Pause>(&line_); pause && pause->unheard == answer.question) pause->unheard.reset();
  auto* connected = std::get_if<Connected>(&line_);
  if (!connected || connected->unheard != answer.question) return;
  connected->unheard.reset();
  told_.asked.clear();
  told_.strays.clear();
  wish_->was_granted = true;
}

// What the engine reports

void Turn::hear(const event::LineStands& report) {
  if (attempt_of(line_) != report.attempt) return;
  line_ = Connected{report.attempt, now_};
  wish_->was_connected = true;
  step_.actions.push_back(action::KeepSeat{});
}

void Turn::hear(const event::LineEnded& report) {
  if (attempt_of(line_) != report.attempt) return;
  if (!report.is_sent_away) return fail(report.reason);
  drop_line();
  if (wish_->is_moving) {
    line_ = Joining{now_};
    return;
  }
  line_ = SentAway{report.reason, now_ + DISMISSAL_PATIENCE};
  check_gateway();
}

void Turn::hear(const event::Woken&) {
  if (wish_) wish_->woken_at = now_;
}

// How a line ends

void Turn::drop_line() {
  line_ = NoLine{};
  told_.server.reset();  // its token was for that line
}

void Turn::end(action::End::Why why, std::string reason) {
  drop_line();
  wish_.reset();
  step_.actions.push_back(action::End{why, std::move(reason)});
}

// While the network was away, the call may have ended, or the user may have been moved or gone on with it on another
// device. Joining again before the gateway can report that would undo it.
void Turn::pause(std::string reason, Time until) {
  drop_line();
  step_.actions.push_back(action::Disconnect{});
  line_ = Pause{std::move(reason), until, hear_all(GATEWAY_PATIENCE)};
}

void Turn::fail(const std::string& reason) {
  if (!wish_->was_connected && wish_->failures == std::size(PAUSES)) return end(action::End::GaveUp, reason);
  const size_t failures = wish_->failures++;
  pause(reason, now_ + PAUSES[std::min(failures, std::size(PAUSES) - 1)]);
}

void Turn::begin_anew() {
  wish_->failures = 0;  // a renewed gateway isn't the call's fault
  pause(GATEWAY_RENEWED, now_);
}

// What follows

Step Turn::finish() {
  for (bool goes_on = true; goes_on;) {
    const size_t line = line_.index(), actions = step_.actions.size();
    step_.wake_at.reset();
    pursue();
    goes_on = line_.index() != line || step_.actions.size() != actions;
  }
  return std::move(step_);
}

void Turn::pursue() {
  if (!wish_) return leave_what_is_left();
  const bool is_told_all = !last_asked(wish_->seat.guild) || is_over(told_.at + NEXT_WORD_PATIENCE);
  if (std::holds_alternative<Joining>(line_) && has_wanted_seat() && told_.server && is_told_all) return connect();
  if (!is_gateway_away()) return std::visit([this](const auto line) { go_on(line); }, line_);
  // Nothing is tried: the answers would come all at once, and late.
  if (!std::holds_alternative<Connected>(line_) && is_over(step_.state.gateway_checked_at + CHECK_GATEWAY_EVERY))
    check_gateway();
}

void Turn::leave_what_is_left() {
  if (is_gateway_away()) return;
  if (!told_.seats.empty() && !told_.asked.empty() && is_over(told_.asked_at + JOIN_PATIENCE)) told_.asked.clear();
  auto expected = told_.seats;
  std::ranges::copy(told_.asked, std::back_inserter(expected));
  for (const Seat& seat : expected)
    if (last_asked(seat.guild).value_or(seat).channel) ask({.guild = seat.guild});
}

void Turn::connect() {
  const uint64_t attempt = ++step_.state.last_number;
  line_ = Connecting{attempt, now_};
  step_.actions.push_back(action::Connect{attempt, *told_.server});
}

void Turn::join() {
  ask(wish_->seat);
  line_ = Joining{now_};
}

void Turn::go_on(const Pause& pause) {
  if (pause.unheard || !is_over(pause.until)) return;
  if (!has_wanted_seat() || last_asked(wish_->seat.guild).value_or(wish_->seat) != wish_->seat) return join();
  if (told_.server) {  // named meanwhile
    line_ = Joining{now_};
  } else {
    ask({.guild = wish_->seat.guild});
    line_ = Leaving{now_};
  }
}

void Turn::go_on(const Leaving& leaving) {
  if (!has_wanted_seat() && told_.is_elsewhere && wish_->was_granted) return end(action::End::JoinedElsewhere);
  if (!has_wanted_seat() || is_over(leaving.since + LEAVE_PATIENCE)) join();
}

void Turn::go_on(const Joining& joining) {
  if (!has_wanted_seat() && !last_asked(wish_->seat.guild)) return join();
  if (is_over(joining.since + JOIN_PATIENCE))
    return fail(has_wanted_seat() ? "Discord didn't assign a voice server"
                                  : "Discord didn't answer the join (no permission, or the channel is full?)");
  // After a loss of the network, the gateway's line may stay dead for as long again. Nobody notices before the next
  // heartbeat.
  if (!has_wanted_seat() && step_.state.gateway_checked_at <= joining.since && is_over(joining.since + ANSWER_PATIENCE))
    check_gateway();
}

void Turn::go_on(const Connecting& connecting) {
  if (is_over(connecting.since + JOIN_PATIENCE)) fail("the voice server didn't answer");
}

void Turn::go_on(const Connected& connected) {
  const bool is_settled = wish_->was_granted && told_.asked.empty() && told_.strays.empty();
  if (!is_settled && !connected.unheard && is_over(connected.since + LEAVE_PATIENCE))
    std::get<Connected>(line_).unheard = hear_all(ANSWERS_PATIENCE);
  if (wish_->failures > 0 && is_over(connected.since + STABLE_AFTER)) wish_->failures = 0;
}

void Turn::go_on(const SentAway& away) {
  if (is_over(away.until)) end(away.has_left ? action::End::Removed : action::End::SentAway, away.reason);
}

}

bool has_wanted_seat(const State& state) {
  return state.wish && std::ranges::count(state.told.seats, state.wish->seat);
}

Step next(State state, const Event& event, Time now) {
  Turn turn(std::move(state), now);
  std::visit([&](const auto& what) { turn.hear(what); }, event);
  return turn.finish();
}

}
