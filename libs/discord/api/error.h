#pragma once

#include <cstdint>
#include <optional>
#include <utility>

#include "base/result.h"
#include "discord/model/captcha.h"

namespace discord::http {

// Why a request failed. Its text: "Discord returned 403: Missing Access".
struct ApiError : base::Error {
  ApiError(base::Error error = {}, int status = 0, std::optional<uint64_t> code = {})
      : Error(std::move(error)), status(status), code(code) {}

  int status;                                      // the HTTP status; 0: no answer, or one that couldn't be read
  std::optional<uint64_t> code;                    // the service's own error code: model/error_code.h
  std::optional<model::CaptchaChallenge> captcha;  // read from the body itself, not from the text
  bool is_given_up = false;                        // the user has closed the captcha

  // No answer, or one that says nothing about the request: nobody knows whether it was carried out.
  bool leaves_open() const { return status == 0 || status >= 500; }
  bool is_temporary() const { return leaves_open() || status == 429; }  // it may succeed later
};

template <class T> using ApiResult = Result<T, ApiError>;

}

// Written without its namespace everywhere, like Result.
using discord::http::ApiResult;
