#pragma once
#include <optional>
#include <string>

#include "engine/base/object.hpp"

// What stores want to hear of the character and its server. The caller sends the texts.
class ReportData : public Object {
 public:
  static std::string RoleDataCmd();  // throws without a character, or on a server that is not listed
  static void EnterServerTag(int serverid);
  static std::string EnterServer();  // counts once for each EnterServerTag

  static std::optional<std::string> ServerName();  // of the chosen one
  static std::string GuildName();                  // empty without a guild

  static inline bool _enterServerTag = false;
  static inline int _enterServerid = 0;
};
