#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "base/result.h"
#include "discord/api/method.h"
#include "discord/model/snowflake.h"

namespace discord::http {
struct Form;
}

// The routes of the REST API, a header for each subject. A route is a pure function that says what to send and what
// comes back; app::request, app::load and app::change send it.
namespace discord::routes {

using namespace model;

// For values that can only be sent whole, such as a set of permissions: `path` is loaded first, and `body` applies the
// change to the answer. `body` gets null if the service has no such record. If it returns null, since it can't read the
// answer, nothing is sent. If two people save after loading the same answer, the last one wins.
struct Rebase {
  std::string path;
  std::function<json::Value(const json::Value& newest)> body;
  std::string record{};  // the record whose changes must arrive first; empty: the path names it
};

// A request, whatever the type of its answer.
struct Call {
  http::Method method{};
  std::string path;                         // below the API's address, with its query
  std::shared_ptr<const json::Value> body;  // null: none is sent
  std::shared_ptr<const http::Form> form;   // a multipart upload in place of the body
  std::string reason;                       // for the server's audit log; empty: none
  std::string context;                      // where the user did it: "User Profile"; empty: not sent
  std::shared_ptr<const Rebase> rebase;     // null: `body` is sent as it is
  std::string record;                       // changes of one record are sent in order; empty: the path names it
  std::shared_ptr<const Call> first;        // must succeed before this is sent; null: none
  std::optional<Snowflake> open_thread;     // if this thread is archived, it is opened first
  bool is_leaving = false;                  // leaves a conversation: messages on their way there are sent first
  bool is_for_now = false;                  // others may undo it at once, so it isn't repeated for minutes
  Result<std::shared_ptr<void>> (*read_answer)(const json::Value&) = nullptr;  // null: the answer is of no interest
};

struct Path;
struct Body;
class Changes;
struct PatchMethod {};

// `Answer` is a record with a read(), or a vector of them. Route<> ignores the answer. Route<json::Value> is for an
// answer that goes to the store as it is, or of which only one place reads a field or two.
template <class Answer = void> struct Route : Call {
  // Defined in building.h, so that only the route's own file compiles the reading of its answer.
  Route(http::Method, Path);
  Route(http::Method, Path, Body, std::string_view reason = {});
  Route(PatchMethod, Path, Changes, std::string_view reason = {});
  Route(PatchMethod, Path, Rebase);
};

}
