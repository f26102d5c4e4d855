// Keeps all functions that scripts gave a method, so that `body` finds the one before its caller: for classes
// of the client, and for those that scripts make by `class`.
#include "engine/script/lua.hpp"

namespace lua {

namespace {

int replaced = 0;  // table: class -> method -> functions, the last one runs; the client's classes by address

// Replaces the table and the key on top of the stack by the table's entry, a new table if there is none.
void OpenEntry(lua_State* l) {
  lua_pushvalue(l, -1);
  if (lua_rawget(l, -3) != LUA_TTABLE) {
    lua_pop(l, 1);
    lua_newtable(l);
    lua_pushvalue(l, -2);
    lua_pushvalue(l, -2);
    lua_rawset(l, -5);
  }
  lua_replace(l, -3);
  lua_pop(l, 1);
}

// Replaces the class on top of the stack by the functions of its method.
void OpenFunctions(lua_State* l, const char* method) {
  lua_rawgeti(l, LUA_REGISTRYINDEX, replaced);
  lua_insert(l, -2);
  OpenEntry(l);
  lua_pushstring(l, method);
  OpenEntry(l);
}

// Number of the upvalue that holds the globals; 0 if the function uses none.
int FindGlobals(lua_State* l, int function) {
  for (int i = 1; const char* name = lua_getupvalue(l, function, i); ++i) {
    lua_pop(l, 1);
    if (name == std::string_view("_ENV")) return i;
  }
  return 0;
}

// Gives the function on top of the stack its own upvalue for the globals. The functions made in it share that
// upvalue, and no others do.
void SeparateGlobals(lua_State* l) {
  const int globals = FindGlobals(l, -1);
  if (!globals) return;
  luaL_loadstring(l, "");  // has no other upvalue
  lua_getupvalue(l, -2, globals);
  lua_setupvalue(l, -2, 1);
  lua_upvaluejoin(l, -2, globals, -1, 1);
  lua_pop(l, 1);
}

bool ShareGlobals(lua_State* l, int one, int other) {
  const int first = FindGlobals(l, one), second = FindGlobals(l, other);
  return first && second && lua_upvalueid(l, one, first) == lua_upvalueid(l, other, second);
}

// Calls the function in its upvalue: a replacement, or the steps of a routine. Stays on the stack when that
// ends with a tail call, so that `body` still finds its caller.
int CallKept(lua_State* l) {
  const auto finish = [](lua_State* l, int, lua_KContext) { return lua_gettop(l); };
  lua_pushvalue(l, lua_upvalueindex(1));
  lua_insert(l, 1);
  lua_callk(l, lua_gettop(l) - 1, LUA_MULTRET, 0, finish);
  return finish(l, LUA_OK, 0);
}

// True if `function` is the replacement or was made in it. Leaves any functions in place of both.
bool BelongsTo(lua_State* l, int function, int replacement) {
  if (lua_rawequal(l, function, replacement)) return true;
  for (const int each : {function, replacement}) {
    if (lua_tocfunction(l, each) != CallKept) continue;
    lua_getupvalue(l, each, 1);
    lua_replace(l, each);
  }
  return lua_rawequal(l, function, replacement) || ShareGlobals(l, function, replacement);
}

// Index of the calling replacement among the functions on top of the stack, else that of `running`, else 0.
int FindCaller(lua_State* l, const void* running) {
  const int functions = lua_gettop(l);
  const auto count = static_cast<int>(lua_rawlen(l, functions));
  lua_Debug caller;
  for (int level = 1; count && lua_getstack(l, level, &caller); ++level) {
    lua_getinfo(l, "f", &caller);
    for (int i = 1; i <= count; ++i) {
      lua_rawgeti(l, functions, i);
      const bool isCaller = BelongsTo(l, functions + 1, functions + 2);
      lua_settop(l, functions + 1);
      if (isCaller) return lua_settop(l, functions), i;
    }
    lua_settop(l, functions);
  }
  for (int i = 1; running && i <= count; ++i) {
    lua_rawgeti(l, functions, i);
    const bool isRunning = lua_topointer(l, -1) == running;
    lua_pop(l, 1);
    if (isRunning) return i;
  }
  return 0;
}

// Replaces the functions on top of the stack by one of them; returns false, and only pops them, for index 0.
bool PickFunction(lua_State* l, lua_Integer index) {
  lua_rawgeti(l, -1, index);
  lua_remove(l, -2);
  if (!index) lua_pop(l, 1);
  return index != 0;
}

// Sets a member of a script's class; the upvalue holds the members. Metamethods go into the class itself.
int SetMember(lua_State* l) {
  luaL_checktype(l, 1, LUA_TTABLE);
  lua_settop(l, 3);
  const int members = lua_upvalueindex(1);
  if (lua_type(l, 2) == LUA_TSTRING) {
    const char* name = lua_tostring(l, 2);
    if (std::string_view(name).starts_with("__")) return lua_rawset(l, 1), 0;
    const bool isFirst = lua_getfield(l, members, name) == LUA_TNIL;
    lua_pushvalue(l, 2);
    const bool isReplacing = lua_isfunction(l, 3) || lua_rawget(l, members) == LUA_TFUNCTION;
    lua_settop(l, 3);
    if (lua_isfunction(l, 3) || lua_isnil(l, 3)) {
      lua_pushvalue(l, 1);
      lua_insert(l, 3);
      if (isReplacing)
        ReplaceMethod(l, name, isFirst);
      else if (lua_pop(l, 1); !PushLast(l, name))  // a field ends, which may have hidden a function
        lua_pushnil(l);
    }
  }
  lua_rawset(l, members);
  return 0;
}

int PairsOfMembers(lua_State* l) {
  lua_getglobal(l, "next");
  lua_pushvalue(l, lua_upvalueindex(1));
  return 2;
}

// class(base): the members lie in a table behind the class, so that SetMember sees each change.
int MakeClass(lua_State* l) {
  lua_settop(l, 1);
  lua_newtable(l);
  lua_newtable(l);
  lua_newtable(l);
  constexpr int kMade = 2, kMembers = 3, kRules = 4;
  for (const int each : {kMade, kRules}) {
    lua_pushvalue(l, kMembers);
    lua_setfield(l, each, "__index");
  }
  for (const auto& rule : {luaL_Reg{"__newindex", SetMember}, luaL_Reg{"__pairs", PairsOfMembers}}) {
    lua_pushvalue(l, kMembers);
    lua_pushcclosure(l, rule.func, 1);
    lua_setfield(l, kRules, rule.name);
  }
  lua_pushvalue(l, kRules);
  lua_setfield(l, kRules, "__metatable");  // no other may take its place
  lua_setmetatable(l, kMade);
  lua_newtable(l);
  lua_pushvalue(l, 1);
  lua_setfield(l, -2, "__index");
  lua_setmetatable(l, kMembers);
  lua_rawgeti(l, LUA_REGISTRYINDEX, replaced);
  lua_pushvalue(l, kMade);
  OpenEntry(l);
  lua_settop(l, kMade);
  return 1;
}

}  // namespace

void DefineReplacing() {
  lua_newtable(L);
  lua_createtable(L, 0, 1);
  lua_pushliteral(L, "k");
  lua_setfield(L, -2, "__mode");
  lua_setmetatable(L, -2);
  replaced = luaL_ref(L, LUA_REGISTRYINDEX);
  lua_register(L, "class", MakeClass);
}

void KeepOnStack(lua_State* l) { lua_pushcclosure(l, CallKept, 1); }

void ReplaceMethod(lua_State* l, const char* method, bool isFirst) {
  lua_insert(l, -2);
  OpenFunctions(l, method);
  lua_insert(l, -2);
  auto count = static_cast<lua_Integer>(lua_rawlen(l, -2));
  if (!lua_isnil(l, -1)) {
    SeparateGlobals(l);
    if (!isFirst) KeepOnStack(l);
    lua_rawseti(l, -2, ++count);
  } else if (count) {
    lua_rawseti(l, -2, count--);
  } else {
    lua_pop(l, 1);
  }
  lua_rawgeti(l, -1, count);  // nil for 0
  lua_remove(l, -2);
}

bool PushLast(lua_State* l, const char* method) {
  OpenFunctions(l, method);
  return PickFunction(l, static_cast<lua_Integer>(lua_rawlen(l, -1)));
}

bool PushOlder(lua_State* l, const char* method, const void* running) {
  OpenFunctions(l, method);
  const int caller = FindCaller(l, running);
  return PickFunction(l, caller ? caller - 1 : static_cast<lua_Integer>(lua_rawlen(l, -1)));
}

bool PushBodyInScriptClass(lua_State* l, const char* method) {
  lua_rawgeti(l, LUA_REGISTRYINDEX, replaced);
  lua_pushvalue(l, 1);
  const bool isScriptClass = lua_rawget(l, -2) == LUA_TTABLE;
  lua_pop(l, 2);
  if (!isScriptClass) return false;
  lua_pushvalue(l, 1);
  if (PushOlder(l, method, nullptr)) return true;
  luaL_getmetafield(l, 1, "__index");
  if (luaL_getmetafield(l, -1, "__index") == LUA_TNIL || lua_getfield(l, -1, method) == LUA_TNIL)
    throw std::runtime_error(Format("this class has no other method {0}", method));
  return true;
}

}  // namespace lua
