/*
 * Answers a sticker request by its path, or gives an error.
 */
#pragma once

#include <string_view>

#include "base/json/value.h"
#include "base/result.h"

namespace demo {

Result<json::Value> answer_sticker_request(std::string_view path);

}
