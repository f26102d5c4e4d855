/*
 * Runs the Lua state for scripts, routes client methods to the script functions that replace them,
 * and turns script functions that wait into routines. Start closes any old state before it builds
 * a new one, and Stop raises `generation`, by which routines of the old state know that they must
 * end. A replaced method enters through RunReplacement, which pushes the arguments, calls the
 * function and writes the results back. If the method returns a Routine, lua::CallSteps runs the
 * function as a coroutine up to its first wait, and RunThread resumes it from there.
 */
#include "engine/script/script.hpp"

#include <cxxabi.h>

#include "engine/script/error_watch.hpp"
#include "engine/script/lua.hpp"

using namespace lua;
using reflect::Kind;
using reflect::Method;
using reflect::ReplacedCall;

namespace {

Script::Loader loader;

// Follows Lua's protocol for a searcher of `require`: a found module gives the compiled chunk and
// a value that `require` passes on to it, a missing one gives a message for the final error text.
// Mode "t" accepts source text only, and the "@" tells Lua that the name is a file's, for its
// messages.
int FindModule(lua_State* l) {
  std::string name = luaL_checkstring(l, 1);
  auto source = loader ? loader(name) : std::nullopt;
  if (!source) {
    lua_pushfstring(l, "no script '%s'", name.c_str());
    return 1;
  }
  if (luaL_loadbufferx(l, source->data(), source->size(), ("@" + name).c_str(), "t") != LUA_OK)
    throw ScriptError(lua_tostring(l, -1));
  lua_pushstring(l, name.c_str());
  return 2;
}

// Removes the entries of the library `name` that are not in `kept`.
void KeepOnly(const char* name, std::initializer_list<std::string_view> kept) {
  lua_getglobal(L, name);
  // lua_next needs the last key on top, so the value is popped at once and the removal works on a
  // copy of the key. Clearing an existing field during a traversal is allowed. The keys must be
  // strings, since lua_tostring would change a number key in place and confuse lua_next.
  for (lua_pushnil(L); lua_next(L, -2);) {
    lua_pop(L, 1);
    if (std::ranges::count(kept, lua_tostring(L, -1))) continue;
    lua_pushvalue(L, -1);
    lua_pushnil(L);
    lua_rawset(L, -4);
  }
  lua_pop(L, 1);
}

// Calls debug.getinfo, its upvalue, but keeps the function itself from scripts: it may be the binding's own.
int GetInfo(lua_State* l) {
  if (lua_type(l, 1) == LUA_TNUMBER) {  // a stack level, from which this call is one more
    // A script's level 1, the function that asks, becomes 2: seen from the real getinfo, level 0
    // is itself and level 1 is this wrapper.
    lua_pushinteger(l, luaL_checkinteger(l, 1) + 1);
    lua_replace(l, 1);
  }
  lua_pushvalue(l, lua_upvalueindex(1));
  lua_insert(l, 1);
  lua_call(l, lua_gettop(l) - 1, 1);
  // For a level beyond the end of the stack getinfo gives nil, which has no field to clear.
  if (!lua_istable(l, -1)) return 1;
  lua_pushnil(l);
  lua_setfield(l, -2, "func");
  return 1;
}

// Hands all its arguments to whoever resumed the coroutine, which for a routine is Thread::Resume.
// The main state cannot yield, so a call from there becomes an error with a hint.
int Wait(lua_State* l) {
  if (lua_isyieldable(l)) return lua_yield(l, lua_gettop(l));
  return luaL_error(l, "only a routine can wait: use Game.Instance:StartRoutine(function() ... end)");
}

// Scripts may come from other servers, so they get no functions that run programs, open files or reach into
// other functions. They use `Files` instead.
void OpenLibraries() {
  constexpr luaL_Reg kLibraries[] = {
      {LUA_GNAME, luaopen_base},       {LUA_LOADLIBNAME, luaopen_package}, {LUA_COLIBNAME, luaopen_coroutine},
      {LUA_TABLIBNAME, luaopen_table}, {LUA_STRLIBNAME, luaopen_string},   {LUA_MATHLIBNAME, luaopen_math},
      {LUA_UTF8LIBNAME, luaopen_utf8}, {LUA_OSLIBNAME, luaopen_os},        {LUA_DBLIBNAME, luaopen_debug}};
  for (auto& [name, open] : kLibraries) {
    luaL_requiref(L, name, open, true);
    lua_pop(L, 1);
  }
  for (const char* name : {"load", "loadfile", "dofile"}) {
    lua_pushnil(L);
    lua_setglobal(L, name);
  }
  KeepOnly("os", {"date", "time", "clock"});
  KeepOnly("debug", {"getinfo", "traceback"});
  lua_getglobal(L, "debug");
  lua_getfield(L, -1, "getinfo");
  lua_pushcclosure(L, GetInfo, 1);
  lua_setfield(L, -2, "getinfo");
  lua_pop(L, 1);
  // `require` keeps this very table and looks up `searchers` in it at each call, so the table is
  // trimmed in place, and Start later sets a new list in it.
  KeepOnly("package", {"loaded", "searchers"});
}

}  // namespace

void Script::Start(Loader source) {
  Stop();
  loader = std::move(source);
  home = std::this_thread::get_id();
  L = luaL_newstate();
  OpenLibraries();
  lua_newtable(L);
  lua_newtable(L);
  // Weak values: this table alone does not keep an object's userdata alive, and PushObject makes a
  // new one if the old was collected.
  lua_pushliteral(L, "v");
  lua_setfield(L, -2, "__mode");
  lua_setmetatable(L, -2);
  objects = luaL_ref(L, LUA_REGISTRYINDEX);
  lua_newtable(L);
  extras = luaL_ref(L, LUA_REGISTRYINDEX);
  lua_newtable(L);
  members = luaL_ref(L, LUA_REGISTRYINDEX);

  lua_getglobal(L, "package");  // modules come only from `loader`
  lua_newtable(L);
  lua_pushcfunction(L, CallSafely<FindModule>);
  lua_rawseti(L, -2, 1);
  lua_setfield(L, -2, "searchers");
  lua_pop(L, 1);
  lua_register(L, "wait", Wait);
  lua::DefineMembers();

  // `extras` holds its values strongly, so an entry would stay until Stop if it were not removed
  // when its object ends. The callback may also come after Stop, when there is no table to clear.
  WhenWatchedEnds([](int id) {
    if (!L) return;
    lua_rawgeti(L, LUA_REGISTRYINDEX, extras);
    lua_pushnil(L);
    lua_rawseti(L, -2, id);
    lua_pop(L, 1);
  });
}

// The methods' flags are reset while `replacements` still names them. L becomes null before
// lua_close, because closing runs finalizers, and code they reach must find the scripts ended.
void Script::Stop() {
  if (!L) return;
  for (auto& [method, all] : replacements) const_cast<Method*>(method)->replaced = false;
  replacements.clear();
  tellError = nullptr;
  Component::ForgetReplacedSteps();
  lua::ForgetMembers();
  // RunThread compares this number after each wait, so a routine of the closed state ends instead
  // of resuming a freed coroutine.
  ++generation;
  lua_State* old = std::exchange(L, nullptr);
  lua_close(old);
  lua::ForgetFunctions();
}

bool Script::IsRunning() { return L != nullptr; }

bool Script::IsCallingClient() { return calling > 0; }

bool Script::Owns(const ScriptTable& table) { return IsAlive(table); }

void Script::WatchUnknownNames(std::function<void(const std::string&, const std::string&)> tell) {
  tellOwnName = std::move(tell);
}

void WatchScriptErrors(std::function<void()> tell) { tellError = std::move(tell); }

Value Script::Run(std::string_view source, std::string_view name) {
  if (!L) throw ScriptError("there is no script environment");
  StackGuard guard(L);
  // The "=" makes Lua show the name unchanged in messages.
  if (luaL_loadbufferx(L, source.data(), source.size(), ("=" + std::string(name)).c_str(), "t") != LUA_OK)
    throw ScriptError(lua_tostring(L, -1));
  lua::Call(L, 0, 1);
  return Get(L, -1);
}

Value Script::Global(std::string_view name) {
  if (!L) return {};
  StackGuard guard(L);
  // ReadEntry respects a metatable on the globals and turns an error in it into an exception.
  lua_pushglobaltable(L);
  lua_pushlstring(L, name.data(), name.size());
  ReadEntry(L);
  return Get(L, -1);
}

void Script::SetGlobal(std::string_view name, const Value& value) {
  if (!L) throw ScriptError("there is no script environment");
  StackGuard guard(L);
  lua_pushglobaltable(L);
  lua_pushlstring(L, name.data(), name.size());
  Push(L, value);
  WriteEntry(L);
}

namespace {

// The replacement in the object's nearest class; none if only other classes have one.
ScriptFunction* ReplacementFor(const Method& method, Object* self) {
  auto& all = replacements.at(&method);
  // A single replacement on the declaring class holds for every object, so the walk below can be
  // skipped.
  if (all.size() == 1 && all[0].of->id == method.owner) return all[0].function.get();
  // Goes from the object's own class towards the base. If B derives from A and both have a
  // replacement, an object of B gets B's and one of A gets A's. A call without an object starts at
  // the declaring class.
  for (auto* info = self ? &reflect::ClassInfo::Of(self) : reflect::ClassInfo::Find(*method.owner); info;
       info = info->base)
    for (auto& replacement : all)
      if (replacement.of == info) return replacement.function.get();
  return nullptr;
}

// True if the replacement must not return nil: for results of type `T*` or `std::shared_ptr`, unless the
// method has MAY_BE_NONE(Class, Method, 0) or its body returned nil, too.
bool NeedsResult(const ReplacedCall& call) {
  const reflect::Type& type = *call.method->types[0];
  // Among types of Kind::Object only raw pointers need a result; the C++ ABI's type_info class for
  // pointers tells them apart.
  return call.method->IsRequired(call.kResult) && !call.IsNil(call.kResult) &&
         (type.kind != Kind::Object || dynamic_cast<const abi::__pointer_type_info*>(type.id));
}

void RunOwnBody(Method& method, Object* self, const void* const* arguments, void* result) {
  const reflect::Type& type = *method.types[0];
  // Rounded up to whole units, with at least one: if a unit has 32 bytes, a result of 40 gets 40 /
  // 32 + 1 = 2 units.
  std::vector<std::max_align_t> made(type.size / sizeof(std::max_align_t) + 1);
  method.RunBody(self, const_cast<void**>(arguments), made.data());
  if (!result) return;
  type.assign(result, type.load(made.data()));
  if (type.destroy) type.destroy(made.data());
}

}  // namespace

void Method::RunReplacement(const void* self, const void* const* arguments, void* result) {
  auto* object = static_cast<Object*>(const_cast<void*>(self));
  const bool hasEnded = object && !Handle::Find(object->handle);  // scripts would get nil for it
  // The thread is tested first, so that other threads touch neither `replacements` nor the Lua
  // state; they run the method's own body.
  auto* function = IsScriptThread() && !hasEnded ? ReplacementFor(*this, object) : nullptr;
  if (!function) return RunOwnBody(*this, object, arguments, result);
  StackGuard guard(L);
  luaL_checkstack(L, count + 8, nullptr);
  static_cast<LuaFunction*>(function)->reference.PushTo(L);
  int passed = count;
  if (self) {
    Push(L, reflect::FromObject(object));
    ++passed;
  }
  bool hasResult = types[0]->size != 0;
  int results = hasResult ? 1 : 0;
  auto isChangedInPlace = [](const reflect::Type& type) {
    return type.kind == Kind::List || type.kind == Kind::Map;
  };
  // Slot guard.top + 1 holds the function, the first value pushed after the guard.
  RunningReplacement call({{.method = this}, lua_topointer(L, guard.top + 1)});
  std::optional<Object> lender;  // owns the caller's lists: invalid if a script keeps them
  for (int i = 0; i < count; ++i) {
    const reflect::Type& type = *types[i + 1];
    void* place = const_cast<void*>(arguments[i]);
    if (type.out && isChangedInPlace(type) && !type.target) {
      if (!lender) lender.emplace();
      // The shared_ptr has an empty owner: it points to the caller's list without ever deleting
      // it, so the script changes the list itself and need not return it.
      Value list = reflect::FromBox(&type, std::shared_ptr<void>(std::shared_ptr<void>(), place));
      list.owner = lender->handle;
      Push(L, list);
    } else {
      const Value value = type.load(place);
      if (value.IsNone()) call.MarkNil(static_cast<std::size_t>(i));
      Push(L, value);
      results += type.out;  // a changed argument is an extra result
    }
  }
  if (call.nones) nonesGiven[this] |= call.nones;
  // Such a function may wait, so it needs a coroutine. CallSteps leaves exactly one value, in the
  // slot where the function was.
  if (types[0] == &reflect::TypeOf<Routine>::type)
    CallSteps(L, passed);
  else
    lua::Call(L, passed, results);
  // Results begin where the function was: first the method's own, then the changed arguments in
  // order. A method with a result and two `out` integers asks for 3 values, at guard.top + 1 to +
  // 3.
  int at = guard.top + 1;
  if (hasResult) {
    if (!lua_isnil(L, at))
      types[0]->assign(result, Get(L, at));
    else if (NeedsResult(call))
      throw ScriptError(
          Format("the script's {0}.{1} gives nil", reflect::ClassInfo::Find(*owner)->name, name));
    ++at;
  }
  // The condition must match the one under which the first loop raised `results`, or `at` would
  // point to the wrong value. A nil, also from a script that returns too few values, leaves the
  // caller's argument as it was.
  for (int i = 0; i < count; ++i)
    if (const reflect::Type& type = *types[i + 1]; type.out && !(isChangedInPlace(type) && !type.target)) {
      if (!lua_isnil(L, at)) type.assign(const_cast<void*>(arguments[i]), Get(L, at));
      ++at;
    }
}

ENUM(Moment, EndOfFrame, FixedStep);  // in scripts: wait(Moment.EndOfFrame)
DISTINCT(Moment);

namespace {

struct Thread {  // a script function that runs as a routine
  Thread() {
    state = lua_newthread(L);
    // Lua collects a coroutine that nothing refers to, so the reference is taken before the pop.
    reference.emplace(L, -1);
    lua_pop(L, 1);
    // A copy, since the call ends with RunReplacement while the routine may still wait.
    if (RunningReplacement::latest) replaced = *RunningReplacement::latest;
  }
  // Returns the value passed to `wait`, or nullopt at the end.
  std::optional<Value> Resume(int arguments = 0) {
    std::optional<RunningReplacement> replacing;
    // Makes the replaced call current again for this turn, so that it is found after a wait, too.
    if (replaced) replacing.emplace(*replaced);
    const reflect::ScriptRun now;
    int results = 0;
    int status = lua_resume(state, L, arguments, &results);
    if (status != LUA_OK && status != LUA_YIELD) Throw(state);
    if (replacing && !replacing->previous.IsNone()) previous = replacing->previous;
    if (status == LUA_OK) return std::nullopt;
    // Only the first value counts: after wait(0.5, 7) there are 2 results and index -2 is 0.5. All
    // of them must leave the stack before the next resume.
    Value waits = results ? Get(state, -results) : Value();
    lua_pop(state, results);
    return waits;
  }
  lua_State* state;
  std::optional<Reference> reference;
  std::optional<ScriptedCall> replaced;  // the call whose replacement started it
  Value previous;                        // routine that `body` returned; runs at the end, unless it has run
};

// As in Lua: all but nil and false are true.
bool IsTrue(const Value& v) { return !v.IsNone() && (v.type->kind != Kind::Bool || v.To<bool>()); }

// `waits` is what the thread waits for, if it has begun.
Routine RunThread(std::shared_ptr<Thread> thread, int born, std::optional<Value> waits = {}) {
  // The test comes before each resume, as the coroutine is gone once its state was closed.
  // Resetting `waits` makes the next turn resume the thread; a value given by the caller is waited
  // for first.
  for (; born == generation && L; waits.reset()) {
    if (!waits) waits = thread->Resume();
    if (!waits) {
      Routine previous = thread->previous.To<Routine>();
      co_await previous;
      co_return;
    }
    // The order matters: a Moment is of Kind::Int, too, and would count as seconds if numbers were
    // tested first.
    if (waits->IsNone())
      co_await NextFrame();
    else if (waits->Is<Moment>() && waits->To<Moment>() == Moment::EndOfFrame)
      co_await EndOfFrame();
    else if (waits->Is<Moment>())
      co_await FixedStep();
    else if (waits->type->kind == Kind::Int || waits->type->kind == Kind::Float)
      co_await Seconds(reflect::ToReal(*waits));
    else if (auto test = reflect::ToFunction(*waits))
      co_await Until([test] { return IsTrue((*test)()); });
    else if (waits->Is<RoutineHandle>())
      co_await Until([run = waits->To<RoutineHandle>()] { return run->IsDone(); });
    else {
      Routine steps = waits->To<Routine>();
      co_await steps;
    }
  }
}

}  // namespace

// Expects the function and its arguments on top of `l` and puts one value in their place: a
// routine with the remaining steps if the function waits, else its first result. If that is nil,
// the routine kept in `previous` takes its place.
void lua::CallSteps(lua_State* l, int arguments) {
  const auto thread = std::make_shared<Thread>();
  if (!lua_checkstack(thread->state, arguments + 1)) throw ScriptError("too many arguments");
  lua_xmove(l, thread->state, arguments + 1);
  if (auto waits = thread->Resume(arguments))
    return Push(l, Value(RunThread(thread, generation, std::move(waits))));
  // A finished coroutine has its results on its own stack. This keeps the first, or makes a nil if
  // there are none.
  lua_settop(thread->state, 1);
  if (lua_isnil(thread->state, 1)) return Push(l, thread->previous);
  lua_xmove(thread->state, l, 1);
}

Value Script::CallSteps(ScriptFunction& steps, const std::vector<Value>& arguments) {
  const Reference& function = static_cast<LuaFunction&>(steps).reference;
  StackGuard guard(function.State());
  luaL_checkstack(L, static_cast<int>(arguments.size()) + 8, nullptr);
  function.PushTo(L);
  for (const Value& argument : arguments) Push(L, argument);
  lua::CallSteps(L, static_cast<int>(arguments.size()));
  return Get(L, -1);
}

// Only places the function in the new thread. As RunThread gets no `waits`, its first turn starts
// the function.
Routine reflect::ScriptRoutine(std::shared_ptr<ScriptFunction> steps) {
  const auto thread = std::make_shared<Thread>();
  static_cast<LuaFunction&>(*steps).reference.PushTo(thread->state);
  KeepOnStack(thread->state);
  return RunThread(thread, generation);
}
