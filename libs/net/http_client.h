#pragma once

#include <chrono>
#include <cstddef>
#include <filesystem>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/result.h"
#include "net/headers.h"
#include "net/task.h"

namespace net {

struct FormPart {
  std::string name;
  std::shared_ptr<const std::string> value;
  std::string file_name, content_type;  // empty: a plain field
};

struct HttpRequest {
  std::string method = "GET";
  std::string url;
  Headers headers;
  std::shared_ptr<const std::string> body;
  std::filesystem::path file;  // sent as the body; read while it is sent
  std::vector<FormPart> form;

  std::chrono::milliseconds time_limit{60'000};  // for the whole request; 0: none
  std::chrono::seconds longest_silence{0};       // how long no byte may come or go; 0: no limit
  size_t most_bytes = size_t(64) << 20;          // of the answer
  bool stay_on_host = false;  // false: a redirect may lead to another host, which doesn't get the login

  // Called with the headers of a 2xx answer, before its body.
  std::function<void(int status, const Headers&)> take_head{};

  // Called with each piece of the body of a 2xx answer, and with the body's length if the server has announced it.
  // HttpAnswer::body then stays empty. Returning false ends the transfer.
  std::function<bool(std::string_view piece, std::optional<uint64_t> length)> take_piece{};
};

struct HttpAnswer {
  int status = 0;
  Headers headers;
  std::string body;
  std::string url;  // after all redirects
};

struct HttpError : base::Error {
  bool began = false;  // an answer has begun, but didn't come to its end
  bool timed_out = false, too_long = false;
};

// Later requests open new connections. The old ones may have died unnoticed, for example after a change of networks.
void renew_connections();

// Used on a thread with an event loop. All clients of a thread share their connections.
class HttpClient {
 public:
  explicit HttpClient(std::string user_agent) : user_agent_(std::move(user_agent)) {}
  Task<Result<HttpAnswer, HttpError>> send(HttpRequest) const;  // every status is an answer

 private:
  std::string user_agent_;
};

}
