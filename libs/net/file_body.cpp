#include "net/file_body.h"

#include <algorithm>
#include <cstdio>

#include "net/libcurl.h"

namespace net {

struct FileBody::State {
  std::unique_ptr<FILE, int (*)(FILE*)> file{nullptr, std::fclose};
  uint64_t size = 0, unread = 0;
  std::string piece;
  size_t given = 0;  // how much of the piece libcurl has
  bool is_reading = false, is_cut = false;
  CURL* easy = nullptr;  // null once the transfer has ended

  // Runs in the pool of threads.
  void open(const std::filesystem::path& path) {
    std::error_code missing;
    size = unread = std::filesystem::file_size(path, missing);
    if (!missing) file.reset(std::fopen(path.c_str(), "rbe"));
  }
  void read() {
    constexpr uint64_t PIECE = 256 << 10;
    piece.resize(std::min(unread, PIECE));
    piece.resize(std::fread(piece.data(), 1, piece.size(), file.get()));
    unread -= piece.size();
    is_cut = piece.empty();
    given = 0;
  }

  static Task<> read_next(std::shared_ptr<State> state) {
    co_await run_blocking([state] { state->read(); });
    state->is_reading = false;
    if (state->easy) curl().easy_pause(state->easy, CURLPAUSE_CONT);
  }

  static size_t give(char* to, size_t, size_t room, void* self) {
    const auto& state = *static_cast<std::shared_ptr<State>*>(self);
    if (state->is_reading) return CURL_READFUNC_PAUSE;
    if (const size_t count = state->piece.copy(to, room, state->given)) {
      state->given += count;
      return count;
    }
    if (state->unread == 0) return 0;
    if (state->is_cut) return CURL_READFUNC_ABORT;
    state->is_reading = true;
    spawn(read_next(state));
    return CURL_READFUNC_PAUSE;
  }
};

FileBody::FileBody(std::shared_ptr<State> state) : state_(std::move(state)) {}

FileBody::~FileBody() {
  state_->easy = nullptr;
}

Task<std::unique_ptr<FileBody>> FileBody::open(std::filesystem::path path) {
  auto state = std::make_shared<State>();
  co_await run_blocking([state, path] { state->open(path); });
  if (!state->file) co_return nullptr;
  co_return std::unique_ptr<FileBody>(new FileBody(std::move(state)));
}

void FileBody::send_with(void* easy) {
  state_->easy = easy;
  curl().easy_setopt(easy, CURLOPT_UPLOAD, 1L);
  curl().easy_setopt(easy, CURLOPT_READFUNCTION, State::give);
  curl().easy_setopt(easy, CURLOPT_READDATA, &state_);
  curl().easy_setopt(easy, CURLOPT_INFILESIZE_LARGE, curl_off_t(state_->size));
}

bool FileBody::is_cut() const {
  return state_->is_cut;
}

}
