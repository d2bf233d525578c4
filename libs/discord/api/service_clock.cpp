#include "discord/api/service_clock.h"

#include <atomic>
#include <chrono>
#include <ctime>
#include <string>

namespace discord::http {

using namespace std::chrono;

namespace {

std::atomic<minutes> ahead{};  // in whole minutes, since an answer is on its way for some seconds

}

uint64_t service_now_ms() {
  return uint64_t(duration_cast<milliseconds>(system_clock::now().time_since_epoch() - ahead.load()).count());
}

void compare_clocks(const net::Headers& answer) {
  const auto date = net::find_header(answer, "date");
  std::tm time{};
  if (date && strptime(std::string(*date).c_str(), "%a, %d %b %Y %H:%M:%S GMT", &time))
    ahead = round<minutes>(system_clock::now() - system_clock::from_time_t(timegm(&time)));
}

}
