/*
 * Turns Values into plain C++ values and back, as the base for the conversions of TypeOf. The From
 * functions pair a content with its Type. The To functions look at the type and fetch the number,
 * the box or the object; most throw where nothing fits, while ToFunction and ToTable answer null.
 * A value can refer to memory inside an object, so ToText and ToBox go through Place, which first
 * checks that the owner still exists. SetEntry changes lists through the function pointers of
 * ListOps.
 */
#include "engine/base/value.hpp"

#include <stdexcept>

#include "engine/base/made_objects.hpp"
#include "engine/base/reflect.hpp"

namespace reflect {

// Compiles these conversions once for the whole program. The header declares the same list
// `extern`, so an entry there without its counterpart here can fail to link.
template struct TypeOf<bool>;
template struct TypeOf<int>;
template struct TypeOf<unsigned>;
template struct TypeOf<std::int64_t>;
template struct TypeOf<float>;
template struct TypeOf<std::string>;
template struct TypeOf<std::vector<int>>;
template struct TypeOf<std::vector<std::string>>;
template struct TypeOf<Bytes>;
template bool ReadInto<bool>(void*, std::string_view);
template bool ReadInto<int>(void*, std::string_view);
template bool ReadInto<unsigned>(void*, std::string_view);
template bool ReadInto<std::int64_t>(void*, std::string_view);
template bool ReadInto<float>(void*, std::string_view);
template bool ReadInto<std::string>(void*, std::string_view);
template bool ReadInto<std::vector<int>>(void*, std::string_view);
template bool ReadInto<std::vector<std::string>>(void*, std::string_view);

namespace {
// ToFunction and ToTable recognize script values by the addresses of these constants, not by their
// kind.
constexpr Type kObject{Kind::Object, false, sizeof(Object*), &typeid(Object*)};
constexpr Type kFunction{Kind::Function, false, 0, &typeid(ScriptFunction)};
constexpr Type kTable{Kind::Table, false, 0, &typeid(ScriptTable)};

std::string DescribeType(const std::type_info& type) {  // such as "list of text"
  constexpr std::pair<std::string_view, const char*> kFamilies[] = {
      {"std.vector<", "list of "}, {"std.map<", "map by "}, {"std.shared_ptr<", ""}};
  if (type == typeid(ScriptTable)) return "table";
  if (type == typeid(ScriptFunction)) return "function";
  if (type == typeid(std::int64_t)) return "int";
  const std::string name = ScriptName(type);
  std::string_view rest = name;
  std::string words;
  // The order of the families lets one prefix be peeled off after another:
  // "std.vector<std.shared_ptr<Item>>" gives "list of ", then nothing, then Item.
  for (auto& [family, word] : kFamilies)
    if (rest.starts_with(family)) {
      words += word;
      rest = rest.substr(family.size());
      rest = rest.starts_with("std.") ? rest : rest.substr(0, rest.find_first_of(",>"));
    }
  return words.append(rest);
}
}  // namespace

void ThrowWrongType(const Value& value, const std::type_info& wanted) {
  throw std::runtime_error("wrong type: " + (value.IsNone() ? "none" : DescribeType(*value.type->id)) +
                           " in place of " + DescribeType(wanted));
}

std::int64_t ToInt(const Value& v, std::size_t bytes) {
  if (!v.type) ThrowWrongType(v, typeid(int));
  std::int64_t integer = v.integer;
  // Truncates toward zero. The clamp comes first because converting a number beyond 64 bits is
  // undefined; NaN falls through to the error below.
  if (v.type->kind == Kind::Float && !std::isnan(v.real))
    integer = static_cast<std::int64_t>(std::clamp(v.real, -9.2e18, 9.2e18));
  else if (v.type->kind != Kind::Int && v.type->kind != Kind::Bool)
    ThrowWrongType(v, typeid(int));
  // Accepts signed and unsigned numbers of this size: checksums come unsigned, masks of all bits as -1.
  const std::int64_t beyond = std::int64_t{1} << (bytes < sizeof integer ? bytes * 8 : 0);
  // For 1 byte `beyond` is 256, so -128 to 255 pass. For 8 bytes it is 1, which turns the check
  // off.
  if (beyond > 1 && (integer >= beyond || integer < -beyond / 2))
    throw std::runtime_error("the number is too large: " + v.Text());
  return integer;
}

double ToReal(const Value& v) {
  return v.type && v.type->kind == Kind::Float ? v.real : static_cast<double>(ToInt(v));
}

const std::string& ToText(const Value& v) {
  // The result lies in the box of `v` and is valid only while that lives. Bytes pass too, as they
  // derive from std::string.
  if (!v.type || (v.type->kind != Kind::Text && v.type->kind != Kind::Bytes))
    ThrowWrongType(v, typeid(std::string));
  return *static_cast<std::string*>(v.Place());
}

Object* ToObject(const Value& v) {
  if (!v.type) return nullptr;
  // A record whose class is an object has the object itself in `box`, not a handle to it.
  if (v.type->kind == Kind::Record)
    if (auto* info = ClassInfo::Find(*v.type->target); info && info->isObject)
      return static_cast<Object*>(v.box.get());
  if (v.type->kind != Kind::Object) ThrowWrongType(v, typeid(Object*));
  if (Object* object = Handle::Find(v.owner)) return object;
  throw DeadReference();
}

const std::shared_ptr<void>& ToBox(const Value& v, const std::type_info& wanted) {
  if (!v.type || *v.type->id != wanted) {
    // Copied and shared lists or records can replace each other.
    if (!v.type || !v.type->target || *v.type->target != wanted) ThrowWrongType(v, wanted);
  }
  // Called only for its exception if the owner is gone.
  v.Place();
  return v.box;
}

std::shared_ptr<ScriptFunction> ToFunction(const Value& v) {
  return v.type == &kFunction ? std::static_pointer_cast<ScriptFunction>(v.box) : nullptr;
}
ScriptTable* ToTable(const Value& v) {
  return v.type == &kTable ? static_cast<ScriptTable*>(v.box.get()) : nullptr;
}

bool StandsFor(const Value& ofScript, const Type& wanted) {
  const bool isInt = ofScript.type == &TypeOf<std::int64_t>::type;
  const bool isReal = ofScript.type == &TypeOf<double>::type;
  switch (wanted.kind) {
    case Kind::Int:
      if (wanted.isEnum && IsDistinctEnum(*wanted.id)) return false;
      // 3.0 stands for an int, 3.5 does not.
      return isInt || (isReal && ofScript.real == std::floor(ofScript.real));
    case Kind::Float:
      return isInt || isReal;
    case Kind::List:
    case Kind::Map:
      return ToTable(ofScript) != nullptr;
    case Kind::Function:
      return ToFunction(ofScript) != nullptr;
    default:
      return false;
  }
}

void SetEntry(const Value& list, std::size_t index, const Value& entry) {
  // Tables count from 1, `index` from 0.
  if (ScriptTable* table = ToTable(list)) return table->Set(index + 1, entry);
  if (!list.type || !list.type->list) throw std::runtime_error(list.Text() + " is no list");
  const ListOps& ops = *list.type->list;
  void* place = list.Place();
  const std::size_t size = ops.size(place);
  // The order of these cases matters. In a list of 3, nil at 3 or beyond does nothing, a value at
  // 3 is appended, and nil at 2 removes the last entry. Appending comes before the test of `set`,
  // so that a list without it can still grow.
  if (index >= size && entry.IsNone()) return;
  if (index == size) return ops.add(place, entry);
  if (!ops.set) throw std::runtime_error("a list of callbacks has only Add and Remove");
  if (index > size)
    throw std::runtime_error(Format("a list of {0} entries has no place for entry {1}", size,
                                    static_cast<std::int64_t>(index + 1)));
  if (index + 1 == size && entry.IsNone()) return ops.remove(place, index);
  ops.set(place, index, entry);
}

Value FromInt(const Type* type, std::int64_t integer) {
  Value v;
  v.type = type;
  v.integer = integer;
  return v;
}
Value FromReal(const Type* type, double real) {
  Value v;
  v.type = type;
  v.real = real;
  return v;
}
Value FromObject(Object* object) {
  Value v;
  if (!object) return v;
  v.type = &kObject;
  // Keeps only the handle, so the value does not own the object, and ToObject throws once it is
  // gone.
  v.owner = object->handle;
  return v;
}
Value FromBox(const Type* type, std::shared_ptr<void> box) {
  Value v;
  v.type = type;
  v.box = std::move(box);
  return v;
}
Value FromScript(std::shared_ptr<ScriptFunction> function) {
  return function ? FromBox(&kFunction, std::move(function)) : Value();
}
Value FromScript(std::shared_ptr<ScriptTable> table) {
  return table ? FromBox(&kTable, std::move(table)) : Value();
}

std::shared_ptr<void> UpcastRecord(const Value& v, const std::type_info& base) {
  auto* info = ClassInfo::Find(*v.type->target);
  // For an object the class it really has counts, which may be derived from the declared one.
  if (info && info->isObject) info = &ClassInfo::Of(static_cast<Object*>(v.box.get()));
  // The box is returned unadjusted, so a base has to begin at the same address as its derived
  // record.
  for (; info; info = info->base)
    if (*info->id == base) return v.box;
  ThrowWrongType(v, base);
}

std::shared_ptr<void> ToShared(const Value& v, const std::type_info& target) {
  if (v.IsNone()) return nullptr;
  if (v.type->kind == Kind::Object) {
    Object* object = ToObject(v);
    // ShareOfMade may be unset; an object then cannot be shared and counts as a wrong type.
    auto share = ShareOfMade ? ShareOfMade(object) : nullptr;
    if (!share || !ClassInfo::Of(object).Is(ClassInfo::Find(target))) ThrowWrongType(v, target);
    return share;
  }
  if (v.type->kind == Kind::Record && *v.type->target != target) return UpcastRecord(v, target);
  auto& box = ToBox(v, target);
  // An object's own list ends with the object, so it is copied.
  return v.owner ? v.type->load(box.get()).box : box;
}

Value TypeOf<Args>::Load(const void* p) {
  const auto& args = *static_cast<const Args*>(p);
  // The copy shares the list of parameters, so answers written into it reach its other holders.
  return args ? FromBox(&type, std::make_shared<Args>(args)) : Value();
}
Args TypeOf<Args>::Get(const Value& v) {
  if (v.IsNone()) return nullptr;
  if (ScriptTable* table = ToTable(v)) {
    Args args;
    for (std::size_t i = 1; i <= table->Size(); ++i) args.Add(table->Get(static_cast<std::int64_t>(i)));
    return args;
  }
  return *static_cast<Args*>(ToBox(v, typeid(Args)).get());
}
const ListOps TypeOf<Args>::ops{
    [](const void* p) { return static_cast<const Args*>(p)->size(); },
    [](const void* p, std::size_t i) { return (*static_cast<const Args*>(p))[i]; },
    [](void* p, std::size_t i, const Value& v) { ReplaceValue((*static_cast<Args*>(p))[i], Value(v)); },
    [](void* p, const Value& v) {
      auto& values = static_cast<Args*>(p)->All();
      // Appending to a full vector moves its entries to new memory, so KeepOld must run before
      // that, as it does before the erase below.
      if (changedByScript && values.size() == values.capacity()) KeepOld(values);
      static_cast<Args*>(p)->Add(v);
    },
    [](void* p, std::size_t i) {
      auto& values = *static_cast<Args*>(p)->values;
      // Throws for a bad index, for which erase has no check of its own.
      static_cast<void>(values.at(i));
      if (changedByScript) KeepOld(values);
      values.erase(values.begin() + static_cast<std::ptrdiff_t>(i));
    }};

}  // namespace reflect

void* Value::Place() const {
  // `box` may point into a member of the owner, whose memory ends with it.
  if (owner && !Handle::Find(owner)) throw DeadReference();
  return box.get();
}

Value& Args::operator[](std::size_t i) const {
  if (!values || i >= values->size()) throw std::out_of_range(Format("parameter {0} of {1}", i, size()));
  return (*values)[i];
}

std::vector<Value>& Args::All() const {
  // Gives an Args without a list an empty range. It is a single vector for such cases, so nothing
  // may be added to it.
  static std::vector<Value> none;
  return values ? *values : none;
}

std::string Value::Text() const {
  using reflect::Kind;
  if (!type) return "none";
  switch (type->kind) {
    case Kind::Bool:
      return integer ? "true" : "false";
    case Kind::Int:
      return std::to_string(integer);
    case Kind::Float:
      return Argument(real).In("");
    case Kind::Text:
      return reflect::ToText(*this);
    case Kind::Object: {
      Object* object = Handle::Find(owner);
      return object ? reflect::ScriptName(typeid(*object)) : "a destroyed object";
    }
    default:
      return reflect::ScriptName(*type->id);
  }
}
