#pragma once
#include <cstdint>
#include <map>
#include <string>
#include <string_view>
#include <type_traits>
#include <utility>
#include <variant>
#include <vector>

// A JSON tree that keeps the order of its keys.
//
//   Json reply = Json::Parse(text);               throws for anything that is no JSON
//   reply["res"].Int()                            a member that is not there reads as 0, "" or false
//   Json::Object({{"type", "Login"}, {"id", 5}})  texts, numbers, bools, lists, and trees inside
class Json {
 public:
  enum class Kind { Missing, Null, Bool, Number, Text, Array, Object };
  using Array = std::vector<Json>;
  using Members = std::vector<std::pair<std::string, Json>>;

  Json() = default;  // null
  Json(std::nullptr_t) {}
  template <class T>
    requires std::is_arithmetic_v<T>
  Json(T value) {
    if constexpr (std::is_same_v<T, bool>)
      data = value;
    else if constexpr (std::is_floating_point_v<T>)
      data = static_cast<double>(value);
    else
      data = static_cast<std::int64_t>(value);
  }
  Json(std::string value) : data(std::move(value)) {}
  Json(std::string_view value) : data(std::string(value)) {}
  Json(const char* value) : data(std::string(value)) {}
  Json(Array items) : data(std::move(items)) {}
  Json(const std::map<std::string, std::string>& texts);
  static Json Object();
  static Json Object(Members members);

  static Json Parse(std::string_view text);
  std::string Write() const;          // in one line
  std::string WriteIndented() const;  // indented, for files that people read

  Kind GetKind() const;
  bool Is(Kind kind) const { return GetKind() == kind; }
  explicit operator bool() const { return !Is(Kind::Missing) && !Is(Kind::Null); }

  // Any value as text (5 gives "5", a tree its JSON); null and a missing one give "".
  std::string Text() const;
  // Returns a number, also one written as text, and 0 for anything else. Int and Int64 truncate and clamp it.
  double Number() const;
  int Int() const;
  std::int64_t Int64() const;
  bool Bool() const;  // true for true, "true", and numbers other than 0

  std::size_t size() const;                            // 0 unless an array or object
  const Json& operator[](std::string_view key) const;  // a Missing value if not there
  const Json& operator[](std::size_t index) const;
  const Json& operator[](const char* key) const { return (*this)[std::string_view(key)]; }
  const Json& operator[](int index) const { return (*this)[static_cast<std::size_t>(index)]; }
  const Array& Items() const&;                               // throws when it is no array
  const Members& AllMembers() const&;                        // throws when it is no object
  Array Items() && { return std::as_const(*this).Items(); }  // so that loops can use a temporary tree
  Members AllMembers() && { return std::as_const(*this).AllMembers(); }
  void Set(std::string_view key, Json value);  // null becomes an object; other kinds throw
  void Add(Json value);                        // null becomes an array; other kinds throw

  bool operator==(const Json& other) const;

 private:
  struct Tree {
    Members members;
    bool operator==(const Tree& other) const;
  };
  struct Absent {
    bool operator==(const Absent&) const = default;
  };
  friend struct JsonReader;
  static const Json& Nothing();
  std::variant<std::monostate, Absent, bool, std::int64_t, double, std::string, Array, Tree> data;
};
