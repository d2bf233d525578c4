/*
 * Ties the JSON keys of a relationship to its members, in the order of its table; nickname and
 * since are bound as nullable, so null is no fault there.
 */
#include "discord/model/relationship.h"

#include "base/json/record.h"

namespace discord::model {

constexpr json::Fields relationship_fields{
    json::field<&Relationship::id>("id"),
    json::field<&Relationship::type>("type"),
    json::field<&Relationship::user_ignored>("user_ignored"),
    json::nullable<&Relationship::nickname>("nickname"),
    json::field<&Relationship::user>("user"),
    json::nullable<&Relationship::since>("since"),
};

const json::Table Relationship::table = json::table<relationship_fields>;

}
