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
using commands::AcceptFriendRequest, commands::FriendCaptchaAnswer, commands::UpdateFriend;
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

Snowflake user_of(const FriendChange& change) {
  return std::visit([](const auto& what) { return what.user; }, change.what);
}

// In turn with whatever else changes the same relationship, such as a block.
net::Task<ApiResult<std::string>> perform(const FriendChange& change, const std::string& location) {
  const auto* captcha = std::get_if<FriendCaptchaAnswer>(&change.what);
  const auto* update = std::get_if<UpdateFriend>(&change.what);
  const bool ends = update && !update->add, accepts = captcha ? captcha->accept : !update;
  const Snowflake user = user_of(change);
  routes::Call call = ends ? routes::remove_relationship(user) : routes::add_friend(user, accepts);
  call.context = location;
  const auto answer = captcha ? std::optional(captcha->answer) : std::nullopt;
  return carry_out(change.session, discord::http::request_of(call, discord::http::captcha_headers(answer)),
                   ends ? commands::Tries::UntilAnswered : commands::Tries::OneAndPause);
}

std::string failure_text(const FriendChange& change, const ApiError& error) {
  const bool accepts = std::holds_alternative<AcceptFriendRequest>(change.what);
  const char* text = accepts ? "Couldn't accept the friend request: {error}" : "Couldn't update friend: {error}";
  return i18n::translate_format(text, {{"error", error.text}});
}

void toast(const FriendChange& change, const char* english, std::string_view error) {
  change.session->events.send(events::ErrorToast{i18n::translate_format(english, {{"error", error}})});
}

// Tells the user, and answers why the changes that wait must not be sent; null: they may.
const char* report(const FriendChange& change, const ApiError& error) {
  constexpr const char *WANTS_CAPTCHA = "Discord wanted a captcha", *REFUSED = "Discord refused the change";
  const Snowflake user = user_of(change);
  const auto* captcha = std::get_if<FriendCaptchaAnswer>(&change.what);
  const auto* update = std::get_if<UpdateFriend>(&change.what);
  const bool accepts = std::holds_alternative<AcceptFriendRequest>(change.what);

  if (error.code == error_code::STRANGER_NEEDS_CONFIRMING &&
      ((update && update->add) || (captcha && !captcha->accept))) {
    log::info(LOG, "friends: accepting {}'s request needs confirming (no mutual friends or small servers)", user);
    change.session->events.send(events::FriendNeedsConfirming{user});
    return nullptr;
  }
  if (captcha) {
    toast(change, "Couldn't add friend: {error}",
          error.captcha ? i18n::translate("Discord didn't accept the captcha. Try again.") : error.text);
    return WANTS_CAPTCHA;
  }
  if (error.captcha && (accepts || update->add)) {
    change.session->events.send(events::FriendRequestCaptcha{user, accepts, *error.captcha});
    return WANTS_CAPTCHA;
  }
  change.session->events.send(events::ErrorToast{failure_text(change, error)});
  const bool is_refused = error.status == 401 || error.status == 403 || error.code == error_code::ACCOUNT_UNVERIFIED;
  return is_refused ? REFUSED : nullptr;
}

void drop_waiting(FriendQueue& queue, const EventSender& events, const char* why) {
  const std::vector<FriendChange> dropped = queue.take_waiting();
  for (const FriendChange& change : dropped) change.session->events.send(events::FriendChangeDone{user_of(change)});
  if (dropped.empty()) return;
  log::warn(LOG, "friends: {}; dropped {} queued friend-list changes", why, dropped.size());
  const std::string reason(i18n::translate(why));
  events.send(events::ErrorToast{
      dropped.size() == 1
          ? i18n::translate_format("{why}, so the other 1 friend request change weren't sent. Try them again later.",
                                   {{"why", reason}})
          : i18n::translate_format(
                "{why}, so the other {dropped} friend request changes weren't sent. Try them again later.",
                {{"why", reason}, {"dropped", dropped.size()}})});
}

}

void FriendQueue::push(FriendChange change) {
  changes_->push_back(std::move(change));
  bell_.push(true);
}

net::Task<FriendChange> FriendQueue::pop() {
  while (changes_->empty()) co_await bell_.pop();
  FriendChange change = std::move(changes_->front());
  changes_->pop_front();
  co_return change;
}

std::vector<FriendChange> FriendQueue::take_waiting() {
  std::vector<FriendChange> waiting(std::make_move_iterator(changes_->begin()),
                                    std::make_move_iterator(changes_->end()));
  changes_->clear();
  return waiting;
}

net::Task<> friend_change_worker(FriendQueue queue) {
  Pace pace;
  std::unordered_map<Snowflake, std::string> locations;  // where in the window each was clicked
  while (true) {
    const FriendChange change = co_await queue.pop();
    const std::chrono::duration<double> wait = pace.next_start() - steady_clock::now();
    if (wait.count() > 0) {
      log::info(LOG, "friends: next friend-list change in {:.1f}s ({} queued)", wait.count(), queue.waiting());
      co_await net::sleep(std::chrono::ceil<milliseconds>(wait));
    }
    std::string& location = locations.try_emplace(user_of(change), "Friends").first->second;
    const auto* update = std::get_if<UpdateFriend>(&change.what);
    if (update) location = update->location;

    const uint64_t rate_limits = discord::http::rate_limit_answers();
    const auto answer = co_await perform(change, location);
    pace.finished(discord::http::rate_limit_answers() != rate_limits);
    events::FriendChangeDone done{.user = user_of(change), .adds = !update || update->add, .is_granted = bool(answer)};
    const char* stop = nullptr;
    if (!answer && answer.error().leaves_open()) {
      done.unanswered = failure_text(change, answer.error());
      co_await catch_up(change.session, LONGEST_DOUBT);
    } else if (!answer) {
      stop = report(change, answer.error());
    }
    change.session->events.send(std::move(done));
    if (stop) drop_waiting(queue, change.session->events, stop);
  }
}

}
