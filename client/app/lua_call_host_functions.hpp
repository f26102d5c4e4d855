#pragma once
#include "client/core/callbacks.hpp"

// Functions for Lua, besides the client's classes: read table files, register message handlers, and send
// encoded messages.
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
