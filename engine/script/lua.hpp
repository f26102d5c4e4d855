#pragma once
// What the sources of this folder share: they are the only ones that know Lua.
#ifdef LUA_HAS_CPP_NAMES
#include <lauxlib.h>
#include <lualib.h>
#else
#include <lua.hpp>
#endif
#include <stdexcept>
#include <thread>

#include "engine/base/reflect.hpp"
#include "engine/objects/world.hpp"

namespace lua {

inline lua_State* L = nullptr;
inline int generation = 0;  // grows with each environment: what is kept of an old one is dead
inline int objects = 0;     // one value for each living object, so that scripts can compare and index by them
inline int members = 0;     // likewise for each member of a distinct enumeration
inline int extras = 0;      // what scripts keep with an object
inline std::function<void(const std::string& className, const std::string& name)> tellOwnName;

struct Replacement {
  const reflect::ClassInfo* of;  // the method's own class, or one that inherits it
  std::shared_ptr<ScriptFunction> function;
};
inline std::unordered_map<const reflect::Method*, std::vector<Replacement>> replacements;

// Scripts run where they were started. What other threads want of them waits for the next frame.
inline std::thread::id home;
inline bool IsHome() { return std::this_thread::get_id() == home; }

struct ScriptError : std::runtime_error {
  using runtime_error::runtime_error;
};

class Reference {  // keeps a thing of the scripts alive
 public:
  Reference(lua_State* l, int at) : born(generation) {
    lua_pushvalue(l, at);
    key = luaL_ref(l, LUA_REGISTRYINDEX);
  }
  Reference(const Reference&) = delete;
  ~Reference() {
    auto release = [born = born, key = key] {
      if (born == generation && L) luaL_unref(L, LUA_REGISTRYINDEX, key);
    };
    if (IsHome())
      release();
    else
      World::Post(release);
  }
  bool IsAlive() const { return born == generation && L; }
  lua_State* Home() const {
    if (!IsAlive()) throw ScriptError("the scripts that this belonged to have ended");
    return L;
  }
  void PushTo(lua_State* l) const {
    Home();
    lua_rawgeti(l, LUA_REGISTRYINDEX, key);
  }

 private:
  int key, born;
};

// Leaves the stack as it was, whatever happens.
struct StackGuard {
  explicit StackGuard(lua_State* l) : l(l), top(lua_gettop(l)) {}
  ~StackGuard() { lua_settop(l, top); }
  lua_State* l;
  int top;
};

// A replacement while it runs, and the steps of its routines.
struct Replacing : reflect::ReplacedCall {
  explicit Replacing(const ReplacedCall& call) : ReplacedCall(call) { latest = this; }
  Replacing(const Replacing&) = delete;
  ~Replacing() { latest = outer; }
  Replacing* const outer = latest;
  static inline Replacing* latest = nullptr;
};
Replacing* ReplacingOneOf(const std::vector<reflect::Method*>& forms);  // none outside of replacements
// By replaced method, a bit for each argument that has been none. The body takes none there, also when a
// callback calls it after the replacement has returned.
inline std::unordered_map<const reflect::Method*, std::uint32_t> nonesGiven;

void Call(lua_State* l, int arguments, int results);  // throws as Throw does
// Throws the error on the stack: an exception of the client that no script has caught arrives as itself, all
// else as a ScriptError.
[[noreturn]] void Throw(lua_State* l);

class LuaFunction : public ScriptFunction, public std::enable_shared_from_this<LuaFunction> {
 public:
  LuaFunction(lua_State* l, int at) : reference(l, at), address(lua_topointer(l, at)) {}
  ~LuaFunction() override;
  Value Call(const Value* arguments, std::size_t count) override;
  Reference reference;

 private:
  const void* address;
};

// Values
void Push(lua_State* l, const Value& v);
Value Get(lua_State* l, int at);
// `table[key]` and `table[key] = value`, taken off the stack. A metamethod's error would else end the
// program.
void ReadEntry(lua_State* l);
void WriteEntry(lua_State* l);
bool IsAlive(const ScriptTable& table);
void ForgetFunctions();
void PushMember(lua_State* l, const std::type_info& enumeration, std::int64_t value);
// The same, but never as a mere number.
void PushTypedMember(lua_State* l, const std::type_info& enumeration, std::int64_t value);

constexpr const char* kValue = "client value";

struct Boxed {  // what a script holds of the client
  explicit Boxed(const Value& value);
  reflect::ClassInfo* Info();  // none for a list, say
  Value value;

 private:
  const std::type_info* type = nullptr;  // of the object; another one while its base is constructed
  reflect::ClassInfo* info;
};

inline Boxed& ToBoxed(lua_State* l, int at) { return *static_cast<Boxed*>(luaL_checkudata(l, at, kValue)); }

inline std::function<void()> tellError;

inline int calling = 0;             // how many calls from scripts are under way
constexpr int kDeepestCalls = 100;  // Lua's own limit does not count through routines that start routines

void PushError(lua_State* l, std::exception& error);  // with the place in the script

// No exception of the client crosses the frames of Lua: it becomes an error of the script.
template <int (*function)(lua_State*)>
int Safe(lua_State* l) {
  try {
    struct Counted {
      Counted() { ++calling; }
      ~Counted() { --calling; }
    } counted;
    if (!L) throw ScriptError("the scripts have ended");  // a finalizer's last call
    if (calling > kDeepestCalls) throw ScriptError("the calls nest too deep");
    return function(l);
  } catch (std::exception& error) {
    PushError(l, error);
  }
  return lua_error(l);
}

// The classes of the client and what scripts do with its values; `body` and `destroy`.
void DefineMembers();
void ForgetMembers();

}  // namespace lua
