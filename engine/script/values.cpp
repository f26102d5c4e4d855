// Converts values between the client and Lua.
#include "engine/script/lua.hpp"

using reflect::ClassInfo;
using reflect::Kind;
using reflect::Method;

namespace lua {

namespace {

// By address, so that callbacks of the same Lua function are equal. Never freed: static objects may hold
// functions until the program ends.
auto& knownFunctions = *new std::unordered_map<const void*, std::weak_ptr<ScriptFunction>>;

// Lets the client work on the script's own table, not on a copy. Get and Set respect metatables,
// while Size and Keys look at the raw table.
class LuaTable : public ScriptTable {
 public:
  LuaTable(lua_State* l, int at) : reference(l, at) {}
  Value Get(const Value& key) const override {
    StackGuard guard(reference.State());
    reference.PushTo(L);
    Push(L, key);
    ReadEntry(L);
    return lua::Get(L, -1);
  }
  void Set(const Value& key, const Value& value) override {
    StackGuard guard(reference.State());
    reference.PushTo(L);
    Push(L, key);
    Push(L, value);
    WriteEntry(L);
  }
  std::size_t Size() const override {
    StackGuard guard(reference.State());
    reference.PushTo(L);
    // The length in Lua's sense, not the number of entries: { a = 1 } gives 0.
    return lua_rawlen(L, -1);
  }
  std::vector<Value> Keys() const override {
    StackGuard guard(reference.State());
    reference.PushTo(L);
    std::vector<Value> keys;
    // The key lies below the value and must stay for lua_next, so only the value is popped. Get
    // checks the type before it reads, so a number key is not turned into a string in place.
    for (lua_pushnil(L); lua_next(L, -2); lua_pop(L, 1)) keys.push_back(lua::Get(L, -2));
    return keys;
  }
  Reference reference;
};

// The last exception that became a script error, and its text.
struct {
  // A Lua error carries this text through the scripts. Throw compares it with what comes out and,
  // if it is unchanged, rethrows the original exception with its type; otherwise the script gets a
  // plain ScriptError.
  std::string text;
  std::exception_ptr exception;
} passing;

std::string CallerPosition(lua_State* l) {
  lua_Debug caller;
  // Level 0 is the running C function itself. The result is empty if no function with a known line
  // is on the stack.
  for (int level = 1; lua_getstack(l, level, &caller); ++level)
    if (lua_getinfo(l, "Sl", &caller); caller.currentline > 0)  // skips C functions
      return Format("{0}:{1}: ", caller.short_src, caller.currentline);
  return "";
}

void PushBoxed(lua_State* l, const Value& v) {
  new (lua_newuserdatauv(l, sizeof(Boxed), 0)) Boxed(v);
  // Get recognises boxed values by this metatable and throws for any other full userdata.
  luaL_setmetatable(l, kValue);
}

// Pushes the same value each time for an object, whether it comes as pointer (as `self`) or shared_ptr.
void PushObject(lua_State* l, const Value& v, Handle handle) {
  lua_rawgeti(l, LUA_REGISTRYINDEX, objects);
  if (lua_rawgeti(l, -1, handle.id) == LUA_TNIL) {
    lua_pop(l, 1);
    PushBoxed(l, v);
    lua_pushvalue(l, -1);
    lua_rawseti(l, -3, handle.id);
  } else if (v.type->kind == Kind::Record) {
    // The object may have been boxed from a pointer before. Now its one userdata takes over the
    // Record's box as well.
    static_cast<Boxed*>(lua_touserdata(l, -1))->value = v;
  }
  lua_remove(l, -2);
}

}  // namespace

Boxed::Boxed(const Value& v)
    : value(v),
      info(v.type->kind == Kind::Record  ? ClassInfo::Find(*v.type->target)
           : v.type->kind == Kind::Other ? ClassInfo::Find(*v.type->id)
                                         : nullptr) {
  // The declared type gave a first `info`; this replaces it by the class of the actual object, if
  // there is one.
  Info();
}

// Returns the innermost running replacement of `forms`.
RunningReplacement* FindRunningReplacement(const std::vector<Method*>& forms) {
  for (auto* each = RunningReplacement::latest; each; each = each->outer)
    if (std::ranges::find(forms, each->method) != forms.end()) return each;
  return nullptr;
}

// Looks the class up again if the object's dynamic type differs from the one last seen. That can
// happen: while a constructor runs, typeid names the class under construction, not the final one.
// For an ended object the last known class remains.
ClassInfo* Boxed::Info() {
  Object* object = value.type->kind == Kind::Object ? Handle::Find(value.owner)
                   : info && info->isObject         ? static_cast<Object*>(value.box.get())
                                                    : nullptr;
  if (object && &typeid(*object) != type) {
    info = &ClassInfo::Of(object);
    type = &typeid(*object);
  }
  return info;
}

// Values of a distinct enumeration keep their type on the way back to the client, which lets
// RunThread tell a Moment from a number of seconds. Others become plain integers.
void PushEnumValue(lua_State* l, const std::type_info& enumeration, std::int64_t value) {
  if (!reflect::IsDistinctEnum(enumeration)) return lua_pushinteger(l, value);
  PushTypedEnumValue(l, enumeration, value);
}

void PushTypedEnumValue(lua_State* l, const std::type_info& enumeration, std::int64_t value) {
  static std::map<const std::type_info*, reflect::Type> types;
  // A std::map keeps its entries in place as it grows, so the address given to FromInt stays
  // valid.
  auto& type = types[&enumeration] = {.kind = Kind::Int, .id = &enumeration, .isEnum = true};
  const std::string key = Format("{0} {1}", enumeration.name(), value);
  lua_rawgeti(l, LUA_REGISTRYINDEX, members);
  // One userdata per enumeration and number, kept for as long as the state lives. Lua compares
  // table keys by identity, so a fresh box each time would not find an entry stored under an equal
  // value.
  if (lua_getfield(l, -1, key.c_str()) == LUA_TNIL) {
    lua_pop(l, 1);
    PushBoxed(l, reflect::FromInt(&type, value));
    lua_pushvalue(l, -1);
    lua_setfield(l, -3, key.c_str());
  }
  lua_remove(l, -2);
}

bool IsAlive(const ScriptTable& table) { return static_cast<const LuaTable&>(table).reference.IsAlive(); }

// Must run inside a catch block, as std::current_exception gives nothing elsewhere. The position
// is added only if the text does not begin with it already, so an error that passes the same place
// twice names it once.
void PushError(lua_State* l, std::exception& error) {
  std::string text = error.what();
  if (const std::string place = CallerPosition(l); !text.starts_with(place)) {
    text = place + text;
    reflect::SetText(error, text);
  }
  // If the exception did not take the new text, it is not kept, and Throw builds a ScriptError
  // that has the position.
  passing = {text, text == error.what() ? std::current_exception() : nullptr};
  lua_pushlstring(l, text.data(), text.size());
}

// Expects the error value on top of `l`. `passing` is emptied in any case, so that a later error
// with the same text cannot bring back an old exception.
void Throw(lua_State* l) {
  if (tellError) tellError();
  const char* text = lua_tostring(l, -1);
  if (auto last = std::exchange(passing, {}); last.exception && text && text == last.text)
    std::rethrow_exception(last.exception);
  throw ScriptError(text ? text : "a script threw something that is no text");
}

void Call(lua_State* l, int arguments, int results) {
  const reflect::ScriptRun now;
  if (lua_pcall(l, arguments, results, 0) != LUA_OK) Throw(l);
}

// Expects the table and, above it, the key, and leaves the value on top. The raw path keeps the
// table below the value, the other consumes it, so callers need a StackGuard to restore the
// height.
void ReadEntry(lua_State* l) {
  if (!lua_getmetatable(l, -2)) return static_cast<void>(lua_rawget(l, -2));
  lua_pop(l, 1);
  // A metamethod can raise an error, so the access happens in a C function that Call runs
  // protected.
  lua_pushcclosure(l, [](lua_State* l) { return lua_gettable(l, 1), 1; }, 0);
  lua_insert(l, -3);
  Call(l, 2, 1);
}

// Consumes table, key and value. It is protected even without a metatable, because a nil key, for
// example, is an error.
void WriteEntry(lua_State* l) {
  lua_pushcclosure(l, [](lua_State* l) { return lua_settable(l, 1), 0; }, 0);
  lua_insert(l, -4);
  Call(l, 3, 0);
}

LuaFunction::~LuaFunction() {
  // Copies the address, as the object is gone when a posted `forget` runs. By then a new
  // LuaFunction may be entered for the same address; `expired` spares it.
  auto forget = [address = address] {
    if (auto known = knownFunctions.find(address); known != knownFunctions.end() && known->second.expired())
      knownFunctions.erase(known);
  };
  if (IsScriptThread())
    forget();
  else
    World::Post(forget);
}

Value LuaFunction::Call(const Value* arguments, std::size_t count) {
  if (!IsScriptThread()) {
    // On another thread the call is only queued, and the caller gets none at once. The copied
    // arguments and shared_from_this keep all that it needs alive until it runs.
    World::Post([self = shared_from_this(), list = std::vector<Value>(arguments, arguments + count)] {
      self->Call(list.data(), list.size());
    });
    return {};
  }
  if (!L) throw ScriptError("the scripts have ended");
  StackGuard guard(L);
  luaL_checkstack(L, static_cast<int>(count) + 8, nullptr);
  reference.PushTo(L);
  for (std::size_t i = 0; i < count; ++i) Push(L, arguments[i]);
  lua::Call(L, static_cast<int>(count), 1);
  return Get(L, -1);
}
// Pushes exactly one value. Tables and functions from scripts come back as the originals, an ended
// object becomes nil, and what has no Lua form, including an empty function, is boxed.
void Push(lua_State* l, const Value& v) {
  if (!v.type) return lua_pushnil(l);
  switch (v.type->kind) {
    case Kind::None:
      return lua_pushnil(l);
    case Kind::Bool:
      return lua_pushboolean(l, v.integer != 0);
    case Kind::Int:
      return v.type->isEnum ? PushEnumValue(l, *v.type->id, v.integer) : lua_pushinteger(l, v.integer);
    case Kind::Float:
      return lua_pushnumber(l, v.real);
    case Kind::Text: {
      auto& text = reflect::ToText(v);
      lua_pushlstring(l, text.data(), text.size());
      return;
    }
    case Kind::Object:
      return Handle::Find(v.owner) ? PushObject(l, v, v.owner) : lua_pushnil(l);
    case Kind::Record:
      if (auto* info = ClassInfo::Find(*v.type->target); info && info->isObject)
        return PushObject(l, v, static_cast<Object*>(v.box.get())->handle);
      break;
    case Kind::Table:
      if (reflect::ToTable(v)) return static_cast<LuaTable*>(reflect::ToTable(v))->reference.PushTo(l);
      break;
    case Kind::Function:
      if (auto function = reflect::ToFunction(v))
        return static_cast<LuaFunction&>(*function).reference.PushTo(l);
      break;
    default:
      break;
  }
  PushBoxed(l, v);
}

Value Get(lua_State* l, int at) {
  switch (lua_type(l, at)) {
    case LUA_TBOOLEAN:
      return Value(lua_toboolean(l, at) != 0);
    case LUA_TNUMBER:
      // Keeps Lua's two kinds of number apart: 3 becomes an integer, 3.0 a real number.
      if (lua_isinteger(l, at)) return Value(static_cast<std::int64_t>(lua_tointeger(l, at)));
      return Value(static_cast<double>(lua_tonumber(l, at)));
    case LUA_TSTRING: {
      std::size_t size;
      const char* text = lua_tolstring(l, at, &size);
      return Value(std::string(text, size));
    }
    case LUA_TUSERDATA:  // not luaL_checkudata: its error might not be caught
      if (auto* boxed = static_cast<Boxed*>(luaL_testudata(l, at, kValue))) return boxed->value;
      throw ScriptError("a value of Lua's own, such as a file, is nothing to the client");
    case LUA_TTABLE:
      return reflect::FromScript(std::shared_ptr<ScriptTable>(std::make_shared<LuaTable>(l, at)));
    case LUA_TFUNCTION: {
      // An address stands for a function only while a LuaFunction refers to it. After that Lua may
      // reuse it, so an expired entry is replaced.
      auto& known = knownFunctions[lua_topointer(l, at)];
      auto function = known.lock();
      if (!function) known = function = std::make_shared<LuaFunction>(l, at);
      return reflect::FromScript(function);
    }
    default:
      return {};
  }
}

// Stop calls this after closing the state. A function of the next state could lie at an old
// address and would otherwise be taken for one that the client still holds.
void ForgetFunctions() { knownFunctions.clear(); }

}  // namespace lua
