#include <doctest/doctest.h>
#include <fmt/format.h>
#include <unistd.h>

#include "base/files.h"
#include "net/connection.h"
#include "net/http_client.h"
#include "net/runtime.h"

using namespace std::chrono_literals;

namespace {

// Answers every connection's first request with the text that `answers` has for its path.
struct Server {
  net::Listener listener;
  std::map<std::string, std::string> answers;
  std::vector<net::Head> seen;
  std::string url(std::string_view path) const { return fmt::format("http://127.0.0.1:{}{}", listener.port(), path); }
};

net::Task<> answer_one(std::shared_ptr<Server> server, net::Connection connection) {
  std::string received;
  std::optional<net::Head> head;
  // A head may come in several reads. take_head returns none until its empty line is there, and a
  // client that closes before that ends the task.
  while (!(head = net::take_head(received))) {
    if (!co_await connection.read(received)) co_return;
  }
  // From "GET /whole HTTP/1.1" this keeps "/whole HTTP/1.1", and the lookup below cuts it at the
  // next space. It's a copy, so the head can be moved away afterwards.
  const std::string path = head->first_line.substr(head->first_line.find(' ') + 1);
  server->seen.push_back(std::move(*head));
  co_await connection.write(server->answers[path.substr(0, path.find(' '))]);
  // Closing matters for "/cut": the client has 3 of 500 announced bytes and learns only from this
  // that no more will come.
  connection.close();
}

// Each connection gets a task of its own, so accepting goes on while an earlier one is still being
// read.
net::Task<> serve(std::shared_ptr<Server> server) {
  while (true) net::spawn(answer_one(server, co_await server->listener.accept()));
}

}

TEST_CASE("a client gets an answer or says why not") {
  const auto main = []() -> net::Task<> {
    const auto server = std::make_shared<Server>();
    const std::string elsewhere = server->url("/whole");
    const std::string other_host = "http://localhost" + elsewhere.substr(elsewhere.rfind(':'));
    server->answers = {
        {"/whole", "HTTP/1.1 200 OK\r\nX-Thing: a \r\nContent-Length: 5\r\n\r\nhello"},
        {"/refused", "HTTP/1.1 403 No\r\nContent-Length: 2\r\n\r\nno"},
        {"/cut", "HTTP/1.1 200 OK\r\nContent-Length: 500\r\n\r\nhel"},
        {"/empty", ""},
        {"/garbage", "\x01\x02\x03\r\n\r\n"},
        {"/moved", "HTTP/1.1 302 Found\r\nLocation: whole\r\nContent-Length: 0\r\n\r\n"},
        {"/insecure", fmt::format("HTTP/1.1 302 Found\r\nLocation: {}\r\nContent-Length: 0\r\n\r\n", other_host)},
        {"/round", "HTTP/1.1 302 Found\r\nLocation: /round\r\nContent-Length: 0\r\n\r\n"},
        {"/long", "HTTP/1.1 200 OK\r\nContent-Length: 2000\r\n\r\n" + std::string(2000, 'x')},
    };
    net::spawn(serve(server));
    const net::HttpClient client("Tester");
    // Puts an answer or an error into one line, so that a single table can hold both.
    const auto told = [](const Result<net::HttpAnswer, net::HttpError>& answer) {
      return answer ? fmt::format("{} {}", answer->status, answer->body)
                    : fmt::format("{}{}", answer.error().began ? "began: " : "", answer.error().text);
    };
    // Only the beginnings are compared, as libcurl's messages may go on with details. For "/cut"
    // it's enough that the answer is known to have begun.
    const std::vector<std::pair<std::string, std::string>> expected = {
        {"/whole", "200 hello"},
        {"/refused", "403 no"},
        {"/cut", "began: "},
        {"/empty", "Empty reply from server"},
        {"/garbage", "Received HTTP/0.9 when not allowed"},
        {"/moved", "200 hello"},
        {"/insecure", "redirected to an address that isn't https"},
        {"/round", "too many redirects"},
        {"/long", "began: the answer is too long"},
    };
    for (const auto& [path, text] : expected) {
      CAPTURE(path);
      // The limit lies between the announced lengths: "/long" with 2000 is refused at its headers,
      // while "/cut" with 500 passes and fails only when the connection closes.
      net::HttpRequest request{.url = server->url(path), .most_bytes = 1000};
      const auto answer = co_await client.send(std::move(request));
      CHECK(told(answer).starts_with(text));
    }
    // Nothing is expected to listen on port 1, so the connection is refused at once.
    net::HttpRequest nowhere{.url = "http://127.0.0.1:1/"};
    const auto refused = co_await client.send(std::move(nowhere));
    CHECK(told(refused).starts_with("Failed to connect to 127.0.0.1"));
  };
  net::run_loop(main());
}

TEST_CASE("a request that gets no answer ends at its limit, one that nobody waits for at once") {
  const auto main = []() -> net::Task<> {
    // Never accepts. The system still completes the connection from the listener's queue, so the
    // client sends its request and waits for an answer.
    const net::Listener silent;
    const net::HttpClient client("Tester");
    const std::string url = fmt::format("http://127.0.0.1:{}/", silent.port());
    // 50 ms is below the 5 s of silence after which a GET is repeated, so this request is sent
    // just once.
    net::HttpRequest request{.url = url, .time_limit = 50ms};
    const auto answer = co_await client.send(std::move(request));
    REQUIRE_FALSE(answer);
    CHECK(answer.error().text.starts_with("Operation timed out"));
    net::HttpRequest endless{.url = url};
    // The request itself could wait for 60 s, so it must be `within` that ends it. The name is
    // found without net:: because the task is a type of that namespace.
    CHECK_FALSE(co_await within(10ms, client.send(std::move(endless))));
  };
  net::run_loop(main());
}

TEST_CASE("a body, headers and a form arrive as they were given") {
  const auto main = []() -> net::Task<> {
    const net::Listener listener;
    const auto receive = [](net::Listener listener, net::Queue<std::string> texts) -> net::Task<> {
      while (true) {
        const net::Connection connection = co_await listener.accept();
        // The server doesn't parse lengths. It reads until the text ends with "END", as the bodies
        // and the file here do, or with "--\r\n", which closes a form.
        std::string text;
        while (!text.ends_with("END") && !text.ends_with("--\r\n")) co_await connection.read(text);
        // "Connection: close" keeps the client from using this connection again, since the loop
        // goes on with a newly accepted one.
        co_await connection.write("HTTP/1.1 204 No Content\r\nConnection: close\r\n\r\n");
        connection.close();
        texts.push(std::move(text));
      }
    };
    net::Queue<std::string> texts;
    net::spawn(receive(listener, texts));
    const net::HttpClient client("Tester");
    const std::string url = fmt::format("http://127.0.0.1:{}/x", listener.port());
    // The body has 10 characters, which the expected Content-Length repeats. The header with the
    // empty value must arrive as well, not vanish.
    net::HttpRequest put{.method = "PUT",
                         .url = url,
                         .headers = {{"X-One", "1"}, {"X-None", ""}},
                         .body = std::make_shared<std::string>("a body END")};
    const auto put_answer = co_await client.send(std::move(put));
    CHECK(put_answer.has_value());
    std::string text = co_await texts.pop();
    for (const char* part : {"PUT /x HTTP/1.1\r\n", "X-One: 1\r\n", "X-None:", "User-Agent: Tester\r\n",
                             "Content-Length: 10\r\n", "\r\n\r\na body END"})
      CHECK(text.contains(part));
    // libcurl adds a type for forms to any posted data unless set_headers takes it out.
    CHECK_FALSE(text.contains("Content-Type"));

    const auto file = std::make_shared<std::string>("picture");
    net::HttpRequest post{
        .method = "POST",
        .url = url,
        .form = {{.name = "name", .value = std::make_shared<std::string>("cat")},
                 {.name = "file", .value = file, .file_name = "cat.png", .content_type = "image/png"}}};
    const auto post_answer = co_await client.send(std::move(post));
    CHECK(post_answer.has_value());
    text = co_await texts.pop();
    // The empty line right after name="name" shows that the plain field got neither a file name
    // nor a type.
    for (const char* part : {"name=\"name\"\r\n\r\ncat", "filename=\"cat.png\"", "Content-Type: image/png", "picture"})
      CHECK(text.contains(part));

    // The process number keeps test runs at the same time from using each other's file.
    const auto place = std::filesystem::temp_directory_path() / ("talverno-upload-" + std::to_string(getpid()));
    std::string large(3'000'000, 0);
    // Only the letters a to w occur, so "END" can't turn up early and stop the server. The pattern
    // repeats every 23 bytes, which divides no power of two, so a lost or doubled block of such a
    // size would show.
    for (size_t i = 0; i < large.size(); ++i) large[i] = char('a' + i % 23);
    large += "END";
    REQUIRE(files::replace(place, large));
    const auto sent = co_await client.send({.method = "PUT", .url = url, .file = place});
    files::remove_tree(place);
    CHECK(sent.has_value());
    CHECK((co_await texts.pop()).ends_with("\r\n\r\n" + large));
    // The file has been removed by now, so the client fails on opening it, before there is any
    // connection.
    CHECK_FALSE((co_await client.send({.method = "PUT", .url = url, .file = place})).has_value());

    // Were this sent as it stands, the server would see a second header, X-Two.
    net::HttpRequest split{.url = url, .headers = {{"X-One", "1\r\nX-Two: 2"}}};
    CHECK_FALSE((co_await client.send(std::move(split))).has_value());
  };
  net::run_loop(main());
}

TEST_CASE("a file that can't be read to its end is named, and nobody else is blamed") {
  const auto main = []() -> net::Task<> {
    const net::Listener listener;
    const auto place = std::filesystem::temp_directory_path() / ("talverno-cut-" + std::to_string(getpid()));
    std::ofstream(place).close();
    // Gives the file 64 MiB without writing them.
    std::filesystem::resize_file(place, 64 << 20);
    net::spawn([](net::Listener listener, std::filesystem::path place) -> net::Task<> {
      const net::Connection connection = co_await listener.accept();
      std::string text;
      co_await connection.read(text);
      // By now the upload has begun. The file shrinks to 1 MiB, far less than the client set out
      // to send, and the loop below keeps reading so that the client gets to the missing part.
      std::filesystem::resize_file(place, 1 << 20);
      while (co_await connection.read(text)) text.clear();
    }(listener, place));
    const std::string url = fmt::format("http://127.0.0.1:{}/", listener.port());
    const auto sent = co_await net::HttpClient("Tester").send({.method = "PUT", .url = url, .file = place});
    std::filesystem::remove(place);
    REQUIRE_FALSE(sent);
    // The whole text is compared: the closed or unfinished connection mustn't be given as the
    // cause.
    CHECK(sent.error().text == "can't read " + place.filename().string());
  };
  net::run_loop(main());
}

TEST_CASE("a post is sent once, even when its connection is closed instead of an answer") {
  const auto main = []() -> net::Task<> {
    const net::Listener listener;
    net::Queue<std::string> seen;
    const auto serve = [](net::Listener listener, net::Queue<std::string> seen) -> net::Task<> {
      while (true) {
        const net::Connection connection = co_await listener.accept();
        // Each connection answers its first request and closes on its second. A 204 has no body,
        // so the client can use the connection again without a Content-Length.
        for (const char* answer : {"HTTP/1.1 204 No Content\r\n\r\n", ""}) {
          std::string text;
          if (!co_await connection.read(text)) break;
          seen.push(text.substr(0, text.find(' ')));
          co_await connection.write(answer);
        }
        connection.close();
      }
    };
    net::spawn(serve(listener, seen));
    const net::HttpClient client("Tester");
    const std::string url = fmt::format("http://127.0.0.1:{}/", listener.port());
    net::HttpRequest get{.url = url};
    // This GET opens the connection that the POST then finds idle. Without it, the POST would get
    // the first answer and succeed.
    const auto got = co_await client.send(std::move(get));
    CHECK(got.has_value());
    net::HttpRequest post{.method = "POST", .url = url, .body = std::make_shared<std::string>("buy")};
    const auto posted = co_await client.send(std::move(post));
    CHECK_FALSE(posted);
    CHECK(co_await seen.pop() == "GET");
    CHECK(co_await seen.pop() == "POST");
    // A repeated POST would arrive on a new connection and be pushed as a third entry. 50 ms
    // without one counts as proof that there is none.
    CHECK_FALSE(co_await net::within(50ms, seen.pop()));
  };
  net::run_loop(main());
}

TEST_CASE("a request that has to wait for its answer holds up no other") {
  const auto main = []() -> net::Task<> {
    const net::Listener listener;
    const net::HttpClient client("Tester");
    net::Queue<int> answered;
    const auto ask = [&](int number) -> net::Task<> {
      net::HttpRequest request{.url = fmt::format("http://127.0.0.1:{}/", listener.port())};
      co_await client.send(std::move(request));
      answered.push(number);
    };
    net::spawn(ask(1));
    // The first request stays unanswered here, so the second can only arrive if the client opens
    // another connection for it. The 10 s merely keep a failing test from hanging.
    const auto first = co_await net::within(10s, listener.accept());
    net::spawn(ask(2));
    const auto second = co_await net::within(10s, listener.accept());
    REQUIRE(second);
    // Answers in reverse order and waits for each request to finish, so the second must get
    // through while the first is still waiting.
    for (const auto& connection : {second, first}) {
      co_await connection->write("HTTP/1.1 204 No Content\r\n\r\n");
      co_await answered.pop();
    }
  };
  net::run_loop(main());
}

TEST_CASE("a connection that has died without a word holds up nobody who only asks") {
  const auto main = []() -> net::Task<> {
    const net::Listener listener;
    net::spawn([](net::Listener listener) -> net::Task<> {
      // Keeping the connections here holds them open. The client sees no close, only silence, when
      // it uses one again.
      std::vector<net::Connection> silent;  // each gets one answer, and stays open
      while (true) {
        std::string text;
        silent.push_back(co_await listener.accept());
        co_await silent.back().read(text);
        co_await silent.back().write("HTTP/1.1 204 No Content\r\n\r\n");
      }
    }(listener));
    const net::HttpRequest get{.url = fmt::format("http://127.0.0.1:{}/", listener.port())};
    const net::HttpClient client("Tester");
    CHECK(co_await client.send(get));
    // Goes out on the connection that has already given its one answer. After 5 s of silence the
    // client tries a new one, well within the 20 s.
    CHECK(co_await net::within(20s, client.send(get)));
    net::renew_connections();
    // The last connection is used up too. An answer within 2 s, less than the 5 s of silence,
    // shows that renew_connections made the client leave it.
    CHECK(co_await net::within(2s, client.send(get)));
  };
  net::run_loop(main());
}
