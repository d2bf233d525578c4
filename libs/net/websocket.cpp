#include "net/websocket.h"

#include <fmt/format.h>
#include <unistd.h>

#include "base/text/encodings.h"
#include "base/text/url.h"
#include "net/libcurl.h"
#include "net/websocket_frames.h"

namespace net {

struct SocketState {
  ~SocketState() { connection.close(); }

  Connection connection;
  bool is_client = false;
  size_t longest_message = 0;
  std::string received;
  size_t place = 0;       // `received` has been processed up to here
  SocketMessage message;  // the part that has arrived
  bool in_message = false;
  bool closing = false;
  uint64_t bytes_received = 0;
  Queue<std::string> outgoing;
  std::shared_ptr<size_t> unwritten = std::make_shared<size_t>();  // bytes, shared with the writer
  Job writer;
};

namespace {

constexpr uint16_t PROTOCOL_ERROR = 1002, TOO_BIG = 1009;

Task<> write_frames(Connection connection, Queue<std::string> outgoing, std::shared_ptr<size_t> unwritten) {
  while (true) {
    std::string frame = co_await outgoing.pop();
    *unwritten -= frame.size();
    if (!co_await connection.write(std::move(frame))) break;
  }
  connection.close();
}

// Cuts the connection if the peer keeps asking without ever reading our answers.
void write_later(SocketState& state, std::string frame) {
  if (*state.unwritten > 2 * state.longest_message) return state.connection.close();
  *state.unwritten += frame.size();
  state.outgoing.push(std::move(frame));
}

Task<> cut_later(std::shared_ptr<SocketState> state) {
  co_await sleep(std::chrono::seconds(1));
  state->connection.close();
}

void close_with(const std::shared_ptr<SocketState>& state, std::string_view payload) {
  if (std::exchange(state->closing, true)) return;
  write_later(*state, make_frame(Opcode::Close, payload, state->is_client));
  spawn(cut_later(state));  // since a dead connection never answers
}

void close_with(const std::shared_ptr<SocketState>& state, uint16_t code) {
  close_with(state, std::string{char(code >> 8), char(code)});
}

std::unexpected<SocketClosed> refused(const std::shared_ptr<SocketState>& state, uint16_t code, const char* why) {
  close_with(state, code);
  return std::unexpected(SocketClosed{{why}, {}});
}

SocketClosed closed_by_peer(std::string_view payload) {
  if (payload.size() < 2) return {{"closed by the server"}, {}};
  const auto code = uint16_t(uint8_t(payload[0]) << 8 | uint8_t(payload[1]));
  const std::string_view reason = payload.substr(2);
  return {{fmt::format("closed by the server ({}{}{})", code, reason.empty() ? "" : ": ", reason)}, code};
}

// True once the message is whole.
bool add_to_message(SocketState& state, Frame frame) {
  if (!std::exchange(state.in_message, true)) state.message = {{}, frame.opcode == Opcode::Binary};
  if (state.message.bytes.empty())
    state.message.bytes = std::move(frame.payload);
  else
    state.message.bytes += frame.payload;
  state.in_message = !frame.last;
  return frame.last;
}

// Frees the memory after a message of megabytes, such as the gateway's first one.
void drop_taken(SocketState& state) {
  constexpr size_t MUCH = 256 * 1024;
  std::string& received = state.received;
  received.erase(0, std::exchange(state.place, 0));
  if (received.capacity() > MUCH && received.size() < MUCH / 4) received.shrink_to_fit();
}

Task<FrameState> next_frame(SocketState& state, Frame& frame) {
  while (true) {
    const FrameState found = take_frame(state.received, state.place, !state.is_client, frame, state.longest_message);
    if (found != FrameState::Incomplete) co_return found;
    drop_taken(state);
    const size_t before = state.received.size();
    if (!co_await state.connection.read(state.received)) co_return FrameState::Incomplete;
    state.bytes_received += state.received.size() - before;
  }
}

Task<Result<SocketMessage, SocketClosed>> next_message(std::shared_ptr<SocketState> state) {
  Frame frame;
  while (true) {
    const FrameState found = co_await next_frame(*state, frame);
    if (found == FrameState::Incomplete) co_return std::unexpected(SocketClosed{{"the connection was cut"}, {}});
    if (found == FrameState::Broken) co_return refused(state, PROTOCOL_ERROR, "the server sent a broken frame");
    if (frame.opcode == Opcode::Close) {
      close_with(state, frame.payload);
      co_return std::unexpected(closed_by_peer(frame.payload));
    }
    if (frame.opcode == Opcode::Ping) write_later(*state, make_frame(Opcode::Pong, frame.payload, state->is_client));
    if (frame.opcode >= Opcode::Ping) continue;
    if ((frame.opcode == Opcode::Continuation) != state->in_message)
      co_return refused(state, PROTOCOL_ERROR, "the server mixed up its messages");
    if (state->message.bytes.size() + frame.payload.size() > state->longest_message)
      co_return refused(state, TOO_BIG, "the server sent too long a message");
    if (add_to_message(*state, std::move(frame))) co_return std::exchange(state->message, {});
  }
}

std::string answer_to(std::string_view key) {
  if (!load_curl()) return {};  // can only happen in a server, and then the client refuses the answer
  const std::string both = std::string(key) + "258EAFA5-E914-47DA-95CA-C5AB0DC85B11";
  unsigned char digest[SHA_DIGEST_LENGTH];
  curl().sha1(reinterpret_cast<const unsigned char*>(both.data()), both.size(), digest);
  return text::base64({reinterpret_cast<const char*>(digest), sizeof digest});
}

std::string new_key() {
  char bytes[16];
  (void)::getentropy(bytes, sizeof bytes);
  return text::base64({bytes, sizeof bytes});
}

std::string request_for(const text::Url& url, const std::string& key, const Headers& headers) {
  std::string request = fmt::format("GET {}{}{} HTTP/1.1\r\nHost: {}\r\nUpgrade: websocket\r\nConnection: Upgrade\r\n"
                                    "Sec-WebSocket-Key: {}\r\nSec-WebSocket-Version: 13\r\n",
                                    url.path, url.query ? "?" : "", url.query.value_or(""),
                                    origin(url).substr(url.scheme.size() + 3), key);
  for (const auto& [name, value] : headers) request += fmt::format("{}: {}\r\n", name, value);
  return request + "\r\n";
}

}

WebSocket make_websocket(Connection connection, std::string received, bool client, size_t longest_message) {
  WebSocket socket;
  socket.state_ = std::make_shared<SocketState>(connection, client, longest_message, std::move(received));
  socket.state_->writer = start(write_frames(connection, socket.state_->outgoing, socket.state_->unwritten));
  return socket;
}

Task<Result<SocketMessage, SocketClosed>> WebSocket::receive() const {
  return next_message(state_);
}

void WebSocket::send(std::string bytes, bool binary) const {
  if (state_->closing) return;
  write_later(*state_, make_frame(binary ? Opcode::Binary : Opcode::Text, bytes, state_->is_client));
}

uint64_t WebSocket::bytes_received() const {
  return state_->bytes_received;
}

void WebSocket::close(uint16_t code) const {
  close_with(state_, code);
}

void WebSocket::cut() const {
  state_->connection.close();
}

Task<Result<WebSocket>> open_websocket(std::string address, Headers headers, size_t longest_message) {
  constexpr size_t LONGEST_HEAD = 64 * 1024;
  auto url = text::parse_url(address);
  if (!url || (url->scheme != "ws" && url->scheme != "wss"))
    co_return std::unexpected(base::Error{"not a WebSocket's address: " + address});
  url->scheme = url->scheme == "ws" ? "http" : "https";
  const auto connection = co_await connect(origin(*url));
  if (!connection) co_return std::unexpected(connection.error());

  const std::string key = new_key();
  std::string received;
  if (!co_await connection->write(request_for(*url, key, headers)))
    co_return std::unexpected(base::Error{"the connection was cut"});
  std::optional<Head> head;
  while (!(head = take_head(received))) {
    if (received.size() > LONGEST_HEAD) co_return std::unexpected(base::Error{"the server doesn't speak HTTP"});
    if (!co_await connection->read(received)) co_return std::unexpected(base::Error{"the connection was cut"});
  }
  if (!head->first_line.starts_with("HTTP/1.1 101"))
    co_return std::unexpected(base::Error{fmt::format("the server answered \"{:.100}\"", head->first_line)});
  if (find_header(head->headers, "sec-websocket-accept") != answer_to(key))
    co_return std::unexpected(base::Error{"the server doesn't speak WebSocket"});
  co_return make_websocket(*connection, std::move(received), true, longest_message);
}

WebSocket accept_websocket(Connection connection, const Headers& request, std::string received) {
  const auto key = find_header(request, "sec-websocket-key").value_or("");
  const WebSocket socket = make_websocket(connection, std::move(received), false, LONGEST_MESSAGE);
  write_later(*socket.state_, fmt::format("HTTP/1.1 101 Switching Protocols\r\nUpgrade: websocket\r\nConnection: "
                                          "Upgrade\r\nSec-WebSocket-Accept: {}\r\n\r\n",
                                          answer_to(key)));
  return socket;
}

}
