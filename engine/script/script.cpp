#include "engine/script/script.hpp"

#include "engine/script/lua.hpp"

using namespace lua;
using reflect::Kind;
using reflect::Method;

namespace {

Script::Loader loader;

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

}  // namespace

void Script::Start(Loader source) {
  Stop();
  loader = std::move(source);
  home = std::this_thread::get_id();
  L = luaL_newstate();
  luaL_openlibs(L);
  lua_newtable(L);
  lua_newtable(L);
  lua_pushliteral(L, "v");
  lua_setfield(L, -2, "__mode");
  lua_setmetatable(L, -2);
  objects = luaL_ref(L, LUA_REGISTRYINDEX);
  lua_newtable(L);
  extras = luaL_ref(L, LUA_REGISTRYINDEX);

  lua_getglobal(L, "package");  // modules come from the game's archive, and from nowhere else
  lua_newtable(L);
  lua_pushcfunction(L, Safe<FindModule>);
  lua_rawseti(L, -2, 1);
  lua_setfield(L, -2, "searchers");
  lua_pop(L, 1);
  lua_getglobal(L, "coroutine");
  lua_getfield(L, -1, "yield");
  lua_setglobal(L, "wait");
  lua_pop(L, 1);
  lua::DefineMembers();

  static const bool registered = (WhenDestroyed([](Object* object) {
                                    if (!L) return;
                                    lua_rawgeti(L, LUA_REGISTRYINDEX, extras);
                                    lua_pushnil(L);
                                    lua_rawseti(L, -2, object->Id());
                                    lua_pop(L, 1);
                                  }),
                                  true);
  static_cast<void>(registered);
}

void Script::Stop() {
  if (!L) return;
  for (auto& [method, key] : replacements) const_cast<Method*>(method)->replaced = false;
  replacements.clear();
  lua::ForgetMembers();
  ++generation;
  lua_State* old = std::exchange(L, nullptr);
  lua_close(old);
  lua::ForgetFunctions();
}

bool Script::IsRunning() { return L != nullptr; }

Value Script::Run(std::string_view source, std::string_view name) {
  if (!L) throw ScriptError("there is no script environment");
  StackGuard guard(L);
  if (luaL_loadbufferx(L, source.data(), source.size(), ("=" + std::string(name)).c_str(), "t") != LUA_OK)
    throw ScriptError(lua_tostring(L, -1));
  lua::Call(L, 0, 1);
  return Get(L, -1);
}

Value Script::Global(std::string_view name) {
  if (!L) return {};
  StackGuard guard(L);
  lua_getglobal(L, std::string(name).c_str());
  return Get(L, -1);
}

void Script::SetGlobal(std::string_view name, const Value& value) {
  if (!L) throw ScriptError("there is no script environment");
  Push(L, value);
  lua_setglobal(L, std::string(name).c_str());
}

void Script::Collect() {
  if (L) lua_gc(L, LUA_GCCOLLECT);
}
std::size_t Script::Memory() {
  return L ? static_cast<std::size_t>(lua_gc(L, LUA_GCCOUNT)) * 1024 +
                 static_cast<std::size_t>(lua_gc(L, LUA_GCCOUNTB))
           : 0;
}

void Method::RunReplacement(const void* self, const void* const* arguments, void* result) {
  StackGuard guard(L);
  luaL_checkstack(L, count + 8, nullptr);
  lua_rawgeti(L, LUA_REGISTRYINDEX, replacements.at(this));
  int passed = count;
  if (self) {
    Push(L, reflect::FromObject(static_cast<Object*>(const_cast<void*>(self))));
    ++passed;
  }
  bool hasResult = types[0]->size != 0;
  int results = hasResult ? 1 : 0;
  auto isChangedInPlace = [](const reflect::Type& type) {
    return type.kind == Kind::List || type.kind == Kind::Map;
  };
  for (int i = 0; i < count; ++i) {
    const reflect::Type& type = *types[i + 1];
    void* place = const_cast<void*>(arguments[i]);
    if (type.out && isChangedInPlace(type) && !type.target) {
      Push(L, reflect::FromBox(&type, std::shared_ptr<void>(std::shared_ptr<void>(), place)));
    } else {
      Push(L, type.load(place));
      results += type.out;  // a changed argument is an extra result
    }
  }
  lua::Call(L, passed, results);
  int at = guard.top + 1;
  if (hasResult) {
    if (!lua_isnil(L, at)) types[0]->assign(result, Get(L, at));
    ++at;
  }
  for (int i = 0; i < count; ++i)
    if (const reflect::Type& type = *types[i + 1]; type.out && !(isChangedInPlace(type) && !type.target)) {
      if (!lua_isnil(L, at)) type.assign(const_cast<void*>(arguments[i]), Get(L, at));
      ++at;
    }
}

namespace {

struct Thread {  // the steps of a script that runs as a routine
  explicit Thread(const LuaFunction& steps) {
    state = lua_newthread(L);
    reference.emplace(L, -1);
    lua_pop(L, 1);
    steps.reference.PushTo(state);
  }
  // What it waits for; nothing when it has ended.
  std::optional<Value> Resume() {
    int results = 0;
    int status = lua_resume(state, L, 0, &results);
    if (status != LUA_OK && status != LUA_YIELD)
      throw ScriptError(lua_tostring(state, -1) ? lua_tostring(state, -1) : "error");
    if (status == LUA_OK) return std::nullopt;
    Value waits = results ? Get(state, -results) : Value();
    lua_pop(state, results);
    return waits;
  }
  lua_State* state;
  std::optional<Reference> reference;
};

Routine RunThread(std::shared_ptr<Thread> thread, int born) {
  while (born == generation && L) {
    auto waits = thread->Resume();
    if (!waits) co_return;
    if (waits->IsNone())
      co_await NextFrame();
    else if (waits->type->kind == Kind::Int || waits->type->kind == Kind::Float)
      co_await Seconds(reflect::ToReal(*waits));
    else if (auto test = reflect::ToFunction(*waits))
      co_await Until([test] { return (*test)().To<bool>(); });
    else if (waits->Is<RoutineHandle>())
      co_await Until([run = waits->To<RoutineHandle>()] { return run->IsDone(); });
    else {
      Routine steps = waits->To<Routine>();
      co_await steps;
    }
  }
}

}  // namespace

Routine reflect::ScriptRoutine(std::shared_ptr<ScriptFunction> steps) {
  return RunThread(std::make_shared<Thread>(static_cast<LuaFunction&>(*steps)), generation);
}
