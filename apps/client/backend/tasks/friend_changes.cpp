#include "backend/tasks/friend_changes.h"

#include <deque>
#include <random>
#include <unordered_map>

#include "backend/events/relationships.h"
#include "backend/events/requests.h"
#include "backend/tasks/repeated_requests.h"
#include "base/log.h"
#include "discord/api/send_route.h"
#include "discord/model/error_code.h"
#include "discord/routes/relationships.h"
#include "text/i18n.h"

namespace backend {
namespace {

namespace error_code = discord::model::error_code;
using std::chrono::steady_clock, std::chrono::milliseconds;
using namespace std::chrono_literals;
using commands::AcceptFriendRequest, commands::UpdateFriend;
using discord::http::ApiError, discord::http::ApiResult;

constexpr const char* LOG = "talverno::backend";

// When the next change may begin.
class Pace {
 public:
  steady_clock::time_point next_start() {
    constexpr auto REMEMBERED = 60s;
    constexpr size_t MANY = 5;
    const auto now = steady_clock::now();
    while (!recent_.empty() && now - recent_.front() > REMEMBERED) recent_.pop_front();
    const milliseconds pause = recent_.size() < MANY ? 1500ms : 8000ms;
    const double stretch = std::uniform_real_distribution(1.0, 1.4)(numbers_);
    const auto start = last_ ? *last_ + milliseconds(int64_t(double(pause.count()) * stretch)) : now;
    return std::max({start, blocked_until_, now});
  }

  void finished(bool was_rate_limited) {
    constexpr auto AFTER_RATE_LIMIT = 30s;
    last_ = steady_clock::now();
    recent_.push_back(*last_);
    if (!was_rate_limited) return;
    log::warn(LOG, "friends: Discord rate-limited a friend-list change; waiting 30s before the next");
    blocked_until_ = *last_ + AFTER_RATE_LIMIT;
  }

 private:
  std::deque<steady_clock::time_point> recent_;
  std::optional<steady_clock::time_point> last_;
  steady_clock::time_point blocked_until_{};
  std::minstd_rand numbers_{std::random_device()()};
};

// The changes of one account.
struct FriendChanges {
  net::Turn turn;
  Pace pace;
  std::unordered_map<Snowflake, std::string> locations;  // where in the window each was clicked
  uint64_t asked = 0, dropped = 0;                       // how many so far; the last one that was dropped
};

Snowflake user_of(const FriendChange& change) {
  return std::visit([](const auto& what) { return what.user; }, change);
}

discord::http::Request request_for(const FriendChange& change, const std::string& location) {
  const auto* update = std::get_if<UpdateFriend>(&change);
  const Snowflake user = user_of(change);
  routes::Call call = update && !update->add ? routes::remove_relationship(user) : routes::add_friend(user, !update);
  call.context = location;
  return discord::http::request_of(call);
}

std::string failure_text(const FriendChange& change, const ApiError& error) {
  const bool accepts = std::holds_alternative<AcceptFriendRequest>(change);
  const char* text = accepts ? "Couldn't accept the friend request: {error}" : "Couldn't update friend: {error}";
  return i18n::translate_format(text, {{"error", error.text}});
}

// Tells the user, and returns why the changes that wait must not be sent; null: they may. Only the session that asked
// can have the user confirm something.
const char* report(const SessionState& session, const FriendChange& change, const ApiError& error) {
  const Snowflake user = user_of(change);
  const auto* update = std::get_if<UpdateFriend>(&change);
  if (error.is_given_up) return nullptr;
  if (error.code == error_code::STRANGER_NEEDS_CONFIRMING && !session.is_over && update && update->add) {
    log::info(LOG, "friends: accepting {}'s request needs confirming (no mutual friends or small servers)", user);
    session.events.send(events::FriendNeedsConfirming{user});
    return nullptr;
  }
  if (error.captcha) {
    const std::string_view why = i18n::translate("Discord didn't accept the captcha. Try again.");
    listeners(session, error)
        .send(events::ErrorToast{i18n::translate_format("Couldn't add friend: {error}", {{"error", why}})});
    return nullptr;
  }
  listeners(session, error).send(events::ErrorToast{failure_text(change, error)});
  const bool is_refused = error.status == 401 || error.status == 403 || error.code == error_code::ACCOUNT_UNVERIFIED;
  return is_refused ? "Discord refused the change" : nullptr;
}

void drop_waiting(const EventSender& events, FriendChanges& changes, size_t count, const char* why) {
  changes.dropped = changes.asked;
  if (count == 0) return;
  log::warn(LOG, "friends: {}; dropped {} queued friend-list changes", why, count);
  const std::string reason(i18n::translate(why));
  events.send(events::ErrorToast{
      count == 1
          ? i18n::translate_format("{why}, so the other 1 friend request change weren't sent. Try them again later.",
                                   {{"why", reason}})
          : i18n::translate_format(
                "{why}, so the other {dropped} friend request changes weren't sent. Try them again later.",
                {{"why", reason}, {"dropped", count}})});
}

}

net::Task<> change_friend(TaskContext session, FriendChange change) {
  const Errand errand = session->events.errand();
  auto& changes = session->account->state<FriendChanges>();
  const Snowflake user = user_of(change);
  const auto* update = std::get_if<UpdateFriend>(&change);
  std::string& location = changes.locations.try_emplace(user, "Friends").first->second;
  if (update) location = update->location;

  const uint64_t number = ++changes.asked;
  uint64_t& latest = session->account->changes[routes::remove_relationship(user).path];
  const uint64_t own = ++latest;
  const auto is_wanted = [&] { return number > changes.dropped && own == latest; };
  auto turn = co_await changes.turn.take();
  const std::chrono::duration<double> wait = changes.pace.next_start() - steady_clock::now();
  if (is_wanted() && wait.count() > 0) {
    log::info(LOG, "friends: next friend-list change in {:.1f}s ({} queued)", wait.count(), changes.asked - number);
    co_await net::sleep(std::chrono::ceil<milliseconds>(wait));
  }
  events::FriendChangeDone done{.user = user, .adds = !update || update->add};
  if (!is_wanted()) co_return session->events.send(std::move(done));

  const uint64_t rate_limits = discord::http::rate_limit_answers();
  discord::http::Request request = request_for(change, location);
  request.on_captcha = [&] {
    drop_waiting(session->events, changes, changes.asked - number, "Discord wanted a captcha");
    turn.reset();
  };
  const auto answer = co_await carry_out(session, std::move(request),
                                         done.adds ? commands::Tries::OneAndPause : commands::Tries::UntilAnswered);
  changes.pace.finished(discord::http::rate_limit_answers() != rate_limits);
  done.is_granted = answer.has_value();
  const char* stop = nullptr;
  if (!answer && answer.error().leaves_open() && !session->is_over) {
    done.unanswered = failure_text(change, answer.error());
    co_await catch_up(session, LONGEST_DOUBT);
  } else if (!answer) {
    stop = report(*session, change, answer.error());
  }
  session->events.send(std::move(done));
  if (stop) drop_waiting(listeners(*session, answer.error()), changes, changes.asked - number, stop);
}

}
