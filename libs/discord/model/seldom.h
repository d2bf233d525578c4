/*
 * Keeps rarely filled values on the heap behind a single owning pointer. SeldomList builds on
 * Seldom and treats a missing vector as an empty list, so callers can loop over it without asking
 * first. Reading hands out const access, made() is the way to change a value in place, and the
 * templates at the end connect both types to JSON.
 */
#pragma once

#include <cstddef>
#include <initializer_list>
#include <memory>
#include <span>
#include <utility>
#include <vector>

#include "base/json/reader.h"
#include "base/json/writer.h"

// For fields that most records lack: an empty one takes only the space of a pointer.
namespace discord::model {

// Like std::optional, but an empty text counts as none when it is read. made() returns the value to change it, and
// creates it if there is none.
template <class T> class Seldom {
 public:
  Seldom() = default;
  Seldom(T value) : value_(std::make_unique<T>(std::move(value))) {}
  // Copies the value itself, since each object owns its own.
  Seldom(const Seldom& other) : value_(other ? std::make_unique<T>(*other) : nullptr) {}
  Seldom(Seldom&&) noexcept = default;
  // Taking other by value lets one operator serve copies and moves, and a value assigned to itself
  // is kept.
  Seldom& operator=(Seldom other) noexcept {
    value_ = std::move(other.value_);
    return *this;
  }
  ~Seldom() = default;

  explicit operator bool() const { return value_ != nullptr; }
  // There must be a value: neither this nor -> checks for null.
  const T& operator*() const { return *value_; }
  const T* operator->() const { return value_.get(); }
  T value_or(T otherwise) const { return value_ ? *value_ : std::move(otherwise); }
  // No value equals nothing, not even a default T.
  bool operator==(const T& other) const { return value_ && *value_ == other; }
  T& made() { return value_ ? *value_ : *(value_ = std::make_unique<T>()); }

 private:
  std::unique_ptr<T> value_;
};

template <class T> class SeldomList {
 public:
  SeldomList() = default;
  SeldomList(std::initializer_list<T> items) : items_(std::vector<T>(items)) {}

  const T* begin() const { return items_ ? items_->data() : nullptr; }
  // Without a vector both ends are null, so a loop runs zero times.
  const T* end() const { return begin() + size(); }
  size_t size() const { return items_ ? items_->size() : 0; }
  bool empty() const { return size() == 0; }
  // Like [], this needs an item to be there.
  const T& front() const { return items_->front(); }
  const T& operator[](size_t place) const { return (*items_)[place]; }
  std::vector<T>& made() { return items_.made(); }

 private:
  Seldom<std::vector<T>> items_;
};

// The old value goes first, so a failed read leaves none. The version for lists keeps the old list
// until the new one is read.
template <class T> bool read(json::Reader& reader, Seldom<T>& value) {
  value = {};
  if (reader.null()) return true;
  T found{};
  if (!read(reader, found)) return false;
  // Types without empty(), such as numbers, skip this at compile time.
  if constexpr (requires { found.empty(); })
    if (found.empty()) return true;
  value = std::move(found);
  return true;
}

template <class T> bool read(json::Reader& reader, SeldomList<T>& list) {
  std::vector<T> found;
  if (!read(reader, found)) return false;
  list = {};
  if (!found.empty()) list.made() = std::move(found);
  return true;
}

template <class T> void write(json::Writer& writer, const Seldom<T>& value) {
  if (value)
    write(writer, *value);
  else
    writer.null();
}

// An empty list is written as [], where an empty Seldom gives null.
template <class T> void write(json::Writer& writer, const SeldomList<T>& list) {
  writer.begin_list();
  for (const T& item : list) write(writer, item);
  writer.end_list();
}

}
