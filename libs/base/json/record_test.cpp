/*
 * Reads small records from JSON and compares them, written back as text, with what is expected.
 * The tables emoji_fields and role_fields tie keys to members, and the read and write functions
 * hand over to them. Records come straight from text or from a parsed Value, through a strict or a
 * lenient reader. The last test measures how much of very long lists a lenient reader keeps.
 */
#include <doctest/doctest.h>

#include "base/json/parse.h"
#include "base/json/record.h"

namespace json {
namespace {

struct Emoji {
  std::string name;
  std::optional<bool> animated;
};

struct Role {
  uint64_t id = 0;
  std::string name, icon;
  // Not zero, so that the tests can tell a missing key, which leaves 7, from a null, which sets 0.
  uint32_t color = 7;
  std::vector<Emoji> emojis;
  bool key_seen = false;
};

bool read(Reader&, Emoji&);
void write(Writer&, const Emoji&);

constexpr Fields emoji_fields{field<&Emoji::name>("name"), field<&Emoji::animated>("animated")};
// The order counts: keys are written in it, and a record that comes as a list is read by it. The
// last field has only a reader, which ignores the value and just notes that the key was there.
constexpr Fields role_fields{field<&Role::id>("id"),
                             field<&Role::name>("name"),
                             nullable<&Role::icon>("icon"),
                             nullable<&Role::color>("color"),
                             field<&Role::emojis>("emojis"),
                             Field<Role>{"subscriber", [](Reader&, Role& role) { return role.key_seen = true; }}};

bool read(Reader& reader, Emoji& emoji) {
  return emoji_fields.read(reader, emoji, "Emoji");
}
void write(Writer& writer, const Emoji& emoji) {
  emoji_fields.write(writer, emoji);
}
bool read(Reader& reader, Role& role) {
  return role_fields.read(reader, role, "Role");
}
void write(Writer& writer, const Role& role) {
  role_fields.write(writer, role);
}

// Folds both outcomes into one string, the error's text or the record's JSON, so that a single
// comparison checks either.
std::string written(const Result<Role>& role) {
  if (!role) return role.error().text;
  Writer writer;
  write(writer, *role);
  return writer.take();
}

}

TEST_CASE("json: a record from text, in either form and any order") {
  constexpr std::string_view WHOLE =
      R"({"id":5,"name":"Crew","icon":"abc","color":0,"emojis":[{"name":"tea","animated":true},{"name":"cup","animated":null}]})";
  CHECK(written(parse_as<Role>(WHOLE)) == WHOLE);
  // The key with an escape still counts as "name", while "ID" isn't "id" and is skipped like the
  // unknown "new". ["cup"] is too short to reach `animated`, which stays empty and is written as
  // null.
  CHECK(
      written(parse_as<Role>(
          R"({"emojis":[["tea",true],["cup"]],"new":{"id":[9]},"color":null,"n\u0061me":"Crew","icon":"abc","ID":"x","id":5})")) ==
      WHOLE);
  CHECK(written(parse_as<Role>(R"([5,"Crew","abc",0,[["tea",true],["cup"]]])")) == WHOLE);
  CHECK(written(parse_as<Role>("{}")) == R"({"id":0,"name":"","icon":null,"color":7,"emojis":[]})");
  CHECK(written(parse_as<Role>("[]")) == written(parse_as<Role>("{}")));
  CHECK(parse_as<Role>(R"({"subscriber":null})")->key_seen);
}

TEST_CASE("json: what a record refuses") {
  struct {
    // The same text is read directly, where an error names its position, and from a parsed Value,
    // which has no positions. An empty from_value means that the second way succeeds.
    const char *text, *from_text, *from_value;
  } cases[]{
      {"null", "invalid type: null, expected struct Role at line 1 column 4",
       "invalid type: null, expected struct Role"},
      {R"({"name":null})", "invalid type: null, expected a string at line 1 column 12",
       "invalid type: null, expected a string"},
      {R"({"name":1,"id":true})", "invalid type: integer `1`, expected a string at line 1 column 9",
       "invalid type: boolean `true`, expected u64"},  // parsed values come in the order of their keys
      {R"({"emojis":[{"name":2}]})", "invalid type: integer `2`, expected a string at line 1 column 20",
       "invalid type: integer `2`, expected a string"},
      {R"([1,"","",0,[],null,6])", "trailing characters at line 1 column 19",
       "invalid length 7, expected fewer elements in array"},
      {R"({"id":1,"id":1})", "duplicate field `id` at line 1 column 13", ""},
  };
  for (const auto& [text, from_text, from_value] : cases) {
    CHECK(written(parse_as<Role>(text)) == from_text);
    const Value tree = *parse(text);
    Reader reader(tree);
    Role role;
    // With the duplicate `id` this expects success: a Value holds a key once, so nothing is left
    // to refuse.
    CHECK(read(reader, role) == !*from_value);
    CHECK(reader.error() == from_value);
  }
}

// A number in quotes is taken, and an unreadable color leaves the 7. Of the emojis, 7 is dropped,
// but the one with a bad `animated` stays without it. An unreadable id loses the whole record.
TEST_CASE("json: a lenient reader loses only what it can't read") {
  struct {
    const char *text, *read;
  } cases[]{
      {R"({"color":"12","id":"3"})", R"({"id":3,"name":"","icon":null,"color":12,"emojis":[]})"},
      {R"({"name":[1,{}],"color":"red","emojis":null,"id":3})",
       R"({"id":3,"name":"","icon":null,"color":7,"emojis":[]})"},
      {R"({"emojis":[7,{"animated":"yes","name":"a"}],"name":"b"})",
       R"({"id":0,"name":"b","icon":null,"color":7,"emojis":[{"name":"a","animated":null}]})"},
      {R"({"id":"three","name":"b"})", "lost"},
  };
  for (const auto& [text, expected] : cases) {
    const Value tree = *parse(text);
    // Copied, because the elements of a braced list are const and reading changes the reader.
    for (Reader reader : {lenient(text), lenient(tree)}) {
      Role role;
      CHECK((read(reader, role) ? written(Result<Role>(role)) : "lost") == expected);
    }
  }
  const Value endless = object({{"name", std::string(40'001, 'x') + "é"}});
  const std::string text = to_text(endless);
  for (Reader reader : {lenient(text), lenient(endless)}) {
    // Text for a string is cut at 32768 bytes, but the same member taken as a Value stays whole.
    // The first get doesn't use the member up for the second.
    CHECK(reader.get<std::string>("name").size() == 32768);
    CHECK(reader.get<Value>("name") == endless["name"]);
  }
  // Being lenient has limits: the first text isn't valid JSON, and the second is a list without a
  // single readable record.
  for (const char* broken : {R"([{"name":"a"},{"name":[1,}])", "[1,2]"}) {
    Reader reader = lenient(broken);
    std::vector<Role> roles;
    CHECK_FALSE(read(reader, roles));
  }
}

TEST_CASE("json: a lenient reader's lists end where their room does, and what follows them is read") {
  const auto list_of = [](std::string_view item, size_t count) {
    std::string list = "[";
    // Each item brings a comma, and the last comma becomes the bracket: "[0,0," turns into
    // "[0,0]". A count of 0 would overwrite the opening bracket.
    for (size_t i = 0; i < count; ++i) (list += item) += ",";
    list.back() = ']';
    return list;
  };
  const std::string text = R"({"emojis":)" + list_of("{}", 1'000'000) + R"(,"name":"b"})";
  Reader reader = lenient(text);
  Role role;
  CHECK(read(reader, role));
  CHECK(reader.finish());
  CHECK(role.emojis.size() == 10'000);
  // Nine million items, but just 9000 in each list, fewer than the 10'000 emojis kept above. So it
  // is the sum over the lists that has to stay below 160 MiB.
  const std::string deep = list_of(list_of("{}", 9000), 1000);
  Reader lists = lenient(deep);
  size_t items = 0;
  for (const Value& list : lists.value().items()) items += list.items().size();
  CHECK(lists.finish());
  CHECK(items * sizeof(Value) < size_t(160) << 20);
  CHECK(items > 1'000'000);
  // The strict parser keeps the full million.
  CHECK(parse(list_of("0", 1'000'000))->items().size() == 1'000'000);

  Reader twice = lenient(R"([["a","b","c"],["d"]])");
  std::vector<std::vector<std::string>> few;
  {
    const Room room(twice, 3 * sizeof(std::string));
    // Only the copy moves on, so `twice` is still at the start when it is read after the block,
    // where `room` has ended. Reading then replaces what `few` held: two lists, not three.
    Reader ahead = twice;
    CHECK(read(ahead, few));
    CHECK(few == std::vector<std::vector<std::string>>{{"a", "b"}});
  }
  CHECK(read(twice, few));
  CHECK(few.size() == 2);
}

}
