/*
 * Gives damaged texts to salvage and compares the members that it keeps, written compactly.
 */
#include <doctest/doctest.h>

#include "base/json/salvage.h"
#include "base/json/writer.h"

TEST_CASE("json: a damaged object loses only the members that are damaged") {
  // Also covered: a string left open ends with its line, bytes before the first brace are skipped,
  // and a text without any object gives an empty one.
  const std::pair<const char*, const char*> cases[] = {
      {R"({"a": 1, "b": tru, "c": [1, 2],})", R"({"a":1,"c":[1,2]})"},
      {R"({"a": "x,\"}", "b": {"c": true, "d": "cut sh)", R"({"a":"x,\"}","b":{"c":true}})"},
      {"{\n\"a\": \"open,\n\"b\": 2\n\"c\": 3\n}", R"({"b":2,"c":3})"},
      {R"({"a": {"b": {"c": ?, "d": 1}, "e": 2}, "f": 3})", R"({"a":{"b":{"d":1},"e":2},"f":3})"},
      {"\xEF\xBB\xBF{\"a\": 1}", R"({"a":1})"},
      {"{\"a\\", "{}"},
      {"", "{}"},
  };
  for (const auto& [damaged, kept] : cases) CHECK(json::to_text(json::salvage(damaged)) == kept);
}
