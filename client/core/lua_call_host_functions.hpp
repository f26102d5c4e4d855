#pragma once
#include <functional>

#include "client/core/callbacks.hpp"

// What the scripts ask of the client beside its classes: the bytes of table files, handlers for messages, and
// sending what they encoded themselves. Higher rooms say how.
class LuaCallHostFunctions : public Object {
 public:
  using ReadFile = std::function<std::optional<Bytes>(std::string path)>;
  static inline ReadFile readServerConfig, readClientConfig;
  static inline std::function<void(int id1, int id2, Callback<void(Value stream)> handler)> registerMessage,
      unregisterMessage;
  static inline std::function<bool(Bytes message)> sendBuffer;

  static Value LoadConfigFile(std::string filename);
  static bool LoadConfigBinFile();
  static Value LoadServerConfigFile(std::string path);
  static Value LoadClientConfigFile(std::string path);
  static void RegisterMessage(int id1, int id2, Callback<void(Value)> handler);
  static void UnregisterMessage(int id1, int id2, Callback<void(Value)> handler);
  static bool SendBuffer(Bytes message);
};
