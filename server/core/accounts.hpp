#pragma once
#include "server/core/accounts_kept.hpp"
#include "server/core/store.hpp"

namespace Server {

// Accounts for signing in. An account's number is its player's; 0 means none. Stores only digests of
// passwords and devices.
class Accounts {
 public:
  explicit Accounts(Store& store) : store(store) {}

  int Find(const std::string& name);
  // Returns the new account's number, or 0 if the name is taken. Without `digest`, no password is valid.
  int Add(const std::string& name, const std::string& digest = {});
  int Register(const std::string& name, const std::string& password) { return Add(name, Digest(password)); }
  // Returns a device's guest account, created on first use. `password` is set to a new one each time.
  int Guest(const std::string& device, std::string& password);

  // True for addresses of the account's latest sign-ins.
  bool IsKnownAddress(int usersn, const std::string& address);
  void RememberAddress(int usersn, const std::string& address);
  std::string LastAddressOf(int usersn);  // the player's number if there is none

  static bool IsGuestDigest(const std::string& digest);  // guests' digests are quick to check

  // Digest and Matches are slow on purpose, except for guests, and thread-safe: use Session::RunInBackground.
  static std::string Digest(const std::string& password);
  static bool Matches(const std::string& password, const std::string& digest);  // slow without a digest, too

  static bool IsValidName(const std::string& name);
  static bool IsValidPassword(const std::string& password);

 private:
  Store& store;
};

}  // namespace Server
