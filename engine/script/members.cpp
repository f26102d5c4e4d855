// Lets scripts call, read, write and replace the client's methods and fields.
#include <unordered_map>

#include "engine/base/made_objects.hpp"
#include "engine/base/plain_records.hpp"
#include "engine/script/lua.hpp"

using reflect::ClassInfo;
using reflect::Field;
using reflect::Kind;
using reflect::Method;

// Connects Lua with the reflected classes of the client. DefineMembers sets up one metatable
// shared by the boxed values, and tables for classes and enumerations. A read or write by name
// goes through Index or NewIndex, which resolve the name once per class and keep the answer in
// that class's cache; a call goes through CallBestOverload to Invoke, which converts the
// arguments, picks the overload and pushes the results. Assigning a function to a class replaces a
// method, and `body` reaches what it replaced. Caches and script-made objects belong to one Lua
// environment, so ForgetMembers has to drop them when it ends.
FIELDS(Vector2, x, y);
FIELDS(Vector3, x, y, z);
FIELDS(Vector4, x, y, z, w);
FIELDS(Quaternion, x, y, z, w);
FIELDS(Color, r, g, b, a);
FIELDS(Rect, x, y, width, height);
RECORD(Curve);
FIELDS(Curve, points, smooth);
RECORD(Curve::Point);
FIELDS(Curve::Point, time, value);

namespace lua {

namespace {

struct ClassCache {
  int readers = LUA_NOREF, writers = LUA_NOREF;  // Lua tables: member name -> field or method
};
std::unordered_map<const ClassInfo*, ClassCache> caches;
// Objects made by scripts, by id; with a shared_ptr once the client holds one, too.
std::unordered_map<int, std::shared_ptr<Object>> madeByScripts;

// Null for objects that scripts did not make. The first call stores a shared_ptr and later calls
// return copies of it, so that the holders share one count; the entry itself counts as a holder
// until EndObject or ForgetMembers takes it out.
std::shared_ptr<Object> SharedPointerTo(Object* object) {
  auto made = madeByScripts.find(object->Id());
  if (made == madeByScripts.end()) return nullptr;
  if (!made->second)
    made->second.reset(object, [handle = object->handle](Object*) {
      // The object may have ended earlier, so it is looked up by its handle instead of through the
      // given pointer.
      Object* last = Handle::Find(handle);
      if (L)
        DestroyNow(last);
      else
        delete last;  // no frame may follow to free it
    });
  return made->second;
}

struct Arguments {  // from a script; up to 8 without allocation
  Value few[8];
  std::vector<Value> many;
  // Points into `few` or `many`, so an Arguments must not be copied or moved.
  const Value* data;
  std::size_t count;
  // From index 2 with 4 values on the stack, 3 are read; a start beyond the top gives 0.
  Arguments(lua_State* l, int from) : count(static_cast<std::size_t>(std::max(0, lua_gettop(l) - from + 1))) {
    if (count > std::size(few)) many.resize(count);
    Value* place = many.empty() ? few : many.data();
    data = place;
    for (std::size_t i = 0; i < count; ++i) place[i] = Get(l, from + static_cast<int>(i));
  }
  void FillUpTo(std::size_t wanted) {  // missing arguments are nil
    if (wanted <= count) return;
    // Beyond 8, the values move to `many`, and `data` is set again, as growing may move the
    // buffer. Up to 8, the unused places of `few` are nil already.
    if (wanted > std::size(few)) {
      if (many.empty()) many.assign(few, few + count);
      many.resize(wanted);
      data = many.data();
    }
    count = wanted;
  }
};

// Methods

Object* SelfOf(lua_State* l, const Method& method) {
  // A test rather than a check, so that a wrong first argument leads to the message below. The
  // bases are walked since the method may belong to one of them.
  if (auto* boxed = static_cast<Boxed*>(luaL_testudata(l, 1, kValue)))
    for (auto* info = boxed->Info(); info; info = info->base)
      if (info->id == method.owner || *info->id == *method.owner) return reflect::ToObject(boxed->value);
  throw std::runtime_error(std::string(method.name) + " needs its object: call it with a colon");
}

bool IsFirstArgumentOfClass(lua_State* l, const std::type_info& owner) {
  auto* boxed = static_cast<Boxed*>(luaL_testudata(l, 1, kValue));
  const auto* info = boxed ? boxed->Info() : nullptr;
  return info && info->Is(ClassInfo::Find(owner));
}

// `X.Instance:Open()` may call a static method: then the object is not an argument.
bool HasNeedlessSelf(lua_State* l, const std::vector<Method*>& overloads) {
  if (!IsFirstArgumentOfClass(l, *overloads.front()->owner)) return false;
  // `X.Instance:Open()` has 1 argument on the stack and Open takes 0, so the object is dropped. If
  // an overload took 1, the object would be its argument.
  return std::none_of(overloads.begin(), overloads.end(),
                      [&](Method* m) { return m->count >= lua_gettop(l); });
}

// Calls the best of the overloads with the stack from index `from` on. `ownBody` asks for the
// client's own code even where a script has replaced the method.
int Invoke(lua_State* l, const std::vector<Method*>& overloads, Object* self, int from, bool ownBody) {
  Arguments arguments(l, from);
  RunningReplacement* replacing = ownBody ? FindRunningReplacement(overloads) : nullptr;
  Method* method = reflect::FindOverload(overloads, arguments.data, arguments.count, replacing);
  if (!self && !method->isStatic) throw std::runtime_error(std::string(method->name) + " needs its object");
  // Comes after the choice of the overload, which depends on how many arguments the script gave.
  arguments.FillUpTo(method->count);
  const reflect::ReplacedCall body{method, ownBody ? nonesGiven[method] : 0};
  std::vector<Value> further;
  const Value result =
      method->Call(self, arguments.data, arguments.count, &further, ownBody ? &body : nullptr);
  if (replacing && replacing->method == method && result.IsNone())
    replacing->MarkNil(reflect::ReplacedCall::kResult);
  if (replacing && result.Is<Routine>()) replacing->previous = result;
  // types[0] is the result's type, with size 0 for void. A void method with two further values
  // returns 2 results, one without them a single nil.
  const bool hasResult = method->types[0]->size || further.empty();
  if (hasResult) Push(l, result);
  for (const Value& value : further) Push(l, value);
  return hasResult + static_cast<int>(further.size());
}

int CallBestOverload(lua_State* l, const std::vector<Method*>& overloads, bool ownBody) {
  bool isStatic = overloads.front()->isStatic;
  // A static call normally reads its arguments from index 1, a method call from 2, behind the
  // object. In a mixed set, an object of the class as first argument decides for the latter.
  if (isStatic && overloads.size() > 1 && IsFirstArgumentOfClass(l, *overloads.front()->owner))
    isStatic = std::ranges::all_of(overloads, &Method::isStatic);  // some overloads may need an object
  Object* self = isStatic ? nullptr : SelfOf(l, *overloads.front());
  return Invoke(l, overloads, self, isStatic && !HasNeedlessSelf(l, overloads) ? 1 : 2, ownBody);
}

const std::vector<Method*>& Overloads(lua_State* l) {
  return *static_cast<const std::vector<Method*>*>(lua_touserdata(l, lua_upvalueindex(1)));
}
// Calls a method found in the object's own class.
int CallMethod(lua_State* l) { return CallBestOverload(l, Overloads(l), false); }
int CallClassMethod(lua_State* l) {  // UIWindow.OnOpen(window) also calls overrides
  auto& overloads = Overloads(l);
  if (overloads.front()->isStatic) return CallBestOverload(l, overloads, false);
  // The class table may name a base class, so the method is looked up again in the object's actual
  // class.
  auto* own = ClassInfo::Of(SelfOf(l, *overloads.front())).FindMethod(overloads.front()->name);
  return CallBestOverload(l, own ? *own : overloads, false);
}
int CallBody(lua_State* l) { return CallBestOverload(l, Overloads(l), true); }

void PushMethod(lua_State* l, const std::vector<Method*>* overloads, lua_CFunction how) {
  lua_pushlightuserdata(l, const_cast<std::vector<Method*>*>(overloads));
  lua_pushcclosure(l, how, 1);
}

// Fields

ClassCache& CacheOf(lua_State* l, const ClassInfo* info) {
  auto& cache = caches[info];
  if (cache.readers == LUA_NOREF) {
    lua_newtable(l);
    cache.readers = luaL_ref(l, LUA_REGISTRYINDEX);
    lua_newtable(l);
    cache.writers = luaL_ref(l, LUA_REGISTRYINDEX);
  }
  return cache;
}

void* AddressOf(const Boxed& boxed) {
  if (boxed.value.type->kind != Kind::Object) return boxed.value.Place();
  // An object is reached by its handle, which finds nothing after its end; a stale reference then
  // throws instead of reading freed memory. Other values carry their own place.
  Object* object = Handle::Find(boxed.value.owner);
  if (!object) throw DeadReference();
  return object;
}

void PushField(lua_State* l, const Value& owner, void* object, const Field& field) {
  void* place = field.In(object);
  // A list or map is pushed as a view of the field, so `object.items:Add(x)` changes the object
  // itself. Other fields, and constant ones, are pushed as loaded values.
  bool isLive = (field.type->kind == Kind::List || field.type->kind == Kind::Map) && !field.constant;
  if (!isLive || field.type->target) return Push(l, field.type->load(place));  // a shared list needs no owner
  // Shares ownership of the box around the field but points at the field, so that the list keeps
  // its record alive. For a list in an object, the owner's handle tells whether it still exists.
  Value list = reflect::FromBox(field.type, std::shared_ptr<void>(owner.box, place));
  list.owner = owner.owner;
  Push(l, list);
}

void Assign(const Field& field, void* object, const Value& value) {
  if (field.constant || !field.type->assign)
    throw std::runtime_error(std::string(field.name) + " is a constant");
  void* place = field.In(object);
  // Nil is refused only where it would empty a required field that is filled; one still empty may
  // stay so.
  if (value.IsNone() && field.IsRequired() && !field.type->load(place).IsNone())
    throw std::runtime_error("`" + std::string(field.name) + "` cannot be emptied");
  const reflect::ScriptWrites now;
  try {
    field.type->assign(place, value);
  } catch (const std::exception& error) {
    throw std::runtime_error("`" + std::string(field.name) + "`: " + error.what());
  }
}

void ReportUnknownName(const ClassInfo& info, const std::string& name) {
  if (!tellOwnName) return;
  // Tells the base classes as well, since the missing name may belong to one of them.
  for (auto* each = &info; each; each = each->base) tellOwnName(each->name, name);
}

// Properties: `component.node` calls GetNode, `label.text = 'Hello'` calls SetText. With a setter but no
// GetVolume, `source.volume` calls Volume or IsVolume, or reads the field `_volume`.

std::string Capitalized(std::string name) {
  // Works on ASCII letters: `text` becomes `Text`, while `_text` stays as it is.
  if (name[0] >= 'a' && name[0] <= 'z') name[0] -= 32;
  return name;
}

bool AreKindsCompatible(const reflect::Type& one, const reflect::Type& other) {
  // Relies on Kind listing Bool to Float without other kinds in between.
  const auto isNumber = [](Kind kind) { return kind >= Kind::Bool && kind <= Kind::Float; };
  return one.kind == other.kind || (isNumber(one.kind) && isNumber(other.kind));
}

// Finds the setter of a property; ignores SetTouched(on) for a list `touched`.
const std::vector<Method*>* FindSetter(const ClassInfo& info, const std::string& name) {
  const auto* field = info.FindField(name);
  // `text` looks for SetText, then for Settext. Only the first overload is examined, and it must
  // take one argument.
  for (auto& setter : {"Set" + Capitalized(name), "Set" + name})
    if (auto* methods = info.FindMethod(setter); methods && methods->front()->count == 1)
      if (!field || AreKindsCompatible(*field->type, *methods->front()->types[1])) return methods;
  return nullptr;
}

const std::vector<Method*>* FindParameterlessMethod(const ClassInfo& info, const std::string& name) {
  auto* methods = info.FindMethod(name);
  return methods && methods->front()->count == 0 && !methods->front()->isStatic ? methods : nullptr;
}

const std::vector<Method*>* FindGetter(const ClassInfo& info, const std::string& name) {
  // GetX is enough by itself. X and IsX need a setter of a matching kind, since otherwise reading
  // `window.open` might run an action named Open.
  if (auto* getter = FindParameterlessMethod(info, "Get" + Capitalized(name))) return getter;
  if (auto* setter = FindSetter(info, name))
    for (auto& question : {Capitalized(name), "Is" + Capitalized(name)})
      if (auto* getter = FindParameterlessMethod(info, question);
          getter && AreKindsCompatible(*getter->front()->types[0], *setter->front()->types[1]))
        return getter;
  return nullptr;
}

const Field* FindFieldBehind(const ClassInfo& info, const std::string& name) {
  // `volume` finds `_volume`, `mVolume` or `m_Volume`, in this order.
  if (auto* setter = FindSetter(info, name))
    for (auto& behind : {"_" + name, "m" + Capitalized(name), "m_" + Capitalized(name)})
      if (auto* field = info.FindField(behind);
          field && AreKindsCompatible(*field->type, *setter->front()->types[1]))
        return field;
  return nullptr;
}

// Tries the kinds of value in turn: numbered list entries, map entries, the list methods, `At` for
// numbers, then members by name and at last the fields that scripts added.
int Index(lua_State* l) {
  auto& boxed = ToBoxed(l, 1);
  const reflect::Type& type = *boxed.value.type;
  if (type.kind == Kind::List && type.list->at && lua_type(l, 2) == LUA_TNUMBER) {
    // Lua counts from 1. Index 0 or a negative one wraps to a huge number and so fails the range
    // check as well.
    auto place = static_cast<std::size_t>(lua_tointeger(l, 2) - 1);  // a fraction counts as 0: no entry
    void* list = boxed.value.Place();
    if (place >= type.list->size(list)) return lua_pushnil(l), 1;  // so that ipairs ends
    Push(l, type.list->at(list, place));
    return 1;
  }
  ClassInfo* const info = boxed.Info();
  if (!info) {
    if (type.kind == Kind::Map) {
      Push(l, type.map->at(boxed.value.Place(), Get(l, 2)));
      return 1;
    }
    luaL_getmetafield(l, 1, "__metatable");  // has the methods Add and Remove
    lua_pushvalue(l, 2);
    lua_rawget(l, -2);
    return 1;
  }
  void* object = AddressOf(boxed);
  if (lua_type(l, 2) == LUA_TNUMBER) {  // `songs[2]` calls At
    auto* at = info->FindMethod("At");
    if (!at) throw std::runtime_error(info->name + " has no numbered entries");
    return CallBestOverload(l, *at, false);
  }
  ClassCache& cache = CacheOf(l, info);
  lua_rawgeti(l, LUA_REGISTRYINDEX, cache.readers);
  lua_pushvalue(l, 2);
  int found = lua_rawget(l, -2);
  // Cached forms: light userdata is a field, a function is a method to return, a table holds a
  // getter to call, and false means unknown. A field of that name wins over a method, then come
  // getters and hidden fields.
  if (found == LUA_TNIL) {
    std::string name = luaL_checkstring(l, 2);
    if (auto* field = info->FindField(name))
      lua_pushlightuserdata(l, const_cast<Field*>(field));
    else if (auto* methods = info->FindMethod(name))
      PushMethod(l, methods, CallSafely<CallMethod>);
    else if (auto* getter = FindGetter(*info, name)) {
      // The table tells a getter, which is called on reading, from a method, which is handed out.
      lua_createtable(l, 1, 0);
      PushMethod(l, getter, CallSafely<CallMethod>);
      lua_rawseti(l, -2, 1);
    } else if (auto* behind = FindFieldBehind(*info, name)) {
      lua_pushlightuserdata(l, const_cast<Field*>(behind));
    } else {
      ReportUnknownName(*info, name);
      // False and not nil, which a Lua table would not store: the search and its report would then
      // run again on each read.
      lua_pushboolean(l, false);
    }
    found = lua_type(l, -1);
    lua_pushvalue(l, 2);
    lua_pushvalue(l, -2);
    lua_rawset(l, -5);
  }
  if (found == LUA_TLIGHTUSERDATA)
    return PushField(l, boxed.value, object, *static_cast<const Field*>(lua_touserdata(l, -1))), 1;
  if (found == LUA_TFUNCTION) return 1;
  if (found == LUA_TTABLE) {
    lua_rawgeti(l, -1, 1);
    lua_pushvalue(l, 1);
    lua_call(l, 1, 1);
    return 1;
  }
  // Fields that scripts add hang on an object's Id, so plain records have none and throw.
  if (type.kind != Kind::Object && !info->isObject)
    throw std::runtime_error(info->name + " has no field " + luaL_checkstring(l, 2));
  lua_rawgeti(l, LUA_REGISTRYINDEX, extras);
  // `extras` holds a table per object id; without one, the nil just pushed is the answer.
  if (lua_rawgeti(l, -1, static_cast<Object*>(object)->Id()) == LUA_TNIL) return 1;
  lua_pushvalue(l, 2);
  lua_rawget(l, -2);
  return 1;
}

// Writes fields through their setters, if any, so that a label lays out its new text.
void PushWriter(lua_State* l, const ClassInfo& info, const std::string& name) {
  // Unlike reads, which prefer the field, writes prefer the setter. The false at the end sends
  // NewIndex to the script's own fields.
  if (auto* methods = FindSetter(info, name)) return PushMethod(l, methods, CallSafely<CallMethod>);
  if (auto* field = info.FindField(name)) return lua_pushlightuserdata(l, const_cast<Field*>(field));
  if (info.FindMethod(name) || FindGetter(info, name))  // reads would ignore the new value
    throw std::runtime_error(info.name + "." + name + " is the client's and cannot be written");
  ReportUnknownName(info, name);
  lua_pushboolean(l, false);
}

int NewIndex(lua_State* l) {
  auto& boxed = ToBoxed(l, 1);
  const reflect::Type& type = *boxed.value.type;
  if (type.kind == Kind::List) {
    const reflect::ScriptWrites now;
    reflect::SetEntry(boxed.value, static_cast<std::size_t>(luaL_checkinteger(l, 2) - 1), Get(l, 3));
    return 0;
  }
  if (type.kind == Kind::Map) {
    const reflect::ScriptWrites now;
    // As in Lua's tables, assigning nil removes the entry.
    if (lua_isnil(l, 3))
      type.map->remove(boxed.value.Place(), Get(l, 2));
    else
      type.map->set(boxed.value.Place(), Get(l, 2), Get(l, 3));
    return 0;
  }
  ClassInfo* const info = boxed.Info();
  if (!info) throw std::runtime_error(reflect::ScriptName(*type.id) + " has no fields");
  void* object = AddressOf(boxed);
  lua_rawgeti(l, LUA_REGISTRYINDEX, CacheOf(l, info).writers);
  lua_pushvalue(l, 2);
  if (lua_rawget(l, -2) == LUA_TNIL) {
    PushWriter(l, *info, luaL_checkstring(l, 2));
    lua_pushvalue(l, 2);
    lua_pushvalue(l, -2);
    lua_rawset(l, -5);
  }
  if (lua_isfunction(l, -1)) {
    lua_pushvalue(l, 1);
    lua_pushvalue(l, 3);
    lua_call(l, 2, 0);
  } else if (lua_islightuserdata(l, -1)) {
    Assign(*static_cast<const Field*>(lua_touserdata(l, -1)), object, Get(l, 3));
  } else if (type.kind == Kind::Object || info->isObject) {
    lua_rawgeti(l, LUA_REGISTRYINDEX, extras);
    int id = static_cast<Object*>(object)->Id();
    // The first field added to an object makes its table and calls WatchEnd; later ones find the
    // table.
    if (lua_rawgeti(l, -1, id) == LUA_TNIL) {
      WatchEnd(static_cast<Object*>(object));
      lua_pop(l, 1);
      lua_newtable(l);
      lua_pushvalue(l, -1);
      lua_rawseti(l, -3, id);
    }
    lua_pushvalue(l, 2);
    lua_pushvalue(l, 3);
    lua_rawset(l, -3);
  } else {
    throw std::runtime_error(info->name + " has no field " + luaL_checkstring(l, 2));
  }
  return 0;
}

int Length(lua_State* l) {
  const Value& v = ToBoxed(l, 1).value;
  std::size_t size = v.type->list                  ? v.type->list->size(v.Place())
                     : v.type->map                 ? v.type->map->size(v.Place())
                     : v.type->kind == Kind::Bytes ? reflect::ToText(v).size()
                                                   : throw std::runtime_error(v.Text() + " has no length");
  lua_pushinteger(l, static_cast<lua_Integer>(size));
  return 1;
}

const ClassInfo* RecordClass(const Value& v) {  // also for a copied record; null for other values
  if (v.type->kind != Kind::Record && v.type->kind != Kind::Other) return nullptr;
  return ClassInfo::Find(v.type->target ? *v.type->target : *v.type->id);
}

// Compares objects and shared values by identity, copies and COMPARED records by content.
bool AreSame(const Value& a, const Value& b, int depth = 0) {
  constexpr int kDeepest = 100;  // a list may contain itself
  if (depth > kDeepest) throw std::runtime_error("these lists are too deep to compare");
  if (!a.type || !b.type) return a.type == b.type;
  // Compares the kind, too: the first member of a struct has the same address as the struct.
  const bool isOneKind = a.type->kind == b.type->kind;
  // Identity counts if there is something to share: two plain numbers have neither box nor owner
  // and go on to the comparison of values.
  if (isOneKind && (a.box || a.owner) && a.box == b.box && a.owner == b.owner) return true;
  if (const auto* info = RecordClass(a)) {
    if (info != RecordClass(b) || info->isObject) return false;
    // A comparison that the class defines goes before the rules below.
    if (auto* equal = info->FindMethod(reflect::kEqual)) {
      const Value both[] = {a, b};
      return equal->front()->Call(nullptr, both, 2).To<bool>();
    }
    // Shared records that got here are not the same one, and so differ even with equal fields.
    if (a.type->kind == Kind::Record && b.type->kind == Kind::Record) return false;
    bool same = true;
    info->EachField([&](const Field& field) {
      same = same &&
             AreSame(field.type->load(field.In(a.Place())), field.type->load(field.In(b.Place())), depth + 1);
    });
    return same;
  }
  if (a.type != b.type || a.type->target) return false;
  if (a.type->kind == Kind::Float) return a.real == b.real;
  if (a.type->kind == Kind::Text || a.type->kind == Kind::Bytes)
    return reflect::ToText(a) == reflect::ToText(b);
  if (a.owner || b.owner) return false;  // objects, or their lists
  // Boxed values without a rule above count as different; the rest compare by their integer.
  if (a.type->kind != Kind::List) return !a.box && a.integer == b.integer;
  const std::size_t size = a.type->list->size(a.Place());
  bool same = size == b.type->list->size(b.Place());
  for (std::size_t i = 0; same && i < size; ++i)
    same = AreSame(a.type->list->at(a.Place(), i), b.type->list->at(b.Place(), i), depth + 1);
  return same;
}

int Same(lua_State* l) {
  lua_pushboolean(l, AreSame(ToBoxed(l, 1).value, ToBoxed(l, 2).value));
  return 1;
}

int ToText(lua_State* l) {
  const Value& v = ToBoxed(l, 1).value;
  std::string text = v.type->kind == Kind::Bytes ? reflect::ToText(v) : v.Text();
  lua_pushlstring(l, text.data(), text.size());
  return 1;
}

int Pairs(lua_State* l) {  // maps: iterates over a copy of the keys; lists: as ipairs
  const Value v = ToBoxed(l, 1).value;
  lua_newtable(l);
  if (v.type->map) {
    int i = 0;
    for (const Value& key : v.type->map->keys(v.Place())) {
      Push(l, key);
      lua_rawseti(l, -2, ++i);
    }
    lua_pushvalue(l, 1);
    lua_pushinteger(l, 0);
    // Upvalue 1 is the list of keys, 2 the map, 3 the last position. A nil key ends the loop, and
    // values are read from the map as it is at that moment.
    lua_pushcclosure(
        l,
        [](lua_State* l) {
          lua_Integer next = lua_tointeger(l, lua_upvalueindex(3)) + 1;
          lua_pushinteger(l, next);
          lua_replace(l, lua_upvalueindex(3));
          if (lua_rawgeti(l, lua_upvalueindex(1), next) == LUA_TNIL) return 1;
          lua_pushvalue(l, -1);
          lua_gettable(l, lua_upvalueindex(2));
          return 2;
        },
        3);
    return 1;
  }
  lua_getglobal(l, "ipairs");
  lua_pushvalue(l, 1);
  lua_call(l, 1, 3);
  return 3;
}

int CallValue(lua_State* l) {  // calls a callback of the client
  const Value callback = ToBoxed(l, 1).value;
  if (!callback.type->call) throw std::runtime_error(callback.Text() + " cannot be called");
  Arguments arguments(l, 2);
  Push(l, callback.type->call(callback.Place(), arguments.data, arguments.count));
  return 1;
}

template <int operation>
int Calculate(lua_State* l) {  // uses the numbers of distinct enumeration members
  // Pushes both operands anew, enumeration values as integers, so that the arithmetic does not
  // come back here: with a member of value 2, `member + 1` gives a plain 3.
  for (int at : {1, 2}) {
    if (lua_isuserdata(l, at))
      lua_pushinteger(l, reflect::ToInt(Get(l, at)));
    else
      lua_pushvalue(l, at);
  }
  lua_arith(l, operation);
  return 1;
}

int AddToList(lua_State* l) {
  const Value& list = ToBoxed(l, 1).value;
  if (!list.type->list) throw std::runtime_error(list.Text() + " is no list");
  const reflect::ScriptWrites now;
  list.type->list->add(list.Place(), Get(l, 2));
  return 0;
}
int RemoveFromList(lua_State* l) {
  const Value& list = ToBoxed(l, 1).value;
  if (!list.type->list) throw std::runtime_error(list.Text() + " is no list");
  const reflect::ScriptWrites now;
  // Lists that can search take the item itself; others take its position, so `Remove(1)` drops the
  // first entry.
  if (list.type->list->removeItem) return list.type->list->removeItem(list.Place(), Get(l, 2)), 0;
  list.type->list->remove(list.Place(), static_cast<std::size_t>(luaL_checkinteger(l, 2) - 1));
  return 0;
}

// Classes

const ClassInfo& ToClass(lua_State* l, int at) {
  const int top = lua_gettop(l);
  // Scripts can write the field `class`, but cannot create light userdata.
  const bool isClass = lua_istable(l, at) && lua_getfield(l, at, "class") == LUA_TLIGHTUSERDATA;
  auto* info = isClass ? static_cast<const ClassInfo*>(lua_touserdata(l, -1)) : nullptr;
  lua_settop(l, top);
  if (!info) throw std::runtime_error("a class is wanted here");
  return *info;
}

int ClassIndex(lua_State* l) {
  auto& info = ToClass(l, 1);
  std::string name = luaL_checkstring(l, 2);
  // Asked anew at each read and not cached, so a script sees the current instance.
  if ((name == "Instance" || name == "Ins") && info.instance)
    return Push(l, reflect::FromObject(info.instance())), 1;
  if (auto* field = info.FindField(name); field && field->shared) return PushField(l, {}, nullptr, *field), 1;
  if (auto* methods = info.FindMethod(name)) return PushMethod(l, methods, CallSafely<CallClassMethod>), 1;
  ReportUnknownName(info, name);
  return lua_pushnil(l), 1;
}

bool IsLifeStep(const Method& method) {
  return *method.owner == typeid(Component) && LifeStepNamed(method.name);
}

int ClassNewIndex(lua_State* l) {  // writes a static field, or replaces a method
  auto& info = ToClass(l, 1);
  std::string name = luaL_checkstring(l, 2);
  if (auto* field = info.FindField(name); field && field->shared) {
    Assign(*field, nullptr, Get(l, 3));
    return 0;
  }
  if (!lua_isnil(l, 3)) luaL_checktype(l, 3, LUA_TFUNCTION);
  auto* methods = info.FindMethod(name);
  if (!methods) throw std::runtime_error(info.name + " has no method " + name);
  const Method& first = *methods->front();
  // A static call has no object whose class could select a replacement, so a static method is
  // replaced just at the class that owns it.
  if (first.isStatic && *first.owner != *info.id)
    throw std::runtime_error(info.name + " has no method " + name + " of its own");
  // Life steps are let through, as they take the way of Component::ReplaceStep below.
  if (first.fixed && !IsLifeStep(first))
    throw std::runtime_error(info.name + "." + name + " cannot be replaced");
  lua_settop(l, 3);
  lua_pushlightuserdata(l, const_cast<ClassInfo*>(&info));
  // ReplaceMethod wants the class below the function: from index 2 on, the stack now holds name,
  // class and function.
  lua_insert(l, 3);
  ReplaceMethod(l, first.name, false);
  // What runs now may be an older script function after nil was assigned, or nothing at all.
  const auto function = reflect::ToFunction(Get(l, -1));
  if (IsLifeStep(first)) return Component::ReplaceStep(info, *LifeStepNamed(name), function), 0;
  for (Method* method : *methods) {
    if (*method->owner != *first.owner) continue;  // overload of a base class
    auto& current = replacements[method];
    // Keeps at most one entry per class: the old one goes before the new one is added. An empty
    // list clears `replaced`.
    std::erase_if(current, [&](auto& old) { return old.of == &info; });
    if (function) current.push_back({&info, function});
    method->replaced = !current.empty();
  }
  return 0;
}

// Creates an instance. That of a class derived from a record is a shared record, too.
Value Create(const ClassInfo& info) {
  Value created = info.create ? info.create() : Value();
  if (!created.type || created.type->kind != Kind::Object) return created;
  Object* object = reflect::ToObject(created);
  const ClassInfo* root = &info;
  while (root->base) root = root->base;
  // Enters the id with an empty shared_ptr: made by scripts, but not yet held by the client.
  // SharedPointerTo fills it in later, and EndObject asks for the entry.
  if (!root->isObject || *root->id == typeid(Object)) return madeByScripts[object->Id()], created;
  // Values point to their type, and an unordered_map keeps its elements in place when it grows.
  static std::unordered_map<const ClassInfo*, reflect::Type> types;
  auto& type = types[&info] = reflect::TypeOf<std::shared_ptr<Object>>::type;
  type.target = info.id;
  return reflect::FromBox(&type, std::shared_ptr<Object>(object));
}

// X(1, 2) calls the constructor, or else fills the fields in order; X{ id = 1 } fills them by name.
int ClassCreate(lua_State* l) {
  auto& info = ToClass(l, 1);
  if (info.Is(ClassInfo::Find(typeid(Component))))
    throw std::runtime_error(info.name + " needs a node: use AddComponent");
  // X() and X{...} fill fields if the class can be created without arguments; otherwise they go to
  // a constructor, if there is one.
  const bool byFields = lua_gettop(l) == 1 || (lua_gettop(l) == 2 && lua_istable(l, 2));
  if (auto constructors = info.methods.find(reflect::kConstructor);
      constructors != info.methods.end() && !(byFields && info.create))
    return Invoke(l, constructors->second, nullptr, 2, false);
  Value created = Create(info);
  if (created.IsNone()) {
    if (*info.id == typeid(Vector2))
      created = Value(Vector2(0));
    else if (*info.id == typeid(Vector3))
      created = Value(Vector3(0));
    else if (*info.id == typeid(Color))
      created = Value(Color());
    else if (*info.id == typeid(Rect))
      created = Value(Rect());
    else
      throw std::runtime_error(info.name + " cannot be created");
  }
  Push(l, created);
  void* object = AddressOf(ToBoxed(l, -1));
  // Leaves out the class and the new value: X(1, 2) has 4 on the stack, so 2.
  int count = lua_gettop(l) - 2;
  if (count == 1 && lua_istable(l, 2)) {
    for (lua_pushnil(l); lua_next(l, 2); lua_pop(l, 1)) {
      lua_pushvalue(l, -2);
      lua_pushvalue(l, -2);
      // Runs through NewIndex, so setters apply; index -5 is the new value, below key, value and
      // their copies. The positional form below writes the fields directly.
      lua_settable(l, -5);
    }
    return 1;
  }
  for (int i = 0; i < count; ++i) {
    if (static_cast<std::size_t>(i) >= info.fields.size())
      throw std::runtime_error(info.name + " has fewer fields");
    Assign(*info.fields[static_cast<std::size_t>(i)], object, Get(l, 2 + i));
  }
  return 1;
}

int EndObject(lua_State* l) {  // `destroy(object)` in scripts
  const Value value = Get(l, 1);
  if (value.IsNone()) return 0;
  const bool isRecord = value.type->kind == Kind::Record;
  const auto* info = isRecord ? ToBoxed(l, 1).Info() : nullptr;
  Object* object = isRecord && !(info && info->isObject) ? nullptr : reflect::ToObject(value);
  const auto made = madeByScripts.extract(object ? object->Id() : 0);
  if (!made && isRecord) throw std::runtime_error("a record ends with its last holder");
  // Nodes and components may be destroyed although the client made them.
  if (!made && !value.Is<Node*>() && !value.Is<Component*>())
    throw std::runtime_error(value.Text() + " is the client's and cannot be destroyed");
  // Without a shared_ptr the object ends at once. Otherwise `made` gives up the script's share on
  // return, and the object lives until the client's last one goes.
  if (!made || !made.mapped()) return DestroyNow(object), 0;
  ToBoxed(l, 1).value = reflect::FromObject(object);  // the client's last shared_ptr destroys it
  return 0;
}

// Runs a replaced routine up to its first `wait`. Returns a routine, as the client's method does.
int CallScriptedRoutine(lua_State* l) {
  lua_pushvalue(l, lua_upvalueindex(1));
  lua_insert(l, 1);
  CallSteps(l, lua_gettop(l) - 1);
  const Value steps(Get(l, -1).To<Routine>());
  const auto& methods = *static_cast<const std::vector<Method*>*>(lua_touserdata(l, lua_upvalueindex(2)));
  if (auto* replacing = FindRunningReplacement(methods)) replacing->previous = steps;
  Push(l, steps);
  return 1;
}

int Body(lua_State* l) {  // body(Class, "Method"): the replaced function, perhaps of a base class
  const char* name = luaL_checkstring(l, 2);
  if (PushBodyInScriptClass(l, name)) return 1;
  auto& info = ToClass(l, 1);
  auto* methods = info.FindMethod(name);
  if (!methods) throw std::runtime_error(info.name + " has no method " + name);
  const Method& method = *methods->front();
  const auto* running = FindRunningReplacement(*methods);
  // Climbs from the given class to the one that owns the method and takes the nearest replacement;
  // a life step is looked up in the given class alone.
  for (auto* of = &info; of; of = IsLifeStep(method) || *of->id == *method.owner ? nullptr : of->base) {
    lua_pushlightuserdata(l, const_cast<ClassInfo*>(of));
    // In the given class, this is the function before the caller, so that nested replacements each
    // reach the next older one. Further up, the latest counts.
    const bool isFound = of == &info ? PushOlder(l, method.name, running ? running->function : nullptr)
                                     : PushLast(l, method.name);
    if (!isFound) continue;
    if (method.types[0] == &reflect::TypeOf<Routine>::type) {
      lua_pushlightuserdata(l, const_cast<std::vector<Method*>*>(methods));
      lua_pushcclosure(l, CallSafely<CallScriptedRoutine>, 2);
    }
    return 1;
  }
  return PushMethod(l, methods, CallSafely<CallBody>), 1;
}

// `Gender(1)` in scripts: a typed value, which selects the overload.
int CreateEnumValue(lua_State* l) {
  auto& enumeration = *static_cast<const std::type_info*>(lua_touserdata(l, lua_upvalueindex(1)));
  // Argument 1 is the enumeration's table, as __call passes the called value first.
  return PushTypedEnumValue(l, enumeration, reflect::ToInt(Get(l, 2))), 1;
}

// Sets a global by its path, as in "Qm.UIManager", and creates missing tables on the way.
void SetByPath(const std::string& path) {  // pops the value from the stack
  lua_pushglobaltable(L);
  auto parts = Split(path, '.');
  for (std::size_t i = 0; i + 1 < parts.size(); ++i) {
    std::string part(parts[i]);
    lua_pushstring(L, part.c_str());
    // For `Qm.UIManager`, finds or makes the global table Qm; a value that is no table is
    // replaced.
    if (lua_rawget(L, -2) != LUA_TTABLE) {
      lua_pop(L, 1);
      lua_newtable(L);
      lua_pushstring(L, part.c_str());
      lua_pushvalue(L, -2);
      lua_rawset(L, -4);
    }
    lua_remove(L, -2);
  }
  lua_pushstring(L, std::string(parts.back()).c_str());  // raw: classes may nest
  lua_pushvalue(L, -3);
  lua_rawset(L, -3);
  lua_pop(L, 2);
}

void SetFunctions(std::initializer_list<std::pair<const char*, lua_CFunction>> functions) {
  for (auto& [name, function] : functions) {
    lua_pushcfunction(L, function);
    lua_setfield(L, -2, name);
  }
}

void DefineClasses() {
  lua_newtable(L);
  SetFunctions({{"__index", CallSafely<ClassIndex>},
                {"__newindex", CallSafely<ClassNewIndex>},
                {"__call", CallSafely<ClassCreate>}});
  auto classes = ClassInfo::All();
  // Defines outer classes first.
  std::sort(classes.begin(), classes.end(), [](auto* a, auto* b) { return a->name < b->name; });
  for (auto* info : classes) {
    if (info->name.find('(') != std::string::npos) continue;  // in an anonymous namespace
    lua_newtable(L);
    lua_pushlightuserdata(L, info);
    lua_setfield(L, -2, "class");
    // One metatable serves the class tables, since the functions find their class in the field
    // `class`.
    lua_pushvalue(L, -2);
    lua_setmetatable(L, -2);
    SetByPath(info->name);
  }
  lua_pop(L, 1);
  for (auto* names : reflect::AllEnums()) {
    lua_newtable(L);
    for (auto& member : names->members) {
      PushEnumValue(L, *names->id, member.value);
      lua_setfield(L, -2, member.name.c_str());
    }
    // Each enumeration has its own metatable, as the closure carries its type.
    lua_newtable(L);
    lua_pushlightuserdata(L, const_cast<std::type_info*>(names->id));
    lua_pushcclosure(L, CallSafely<CreateEnumValue>, 1);
    lua_setfield(L, -2, "__call");
    lua_setmetatable(L, -2);
    SetByPath(names->name);
  }
}

}  // namespace

void DefineMembers() {
  luaL_newmetatable(L, kValue);
  SetFunctions({{"__index", CallSafely<Index>},
                {"__newindex", CallSafely<NewIndex>},
                {"__len", CallSafely<Length>},
                {"__eq", CallSafely<Same>},
                {"__tostring", CallSafely<ToText>},
                {"__pairs", CallSafely<Pairs>},
                {"__call", CallSafely<CallValue>},
                {"__add", CallSafely<Calculate<LUA_OPADD>>},
                {"__sub", CallSafely<Calculate<LUA_OPSUB>>},
                {"__gc", [](lua_State* l) {
                   auto* boxed = static_cast<Boxed*>(luaL_testudata(l, 1, kValue));
                   if (!boxed) return 0;
                   lua_pushnil(l);  // later uses, by finalizers, now throw
                   lua_setmetatable(l, 1);
                   // Lua frees just the memory, so the Value inside is destroyed here.
                   boxed->~Boxed();
                   return 0;
                 }}});
  // Does two jobs: scripts get it in place of the real metatable, and Index looks up Add and
  // Remove in it.
  lua_newtable(L);  // returned by getmetatable
  SetFunctions({{"Add", CallSafely<AddToList>}, {"Remove", CallSafely<RemoveFromList>}});
  lua_setfield(L, -2, "__metatable");
  lua_pop(L, 1);

  DefineReplacing();
  lua_register(L, "body", CallSafely<Body>);
  lua_register(L, "destroy", CallSafely<EndObject>);
  DefineClasses();
  reflect::ShareOfMade = SharedPointerTo;
}

void ForgetMembers() {
  caches.clear();
  // Takes the entries out first, since their deleters end objects, which may lead back to this
  // map.
  std::exchange(madeByScripts, {}).clear();
}

}  // namespace lua
