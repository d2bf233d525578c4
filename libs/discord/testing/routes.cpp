#include "discord/testing/routes.h"

#include "base/json/parse.h"
#include "base/text/strings.h"
#include "discord/testing/captcha.h"
#include "discord/testing/collection.h"

namespace discord::testing {

#define SUBJECT(name) extern const Subject name;
#include "discord/testing/routes/subjects.inc"
#undef SUBJECT

namespace {

constexpr const Subject* SUBJECTS[] = {
#define SUBJECT(name) &name,
#include "discord/testing/routes/subjects.inc"
#undef SUBJECT
};

struct Entry {
  MadeRoute route;
  bool is_open = false;
};

// Among equals, the later route goes first.
std::vector<Entry> all_routes() {
  std::vector<Entry> all;
  const auto add_routes_of = [&](const auto& rows) {
    for (const auto* row : rows)
      for (MadeRoute& route : routes_of(*row)) all.push_back({std::move(route)});
  };
  for (const Subject* subject : SUBJECTS) {
    add_routes_of(subject->collections);
    add_routes_of(subject->documents);
  }
  for (const Subject* subject : SUBJECTS)
    for (const Route& route : subject->routes)
      all.push_back({{route.method, std::string(route.pattern), route.answer}, route.is_open});
  return all;
}

// The path's parts for the pattern's ":" and "*". None: the path doesn't match.
std::optional<std::vector<std::string_view>> match(std::string_view pattern, std::string_view path) {
  const auto wanted = text::split(pattern, '/'), given = text::split(path, '/');
  if (pattern.ends_with('*') ? given.size() < wanted.size() : given.size() != wanted.size()) return {};
  std::vector<std::string_view> parts;
  for (size_t i = 0; i < wanted.size(); ++i) {
    if (wanted[i] == "*")
      parts.push_back(path.substr(size_t(given[i].data() - path.data())));
    else if (wanted[i] == ":")
      parts.push_back(given[i]);
    else if (wanted[i] != given[i])
      return {};
  }
  return parts;
}

const Entry* find_route(Call& call) {
  static const std::vector<Entry> ROUTES = all_routes();
  const std::string_view path = std::string_view(call.request.path).substr(0, call.request.path.find('?'));
  const Entry* best = nullptr;
  for (const Entry& entry : ROUTES) {
    auto parts = entry.route.method == call.request.method ? match(entry.route.pattern, path) : std::nullopt;
    if (!parts || (best && parts->size() > call.parts.size())) continue;
    best = &entry;
    call.parts = std::move(*parts);
  }
  return best;
}

void read_body(Call& call) {
  if (!net::find_header(call.request.headers, "content-type").value_or("").starts_with("multipart/form-data")) {
    call.body = json::parse(call.request.body).value_or(json::Value());
    return;
  }
  MultipartForm form = read_multipart(call.request.body);
  call.body = std::move(form.fields);
  call.files = std::move(form.files);
}

}

std::span<const Subject* const> subjects() {
  return SUBJECTS;
}

Answer answer(World& world, const Seen& request) {
  Call call{.world = world, .request = request};
  call.me = world.person_by_token(net::find_header(request.headers, "authorization").value_or(""));
  const Entry* const entry = find_route(call);
  if (!call.me && !(entry && entry->is_open)) return error(401, "401: Unauthorized");
  if (!entry) return error(404, "404: Not Found");
  if (const auto demand = captcha_demand(call, entry->route.pattern)) return *demand;
  read_body(call);
  try {
    return entry->route.answer(call);
  } catch (const Answer& refusal) {
    return refusal;
  }
}

}
