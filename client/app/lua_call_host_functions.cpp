/*
 * Gives scripts access to table files and to the server connection. File readers return the
 * content as bytes, or a none value if the file is missing or refused. Message handlers are kept
 * in a list that pairs the script's callback with the wrapper given to the dispatcher, because
 * removal needs that same wrapper again.
 */
#include "client/app/lua_call_host_functions.hpp"

#include "client/config/data_manager.hpp"
#include "client/core/lua_manager.hpp"
#include "client/net/client.hpp"
#include "engine/assets/assets.hpp"
#include "engine/device/files.hpp"

CLASS(LuaCallHostFunctions, Object);

namespace {
// Keeps a missing file apart from an empty one: the first gives a none value, the second an empty
// byte string.
Value BytesOrNone(std::optional<Bytes> bytes) { return bytes ? Value(std::move(*bytes)) : Value(); }

// Returns a table file without its 4-byte version header.
Value WithoutVersionHeader(const std::optional<std::string>& file) {
  // A 10-byte file yields its last 6 bytes, and one of exactly 4 yields empty bytes. Anything
  // shorter has no complete header and counts as missing.
  return file && file->size() >= 4 ? Value(Bytes(file->substr(4))) : Value();
}

// Lua message handlers, which get the message as a value.
struct ScriptHandlers : Singleton<ScriptHandlers> {
  // `own` identifies the entry when the script unregisters; `registered` is what the dispatcher
  // knows.
  struct Handler {
    int id1, id2;
    Callback<void(Value)> own;
    Qm::HandleMsgCallback registered;
  };
  std::vector<Handler> all;
};
}  // namespace

Value LuaCallHostFunctions::LoadConfigFile(std::string filename) {
  SCRIPTED_STATIC(LuaCallHostFunctions, LoadConfigFile, filename);
  return BytesOrNone(LuaManager::Instance().LoadConfigFile(std::move(filename)));
}
bool LuaCallHostFunctions::LoadConfigBinFile() {
  SCRIPTED_STATIC(LuaCallHostFunctions, LoadConfigBinFile);
  return LuaManager::Instance().LoadConfigBinFile();
}
// Allows bare file names only, as they come from the server.
Value LuaCallHostFunctions::LoadServerConfigFile(std::string path) {
  SCRIPTED_STATIC(LuaCallHostFunctions, LoadServerConfigFile, path);
  return Files::IsBareName(path)
             ? WithoutVersionHeader(Files::Read(DataManager::Instance()._ServerConfigPath + path))
             : Value();
}
Value LuaCallHostFunctions::LoadClientConfigFile(std::string path) {
  SCRIPTED_STATIC(LuaCallHostFunctions, LoadClientConfigFile, path);
  const std::string asset = "Install/Data/" + path;
  // Subfolders are allowed here, but a path with two dots in a row anywhere is refused, even
  // inside a file name.
  Value rows = path.find("..") == std::string::npos ? WithoutVersionHeader(Assets::Bytes(asset)) : Value();
  if (rows.IsNone()) LogError("open " + asset + "failed!");
  return rows;
}
void LuaCallHostFunctions::RegisterMessage(int id1, int id2, Callback<void(Value)> handler) {
  SCRIPTED_STATIC(LuaCallHostFunctions, RegisterMessage, id1, id2, handler);
  Qm::HandleMsgCallback registered = [handler](const Bytes& stream) { handler(stream); };
  Client::Dispatcher().Register(static_cast<Qm::PacketID>(id1), static_cast<Qm::PacketID2>(id2), registered);
  // The moves come last, since the dispatcher call above still needs `registered`.
  ScriptHandlers::Instance().all.push_back({id1, id2, std::move(handler), std::move(registered)});
}
void LuaCallHostFunctions::UnregisterMessage(int id1, int id2, Callback<void(Value)> handler) {
  SCRIPTED_STATIC(LuaCallHostFunctions, UnregisterMessage, id1, id2, handler);
  // Avoids creating the list just to find it empty.
  if (!ScriptHandlers::Exists()) return;
  auto& all = ScriptHandlers::Instance().all;
  // Takes the first match only, so a handler registered twice must be unregistered twice.
  auto found = std::ranges::find_if(
      all, [&](auto& one) { return one.id1 == id1 && one.id2 == id2 && one.own == handler; });
  if (found == all.end()) return;
  Client::Dispatcher().Unregister(static_cast<Qm::PacketID>(id1), static_cast<Qm::PacketID2>(id2),
                                  found->registered);
  // Erased after the dispatcher call, which reads the wrapper stored in this entry.
  all.erase(found);
}
bool LuaCallHostFunctions::SendBuffer(Bytes message) {
  SCRIPTED_STATIC(LuaCallHostFunctions, SendBuffer, message);
  return Client::Channel().SendBuffer(message);
}
