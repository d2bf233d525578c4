#pragma once

#include <cstdint>

// The "code" in the service's refusals, as ApiError::code holds it.
namespace discord::model::error_code {

inline constexpr uint64_t UNKNOWN_CHANNEL = 10003;
inline constexpr uint64_t SLOW_MODE = 20016;
inline constexpr uint64_t INVALID_TOKEN = 40001;
inline constexpr uint64_t ACCOUNT_UNVERIFIED = 40002;
inline constexpr uint64_t FILE_TOO_BIG = 40005;
inline constexpr uint64_t MISSING_ACCESS = 50001;
inline constexpr uint64_t MFA_REQUIRED = 60003;
inline constexpr uint64_t STRANGER_NEEDS_CONFIRMING = 80013;

}
