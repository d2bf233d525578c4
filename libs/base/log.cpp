/*
 * Decides by level and target which log records pass, and writes them to stderr and, once one is
 * open, to a file. The settings live in one Output, made on first use from the environment; a
 * filter given there makes set_filter and set_max_level do nothing. After forward_log_to, another
 * sink takes over both the decision and the writing.
 */
#include "base/log.h"

#include <atomic>
#include <chrono>
#include <cstdlib>
#include <vector>

#include <fcntl.h>
#include <fmt/chrono.h>
#include <fmt/format.h>
#include <unistd.h>

#include "base/log_sink.h"
#include "base/text/strings.h"

namespace {

using Level = log::Level;

struct LevelLook {
  std::string_view name, label;
  int colour;
};
// Indexed by Level, so the order must follow the enum. The labels are padded to five letters to
// keep the records aligned, and the colours are terminal codes.
constexpr LevelLook LEVELS[]{{"off", "", 0},        {"error", "ERROR", 31}, {"warn", "WARN ", 33},
                             {"info", "INFO ", 32}, {"debug", "DEBUG", 34}, {"trace", "TRACE", 36}};

struct Directive {
  std::string target;  // the beginning of the targets that it is for; the longest one that fits counts
  Level most;
};

Level level_named(std::string_view name) {
  for (size_t i = 0; i < std::size(LEVELS); ++i) {
    if (name == LEVELS[i].name) return Level(i);
  }
  // An unknown name lets everything through, so a misspelt level shows too much rather than too
  // little.
  return Level::Trace;
}

// "warn,ui=debug" gives Warn for the empty target, which fits every target, and Debug for those
// that begin with "ui".
std::vector<Directive> parse_filter(std::string_view filter) {
  std::vector<Directive> directives;
  while (!filter.empty()) {
    const std::string_view entry = filter.substr(0, filter.find(','));
    // The last entry has no comma behind it, hence the min.
    filter.remove_prefix(std::min(filter.size(), entry.size() + 1));
    const size_t equals = entry.find('=');
    if (equals != entry.npos)
      directives.push_back({std::string(entry.substr(0, equals)), level_named(entry.substr(equals + 1))});
    else if (!entry.empty())
      directives.push_back({"", level_named(entry)});
  }
  return directives;
}

// Some targets write too much, so no filter may raise their level.
void hold_chatty(std::vector<Directive>& directives) {
  for (const Directive& held : {Directive{"net", Level::Info}, Directive{"dbus", Level::Warn}}) {
    std::erase_if(directives, [&](const Directive& directive) { return directive.target == held.target; });
    directives.push_back(held);
  }
}

bool wants_colour() {
  const char* const wish = std::getenv("TALVERNO_LOG_STYLE");
  const std::string_view style = wish ? wish : "";
  // "always" colours even what goes into a pipe. Any other style but "never" leaves it to whether
  // stderr is a terminal.
  return style == "always" || (style != "never" && isatty(STDERR_FILENO));
}

struct Output {
  std::vector<Directive> directives;
  // A limit on top of the directives: a record must pass both.
  std::atomic<Level> most = Level::Trace;
  bool from_environment = false;
  const bool coloured = wants_colour();
  std::atomic<int> file = -1;
  std::string path;

  Output() {
    const char* const filter = std::getenv("TALVERNO_LOG");
    // A variable that is set but empty counts as missing.
    from_environment = filter && *filter;
    directives = parse_filter(from_environment ? filter : "warn");
    hold_chatty(directives);
  }
};

// Never destroyed: threads may log until the very end.
Output& output() {
  // A static local is initialised once, even if several threads get here together.
  static Output& output = *new Output;
  return output;
}

// A single call, so that records of several threads don't mix.
void write_whole(int file, std::string_view record) {
  // A negative number means that no file is open. The result is dropped on purpose, and the `!`
  // quiets compilers that warn in spite of the cast.
  if (file >= 0) (void)!::write(file, record.data(), record.size());
}

// A terminal obeys texts that begin with a control character, and the log also contains texts from servers.
bool is_harmless(char32_t c) {
  // Leaves out tab, escape, delete and the control characters from 0x80 to 0x9F. The line break
  // stays, for write_record to indent what follows it.
  return c == '\n' || (c >= ' ' && c < 0x7F) || c > 0x9F;
}

void write_record(Level level, std::string_view target, std::string_view message) {
  std::string text = text::keep(message, is_harmless);
  // Indents further lines, so that text in a message can't pass for a new record, which begins
  // with a bracket at the line's start.
  for (size_t at = 0; (at = text.find('\n', at)) != text.npos; ++at) text.insert(at + 1, "    ");

  const auto now = std::chrono::time_point_cast<std::chrono::milliseconds>(std::chrono::system_clock::now());
  const auto second = std::chrono::floor<std::chrono::seconds>(now);
  const std::string time = fmt::format("{:%FT%T}.{:03}Z", fmt::gmtime(second), (now - second).count());
  const auto [name, label, colour] = LEVELS[size_t(level)];
  const std::string record = fmt::format("[{} {} {}] {}\n", time, label, target, text);
  write_whole(output().file, record);
  write_whole(STDERR_FILENO, output().coloured
                                 ? fmt::format("[{} \033[{}m{}\033[0m {}] {}\n", time, colour, label, target, text)
                                 : record);
}

constexpr base::LogSink OWN{log::enabled, write_record};
std::atomic<const base::LogSink*> forwarded = nullptr;

}

bool log::enabled(Level level, std::string_view target) {
  // Must come before output() is asked, since the other sink's settings count then.
  if (const base::LogSink* sink = forwarded) return sink->enabled(level, target);
  const Output& out = output();
  if (level > out.most.load(std::memory_order_relaxed)) return false;
  const Directive* best = nullptr;
  for (const Directive& directive : out.directives) {
    const bool applies = target.starts_with(directive.target);
    // The longest fitting target wins, and among equals the later one. With "warn,ui=debug" the
    // target "ui.list" gets Debug and "audio" gets Warn. If nothing fits, the record is dropped.
    if (applies && (!best || directive.target.size() >= best->target.size())) best = &directive;
  }
  return best && level <= best->most;
}

void log::set_filter(std::string_view filter) {
  Output& out = output();
  if (out.from_environment) return;
  out.directives = parse_filter(filter);
  hold_chatty(out.directives);
}

void log::set_max_level(Level most) {
  if (!output().from_environment) output().most = most;
}

bool log::open_file(const std::string& path) {
  // Starts the file afresh, then puts each write at its end. Only the user may read it, and
  // programs started from here don't inherit it.
  const int file = ::open(path.c_str(), O_WRONLY | O_CREAT | O_TRUNC | O_APPEND | O_CLOEXEC, 0600);
  if (file < 0) return false;
  output().path = path;
  // The new file is in place before the old one is closed. A failed open returns earlier and
  // leaves the old file and path in use.
  if (const int before = output().file.exchange(file); before >= 0) ::close(before);
  return true;
}

const std::string& log::file() {
  return output().path;
}

void log::write(Level level, std::string_view target, fmt::string_view form, fmt::format_args things) {
  // Checked before formatting, so a refused record doesn't cost that work.
  if (!enabled(level, target)) return;
  base::own_log().write(level, target, fmt::vformat(form, things));
}

const base::LogSink& base::own_log() {
  return forwarded ? *forwarded : OWN;
}

void base::forward_log_to(const LogSink& sink) {
  // Forwarding to OWN would make log::enabled call itself without end. Only the address is kept,
  // so the sink must live as long as anything logs.
  if (&sink != &OWN) forwarded = &sink;
}
