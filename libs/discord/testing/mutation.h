#pragma once

#include <map>
#include <random>
#include <string>

#include "base/json/value.h"

namespace discord::testing {

// Plays a server that sends wrong data. Now and then it replaces a part of a payload, often by an earlier value of the
// same key, so that ids meet that never should.
class Mutation {
 public:
  explicit Mutation(unsigned seed) : random_(seed) {}
  json::Value operator()(const json::Value& payload);

 private:
  size_t below(size_t end) { return random_() % end; }
  json::Value changed(const json::Value&, std::string_view key);
  json::Value other(const json::Value&, std::string_view key);

  std::mt19937 random_;
  std::map<std::string, json::Value, std::less<>> earlier_;  // by key
};

}
