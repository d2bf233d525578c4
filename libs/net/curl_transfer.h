#pragma once

#include <memory>

#include "net/task.h"

// libcurl's transfers on the event loop of this thread. For this library's own files.
namespace net {

class CurlLoop;
std::shared_ptr<CurlLoop> make_curl_loop();  // after load_curl()

// One easy handle of libcurl. It is freed with this object.
class CurlTransfer {
 public:
  explicit CurlTransfer(std::shared_ptr<CurlLoop>);
  ~CurlTransfer();
  CurlTransfer(const CurlTransfer&) = delete;
  CurlTransfer& operator=(const CurlTransfer&) = delete;

  void* handle() const { return handle_; }  // a CURL*
  Task<int> run();                          // a CURLcode
  const char* cause(int code) const;        // why it failed

 private:
  struct State;
  friend class CurlLoop;
  void* handle_;
  std::shared_ptr<CurlLoop> loop_;
  std::unique_ptr<State> state_;
};

// Sets what applies to every connection of this program: the system's certificates, the environment's proxies.
void set_connection(void* handle, const std::string& url);

}
