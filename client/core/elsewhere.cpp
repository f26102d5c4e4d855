#include "client/core/elsewhere.hpp"

#include "engine/base/reflect.hpp"

namespace {

struct Place {
  reflect::ClassInfo* info;
  std::string_view member;
  Object* One() const { return info->instance ? info->instance() : nullptr; }  // of a class with one object
};

Place Find(std::string_view name) {
  std::size_t dot = name.rfind('.');
  return {reflect::ClassInfo::Find(name.substr(0, dot)), name.substr(dot + 1)};
}

// The member and the object that it belongs to; none of both when it cannot be reached.
std::pair<const reflect::Field*, void*> FindField(std::string_view name) {
  Place place = Find(name);
  auto* field = place.info ? place.info->FindField(place.member) : nullptr;
  Object* one = field && !field->shared ? place.One() : nullptr;
  if (!field || (!field->shared && !one)) return {};
  return {field, one};
}

}  // namespace

Value Elsewhere::Call(std::string_view name, const std::vector<Value>& arguments) {
  Place place = Find(name);
  auto* overloads = place.info ? place.info->FindMethod(place.member) : nullptr;
  if (!overloads) {
    auto [field, object] = FindField(name);
    return field ? field->type->load(field->In(object)) : Value();
  }
  auto* method = reflect::FindOverload(*overloads, arguments.data(), arguments.size());
  Object* self = method->isStatic ? nullptr : place.One();
  return method->isStatic || self ? method->Call(self, arguments.data(), arguments.size()) : Value();
}

void Elsewhere::Set(std::string_view name, const Value& value) {
  auto [field, object] = FindField(name);
  if (field) field->type->assign(field->In(object), value);
}
