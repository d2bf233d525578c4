#include <doctest/doctest.h>

#include "base/json/parse.h"
#include "base/json/reader.h"
#include "base/json/value.h"

namespace json {
namespace {

std::string nested(size_t depth) {
  return std::string(depth, '[') + std::string(depth, ']');
}

std::string error_of(const Result<Value>& result) {
  return result ? "read" : result.error().text;
}

struct Refused {
  std::string text, error;
};

}

TEST_CASE("json: documents that are read, and what they mean") {
  const std::pair<const char*, const char*> cases[]{
      {" \t\r\n[ ] ", "[]"},
      {"{}", "{}"},
      {R"([null,true,false,0,-1,1.5])", R"([null,true,false,0,-1,1.5])"},
      {R"({"b":1,"a":{"d":[],"c":2}})", R"({"a":{"c":2,"d":[]},"b":1})"},
      {R"({"a":1,"b":0,"a":2})", R"({"a":2,"b":0})"},
      {"18446744073709551615", "18446744073709551615"},
      {"-9223372036854775808", "-9223372036854775808"},
      {"18446744073709551616", "18446744073709551616.0"},
      {"[1E2, 1e-2, 0.1e+1, -0, 1.0]", "[100.0,0.01,1.0,-0.0,1.0]"},
      {"1e-400", "0.0"},
      {"0.0e999999999999999999999", "0.0"},
      {R"("\"\\\/\b\f\n\r\t\u0041\u00e9\uD83D\uDE00")", "\"\\\"\\\\/\\b\\f\\n\\r\\tA\u00e9\U0001F600\""},
      {R"({"\u0061":"longer than sixteen bytes \n and on"})", R"({"a":"longer than sixteen bytes \n and on"})"},
      {"\"\x7f\u0080\"", "\"\x7f\u0080\""},
  };
  for (const auto& [text, meaning] : cases) {
    INFO(std::string(text));
    const auto value = parse(text);
    REQUIRE_MESSAGE(value, error_of(value));
    CHECK(to_text(*value) == meaning);
  }
  CHECK(parse(nested(127)));
}

TEST_CASE("json: documents that are refused, and why") {
  const Refused cases[]{
      {"", "EOF while parsing a value at line 1 column 0"},
      {" \n ", "EOF while parsing a value at line 2 column 1"},
      {"\f1", "expected value at line 1 column 1"},
      {"\xEF\xBB\xBF{}", "expected value at line 1 column 1"},
      {"[", "EOF while parsing a list at line 1 column 1"},
      {"[1", "EOF while parsing a list at line 1 column 2"},
      {"[1,", "EOF while parsing a value at line 1 column 3"},
      {"[1,]", "trailing comma at line 1 column 4"},
      {"[1 2]", "expected `,` or `]` at line 1 column 4"},
      {"[1}", "expected `,` or `]` at line 1 column 3"},
      {"{", "EOF while parsing an object at line 1 column 1"},
      {"{\"a\"", "EOF while parsing an object at line 1 column 4"},
      {"{\"a\":", "EOF while parsing a value at line 1 column 5"},
      {"{\"a\":1,}", "trailing comma at line 1 column 8"},
      {"{\"a\" 1}", "expected `:` at line 1 column 6"},
      {"{\"a\":1 \"b\":2}", "expected `,` or `}` at line 1 column 8"},
      {"{a:1}", "key must be a string at line 1 column 2"},
      {"{1:1}", "key must be a string at line 1 column 2"},
      {"nul", "EOF while parsing a value at line 1 column 3"},
      {"nulx", "expected ident at line 1 column 4"},
      {"True", "expected value at line 1 column 1"},
      {"NaN", "expected value at line 1 column 1"},
      {"01", "invalid number at line 1 column 2"},
      {"-", "EOF while parsing a value at line 1 column 1"},
      {"-x", "invalid number at line 1 column 2"},
      {"+1", "expected value at line 1 column 1"},
      {".5", "expected value at line 1 column 1"},
      {"1.", "EOF while parsing a value at line 1 column 2"},
      {"1.e1", "invalid number at line 1 column 3"},
      {"1e400", "number out of range at line 1 column 5"},
      {"-1e99999999999999999999", "number out of range at line 1 column 23"},
      {"\"a", "EOF while parsing a string at line 1 column 2"},
      {"\"a\\", "EOF while parsing a string at line 1 column 3"},
      {"\"\\u12", "EOF while parsing a string at line 1 column 5"},
      {"\"\\x\"", "invalid escape at line 1 column 3"},
      {"\"\\u12g4\"", "invalid escape at line 1 column 7"},
      {"\"\\u+123\"", "invalid escape at line 1 column 7"},
      {"\"\\uDE00\"", "lone leading surrogate in hex escape at line 1 column 7"},
      {"\"\\uD83Dx\"", "unexpected end of hex escape at line 1 column 8"},
      {"\"\\uD83D\\u0041\"", "lone leading surrogate in hex escape at line 1 column 13"},
      {"\"a\nb\"", "control character (\\u0000-\\u001F) found while parsing a string at line 2 column 0"},
      {std::string("\"\0\"", 3), "control character (\\u0000-\\u001F) found while parsing a string at line 1 column 2"},
      {"\"ab\xFF\"", "invalid unicode code point at line 1 column 4"},
      {"\"\xC0\xAF\"", "invalid unicode code point at line 1 column 2"},      // longer than necessary
      {"\"\xED\xA0\x80\"", "invalid unicode code point at line 1 column 2"},  // a surrogate
      {"\"\xE2\x82\"", "invalid unicode code point at line 1 column 2"},      // cut off
      {"[]\n x", "trailing characters at line 2 column 2"},
      {nested(128), "recursion limit exceeded at line 1 column 128"},
      {std::string(1000000, '['), "recursion limit exceeded at line 1 column 128"},
  };
  for (const auto& [text, error] : cases) {
    CAPTURE(text.substr(0, 40));
    CHECK(error_of(parse(text)) == error);
  }
}

TEST_CASE("json: every cut and every changed byte of a document ends in a value or an error") {
  const std::string whole =
      R"({"id":"81384788765712384","n":[-12,3.5e2,true,null,{"k\u00e9y":"\uD83D\uDE00 longer than sixteen bytes"}],"e":{}})";
  REQUIRE(parse(whole));
  for (size_t size = 0; size < whole.size(); ++size) {
    const std::string cut(whole, 0, size);
    CHECK_FALSE(parse(cut));
    Reader skipping(cut);
    skipping.skip();
    CHECK_FALSE(skipping.finish());
    for (const char other : {'\0', '"', '\\', '{', '}', ']', ',', '9', '\xFF'}) {
      std::string changed = whole;
      changed[size] = other;
      const auto value = parse(changed);
      if (value) CHECK(*parse(to_text(*value)) == *value);
    }
  }
}

TEST_CASE("json: a value nobody takes is skipped, however deep") {
  const std::string text =
      R"({"deep":)" + nested(5000) + R"(,"bad":"\u0000)" + "\xFF" + R"(","list":[1,[2],{"x":3},4],"last":"yes"})";
  Reader reader(text);
  uint32_t sum = 0;
  std::string last;
  for (Members member(reader); member.next();) {
    if (member.key == "list") {
      for (Items item(reader); item.next();) {
        uint32_t number = 0;
        if (reader.next() == Kind::Number && read(reader, number)) sum += number;
      }
    }
    if (member.key == "last") CHECK(read(reader, last));
  }
  CHECK_MESSAGE(reader.finish(), reader.error());
  CHECK(sum == 5);
  CHECK(last == "yes");

  for (const char* broken :
       {"{\"a\":[1,2}}", "{\"a\":{\"b\" 1}}", "{\"a\":{1:1}}", "{\"a\":[,1]}", "{\"a\":\"\\q\"}", "{\"a\":01}"}) {
    Reader skipping{std::string_view(broken)};
    skipping.skip();
    CHECK_MESSAGE(skipping.failed(), std::string(broken));
  }
}

TEST_CASE("json: text and parsed values read alike") {
  const std::string_view text = R"({"op":0,"d":{"user":{"name":"Vera"},"ids":[3,4]},"s":null})";
  const Value tree = *parse(text);
  for (Reader reader : {Reader(text), Reader(tree)}) {
    CHECK(reader.get<uint32_t>("op", 9) == 0);
    CHECK(reader.get<uint32_t>("s", 9) == 9);
    CHECK(reader.get<uint32_t>("missing", 9) == 9);
    REQUIRE(reader.enter("d"));
    CHECK(reader.get<std::vector<uint8_t>>("ids") == std::vector<uint8_t>{3, 4});
    CHECK(reader.get<std::map<std::string, std::string>>("user").at("name") == "Vera");
    CHECK_FALSE(reader.enter("nobody"));
  }
}

TEST_CASE("json: ids are texts of digits") {
  const std::pair<std::string, uint64_t> cases[]{{"0", 0},
                                                 {"7", 7},
                                                 {"00000012", 12},
                                                 {"123456789", 123456789},
                                                 {"1234567890123456", 1234567890123456},
                                                 {"1015034326372454400", 1015034326372454400},
                                                 {"18446744073709551615", UINT64_MAX}};
  for (const auto& [text, id] : cases) {
    for (const char* behind : {"", "                                "}) {
      const std::string json = '"' + text + '"' + behind;
      const Value tree = *parse(json);
      for (Reader reader : {Reader(json), Reader(tree)}) {
        uint64_t found = 1;
        CHECK(reader.digits(found));
        CHECK(found == id);
        CHECK(reader.finish());
      }
    }
  }
  for (const char* other :
       {"12", "\"\"", "\"-1\"", "\"12a45678\"", "\"1234567a\"", "\"18446744073709551616\"", "null", "[]", ""}) {
    const std::string json = other + std::string(32, ' ');
    Reader reader(json);
    uint64_t found = 1;
    CHECK_FALSE_MESSAGE(reader.digits(found), std::string(other));
    CHECK_FALSE(reader.failed());
  }
}

TEST_CASE("json: kinds and ranges are strict") {
  const auto error = []<class T>(const char* text, T) {
    const auto result = parse_as<T>(text);
    if (result) return std::string("read");
    const auto tree = parse(text);
    if (tree) {
      Reader reader(*tree);
      T value{};
      CHECK_FALSE(read(reader, value));
      CHECK(result.error().text.starts_with(reader.error() + " at line 1 column "));
    }
    return result.error().text;
  };
  CHECK(error("255", uint8_t{}) == "read");
  CHECK(error("256", uint8_t{}) == "invalid value: integer `256`, expected u8 at line 1 column 3");
  CHECK(error("-1", uint64_t{}) == "invalid value: integer `-1`, expected u64 at line 1 column 2");
  CHECK(error("2147483648", int32_t{}) == "invalid value: integer `2147483648`, expected i32 at line 1 column 10");
  CHECK(error("-2147483648", int32_t{}) == "read");
  CHECK(error("1.0", uint32_t{}) == "invalid type: floating point `1.0`, expected u32 at line 1 column 3");
  CHECK(error("-0", uint32_t{}) == "invalid type: floating point `-0.0`, expected u32 at line 1 column 2");
  CHECK(error("\"5\"", uint32_t{}) == "invalid type: string \"5\", expected u32 at line 1 column 3");
  CHECK(error("3", float{}) == "read");
  CHECK(error("\"2.5\"", float{}) == "invalid type: string \"2.5\", expected f32 at line 1 column 5");
  CHECK(error("null", std::string{}) == "invalid type: null, expected a string at line 1 column 4");
  CHECK(error("true", std::string{}) == "invalid type: boolean `true`, expected a string at line 1 column 4");
  CHECK(error("{}", bool{}) == "invalid type: map, expected a boolean at line 1 column 0");
  CHECK(error("null", std::vector<int>{}) == "invalid type: null, expected a sequence at line 1 column 4");
  CHECK(error("[]", std::map<std::string, int>{}) == "invalid type: sequence, expected a map at line 1 column 0");
  CHECK(error("null", std::optional<int>{}) == "read");
}

TEST_CASE("json: lists of fixed length and maps by number") {
  using Pair = std::pair<std::optional<uint64_t>, float>;
  CHECK(*parse_as<Pair>("[null, 2.5]") == Pair{{}, 2.5f});
  CHECK(parse_as<Pair>("[1]").error().text == "invalid length 1, expected a tuple of size 2 at line 1 column 3");
  CHECK(parse_as<Pair>("[1,2,3]").error().text.starts_with("trailing characters"));
  CHECK(*parse_as<std::array<uint8_t, 3>>("[1,2,3]") == std::array<uint8_t, 3>{1, 2, 3});

  using ByNumber = std::map<uint64_t, uint32_t>;
  CHECK(*parse_as<ByNumber>(R"({"12":1,"7":2,"12":3})") == ByNumber{{7, 2}, {12, 3}});
  for (const char* text : {R"({"x":1})", R"({"":1})", R"({"+1":1})", R"({"1 ":1})", R"({"-1":1})"})
    CHECK_MESSAGE(!parse_as<ByNumber>(text), std::string(text));
}

TEST_CASE("json: a value built in code") {
  Value body;
  body.set("name", "Tea room");
  body.set("count", 3);
  body.set("below", -3);
  body.set("ids", std::vector<int>{2, 1});
  body.set("none", std::optional<int>());
  body.set("gone", true);
  body.remove("gone");
  CHECK(to_text(body) == R"({"below":-3,"count":3,"ids":[2,1],"name":"Tea room","none":null})");
  CHECK(*parse(to_text(body)) == body);
  CHECK(body["count"].integer() == 3);
  CHECK_FALSE(body["below"].integer());
  CHECK(body["below"].number() == -3);
  CHECK(body["ids"].items()[1].as<int>() == 1);
  CHECK(body["name"]["no"]["such"].is_null());
  CHECK(to_pretty_text(object({{"b", list({1, "x"})}, {"a", object({})}, {"c", list()}})) ==
        "{\n  \"a\": {},\n  \"b\": [\n    1,\n    \"x\"\n  ],\n  \"c\": []\n}");
}

}
