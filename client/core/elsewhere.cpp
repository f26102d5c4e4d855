/*
 * Lets code reach a method or field by a dotted name, without knowing its class at compile time.
 * Place splits the name and finds the class and its one object; Call and Set then use the member
 * through reflection. An unknown class or an absent object gives none or does nothing, whereas an
 * unknown member throws.
 */
#include "client/core/elsewhere.hpp"

#include "client/core/upstairs.hpp"
#include "engine/base/reflect.hpp"

namespace {

struct Place {
  explicit Place(std::string_view name)
      : name(name),
        info(reflect::ClassInfo::Find(name.substr(0, name.rfind('.')))),
        member(name.substr(name.rfind('.') + 1)) {}

  // The one object of the class; none while a component or window has not been made.
  Object* One() const {
    if (info->instance) return info->instance();
    for (const char* holder : {"Instance", "Ins"})
      if (auto* field = info->FindField(holder); field && field->shared)
        return reflect::ToObject(field->type->load(field->shared));
    // Windows come and go and may be absent, but another class without a holder cannot be reached
    // at all.
    if (!info->Is(reflect::ClassInfo::Find("UIWindow")))
      throw std::runtime_error(std::string(name) + ": its class has no Instance or Ins");
    return Upstairs::FindWindow(info->name);
  }

  // The field and where it lies; no place without the object.
  std::pair<const reflect::Type*, void*> Field() const {
    auto* field = info->FindField(member);
    if (!field) throw std::runtime_error(info->name + " has no member " + std::string(member));
    // Shared fields need no object, so they work even while a window is closed.
    Object* one = field->shared ? nullptr : One();
    return {field->type, field->shared || one ? field->In(one) : nullptr};
  }

  std::string_view name;
  reflect::ClassInfo* info;
  std::string_view member;
};

}  // namespace

Value Elsewhere::Call(std::string_view name, const std::vector<Value>& arguments) {
  const Place place(name);
  if (!place.info) return {};
  auto* overloads = place.info->FindMethod(place.member);
  // A name that is no method is read as a field, and the arguments are ignored.
  if (!overloads) {
    auto [type, field] = place.Field();
    return field ? type->load(field) : Value();
  }
  auto* method = reflect::FindOverload(*overloads, arguments.data(), arguments.size());
  Object* self = method->isStatic ? nullptr : place.One();
  return method->isStatic || self ? method->Call(self, arguments.data(), arguments.size()) : Value();
}

void Elsewhere::Set(std::string_view name, const Value& value) {
  const Place place(name);
  if (!place.info) return;
  if (auto [type, field] = place.Field(); field) type->assign(field, value);
}
