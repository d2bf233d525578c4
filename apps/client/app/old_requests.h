#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <variant>
#include <vector>

#include "app/app.h"
#include "backend/commands/requests.h"
#include "backend/events/requests.h"
#include "base/json/reader.h"
#include "base/loaded.h"
#include "discord/routes/building.h"

// Requests by path, for the screens that have no route yet. Nothing new uses these.
namespace app {

using json::Value;
using Answer = Result<Value>;       // null: the service sent no body
using Body = std::optional<Value>;  // none and null are two things

// `path` stands below the service's API address, its query included. A `reason` goes into the server's audit log.
struct Get {
  std::string path;
};

struct Post {
  std::string path;
  Body body{};
  std::string reason{};
};

struct Put {
  std::string path;
  Body body{};
  std::string reason{};
};

struct Patch {
  std::string path;
  Body body{};
  std::string reason{};
};

struct Delete {
  std::string path;
  Body body{};
  std::string reason{};
};

struct Upload {
  std::string path;
  std::vector<std::pair<std::string, std::string>> fields;
  backend::commands::FormFile file;
};

using Request = std::variant<Get, Post, Put, Patch, Delete, Upload>;

void request(App&, Request, std::function<void(App&, Answer)> answered = {});
bool failed(App&, const Answer&, const char* english);
void forget(App&, std::string_view key);

}
