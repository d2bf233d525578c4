#pragma once

#include <memory>

namespace boost::asio {
class io_context;
}

// The event loop of this thread. For this library's own files.
namespace net {

boost::asio::io_context& loop_context();

// Holds the HTTP client's connections, so that they end with the loop.
std::shared_ptr<void>& loop_connections();

const struct StandIn* loop_stand_in();  // null: the real network

}
