#pragma once
#include "client/core/callbacks.hpp"

// What the scripts ask of the client beside its classes: the bytes of table files, handlers for messages, and
// sending what they encoded themselves.
class LuaCallHostFunctions : public Object {
 public:
  static Value LoadConfigFile(std::string filename);
  static bool LoadConfigBinFile();
  static Value LoadServerConfigFile(std::string path);
  static Value LoadClientConfigFile(std::string path);
  static void RegisterMessage(int id1, int id2, Callback<void(Value)> handler);
  static void UnregisterMessage(int id1, int id2, Callback<void(Value)> handler);
  static bool SendBuffer(Bytes message);
};
