#include "client/core/lua_call_host_functions.hpp"

#include "client/core/lua_manager.hpp"

CLASS(LuaCallHostFunctions, Object);
METHODS(LuaCallHostFunctions, LoadConfigFile, LoadConfigBinFile, LoadServerConfigFile, LoadClientConfigFile,
        RegisterMessage, UnregisterMessage, SendBuffer);

namespace {
Value OrNone(std::optional<Bytes> bytes) { return bytes ? Value(std::move(*bytes)) : Value(); }
}  // namespace

Value LuaCallHostFunctions::LoadConfigFile(std::string filename) {
  return OrNone(LuaManager::Instance().LoadConfigFile(std::move(filename)));
}
bool LuaCallHostFunctions::LoadConfigBinFile() { return LuaManager::Instance().LoadConfigBinFile(); }
Value LuaCallHostFunctions::LoadServerConfigFile(std::string path) {
  return readServerConfig ? OrNone(readServerConfig(std::move(path))) : Value();
}
Value LuaCallHostFunctions::LoadClientConfigFile(std::string path) {
  return readClientConfig ? OrNone(readClientConfig(std::move(path))) : Value();
}
void LuaCallHostFunctions::RegisterMessage(int id1, int id2, Callback<void(Value)> handler) {
  if (registerMessage) registerMessage(id1, id2, std::move(handler));
}
void LuaCallHostFunctions::UnregisterMessage(int id1, int id2, Callback<void(Value)> handler) {
  if (unregisterMessage) unregisterMessage(id1, id2, std::move(handler));
}
bool LuaCallHostFunctions::SendBuffer(Bytes message) { return sendBuffer && sendBuffer(std::move(message)); }
