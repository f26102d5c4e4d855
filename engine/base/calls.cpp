// Calls by name and from scripts: picks the overload, checks and converts arguments, returns results.
#include <stdexcept>

#include "engine/base/log.hpp"
#include "engine/base/reflect.hpp"

namespace reflect {

namespace {

thread_local bool ignoresReplacements = false;

bool IsNumber(const Type& type) { return type.kind == Kind::Int || type.kind == Kind::Float; }
bool IsDistinctEnum(const Type& type) { return type.isEnum && reflect::IsDistinctEnum(*type.id); }
bool IsChangedInPlace(const Type& type) { return (type.list || type.map) && !type.target; }

// Cost of converting a value to a parameter's type, to pick an overload: Load(file) or Load(bytes).
enum Distance { Exact = 0, Converts = 1, Serves = 2, Wrong = 1000 };

Distance NumberConversionCost(const Type& type, const Type& given) {
  if (!IsNumber(given)) return Wrong;
  if (given.isEnum && *given.id == *type.id) return Exact;
  if (IsDistinctEnum(given)) return Wrong;
  if (IsDistinctEnum(type)) return Serves;
  return type.kind == given.kind && !given.isEnum && !type.isEnum ? Exact : Converts;
}

Distance RecordConversionCost(const Type& type, const Value& value) {
  if (value.type->kind == Kind::Object) {
    Object* object = Handle::Find(value.owner);
    return object && ClassInfo::Of(object).Is(ClassInfo::Find(*type.target)) ? Converts : Wrong;
  }
  if (value.type->kind != Kind::Record) return *value.type->id == *type.target ? Converts : Wrong;
  if (*value.type->target == *type.target) return Exact;
  auto* info = ClassInfo::Find(*value.type->target);
  return info && info->Is(ClassInfo::Find(*type.target)) ? Converts : Serves;
}

Distance ConversionCost(const Method& method, std::size_t parameter, const Value& value) {
  const Type& type = *method.types[parameter + 1];
  if (*type.id == typeid(Value)) return Serves;
  if (value.IsNone()) {
    if (type.out || type.isOptional) return Exact;
    return IsNumber(type) || method.IsRequired(parameter) ? Wrong : Converts;
  }
  const Kind given = value.type->kind;
  if (IsNumber(type)) return NumberConversionCost(type, *value.type);
  if (type.kind == Kind::Record && type.target) return RecordConversionCost(type, value);
  if (type.kind == Kind::Object)
    return (given == Kind::Object || given == Kind::Record) &&
                   (!type.cast || given == Kind::Record || type.cast(Handle::Find(value.owner)))
               ? Exact
               : Wrong;
  if (type.kind == Kind::Other) return *type.id == *value.type->id ? Exact : Wrong;
  if (given == Kind::Table && (type.kind == Kind::List || type.kind == Kind::Map)) return Converts;
  return type.kind == given ? Exact : Wrong;
}

int ConversionCost(const Method& method, const Value* arguments, std::size_t count) {
  constexpr int kEachTooMany = 100, kEachLeftOut = 20;
  int distance = count > method.count ? static_cast<int>(count - method.count) * kEachTooMany : 0;
  for (std::size_t i = 0; i < method.count; ++i)
    distance += i < count ? ConversionCost(method, i, arguments[i])
                          : kEachLeftOut + ConversionCost(method, i, Value());
  return distance;
}

bool DifferByEnumeration(const Method& a, const Method& b) {
  for (std::size_t i = 1; i <= a.count && a.count == b.count; ++i)
    if ((a.types[i]->isEnum || b.types[i]->isEnum) && *a.types[i]->id != *b.types[i]->id) return true;
  return false;
}

// True if the replaced overload takes these arguments. Replacements get and pass enumerations as numbers,
// unless DISTINCT, but `Gender(1)` asks for an overload with a Gender.
bool AcceptsArguments(const ReplacedCall& call, const Value* arguments, std::size_t count) {
  const Method& method = *call.method;
  if (count < method.count) return false;
  for (std::size_t i = 0; i < count; ++i) {
    const Value& value = arguments[i];
    if (value.IsNone() && (i >= method.count || call.IsNil(i))) continue;
    if (i >= method.count || ConversionCost(method, i, value) >= Wrong) return false;
    if (!value.IsNone() && value.type->isEnum && *value.type->id != *method.types[i + 1]->id) return false;
  }
  return true;
}

std::string FullName(const Method& method) {
  return ClassInfo::Find(*method.owner)->name + "." + method.name;
}

std::string ParameterName(const Method& method, std::size_t parameter) {
  if (!*method.parameters) return Format("argument {0}", parameter + 1);
  return "`" + std::string(Trim(Split(method.parameters, ',').at(parameter))) + "`";
}

// Constructs an argument at `place`. Errors name the parameter.
void MakeArgument(void* place, const Method& method, std::size_t parameter, const Value& value) {
  static const Value noText = std::string();  // what text parameters get for a script's nil
  const Type& type = *method.types[parameter + 1];
  const bool isNoText = type.kind == Kind::Text && value.IsNone() && !type.isOptional;
  try {
    if (value.type && IsNumber(type) && IsDistinctEnum(*value.type) && *value.type->id != *type.id)
      ThrowWrongType(value, *type.id);
    type.make(place, isNoText ? noText : value);
  } catch (std::runtime_error& error) {
    SetText(error, FullName(method) + ": " + ParameterName(method, parameter) + ": " + error.what());
    throw;
  }
}

// Copies a list or map back to the caller after the method has changed it.
void CopyBack(const Type& type, const void* filled, const Value& theirs) {
  ScriptTable* table = ToTable(theirs);
  if (!table) return type.assign(theirs.Place(), type.load(filled));
  for (const Value& key : table->Keys()) table->Set(key, {});
  if (type.list)
    for (std::size_t i = 0; i < type.list->size(filled); ++i) table->Set(i + 1, type.list->at(filled, i));
  else
    for (const Value& key : type.map->keys(filled)) table->Set(key, type.map->at(filled, key));
}

// A script's table that was passed as Args: `WriteBack` copies changed elements into it after the call.
struct LentTable {
  ScriptTable* table;
  Args shared;
  std::vector<Value> before;
  void WriteBack() const {
    for (std::size_t i = 0; i < shared.size(); ++i) {
      const Value& now = shared[i];
      if (i >= before.size() || now.type != before[i].type || now.integer != before[i].integer ||
          now.box != before[i].box || now.owner != before[i].owner)
        table->Set(i + 1, now);
    }
  }
};

struct Frame {  // storage for arguments and result; destroys the arguments, also after an exception
  alignas(16) std::byte bytes[1024];
  void* places[20];
  const Type* const* types;
  std::size_t used = 0, made = 0;
  void* Room(const Type& type) {
    void* place = bytes + used;
    used += (type.size + 15) & ~15u;
    if (used > sizeof bytes) throw std::runtime_error("arguments too large");
    return place;
  }
  ~Frame() {
    while (made--)
      if (auto destroy = types[made + 1]->destroy) destroy(places[made]);
  }
};

}  // namespace

void SetText(std::exception& error, const std::string& text) {
  if (auto* runtime = dynamic_cast<std::runtime_error*>(&error))
    *runtime = std::runtime_error(text);
  else if (auto* logic = dynamic_cast<std::logic_error*>(&error))
    *logic = std::logic_error(text);
}

Method* FindOverload(const std::vector<Method*>& overloads, const Value* arguments, std::size_t count,
                     const ReplacedCall* from) {
  if (overloads.size() == 1) return overloads.front();
  if (from && AcceptsArguments(*from, arguments, count))
    if (auto form = std::ranges::find(overloads, from->method); form != overloads.end()) return *form;
  Method *best = nullptr, *rival = nullptr;
  int least = 0;
  for (Method* method : overloads) {
    int distance = ConversionCost(*method, arguments, count);
    if (!best || distance < least)
      best = method, least = distance, rival = nullptr;
    else if (distance == least && DifferByEnumeration(*best, *method))
      rival = method;
  }
  if (rival && least < Wrong)
    throw std::runtime_error(FullName(*best) +
                             " has two forms that a mere number cannot tell apart: write Gender(1), say");
  return best;
}

bool Method::IsRequired(std::size_t parameter) const {
  const Type& type = *types[parameter + 1];
  return type.IsReference() && !type.out && !(mayBeNone >> parameter % 32 & 1);
}

void Method::RunBody(Object* self, void** arguments, void* result) const {
  calledBody = replaced ? this : nullptr;
  body(self, arguments, result);
}

bool Method::ShouldRunReplacement() const {
  return std::exchange(calledBody, nullptr) != this && !ignoresReplacements;
}

void RunWithoutScripts(std::string_view place, const std::function<void()>& call) {
  const bool before = std::exchange(ignoresReplacements, true);
  RunGuarded(place, call);
  ignoresReplacements = before;
}

Value Method::Call(Object* self, const Value* values, std::size_t given, std::vector<Value>* results,
                   const ReplacedCall* from) const {
  if (given < count)
    throw std::runtime_error(Format("{0} takes {1} arguments, not {2}", name, int(count), given));
  Frame frame;
  frame.types = types;
  std::vector<LentTable> lent;
  while (frame.made < count) {
    const Type& type = *types[frame.made + 1];
    const Value& value = values[frame.made];
    if (value.IsNone() && IsRequired(frame.made) && !(from && from->IsNil(frame.made)))
      throw std::runtime_error(FullName(*this) + ": " + ParameterName(*this, frame.made) + " is nil");
    void* place = frame.places[frame.made] = frame.Room(type);
    MakeArgument(place, *this, frame.made, value);
    ++frame.made;
    if (&type == &TypeOf<Args>::type && ToTable(value)) {
      const auto& shared = *static_cast<Args*>(place);
      lent.push_back({ToTable(value), shared, {shared.begin(), shared.end()}});
    }
  }
  const Type& resultType = *types[0];
  void* result = resultType.size ? frame.Room(resultType) : nullptr;
  {
    const ChangesOf client(nullptr);
    from ? RunBody(self, frame.places, result) : body(self, frame.places, result);
  }
  Value value = result ? resultType.load(result) : Value();
  if (result && resultType.destroy) resultType.destroy(result);
  if (self && resultType.out && IsChangedInPlace(resultType)) value.owner = self->handle;

  for (auto& table : lent) table.WriteBack();
  for (std::size_t i = 0; i < count; ++i) {
    const Type& type = *types[i + 1];
    if (type.out && IsChangedInPlace(type) && !values[i].IsNone())
      CopyBack(type, frame.places[i], values[i]);
    else if (type.out && results)
      results->push_back(type.load(frame.places[i]));
  }
  return value;
}

}  // namespace reflect
