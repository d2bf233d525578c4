/*
 * Calculates calc() expressions inside a CSS value. resolve_calc cuts out each one, lets
 * Expression evaluate it and writes the result back. The parser has one method for each level of
 * precedence: sum calls term, term calls operand, and operand calls sum again for brackets. They
 * share rest_, which shrinks as they read, and a failure at any level makes the whole expression
 * fail.
 */
#include "plindor/theme/css_calc.h"

#include <algorithm>
#include <optional>

#include "plindor/decimal.h"
#include "plindor/theme/css_reader.h"

namespace plindor::theme {
namespace {

struct Quantity {
  double number = 0;
  std::string_view unit;  // "%", "deg" or none; the result has the first unit of the expression
};

// A recursive descent parser. Each step removes what it has read from the text.
class Expression {
 public:
  explicit Expression(std::string_view text) : rest_(text) {}

  std::optional<Quantity> evaluate() {
    const auto result = sum(0);
    skip_space();
    // Text left over means that the expression wasn't understood as a whole: "1 2" fails instead
    // of giving 1.
    return rest_.empty() ? result : std::nullopt;
  }

 private:
  // Bounds the recursion, since a long run of opening brackets could otherwise exhaust the stack.
  static constexpr int MOST_BRACKETS = 32;

  std::string_view take_run(std::string_view letters) {
    const std::string_view run = rest_.substr(0, rest_.find_first_not_of(letters));
    rest_.remove_prefix(run.size());
    return run;
  }

  void skip_space() { take_run(" \t\n\f\r"); }

  // Returns 0, which counts as false, if none of the signs comes next; this ends the loops in sum
  // and term.
  char take_one_of(std::string_view signs) {
    skip_space();
    if (rest_.empty() || !signs.contains(rest_[0])) return 0;
    const char sign = rest_[0];
    rest_.remove_prefix(1);
    return sign;
  }

  static std::optional<Quantity> combined(Quantity left, char sign, std::optional<Quantity> right) {
    // A division by zero fails here, so no infinity or NaN from it reaches the resulting text.
    if (!right || (sign == '/' && right->number == 0)) return std::nullopt;
    const double a = left.number, b = right->number;
    const double number = sign == '+' ? a + b : sign == '-' ? a - b : sign == '*' ? a * b : a / b;
    // The right unit counts only if the left has none: "2 * 10%" is 20%.
    return Quantity{number, left.unit.empty() ? right->unit : left.unit};
  }

  std::optional<Quantity> sum(int depth) {
    auto result = term(depth);
    // Folds from the left, so "10 - 3 - 2" is 5. Products are already complete, since term reads
    // them first.
    for (char sign; result && (sign = take_one_of("+-"));) result = combined(*result, sign, term(depth));
    return result;
  }

  std::optional<Quantity> term(int depth) {
    auto result = operand(depth);
    for (char sign; result && (sign = take_one_of("*/"));) result = combined(*result, sign, operand(depth));
    return result;
  }

  std::optional<Quantity> operand(int depth) {
    if (take_one_of("(")) {
      const auto inner = depth < MOST_BRACKETS ? sum(depth + 1) : std::nullopt;
      return take_one_of(")") ? inner : std::nullopt;
    }
    // This call also skips the space before the number, which take_run below would stop at.
    const bool is_negative = take_one_of("+-") == '-';
    const auto number = read_decimal(take_run("0123456789."));
    if (!number) return std::nullopt;
    const std::string_view unit = take_run("%abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ");
    // Other units such as "px" are read but dropped, so they count as plain numbers.
    return Quantity{is_negative ? -*number : *number, unit == "%" || unit == "deg" ? unit : ""};
  }

  std::string_view rest_;
};

}

std::string resolve_calc(std::string_view value) {
  std::string text(value);
  // Each round removes one "calc(", whether or not the expression could be calculated, so the loop
  // ends.
  for (size_t start; (start = text.find("calc(")) != text.npos;) {
    const size_t inside = start + 5, end = find_closing_paren(text, inside);
    // An unclosed calc() is left in the text as it stands.
    if (end == text.npos) break;
    const std::string expression = text.substr(inside, end - inside);
    const auto result = Expression(expression).evaluate();
    // The unit is a view into `expression`, which therefore has to live until the result is
    // written.
    text.replace(start, end + 1 - start, result ? decimal_text(result->number).append(result->unit) : expression);
  }
  return text;
}

}
