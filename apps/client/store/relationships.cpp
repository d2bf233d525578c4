#include "store/relationships.h"

#include "store/payload.h"
#include "store/users.h"
#include "store/writer.h"

namespace store {
namespace {

void changed(const Writer& writer) {
  writer.index.relationships.reset();
  writer.names_changed();  // a nickname may have come or gone
  ++writer->revisions.relationships;
}

// Remembers what the service last said about blocking and ignoring, apart from the table, which
// may already show a change of mine.
void tell_unheard(const Writer& writer, Snowflake user, bool is_unheard) {
  auto& told = writer.index.told_unheard;
  is_unheard ? void(told.insert(user)) : void(told.erase(user));
}

template <class Value>
void set(Store& store, Snowflake user, Value Relationship::* member, Value value, AsOf as_of) {
  const Writer writer(store, as_of);
  // Asked before the entry is looked up, because the lookup below would create one even for
  // refused news.
  if (!writer.take_news(writer.index.dates.relationships[user])) return;
  Relationship& known = writer->relationships[user];
  known.id = user;
  known.*member = value;
  changed(writer);
}

}

const Relationship* relationship(const Store& store, Snowflake user) {
  return look_up(store->relationships, user);
}

RelationshipType relationship_type(const Store& store, Snowflake user) {
  const Relationship* known = relationship(store, user);
  return known ? known->type : RelationshipType::None;
}

uint32_t count_relationships(const Store& store, RelationshipType type) {
  auto& counts = Writer::index_of(store).relationships;
  if (!counts) {
    counts.emplace();
    // A type past the end of the counts is left out here and answers 0 below.
    for (const auto& [id, relationship] : store->relationships)
      if (size_t(relationship.type) < counts->size()) ++(*counts)[size_t(relationship.type)];
  }
  return size_t(type) < counts->size() ? (*counts)[size_t(type)] : 0;
}

void apply_relationship(Store& store, json::Reader& reader, AsOf as_of) {
  const auto type = reader.get<std::optional<uint8_t>>("type");
  const Relationship* before = relationship(store, reader.get<Snowflake>("id"));
  Relationship fresh = before ? *before : Relationship{};  // missing fields stay as they are
  if (!take_or_skip(reader, fresh, "relationship") || !fresh.id.value) return;
  // Done before the date is asked, so the person becomes known even if the relationship itself is
  // refused.
  if (fresh.user) meet_user(store, *fresh.user, as_of);
  const Writer writer(store, as_of);
  // A dispatch that is heard again has already told this the first time.
  if (type && !as_of.is_heard_again())
    tell_unheard(writer, fresh.id, fresh.type == RelationshipType::Blocked || fresh.user_ignored);
  if (!writer.take_news(writer.index.dates.relationships[fresh.id])) return;
  writer->relationships[fresh.id] = std::move(fresh);
  changed(writer);
}

void remove_relationship(Store& store, json::Reader& reader, AsOf as_of) {
  const Writer writer(store, as_of);
  const auto id = reader.get<Snowflake>("id");
  if (!as_of.is_heard_again()) tell_unheard(writer, id, false);
  // take_last_word has to run even without an entry, since its date keeps an answer to an earlier
  // question from bringing the person back.
  if (writer.take_last_word(writer.index.dates.relationships[id]) && writer->relationships.erase(id)) changed(writer);
}

void set_friend_nickname(Store& store, Snowflake user, std::string nickname, AsOf as_of) {
  const Writer writer(store, as_of);
  Relationship* known = look_up(writer->relationships, user);
  // A nickname alone doesn't create a relationship.
  if (!known || !writer.take_news(writer.index.dates.relationships[user])) return;
  known->nickname = std::move(nickname);
  changed(writer);
}

void set_relationship_type(Store& store, Snowflake user, RelationshipType type, AsOf as_of) {
  set(store, user, &Relationship::type, type, as_of);
}

void set_user_ignored(Store& store, Snowflake user, bool ignored, AsOf as_of) {
  set(store, user, &Relationship::user_ignored, ignored, as_of);
}

}
