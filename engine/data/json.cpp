/*
 * Converts between JSON text and the Json tree, and reads values leniently. Parse lets nlohmann's
 * SAX parser call JsonReader, which builds the tree directly; writing copies the tree into the
 * library's own ordered type and dumps that. The conversions turn a value of an unfitting kind
 * into a neutral one instead of throwing, and a failed lookup returns one shared Missing value, so
 * lookups can be chained. Items, AllMembers, Set and Add throw for a wrong kind.
 */
#include "engine/data/json.hpp"

#include <cmath>
#include <limits>
#include <nlohmann/json.hpp>
#include <stdexcept>

#include "engine/base/text.hpp"

namespace {

constexpr std::size_t kDeepest = 200;  // maximum nesting: more could overflow the stack

nlohmann::ordered_json ToLibraryJson(const Json& value) {
  switch (value.GetKind()) {
    case Json::Kind::Bool:
      return value.Bool();
    case Json::Kind::Text:
      return value.Text();
    case Json::Kind::Number: {
      double number = value.Number();
      // Whole numbers are written without a fraction, so 5.0 gives 5. From 1e15 on Int64 is asked
      // instead, as a double can't hold each whole number above 2^53: a stored 9007199254740993
      // would end in 2. NaN and infinity fall through to the last line, and the library writes
      // them as null.
      if (std::trunc(number) == number && std::abs(number) < 1e15) return static_cast<std::int64_t>(number);
      if (std::abs(number) < 9e18 && std::trunc(number) == number) return value.Int64();
      return number;
    }
    case Json::Kind::Array: {
      auto array = nlohmann::ordered_json::array();
      for (auto& item : value.Items()) array.push_back(ToLibraryJson(item));
      return array;
    }
    case Json::Kind::Object: {
      nlohmann::ordered_json::object_t object;
      // Appends without looking for an equal key, so duplicates and their order survive.
      for (auto& [key, member] : value.AllMembers()) object.emplace_back(key, ToLibraryJson(member));
      return object;
    }
    default:
      return nullptr;
  }
}

std::string Dump(const Json& value, int indent) {
  return ToLibraryJson(value).dump(indent, ' ', false, nlohmann::ordered_json::error_handler_t::replace);
}

}  // namespace

// Builds the tree during parsing.
struct JsonReader : nlohmann::json_sax<nlohmann::json> {
  Json root;
  // The containers not yet closed, innermost last. The pointers hold because just the innermost
  // one grows; its parents' vectors stay untouched until it is closed.
  std::vector<Json*> open;
  std::string next, error;

  // Stores a value as the root, as the next array item, or as the member named by `next`. The
  // pointer is never null, so the callbacks return it as true, which lets the parser go on.
  Json* Put(Json value) {
    if (open.empty()) return &(root = std::move(value));
    if (auto* array = std::get_if<Json::Array>(&open.back()->data))
      return &array->emplace_back(std::move(value));
    return &std::get<Json::Tree>(open.back()->data)
                .members.emplace_back(std::move(next), std::move(value))
                .second;
  }
  bool Open(Json value) {
    if (open.size() >= kDeepest) return error = "it is nested too deeply", false;
    open.push_back(Put(std::move(value)));
    return true;
  }
  bool Close() { return open.pop_back(), true; }

  bool null() override { return Put(nullptr); }
  bool boolean(bool value) override { return Put(value); }
  bool number_integer(number_integer_t value) override { return Put(value); }
  bool number_unsigned(number_unsigned_t value) override {
    // From 2^63 on a value doesn't fit into int64 and becomes a double, which rounds it.
    return value >> 63 ? Put(static_cast<double>(value)) : Put(static_cast<std::int64_t>(value));
  }
  bool number_float(number_float_t value, const string_t&) override { return Put(value); }
  bool string(string_t& value) override { return Put(std::move(value)); }
  bool binary(binary_t&) override { return false; }
  bool start_object(std::size_t) override { return Open(Json::Object()); }
  bool key(string_t& value) override { return next = std::move(value), true; }
  bool end_object() override { return Close(); }
  bool start_array(std::size_t) override { return Open(Json::Array()); }
  bool end_array() override { return Close(); }
  bool parse_error(std::size_t place, const std::string&, const nlohmann::detail::exception&) override {
    return error = "it breaks off at byte " + std::to_string(place), false;
  }
};

Json::Json(const std::map<std::string, std::string>& texts) : Json(Object()) {
  for (auto& [key, text] : texts) std::get<Tree>(data).members.emplace_back(key, text);
}

// Compares the stored types too: 5 and 5.0 differ, and so do objects with the same members in
// another order.
bool Json::operator==(const Json& other) const { return data == other.data; }
bool Json::Tree::operator==(const Tree& other) const { return members == other.members; }

Json Json::Object() { return Object(Members()); }

Json Json::Object(Members members) {
  Json object;
  object.data = Tree{std::move(members)};
  return object;
}

Json Json::Parse(std::string_view text) {
  JsonReader reader;
  // Byte positions in errors count in the repaired text.
  if (!nlohmann::json::sax_parse(RepairUtf8(text), &reader))
    throw std::runtime_error("this is no JSON: " + reader.error);
  return std::move(reader.root);
}

std::string Json::Write() const { return Dump(*this, -1); }
std::string Json::WriteIndented() const { return Dump(*this, 2); }

Json::Kind Json::GetKind() const {
  // Must follow the order of the variant's alternatives, as data.index() picks the entry; int64
  // and double are both Number.
  constexpr Kind kinds[] = {Kind::Null,   Kind::Missing, Kind::Bool,  Kind::Number,
                            Kind::Number, Kind::Text,    Kind::Array, Kind::Object};
  return kinds[data.index()];
}

std::string Json::Text() const {
  if (auto* text = std::get_if<std::string>(&data)) return *text;
  return *this ? Write() : "";
}

double Json::Number() const {
  if (auto* whole = std::get_if<std::int64_t>(&data)) return static_cast<double>(*whole);
  if (auto* number = std::get_if<double>(&data)) return *number;
  if (auto* text = std::get_if<std::string>(&data)) return ToNumber<double>(*text).value_or(0);
  return 0;
}

std::int64_t Json::Int64() const {
  if (auto* whole = std::get_if<std::int64_t>(&data)) return *whole;
  // Whole numbers in texts are parsed directly, since the way through double would round long
  // ones.
  if (auto* text = std::get_if<std::string>(&data))
    if (auto whole = ToNumber<std::int64_t>(*text)) return *whole;
  double number = Number();
  // Negated so that NaN lands here as well and gives 0; casting it, or a number beyond the range,
  // would be undefined. 1e300 gives INT64_MAX.
  if (!(std::abs(number) < 0x1p63)) return number > 0 ? INT64_MAX : number < 0 ? INT64_MIN : 0;
  return static_cast<std::int64_t>(number);
}

int Json::Int() const {
  return static_cast<int>(
      std::clamp<std::int64_t>(Int64(), std::numeric_limits<int>::min(), std::numeric_limits<int>::max()));
}

bool Json::Bool() const {
  if (auto* truth = std::get_if<bool>(&data)) return *truth;
  return Is(Kind::Text) ? SameText(Text(), "true") || Number() != 0 : Number() != 0;
}

std::size_t Json::size() const {
  if (auto* array = std::get_if<Array>(&data)) return array->size();
  if (auto* tree = std::get_if<Tree>(&data)) return tree->members.size();
  return 0;
}

const Json& Json::operator[](std::string_view key) const {
  if (auto* tree = std::get_if<Tree>(&data))
    for (auto member = tree->members.rbegin(); member != tree->members.rend();
         ++member)  // the last of equal keys wins
      if (member->first == key) return member->second;
  return Nothing();
}

const Json& Json::operator[](std::size_t index) const {
  auto* array = std::get_if<Array>(&data);
  // A negative int index arrives here as a huge size_t, and so gives Missing too.
  return array && index < array->size() ? (*array)[index] : Nothing();
}

const Json& Json::Nothing() {
  static const Json missing = [] {
    Json value;
    value.data = Absent();
    return value;
  }();
  return missing;
}

const Json::Array& Json::Items() const& {
  if (auto* array = std::get_if<Array>(&data)) return *array;
  throw std::runtime_error("the JSON value is no array");
}

const Json::Members& Json::AllMembers() const& {
  if (auto* tree = std::get_if<Tree>(&data)) return tree->members;
  throw std::runtime_error("the JSON value is no object");
}

void Json::Set(std::string_view key, Json value) {
  // A Missing value isn't Null, so AllMembers throws for it.
  if (Is(Kind::Null)) data = Tree();
  auto& members = const_cast<Members&>(AllMembers());
  for (auto& member : members)
    if (member.first == key) return void(member.second = std::move(value));
  members.emplace_back(key, std::move(value));
}

void Json::Add(Json value) {
  if (Is(Kind::Null)) data = Array();
  const_cast<Array&>(Items()).push_back(std::move(value));
}
