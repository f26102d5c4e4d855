#pragma once
// Shared by the sources of this folder, the only ones that use Lua.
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
inline int generation = 0;  // counts environments: references to old ones are dead
inline int objects = 0;     // weak table: one Lua value per object, so that scripts can compare objects
inline int members = 0;     // table: one value for each enumeration member that scripts use with its type
inline int extras = 0;      // table: fields that scripts add to objects
inline std::function<void(const std::string& className, const std::string& name)> tellOwnName;

struct Replacement {
  const reflect::ClassInfo* of;  // the method's class, or a derived one
  std::shared_ptr<ScriptFunction> function;
};
inline std::unordered_map<const reflect::Method*, std::vector<Replacement>> replacements;

// The scripts' thread. Other threads post their calls of script functions to the next frame.
inline std::thread::id home;
inline bool IsScriptThread() { return std::this_thread::get_id() == home; }

struct ScriptError : std::runtime_error {
  using runtime_error::runtime_error;
};

class Reference {  // keeps a Lua value alive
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
    if (IsScriptThread())
      release();
    else
      World::Post(release);
  }
  bool IsAlive() const { return born == generation && L; }
  lua_State* State() const {
    if (!IsAlive()) throw ScriptError("the scripts that this belonged to have ended");
    return L;
  }
  void PushTo(lua_State* l) const {
    State();
    lua_rawgeti(l, LUA_REGISTRYINDEX, key);
  }

 private:
  int key, born;
};

// Restores the size of the Lua stack.
struct StackGuard {
  explicit StackGuard(lua_State* l) : l(l), top(lua_gettop(l)) {}
  ~StackGuard() { lua_settop(l, top); }
  lua_State* l;
  int top;
};

struct ScriptedCall : reflect::ReplacedCall {
  const void* function;  // address of the replacement
};
// A running replacement, or a step of its routines.
struct RunningReplacement : ScriptedCall {
  explicit RunningReplacement(const ScriptedCall& call) : ScriptedCall(call) { latest = this; }
  RunningReplacement(const RunningReplacement&) = delete;
  ~RunningReplacement() { latest = outer; }
  RunningReplacement* const outer = latest;
  Value previous;  // the routine that `body` returned last
  static inline RunningReplacement* latest = nullptr;
};
RunningReplacement* FindRunningReplacement(
    const std::vector<reflect::Method*>& forms);  // null outside of their replacements
// By replaced method, a bit for each argument that was ever nil. The body accepts nil there, even when called
// after the replacement has returned.
inline std::unordered_map<const reflect::Method*, std::uint32_t> nonesGiven;

void Call(lua_State* l, int arguments, int results);  // throws as Throw does
// Throws the error on the stack: the client's exception if no script caught it, else a ScriptError.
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

// Conversion of values
void Push(lua_State* l, const Value& v);
Value Get(lua_State* l, int at);
// `table[key]` and `table[key] = value`, from the stack. Protected, or a metamethod's error would abort.
void ReadEntry(lua_State* l);
void WriteEntry(lua_State* l);
bool IsAlive(const ScriptTable& table);
void ForgetFunctions();
void PushEnumValue(lua_State* l, const std::type_info& enumeration, std::int64_t value);
// Unlike PushEnumValue, never pushes a plain number.
void PushTypedEnumValue(lua_State* l, const std::type_info& enumeration, std::int64_t value);

constexpr const char* kValue = "client value";

struct Boxed {  // userdata that holds a Value
  explicit Boxed(const Value& value);
  reflect::ClassInfo* Info();  // null for a list, or another value without a class
  Value value;

 private:
  const std::type_info* type = nullptr;  // class of the object; changes during construction
  reflect::ClassInfo* info;
};

inline Boxed& ToBoxed(lua_State* l, int at) { return *static_cast<Boxed*>(luaL_checkudata(l, at, kValue)); }

inline std::function<void()> tellError;

inline int calling = 0;             // depth of calls from scripts
constexpr int kDeepestCalls = 100;  // Lua's own limit misses nested routines

void PushError(lua_State* l, std::exception& error);  // prefixed with file and line

// Turns exceptions into script errors, since they must not pass through Lua's frames.
template <int (*function)(lua_State*)>
int CallSafely(lua_State* l) {
  try {
    struct Counted {
      Counted() { ++calling; }
      ~Counted() { --calling; }
    } counted;
    if (!L) throw ScriptError("the scripts have ended");  // called from a finalizer
    if (calling > kDeepestCalls) throw ScriptError("the calls nest too deep");
    return function(l);
  } catch (std::exception& error) {
    PushError(l, error);
  }
  return lua_error(l);
}

// Like lua_call with one result, for a function that may `wait`: then the result is its rest, a routine.
void CallSteps(lua_State* l, int arguments);

// Wraps the function on top of the stack, so that `body` finds it also after it has ended with a tail call.
void KeepOnStack(lua_State* l);

// Methods that scripts replace. A class is a table made by `class`, or the address of the client's.
void DefineReplacing();
// Pops a class and a method's new function, or nil to end the last one. Pushes the one that now runs, or nil.
// `isFirst` if the class had no such method.
void ReplaceMethod(lua_State* l, const char* method, bool isFirst);
// Pops a class. Pushes the method's function before the caller, or the last one for callers outside of them,
// and returns false if there is none. `running` counts as the caller if the stack shows no other.
bool PushOlder(lua_State* l, const char* method, const void* running);
bool PushLast(lua_State* l, const char* method);  // the same, whoever calls
// For a script's class as argument 1: pushes the method's older function, or that of the base class.
bool PushBodyInScriptClass(lua_State* l, const char* method);

// Defines the client's classes, the operations on its values, `body` and `destroy`.
void DefineMembers();
void ForgetMembers();

}  // namespace lua
