/*
 * Joins the entries that the macros of reflect.hpp leave in three linker sections into one
 * ClassInfo per class, and finds classes, fields and methods in it. The table is built at its
 * first use: classes and methods, then the remarks that refer to them, then inherited overloads
 * and the index of names. Lookups start at a class and climb to its bases. Calls by name, creation
 * and copying of fields build on these lookups.
 */
#include "engine/base/reflect.hpp"

#include <cxxabi.h>

#include <cstdlib>
#include <stdexcept>
#include <typeindex>

extern "C" {  // section bounds, set by the linker
// The linker defines these bounds only if the section exists. Being weak, they are null in a
// program without such entries, and the loops over them end at once.
[[gnu::weak]] extern reflect::Method* const __start_scripted_methods[];
[[gnu::weak]] extern reflect::Method* const __stop_scripted_methods[];
[[gnu::weak]] extern const reflect::ClassEntry* const __start_scripted_classes[];
[[gnu::weak]] extern const reflect::ClassEntry* const __stop_scripted_classes[];
[[gnu::weak]] extern const reflect::Annotation* const __start_scripted_remarks[];
[[gnu::weak]] extern const reflect::Annotation* const __stop_scripted_remarks[];
}

namespace reflect {

namespace {

// Index of a parameter, by its name or its number from 1; `count` or more if unknown. The number 0 is the
// result, with index -1.
std::size_t IndexOfParameter(const Method& method, std::string_view name) {
  // "0" becomes the largest size_t. The caller's `place + 1` wraps it to 0, so the result passes
  // the range check, while a number above `count` fails it.
  if (auto number = ToNumber<int>(name)) return static_cast<std::size_t>(*number - 1);
  std::size_t place = 0;
  for (auto parameter : Split(method.parameters, ',')) {
    if (Trim(parameter) == name) return place;
    ++place;
  }
  return method.count;
}

void AllowNilArguments(ClassInfo& info, const Annotation& remark) {
  auto overloads = info.methods.find(remark.name);
  for (auto name : Split(remark.parameters, ',')) {
    bool known = false;
    if (overloads != info.methods.end())
      for (Method* method : overloads->second)
        if (std::size_t place = IndexOfParameter(*method, Trim(name)); place + 1 <= method->count) {
          // Parameter 2 has place 1 and sets bit 1. The result's place wraps to bit 31, as kResult
          // does in ReplacedCall.
          method->mayBeNone |= 1u << place % 32;
          known = true;
        }
    if (!known) LogError(Format("MAY_BE_NONE: {0}.{1} has no parameter {2}", info.name, remark.name, name));
  }
}

// Starts at 1 because `types[0]` is the result, which does not count: a method that differs only
// in its result still overrides.
bool HaveSameParameters(const Method& one, const Method& other) {
  for (std::size_t i = 1; i <= one.count && one.count == other.count; ++i)
    if (*one.types[i]->id != *other.types[i]->id) return false;
  return one.count == other.count;
}

// The other members point into `byType`, which works because an unordered_map never moves its
// elements when it grows.
struct Table {
  std::unordered_map<std::type_index, ClassInfo> byType;
  std::unordered_map<std::string_view, ClassInfo*> byName;
  std::vector<ClassInfo*> all;
  std::vector<const std::type_info*> distinct;
  std::vector<const Field*> mayBeNone;
  // Overloads by class and name, if some are inherited.
  std::map<std::pair<const ClassInfo*, std::string_view>, std::vector<Method*>> allForms;

  // Adds a class at its first mention, so the linker may order entries freely, even a derived
  // class before its base.
  ClassInfo& At(const std::type_info& id) {
    auto [entry, isNew] = byType.try_emplace(id);
    if (isNew) entry->second.id = &id, entry->second.name = ScriptName(id);
    return entry->second;
  }

  // Adds inherited overloads that the class does not override: unlike C++, scripts can call them.
  void AddInheritedOverloads(const ClassInfo& info) {
    for (auto& [name, own] : info.methods) {
      // A base's constructors would make a base record, not one of this class.
      if (name == kConstructor) continue;
      // Own forms come first, then those of the nearest base. If a class overrides Show(int) and
      // its base also has Show(string), the list holds the class's Show(int) and the base's
      // Show(string).
      auto forms = own;
      for (auto* base = info.base; base; base = base->base)
        if (auto found = base->methods.find(name); found != base->methods.end())
          for (Method* form : found->second)
            if (std::ranges::none_of(forms, [&](Method* known) { return HaveSameParameters(*known, *form); }))
              forms.push_back(form);
      if (forms.size() > own.size()) allForms[{&info, name}] = forms;
    }
  }

  void AllowNil(ClassInfo& info, const Annotation& remark) {
    if (*remark.parameters) return AllowNilArguments(info, remark);
    auto field = std::ranges::find(info.fields, std::string_view(remark.name), &Field::name);
    if (field == info.fields.end())
      return LogError(Format("MAY_BE_NONE: {0} has no field {1}", info.name, remark.name));
    // PROPERTIES enters `mMount` and `Mount` with the same offset, and both must allow nil. Static
    // members all have offset 0, so their address is compared too.
    std::ranges::copy_if(info.fields, std::back_inserter(mayBeNone), [&](auto* each) {  // aliases too
      return each->offset == (*field)->offset && each->shared == (*field)->shared;
    });
  }

  Table() {
    for (auto* p = __start_scripted_classes; p != __stop_scripted_classes; ++p) {
      const ClassEntry& entry = **p;
      ClassInfo& info = At(*entry.id);
      // Only CLASS and RECORD set a base. Entries from FIELDS or METHODS leave it null and must
      // not reset what a CLASS line has set. RECORD passes void, for no base.
      if (entry.base) {
        if (*entry.base != typeid(void)) info.base = &At(*entry.base);
        info.isObject = entry.isObject;
        info.create = entry.create;
      }
      if (entry.instance) info.instance = entry.instance;
      // Steps by bytes, since a record that begins with Field may be larger than Field.
      auto* field = reinterpret_cast<const char*>(entry.fields);
      for (std::size_t i = 0; i < entry.count; ++i, field += entry.stride)
        info.fields.push_back(reinterpret_cast<const Field*>(field));
      for (std::size_t i = 0; i < entry.methodCount; ++i)
        info.methods[entry.methods[i].name].push_back(&entry.methods[i]);
    }
    for (auto* p = __start_scripted_methods; p != __stop_scripted_methods; ++p)
      At(*(*p)->owner).methods[(*p)->name].push_back(*p);
    for (auto* p = __start_scripted_remarks; p != __stop_scripted_remarks; ++p) {
      if ((*p)->kind == Annotation::MayBeNone) AllowNil(At(*(*p)->id), **p);
      if ((*p)->kind == Annotation::KnownAs) At(*(*p)->id).name = (*p)->name;
      if ((*p)->kind == Annotation::Distinct) distinct.push_back((*p)->id);
    }
    for (auto& [id, info] : byType) {
      AddInheritedOverloads(info);
      all.push_back(&info);
      // The keys are views of `name`, so this must follow the remarks, where KNOWN_AS can replace
      // it. Short names wait for the next loop, when all full names are in.
      byName[info.name] = &info;
    }
    for (auto& [id, info] : byType)  // finds classes without their namespace, too, unless that name is taken
      if (auto dot = info.name.rfind('.'); dot != std::string::npos)
        byName.try_emplace(std::string_view(info.name).substr(dot + 1), &info);
  }
};

// Nothing that the constructor calls may come back here, since entering a static's initialization
// again is undefined.
Table& ClassTable() {
  static Table table;
  return table;
}

}  // namespace

ClassInfo* ClassInfo::Find(const std::type_info& id) {
  auto& table = ClassTable().byType;
  if (auto found = table.find(id); found != table.end()) return &found->second;
  // A class without an entry, such as a template instance, uses its nearest base.
  auto* derived = dynamic_cast<const abi::__si_class_type_info*>(&id);
  // The ABI uses this type for a class with one public, non-virtual base. A class with several or
  // virtual bases needs its own entry, or the search ends with null.
  return derived ? Find(*derived->__base_type) : nullptr;
}

ClassInfo* ClassInfo::Find(std::string_view name) {
  auto& table = ClassTable().byName;
  auto found = table.find(name);
  return found == table.end() ? nullptr : found->second;
}

ClassInfo& ClassInfo::Of(Object* object) {
  if (auto* info = Find(typeid(*object))) return *info;
  throw std::runtime_error(ScriptName(typeid(*object)) + " has no CLASS line");
}

const std::vector<ClassInfo*>& ClassInfo::All() { return ClassTable().all; }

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
    if (auto found = info->methods.find(name); found != info->methods.end()) {
      // Looks under the class that declares the name, not the one asked. Its list already includes
      // the forms from further up.
      const auto all = ClassTable().allForms.find({info, name});
      return all == ClassTable().allForms.end() ? &found->second : &all->second;
    }
  return nullptr;
}

// Compares addresses, so this holds only for the registered Field, not for a copy.
bool Field::IsRequired() const {
  return type->IsReference() &&
         std::ranges::find(ClassTable().mayBeNone, this) == ClassTable().mayBeNone.end();
}

bool IsDistinctEnum(const std::type_info& enumeration) {
  return std::ranges::any_of(ClassTable().distinct, [&](auto* id) { return *id == enumeration; });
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
  // Also none for a class that is abstract, has no default constructor or has no CLASS or RECORD
  // line.
  return info && info->create ? info->create() : Value();
}

// Offsets come from the class of `from`, so `to` must be of that class or derived from it. Static
// members are skipped, as both objects share them.
void CopyFields(Object* from, Object* to) {
  ClassInfo::Of(from).EachField([&](const Field& field) {
    if (!field.shared && !field.constant) field.type->assign(field.In(to), field.type->load(field.In(from)));
  });
}

}  // namespace reflect
