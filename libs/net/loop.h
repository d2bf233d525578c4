#pragma once

#include <memory>

namespace boost::asio {
class io_context;
}

// The loop of this thread, for this library's own files.
namespace net {

boost::asio::io_context& loop_context();

// Where the HTTP client keeps its connections: they end with the loop.
std::shared_ptr<void>& loop_connections();

const struct StandIn* loop_stand_in();  // null: the real network

}
