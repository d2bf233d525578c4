#include <chrono>
#include <random>
#include <ranges>

#include <doctest/doctest.h>
#include <fmt/format.h>
#include <simdjson.h>

#include "base/json/record.h"

// Reads the first document of a large account into records, with this reader and with simdjson.
namespace {

struct Id {
  uint64_t value = 0;
  bool operator==(const Id&) const = default;
};

struct User {
  Id id;
  std::string username, global_name, discriminator, avatar;
  bool bot = false;
  uint64_t public_flags = 0;
  bool operator==(const User&) const = default;
};

struct Overwrite {
  Id id;
  uint8_t type = 0;
  Id allow, deny;
  bool operator==(const Overwrite&) const = default;
};

struct Channel {
  Id id;
  uint8_t type = 0;
  std::string name, topic;
  int32_t position = 0;
  std::optional<Id> parent_id, last_message_id;
  std::vector<Overwrite> permission_overwrites;
  bool nsfw = false;
  uint32_t rate_limit_per_user = 0, flags = 0;
  bool operator==(const Channel&) const = default;
};

struct Role {
  Id id;
  std::string name;
  uint32_t color = 0;
  int32_t position = 0;
  Id permissions;
  std::string icon, unicode_emoji;
  bool hoist = false, managed = false, mentionable = false;
  bool operator==(const Role&) const = default;
};

struct Emoji {
  Id id;
  std::string name;
  bool animated = false, available = true;
  bool operator==(const Emoji&) const = default;
};

struct Member {
  Id user_id;
  std::string nick, joined_at;
  std::vector<Id> roles;
  bool deaf = false, mute = false;
  bool operator==(const Member&) const = default;
};

struct Guild {
  Id id;
  std::string name, icon;
  Id owner_id;
  std::vector<Role> roles;
  std::vector<Emoji> emojis;
  std::vector<Channel> channels;
  std::vector<Member> members;
  std::vector<std::string> features;
  uint32_t member_count = 0;
  bool operator==(const Guild&) const = default;
};

struct Account {
  std::vector<User> users;
  std::vector<Guild> guilds;
  std::string session_id;
  bool operator==(const Account&) const = default;
};

}

// One table of keys for both readers. The keys come in any order, and many of them are unknown.
namespace {

template <auto... Members> struct Table {
  using Record = std::common_type_t<json::Owner<Members>...>;

  std::string_view keys[sizeof...(Members)];

  constexpr auto fields() const {
    return [this]<size_t... I>(std::index_sequence<I...>) {
      return json::Fields{json::nullable<Members>(keys[I])...};
    }(std::make_index_sequence<sizeof...(Members)>());
  }

  void read(simdjson::ondemand::object object, Record& record) const {
    for (auto field : object) {
      const std::string_view key = field.unescaped_key();
      [&]<size_t... I>(std::index_sequence<I...>) {
        (void)((key == keys[I] && (read(field.value(), record.*Members), true)) || ...);
      }(std::make_index_sequence<sizeof...(Members)>());
    }
  }

  using Value = simdjson::simdjson_result<simdjson::ondemand::value>;
  static void read(Value value, std::string& text) {
    if (std::string_view found; !value.get_string().get(found)) text = found;
  }
  static void read(Value value, Id& id) { (void)value.get_uint64_in_string().get(id.value); }
  static void read(Value value, bool& truth) { (void)value.get_bool().get(truth); }
  static void read(Value value, std::integral auto& number) { number = value.get_int64().value(); }
  template <class T> static void read(Value value, std::optional<T>& optional) {
    if (!value.is_null()) read(value, optional.emplace());
  }
  template <class T> static void read(Value value, std::vector<T>& list) {
    for (auto item : value.get_array()) read(item, list.emplace_back());
  }
  template <class T>
    requires requires(const T& record) { table_of(record); }
  static void read(Value value, T& record) {
    table_of(record).read(value.get_object(), record);
  }
};

constexpr auto table_of(const User&) {
  return Table<&User::id, &User::username, &User::global_name, &User::discriminator, &User::avatar, &User::bot,
               &User::public_flags>{
      {"id", "username", "global_name", "discriminator", "avatar", "bot", "public_flags"}};
}
constexpr auto table_of(const Overwrite&) {
  return Table<&Overwrite::id, &Overwrite::type, &Overwrite::allow, &Overwrite::deny>{{"id", "type", "allow", "deny"}};
}
constexpr auto table_of(const Channel&) {
  return Table<&Channel::id, &Channel::type, &Channel::name, &Channel::topic, &Channel::position, &Channel::parent_id,
               &Channel::last_message_id, &Channel::permission_overwrites, &Channel::nsfw,
               &Channel::rate_limit_per_user, &Channel::flags>{{"id", "type", "name", "topic", "position", "parent_id",
                                                                "last_message_id", "permission_overwrites", "nsfw",
                                                                "rate_limit_per_user", "flags"}};
}
constexpr auto table_of(const Role&) {
  return Table<&Role::id, &Role::name, &Role::color, &Role::position, &Role::permissions, &Role::icon,
               &Role::unicode_emoji, &Role::hoist, &Role::managed, &Role::mentionable>{
      {"id", "name", "color", "position", "permissions", "icon", "unicode_emoji", "hoist", "managed", "mentionable"}};
}
constexpr auto table_of(const Emoji&) {
  return Table<&Emoji::id, &Emoji::name, &Emoji::animated, &Emoji::available>{{"id", "name", "animated", "available"}};
}
constexpr auto table_of(const Member&) {
  return Table<&Member::user_id, &Member::nick, &Member::joined_at, &Member::roles, &Member::deaf, &Member::mute>{
      {"user_id", "nick", "joined_at", "roles", "deaf", "mute"}};
}
constexpr auto table_of(const Guild&) {
  return Table<&Guild::id, &Guild::name, &Guild::icon, &Guild::owner_id, &Guild::roles, &Guild::emojis,
               &Guild::channels, &Guild::members, &Guild::features, &Guild::member_count>{
      {"id", "name", "icon", "owner_id", "roles", "emojis", "channels", "members", "features", "member_count"}};
}
constexpr auto table_of(const Account&) {
  return Table<&Account::users, &Account::guilds, &Account::session_id>{{"users", "guilds", "session_id"}};
}

bool read(json::Reader& reader, Id& id) {
  return reader.digits(id.value) || reader.wrong_type("an id");
}

template <class R>
  requires requires(const R& record) { table_of(record); }
bool read(json::Reader& reader, R& record) {
  static constexpr auto fields = table_of(R()).fields();
  return fields.read(reader, record, "record");
}

}

// The document
namespace {

using json::Value, json::object, json::list;

std::mt19937_64 chance(7);

uint64_t below(uint64_t limit) {
  return chance() % limit;
}

std::string id() {
  return std::to_string(200'000'000'000'000'000 + below(1'200'000'000'000'000'000));
}

std::string words(size_t count) {
  constexpr const char* WORDS[]{"tea",   "general", "music",       "\u00e9t\u00e9", "build",
                                "night", "owl",     "screenshots", "\U0001F389",    "off-topic"};
  std::string text = WORDS[below(std::size(WORDS))];
  for (size_t i = 1; i < count; ++i) text.append(" ").append(WORDS[below(std::size(WORDS))]);
  return text;
}

Value maybe(std::string text) {
  return below(3) ? Value(std::move(text)) : Value();
}

std::string permissions() {
  return std::to_string(below(2) ? 0 : below(2) ? 1024 : below(uint64_t(1) << 50));
}

Value some(uint64_t count, Value (*make)()) {
  Value made = list();
  for (; count > 0; --count) made.push(make());
  return made;
}

Value user() {
  return object({{"id", id()},
                 {"username", words(1)},
                 {"global_name", maybe(words(2))},
                 {"discriminator", "0"},
                 {"avatar", maybe("a_3f0c9f0b7c8a4d0e9b1a2c3d4e5f6071")},
                 {"avatar_decoration_data", {}},
                 {"bot", below(20) == 0},
                 {"public_flags", below(1 << 20)},
                 {"clan", {}},
                 {"primary_guild", {}},
                 {"collectibles", {}}});
}

Value overwrite() {
  return object({{"id", id()}, {"type", below(2)}, {"allow", permissions()}, {"deny", permissions()}});
}

Value channel() {
  return object({{"version", 1700000000000},
                 {"id", id()},
                 {"type", below(5)},
                 {"name", words(1)},
                 {"topic", maybe(words(12))},
                 {"position", below(60)},
                 {"parent_id", maybe(id())},
                 {"last_message_id", maybe(id())},
                 {"last_pin_timestamp", {}},
                 {"permission_overwrites", some(below(4), overwrite)},
                 {"nsfw", below(9) == 0},
                 {"rate_limit_per_user", 0},
                 {"flags", 0},
                 {"icon_emoji", object({{"id", {}}, {"name", "\U0001F4AC"}})},
                 {"theme_color", {}}});
}

Value role() {
  const uint64_t colour = below(1 << 24);
  return object({{"version", 1700000000000},
                 {"id", id()},
                 {"name", words(2)},
                 {"color", colour},
                 {"colors", object({{"primary_color", colour}, {"secondary_color", {}}, {"tertiary_color", {}}})},
                 {"position", below(40)},
                 {"permissions", permissions()},
                 {"hoist", below(2) == 0},
                 {"managed", false},
                 {"mentionable", below(2) == 0},
                 {"icon", {}},
                 {"unicode_emoji", {}},
                 {"flags", 0},
                 {"tags", object({})}});
}

Value emoji() {
  return object({{"version", 1700000000000},
                 {"id", id()},
                 {"name", words(1)},
                 {"roles", list()},
                 {"require_colons", true},
                 {"managed", false},
                 {"animated", below(3) == 0},
                 {"available", true}});
}

Value member() {
  return object({{"user_id", id()},
                 {"nick", maybe(words(2))},
                 {"premium_since", {}},
                 {"joined_at", "2023-04-05T06:07:08.901000+00:00"},
                 {"communication_disabled_until", {}},
                 {"roles", some(below(8), [] { return Value(id()); })},
                 {"deaf", false},
                 {"mute", false},
                 {"flags", 2},
                 {"pending", false}});
}

Value guild() {
  return object({{"id", id()},
                 {"name", words(3)},
                 {"icon", maybe("9f3c0b7a8d4e4c0d9b1a2c3d4e5f6071")},
                 {"owner_id", id()},
                 {"roles", some(40, role)},
                 {"emojis", some(60, emoji)},
                 {"channels", some(60, channel)},
                 {"members", some(25, member)},
                 {"features", some(12, [] { return Value("COMMUNITY_" + words(1)); })},
                 {"member_count", below(100000)}});
}

// The service writes the last key first.
void write_backwards(json::Writer& writer, const Value& value) {
  if (value.kind() == json::Kind::Object) {
    writer.begin_object();
    for (const json::Member& member : std::views::reverse(value.members())) {
      writer.key(member.key);
      write_backwards(writer, member.value);
    }
    writer.end_object();
  } else if (value.kind() == json::Kind::List) {
    writer.begin_list();
    for (const Value& item : value.items()) write_backwards(writer, item);
    writer.end_list();
  } else {
    write(writer, value);
  }
}

std::string account_document() {
  json::Writer writer;
  write_backwards(
      writer,
      object(
          {{"v", 9}, {"session_id", "0123456789abcdef"}, {"users", some(4000, user)}, {"guilds", some(200, guild)}}));
  return writer.take();
}

double milliseconds(auto step) {
  const auto start = std::chrono::steady_clock::now();
  const auto result = step();  // keeps the result's destructor out of the measurement
  return std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count();
}

}

TEST_CASE("bench: json reads an account's document into records") {
  const std::string text = account_document();
  const simdjson::padded_string padded(text);
  simdjson::ondemand::parser parser;

  const auto read_own = [&] {
    Account account;
    json::Reader reader(text);
    REQUIRE_MESSAGE(read(reader, account), reader.error());
    return account;
  };
  const auto read_other = [&] {
    Account account;
    auto document = parser.iterate(padded);
    table_of(account).read(document.get_object(), account);
    return account;
  };
  REQUIRE(read_own() == read_other());

  double own = 1e9, other = 1e9;
  for (int i = 0; i < 30; ++i) {
    own = std::min(own, milliseconds(read_own));
    other = std::min(other, milliseconds(read_other));
  }
  fmt::print("json: {:.1f} MB into records in {:.2f} ms, simdjson {:.2f} ms: {:.0f} %\n", text.size() / 1e6, own, other,
             100 * own / other);
}
