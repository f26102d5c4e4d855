#pragma once
#include "server/core/accounts_kept.hpp"
#include "server/core/store.hpp"

namespace Server {

// Who may sign in. An account is its player's number; 0 is none. Of passwords and devices it keeps digests
// only.
class Accounts {
 public:
  explicit Accounts(Store& store) : store(store) {}

  int Find(const std::string& name);
  // None when the name is taken. Nobody signs in to an account without a digest.
  int Add(const std::string& name, const std::string& digest = {});
  int Register(const std::string& name, const std::string& password) { return Add(name, Digest(password)); }
  // The account of a device whose owner gave no name. It is made at the first time, and gets a new password
  // at each.
  int Guest(const std::string& device, std::string& password);

  // The addresses that its owner has signed in from of late.
  bool IsAtHome(int usersn, const std::string& address);
  void RememberHome(int usersn, const std::string& address);
  std::string HomeOf(int usersn);  // the latest; inhabitants have one each

  static bool IsGuests(const std::string& digest);  // of a password that nobody guesses, and so a quick one

  // Slow on purpose, and fit for any thread: handlers call them with Session::Aside.
  static std::string Digest(const std::string& password);
  static bool Matches(const std::string& password, const std::string& digest);  // as slow without a digest

  static bool IsName(const std::string& name);
  static bool IsPassword(const std::string& password);

 private:
  Store& store;
};

}  // namespace Server
