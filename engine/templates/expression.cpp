/*
 * Copies a text and replaces parts in braces: by the parameter of that name, or else by the result
 * of a small calculation. The calculation is a recursive descent parser with one method per level
 * of precedence, which eats `rest` from the front. Each method leaves there what it cannot use,
 * and Result throws if something remains.
 */
#include "engine/templates/expression.hpp"

#include <cctype>
#include <stdexcept>

#include "engine/base/text.hpp"

namespace {

using Parameters = std::function<const std::string*(std::string_view)>;

// sum = product { (+|-) product }; product = value { (*|/|%) value }; value = number | name | -value | (sum)
class Calculation {
 public:
  Calculation(std::string_view text, const Parameters& parameter)
      : whole(text), rest(text), parameter(parameter) {}

  double Result() {
    double value = Sum();
    if (!Next().empty()) Fail();
    return value;
  }

 private:
  std::string_view Next() { return rest = Trim(rest); }
  bool Take(char sign) {
    if (!Next().starts_with(sign)) return false;
    rest.remove_prefix(1);
    return true;
  }
  // Adding up from the left gives 7 - 2 - 1 = 4. In 8 - width / 2 with a width of 6, Product first
  // takes 6 / 2, so the result is 5.
  double Sum() {
    double value = Product();
    while (true) {
      if (Take('+'))
        value += Product();
      else if (Take('-'))
        value -= Product();
      else
        return value;
    }
  }
  double Product() {
    double value = Single();
    while (true) {
      if (Take('*'))
        value *= Single();
      else if (Take('/'))
        value /= Single();
      else if (Take('%'))
        value = std::fmod(value, Single());
      else
        return value;
    }
  }
  double Single() {
    if (Take('-')) return -Single();
    if (Take('(')) {
      double value = Sum();
      if (!Take(')')) Fail();
      return value;
    }
    std::size_t length = 0;
    Next();
    while (length < rest.size() &&
           (std::isalnum(static_cast<unsigned char>(rest[length])) || rest[length] == '.'))
      ++length;
    auto word = rest.substr(0, length);
    rest.remove_prefix(length);
    // A parameter used here must hold a plain number; its text is not calculated in turn.
    if (auto number = ToNumber<double>(word)) return *number;
    auto* value = parameter(word);
    auto number = value ? ToNumber<double>(*value) : std::nullopt;
    if (!number) Fail();
    return *number;
  }
  [[noreturn]] void Fail() { throw std::runtime_error("cannot calculate {" + std::string(whole) + "}"); }

  std::string_view whole, rest;
  const Parameters& parameter;
};

}  // namespace

std::string FillPlaceholders(std::string_view text, const Parameters& parameter) {
  std::string result;
  while (true) {
    std::size_t open = text.find('{');
    std::size_t close = open == text.npos ? text.npos : text.find('}', open);
    if (close == text.npos) return result.append(text);
    result += text.substr(0, open);
    auto place = text.substr(open + 1, close - open - 1);
    // `0:D2` stops at the colon after its digits and keeps its braces, as do `0` and an empty
    // pair; `8 - width / 2` stops at a space and goes on to be calculated.
    auto digits = place.find_first_not_of("0123456789");
    if (digits == place.npos || place[digits] == ':') {
      result += text.substr(open, close - open + 1);
    } else if (auto* value = parameter(place)) {
      result += *value;
    } else {
      result += Argument(Calculation(place, parameter).Result()).In("");
    }
    text.remove_prefix(close + 1);
  }
}
