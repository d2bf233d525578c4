#include <charconv>
#include <chrono>
#include <random>

#include <doctest/doctest.h>
#include <fmt/format.h>
#include <simdjson.h>

#include "base/json/record.h"

// An account's first document, as large as people's accounts get, into records: the same ones by this reader and by
// simdjson.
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
  uint32_t rate_limit_per_user = 0;
  bool operator==(const Channel&) const = default;
};

struct Role {
  Id id;
  std::string name;
  uint32_t color = 0;
  int32_t position = 0;
  Id permissions;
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

// One table of keys for both readers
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
    [&]<size_t... I>(std::index_sequence<I...>) {
      (read(object[keys[I]], record.*Members), ...);
    }(std::make_index_sequence<sizeof...(Members)>());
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
               &Channel::rate_limit_per_user>{{"id", "type", "name", "topic", "position", "parent_id",
                                               "last_message_id", "permission_overwrites", "nsfw",
                                               "rate_limit_per_user"}};
}
constexpr auto table_of(const Role&) {
  return Table<&Role::id, &Role::name, &Role::color, &Role::position, &Role::permissions, &Role::hoist, &Role::managed,
               &Role::mentionable>{
      {"id", "name", "color", "position", "permissions", "hoist", "managed", "mentionable"}};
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
  std::string_view digits;
  return reader.digits(id.value) ||
         reader.text(digits) &&
             std::from_chars(digits.data(), digits.data() + digits.size(), id.value).ec == std::errc();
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

std::mt19937_64 chance(7);

uint64_t below(uint64_t limit) {
  return chance() % limit;
}

std::string id() {
  return std::to_string(200'000'000'000'000'000 + below(1'000'000'000'000'000'000));
}

std::string words(size_t count) {
  constexpr const char* WORDS[]{"tea",   "general", "music",       "\u00e9t\u00e9", "build",
                                "night", "owl",     "screenshots", "\U0001F389",    "off-topic"};
  std::string text = WORDS[below(std::size(WORDS))];
  for (size_t i = 1; i < count; ++i) text.append(" ").append(WORDS[below(std::size(WORDS))]);
  return text;
}

json::Value maybe(std::string text) {
  return below(3) ? json::Value(std::move(text)) : json::Value();
}

void write_user(json::Writer& writer) {
  writer.raw(fmt::format(
      R"({{"id":"{}","username":"{}","global_name":{},"discriminator":"0","avatar":{},"avatar_decoration_data":null,"bot":{},"public_flags":{},"clan":null,"primary_guild":null}})",
      id(), words(1), to_text(maybe(words(2))), to_text(maybe("a_3f0c9f0b7c8a4d0e9b1a2c3d4e5f6071")), below(20) == 0,
      below(1 << 20)));
}

void write_channel(json::Writer& writer, int place) {
  std::string overwrites;
  for (uint64_t i = below(4); i > 0; --i)
    overwrites += fmt::format(R"({}{{"id":"{}","type":{},"allow":"{}","deny":"{}"}})", overwrites.empty() ? "" : ",",
                              id(), below(2), below(1 << 30), below(1ull << 50));
  writer.raw(fmt::format(
      R"({{"version":1700000000000,"id":"{}","type":{},"name":"{}","topic":{},"position":{},"parent_id":{},"last_message_id":{},"last_pin_timestamp":null,"permission_overwrites":[{}],"nsfw":{},"rate_limit_per_user":0,"flags":0,"icon_emoji":{{"id":null,"name":"{}"}},"theme_color":null}})",
      id(), below(5), words(1), to_text(maybe(words(12))), place, to_text(maybe(id())), to_text(maybe(id())),
      overwrites, below(9) == 0, "\U0001F4AC"));
}

void write_role(json::Writer& writer, int place) {
  writer.raw(fmt::format(
      R"({{"version":1700000000000,"id":"{}","name":"{}","color":{},"colors":{{"primary_color":0,"secondary_color":null,"tertiary_color":null}},"position":{},"permissions":"{}","hoist":{},"managed":false,"mentionable":{},"icon":null,"unicode_emoji":null,"flags":0,"tags":{{}}}})",
      id(), words(2), below(1 << 24), place, below(1ull << 50), below(2) == 0, below(2) == 0));
}

void write_emoji(json::Writer& writer) {
  writer.raw(fmt::format(
      R"({{"version":1700000000000,"roles":[],"require_colons":true,"id":"{}","name":"{}","managed":false,"animated":{},"available":true}})",
      id(), words(1), below(3) == 0));
}

void write_member(json::Writer& writer) {
  std::string roles;
  for (uint64_t i = below(8); i > 0; --i) roles += (roles.empty() ? "\"" : ",\"") + id() + '"';
  writer.raw(fmt::format(
      R"({{"user_id":"{}","nick":{},"premium_since":null,"joined_at":"2023-04-05T06:07:08.901000+00:00","communication_disabled_until":null,"roles":[{}],"deaf":false,"mute":false,"flags":2}})",
      id(), to_text(maybe(words(2))), roles));
}

std::string account_document() {
  json::Writer writer;
  const auto list = [&](const char* key, int count, auto write_one) {
    writer.key(key);
    writer.begin_list();
    for (int i = 0; i < count; ++i) write_one(i);
    writer.end_list();
  };
  writer.begin_object();
  writer.key("v");
  writer.raw("9");
  list("users", 4000, [&](int) { write_user(writer); });
  list("guilds", 200, [&](int) {
    writer.begin_object();
    for (const char* key : {"id", "name", "icon", "owner_id"}) {
      writer.key(key);
      writer.text(key[0] == 'n' ? words(3) : id());
    }
    list("roles", 40, [&](int place) { write_role(writer, place); });
    list("emojis", 60, [&](int) { write_emoji(writer); });
    list("channels", 60, [&](int place) { write_channel(writer, place); });
    list("members", 25, [&](int) { write_member(writer); });
    list("features", 12, [&](int) { writer.text("COMMUNITY_" + words(1)); });
    writer.key("member_count");
    writer.raw(std::to_string(below(100000)));
    writer.end_object();
  });
  writer.key("session_id");
  writer.text("0123456789abcdef");
  writer.end_object();
  return writer.take();
}

template <class Step> double best_milliseconds(Step step) {
  using std::chrono::steady_clock;
  const auto start = steady_clock::now();
  step();
  return std::chrono::duration<double, std::milli>(steady_clock::now() - start).count();
}

}

TEST_CASE("bench: json reads an account's document into records") {
  const std::string text = account_document();
  const simdjson::padded_string padded(text);
  simdjson::ondemand::parser parser;

  double own = 1e9, other = 1e9;
  for (int i = 0; i < 15; ++i) {
    Account first, second;
    own = std::min(own, best_milliseconds([&] {
                     json::Reader reader(text);
                     REQUIRE_MESSAGE(read(reader, first), reader.error().text);
                   }));
    other = std::min(other, best_milliseconds([&] {
                       auto document = parser.iterate(padded);
                       table_of(second).read(document.get_object(), second);
                     }));
    if (i == 0) REQUIRE(first == second);
  }
  fmt::print("json: {:.1f} MB into records in {:.2f} ms, simdjson {:.2f} ms: {:.0f} %\n", text.size() / 1e6, own, other,
             100 * own / other);
}
