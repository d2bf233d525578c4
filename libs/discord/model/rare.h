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
template <class T> class Rare {
 public:
  Rare() = default;
  Rare(T value) : value_(std::make_unique<T>(std::move(value))) {}
  Rare(const Rare& other) : value_(other ? std::make_unique<T>(*other) : nullptr) {}
  Rare(Rare&&) noexcept = default;
  Rare& operator=(Rare other) noexcept {
    value_ = std::move(other.value_);
    return *this;
  }
  ~Rare() = default;

  explicit operator bool() const { return value_ != nullptr; }
  const T& operator*() const { return *value_; }
  const T* operator->() const { return value_.get(); }
  T value_or(T otherwise) const { return value_ ? *value_ : std::move(otherwise); }
  bool operator==(const T& other) const { return value_ && *value_ == other; }
  T& make() { return value_ ? *value_ : *(value_ = std::make_unique<T>()); }

 private:
  std::unique_ptr<T> value_;
};

template <class T> class RareList {
 public:
  RareList() = default;
  RareList(std::initializer_list<T> items) : items_(std::vector<T>(items)) {}

  const T* begin() const { return items_ ? items_->data() : nullptr; }
  const T* end() const { return begin() + size(); }
  size_t size() const { return items_ ? items_->size() : 0; }
  bool empty() const { return size() == 0; }
  const T& front() const { return items_->front(); }
  const T& operator[](size_t place) const { return (*items_)[place]; }
  std::vector<T>& make() { return items_.make(); }

 private:
  Rare<std::vector<T>> items_;
};

template <class T> bool read(json::Reader& reader, Rare<T>& value) {
  value = {};
  if (reader.null()) return true;
  T found{};
  if (!read(reader, found)) return false;
  if constexpr (requires { found.empty(); })
    if (found.empty()) return true;
  value = std::move(found);
  return true;
}

template <class T> bool read(json::Reader& reader, RareList<T>& list) {
  std::vector<T> found;
  if (!read(reader, found)) return false;
  list = {};
  if (!found.empty()) list.make() = std::move(found);
  return true;
}

template <class T> void write(json::Writer& writer, const Rare<T>& value) {
  if (value)
    write(writer, *value);
  else
    writer.null();
}

template <class T> void write(json::Writer& writer, const RareList<T>& list) {
  writer.begin_list();
  for (const T& item : list) write(writer, item);
  writer.end_list();
}

}
