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
  std::filesystem::path file;  // sent as the body, read on the way
  std::vector<FormPart> form;

  std::chrono::milliseconds time_limit{60'000};  // for all of it; 0: none
  std::chrono::seconds longest_silence{0};       // without a byte in either direction; 0: any
  size_t most_bytes = size_t(64) << 20;          // of the answer
  bool stay_on_host = false;                     // else a redirect may lead elsewhere, without the login

  // Gets the headers of a 2xx answer, before its body.
  std::function<void(int status, const Headers&)> take_head{};

  // Gets the body of a 2xx answer as it arrives, in place of HttpAnswer::body, and its length if that was announced.
  // False breaks the transfer off.
  std::function<bool(std::string_view piece, std::optional<uint64_t> length)> take_piece{};
};

struct HttpAnswer {
  int status = 0;
  Headers headers;
  std::string body;
  std::string url;  // where it came from in the end
};

struct HttpError : base::Error {
  bool began = false;  // an answer came, but not whole
  bool timed_out = false, too_long = false;
};

// For later requests: the old connections may be dead without a word, after a change of networks for one.
void renew_connections();

// On the network thread. Copies and all others on a thread share their connections.
class HttpClient {
 public:
  explicit HttpClient(std::string user_agent) : user_agent_(std::move(user_agent)) {}
  Task<Result<HttpAnswer, HttpError>> send(HttpRequest) const;  // every status is an answer

 private:
  std::string user_agent_;
};

}
