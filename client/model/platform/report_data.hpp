#pragma once
#include <optional>
#include <string>

#include "engine/base/object.hpp"

// Reports of the character and its server for stores. The caller sends them.
class ReportData : public Object {
 public:
  static std::string RoleDataCmd();  // throws without a character, or for an unlisted server
  static void EnterServerTag(int serverid);
  static std::string EnterServer();  // reports once per EnterServerTag

  static std::optional<std::string> ServerName();  // name of the chosen server
  static std::string GuildName();                  // empty without a guild

  static inline bool _enterServerTag = false;
  static inline int _enterServerid = 0;
};
