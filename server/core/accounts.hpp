#pragma once
#include "server/core/store.hpp"

namespace Server {

// Who may sign in. An account is its player's number; 0 is none. Of passwords and devices it keeps salted
// digests only.
class Accounts {
 public:
  explicit Accounts(Store& store) : store(store) {}

  int Find(const std::string& name);
  int Register(const std::string& name, const std::string& password);  // none when the name is taken
  // The account of a device whose owner gave no name. It is made at the first time, and gets a new password
  // at each.
  int Guest(const std::string& device, std::string& password);
  bool Check(int usersn, const std::string& password);  // takes as long when there is no account

  static bool IsName(const std::string& name);
  static bool IsPassword(const std::string& password);

 private:
  Store& store;
};

}  // namespace Server
