#pragma once
#include <map>
#include <memory>
#include <string>

#include "engine/data/json.hpp"

struct Account {
  std::string name;
  int usersn = 0;                // the player's number everywhere in the game
  Json data = Json::Object();    // what the game keeps of the player, a member for each feature
  std::string password, device;  // as digests
};

// All accounts, in one file. Of passwords and devices it knows salted digests only.
class Accounts {
 public:
  explicit Accounts(std::string file);  // none: they are forgotten in the end

  Account* Find(const std::string& name);
  Account* Find(int usersn);
  Account* Register(const std::string& name, const std::string& password);  // none when the name is taken
  // The account of a device whose owner gave no name. It is made at the first time, and gets a new password
  // at each.
  Account* Guest(const std::string& device, std::string& password);
  bool Check(const Account* account,
             const std::string& password) const;  // takes as long when there is no account
  void Save() const;                              // after every change
  const std::map<std::string, std::unique_ptr<Account>>& All() const { return accounts; }

  static bool IsName(const std::string& name);
  static bool IsPassword(const std::string& password);

 private:
  std::string file;
  std::map<std::string, std::unique_ptr<Account>> accounts;
};
