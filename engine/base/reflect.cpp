#include "engine/base/reflect.hpp"

#include <cxxabi.h>

#include <cstdlib>
#include <stdexcept>
#include <typeindex>

extern "C" {  // the linker marks where its sections begin and end
[[gnu::weak]] extern reflect::Method* const __start_scripted_methods[];
[[gnu::weak]] extern reflect::Method* const __stop_scripted_methods[];
[[gnu::weak]] extern const reflect::ClassEntry* const __start_scripted_classes[];
[[gnu::weak]] extern const reflect::ClassEntry* const __stop_scripted_classes[];
}

namespace reflect {

namespace {

struct Table {
  std::unordered_map<std::type_index, ClassInfo> byType;
  std::unordered_map<std::string_view, ClassInfo*> byName;
  std::vector<ClassInfo*> all;

  ClassInfo& At(const std::type_info& id) {
    auto [entry, isNew] = byType.try_emplace(id);
    if (isNew) entry->second.id = &id, entry->second.name = ScriptName(id);
    return entry->second;
  }

  Table() {
    for (auto* p = __start_scripted_classes; p != __stop_scripted_classes; ++p) {
      const ClassEntry& entry = **p;
      ClassInfo& info = At(*entry.id);
      if (entry.base) {
        if (*entry.base != typeid(void)) info.base = &At(*entry.base);
        info.isObject = entry.isObject;
        info.create = entry.create;
      }
      if (entry.instance) info.instance = entry.instance;
      auto* field = reinterpret_cast<const char*>(entry.fields);
      for (std::size_t i = 0; i < entry.count; ++i, field += entry.stride)
        info.fields.push_back(reinterpret_cast<const Field*>(field));
      for (std::size_t i = 0; i < entry.methodCount; ++i)
        info.methods[entry.methods[i].name].push_back(&entry.methods[i]);
    }
    for (auto* p = __start_scripted_methods; p != __stop_scripted_methods; ++p)
      At(*(*p)->owner).methods[(*p)->name].push_back(*p);
    for (auto& [id, info] : byType) {
      all.push_back(&info);
      byName[info.name] = &info;
    }
    for (auto& [id, info] : byType)  // a short name serves where no class has it whole
      if (auto dot = info.name.rfind('.'); dot != std::string::npos)
        byName.try_emplace(std::string_view(info.name).substr(dot + 1), &info);
  }
};

Table& TheTable() {
  static Table table;
  return table;
}

}  // namespace

ClassInfo* ClassInfo::Find(const std::type_info& id) {
  auto& table = TheTable().byType;
  if (auto found = table.find(id); found != table.end()) return &found->second;
  // One without an entry, such as a template's instance, is known by its nearest base.
  auto* derived = dynamic_cast<const abi::__si_class_type_info*>(&id);
  return derived ? Find(*derived->__base_type) : nullptr;
}

ClassInfo* ClassInfo::Find(std::string_view name) {
  auto& table = TheTable().byName;
  auto found = table.find(name);
  return found == table.end() ? nullptr : found->second;
}

ClassInfo& ClassInfo::Of(Object* object) {
  if (auto* info = Find(typeid(*object))) return *info;
  throw std::runtime_error(ScriptName(typeid(*object)) + " has no CLASS line");
}

const std::vector<ClassInfo*>& ClassInfo::All() { return TheTable().all; }

bool ClassInfo::Is(const ClassInfo* other) const {
  for (auto* info = this; info; info = info->base)
    if (info == other) return true;
  return false;
}

const Field* ClassInfo::FindField(std::string_view name) const {
  for (auto* info = this; info; info = info->base)
    for (auto* field : info->fields)
      if (name == field->name) return field;
  return nullptr;
}

const std::vector<Method*>* ClassInfo::FindMethod(std::string_view name) const {
  for (auto* info = this; info; info = info->base)
    if (auto found = info->methods.find(name); found != info->methods.end()) return &found->second;
  return nullptr;
}

namespace {

// Tells overloads apart that take as many arguments: Load(file) and Load(bytes).
bool Fits(const Type& type, const Value& value) {
  if (value.IsNone()) return type.kind != Kind::Int && type.kind != Kind::Float;
  auto isNumber = [](Kind kind) { return kind == Kind::Int || kind == Kind::Float; };
  if (isNumber(type.kind)) return isNumber(value.type->kind);
  if (type.kind == Kind::Object)
    return value.type->kind == Kind::Object && (!type.cast || type.cast(Handle::Find(value.owner)));
  if (type.kind == Kind::Other) return *type.id == typeid(Value) || *type.id == *value.type->id;
  if (value.type->kind == Kind::Table)
    return type.kind == Kind::List || type.kind == Kind::Map || type.kind == Kind::Table;
  return type.kind == value.type->kind;
}

}  // namespace

Method* FindOverload(const std::vector<Method*>& overloads, const Value* arguments, std::size_t count) {
  Method* sameCount = nullptr;
  for (Method* method : overloads) {
    if (method->count != count) continue;
    sameCount = method;
    bool fits = true;
    for (std::size_t i = 0; i < count && fits; ++i) fits = Fits(*method->types[i + 1], arguments[i]);
    if (fits) return method;
  }
  return sameCount ? sameCount : overloads.front();
}

Value Method::Call(Object* self, const Value* values, std::size_t given) const {
  struct Frame {  // holds the arguments, and ends those that were made when a later one fails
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
  } frame;
  frame.types = types;
  if (given < count)
    throw std::runtime_error(Format("{0} takes {1} arguments, not {2}", name, int(count), given));
  static const Value noText = std::string();  // for a script's nil
  while (frame.made < count) {
    const Type& type = *types[frame.made + 1];
    const Value& value = values[frame.made];
    const bool isNoText = type.kind == Kind::Text && value.IsNone();
    type.make(frame.places[frame.made] = frame.Room(type), isNoText ? noText : value);
    ++frame.made;
  }
  const Type& resultType = *types[0];
  void* result = resultType.size ? frame.Room(resultType) : nullptr;
  body(self, frame.places, result);
  if (!result) return {};
  Value value = resultType.load(result);
  if (resultType.destroy) resultType.destroy(result);
  return value;
}

Value Call(Object* object, std::string_view name, const std::vector<Value>& arguments) {
  auto* overloads = ClassInfo::Of(object).FindMethod(name);
  if (!overloads)
    throw std::runtime_error(ClassInfo::Of(object).name + " has no method " + std::string(name));
  return FindOverload(*overloads, arguments.data(), arguments.size())
      ->Call(object, arguments.data(), arguments.size());
}

bool Has(Object* object, std::string_view method) {
  return ClassInfo::Of(object).FindMethod(method) != nullptr;
}

Value Create(std::string_view className) {
  auto* info = ClassInfo::Find(className);
  return info && info->create ? info->create() : Value();
}

void CopyFields(Object* from, Object* to) {
  ClassInfo::Of(from).EachField([&](const Field& field) {
    if (!field.shared) field.type->assign(field.In(to), field.type->load(field.In(from)));
  });
}

}  // namespace reflect
