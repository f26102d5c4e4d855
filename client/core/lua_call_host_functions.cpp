/*
 * Offers scripts the host's configuration files, message handlers and sending. LoadConfigFile and
 * LoadConfigBinFile go to LuaManager; the others go through hooks such as `sendBuffer`, which may
 * be unset. Each call then gives a neutral result instead of failing.
 */
#include "client/core/lua_call_host_functions.hpp"

#include "client/core/lua_manager.hpp"

CLASS(LuaCallHostFunctions, Object);

namespace {
// Keeps a missing file apart from an empty one: the first becomes none, the second a value without
// bytes.
Value OrNone(std::optional<Bytes> bytes) { return bytes ? Value(std::move(*bytes)) : Value(); }
}  // namespace

Value LuaCallHostFunctions::LoadConfigFile(std::string filename) {
  SCRIPTED_STATIC(LuaCallHostFunctions, LoadConfigFile, filename);
  return OrNone(LuaManager::Instance().LoadConfigFile(std::move(filename)));
}
bool LuaCallHostFunctions::LoadConfigBinFile() {
  SCRIPTED_STATIC(LuaCallHostFunctions, LoadConfigBinFile);
  return LuaManager::Instance().LoadConfigBinFile();
}
Value LuaCallHostFunctions::LoadServerConfigFile(std::string path) {
  SCRIPTED_STATIC(LuaCallHostFunctions, LoadServerConfigFile, path);
  return readServerConfig ? OrNone(readServerConfig(std::move(path))) : Value();
}
Value LuaCallHostFunctions::LoadClientConfigFile(std::string path) {
  SCRIPTED_STATIC(LuaCallHostFunctions, LoadClientConfigFile, path);
  return readClientConfig ? OrNone(readClientConfig(std::move(path))) : Value();
}
// Without a hook the handler is dropped, not kept for later, so the hook must be set before
// scripts register.
void LuaCallHostFunctions::RegisterMessage(int id1, int id2, Callback<void(Value)> handler) {
  SCRIPTED_STATIC(LuaCallHostFunctions, RegisterMessage, id1, id2, handler);
  if (registerMessage) registerMessage(id1, id2, std::move(handler));
}
void LuaCallHostFunctions::UnregisterMessage(int id1, int id2, Callback<void(Value)> handler) {
  SCRIPTED_STATIC(LuaCallHostFunctions, UnregisterMessage, id1, id2, handler);
  if (unregisterMessage) unregisterMessage(id1, id2, std::move(handler));
}
// False means either that no hook is set or that the hook itself returned false.
bool LuaCallHostFunctions::SendBuffer(Bytes message) {
  SCRIPTED_STATIC(LuaCallHostFunctions, SendBuffer, message);
  return sendBuffer && sendBuffer(std::move(message));
}
