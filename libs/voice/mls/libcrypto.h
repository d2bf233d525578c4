#pragma once

#include <cstdlib>
#include <memory>
#include <string>
#include <string_view>

// What this folder's .cpp files need to call libcrypto.
namespace voice::mls {

template <auto Free> struct FreeWith {
  void operator()(auto* object) const { Free(object); }
};
template <class T, auto Free> using Owned = std::unique_ptr<T, FreeWith<Free>>;

// For calls that fail only without memory or randomness: going on would mean weak keys.
inline void must(bool has_worked) {
  if (!has_worked) std::abort();
}

inline const unsigned char* in(std::string_view bytes) {
  return reinterpret_cast<const unsigned char*>(bytes.empty() ? "" : bytes.data());
}
inline unsigned char* out(char* bytes) {
  return reinterpret_cast<unsigned char*>(bytes);
}

}
