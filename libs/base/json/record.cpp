#include "base/json/record.h"

#include <cstring>

#include "base/json/scan.h"

namespace json {
namespace {

constexpr int END = -1;

// How much text the quick steps may look at: a key and the start of its value.
constexpr ptrdiff_t ROOM = 64;

}

void FieldCursor::start(const char* name) {
  const Kind kind = reader_.next();
  if (kind == Kind::List) {
    form_ = Form::Items;
    length_ = reader_.length();
    items_.emplace(reader_);
  } else if (kind != Kind::Object) {
    reader_.wrong_type(std::string("struct ") + name);
  } else if (reader_.tree_) {
    form_ = Form::Members;
    members_.emplace(reader_);
  } else {
    reader_.skip_space();
    if (!reader_.deeper()) return;
    form_ = Form::Text;
    --reader_.at_;  // back on the bracket, the separator of the first key
  }
}

// Compact text, as services write it, takes the few steps that are here. Whatever is unusual goes to next_key.
int FieldCursor::next() {
  if (form_ != Form::Text) return form_ == Form::Members ? next_member() : form_ == Form::Items ? next_item() : END;
  if (reader_.at_ == value_at_) reader_.skip();
  while (reader_.end_ - reader_.at_ > ROOM && *reader_.at_ == separator_) {
    const char* const key_at = reader_.at_ + 1;
    const KeyText& expected = texts_[expected_];
    if (begins_with(key_at, expected.text, expected.letters) && key_at[expected.size] > ' ') {
      value_at_ = reader_.at_ = key_at + expected.size;
      return take(expected_);
    }
    const size_t size = *key_at == '"' ? short_key(key_at + 1) : 0;
    if (!size || key_at[size + 3] <= ' ') break;
    value_at_ = reader_.at_ = key_at + size + 3;
    if (const int place = find({key_at + 1, size}); place != END) return take(place);
    separator_ = ',';
    reader_.skip();
  }
  return next_key();
}

int FieldCursor::next_key() {
  for (;;) {
    const bool first = separator_ == '{';
    if (first) ++reader_.at_;
    separator_ = ',';
    std::string_view key;
    if (!reader_.another('}', first) || !reader_.key(key, reader_.unescaped_)) {
      --reader_.depth_;
      return END;
    }
    value_at_ = reader_.at_;
    if (const int place = find(key); place != END) return take(place);
    reader_.skip();
  }
}

int FieldCursor::next_member() {
  while (members_->next()) {
    if (const int place = find(members_->key); place != END) return place;
  }
  return END;
}

// The fields by place; those past the list's end keep their defaults.
int FieldCursor::next_item() {
  if (!items_->next()) return END;
  if (expected_ < count_) return expected_++;
  reader_.fail(length_ ? "invalid length " + std::to_string(length_) + ", expected fewer elements in array"
                       : "trailing characters");
  return END;
}

int FieldCursor::find(std::string_view key) const {
  for (size_t slot = slot_of(key); slots_[slot]; slot = (slot + 1) % KEY_SLOTS) {
    if (names_[slots_[slot] - 1] == key) return slots_[slot] - 1;
  }
  return END;
}

inline int FieldCursor::take(int place) {
  const uint64_t bit = uint64_t(1) << place;
  if (seen_ & bit) return repeated(place);
  seen_ |= bit;
  expected_ = place + 1;
  separator_ = ',';
  return place;
}

int FieldCursor::repeated(int place) {
  reader_.fail("duplicate field `" + std::string(names_[place]) + "`");
  return END;
}

}
