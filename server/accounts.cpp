/*
 * Keeps the accounts in memory under their lower-case names and writes them all to one JSON file
 * whenever Register or Guest changes one. The constructor reads that file back; with an empty path
 * nothing is read or saved. Passwords are stored as Base64 of a random salt and the scrypt digest,
 * and Check repeats the derivation with the stored salt. Devices get an unsalted digest, since
 * Guest finds them by comparing it. The map owns the accounts that the methods return.
 */
#include "server/accounts.hpp"

#include <openssl/crypto.h>
#include <openssl/evp.h>
#include <openssl/rand.h>

#include <filesystem>
#include <fstream>

#include "engine/base/log.hpp"
#include "engine/base/text.hpp"
#include "engine/data/base64.hpp"

namespace {

// A stored password is 48 bytes, salt first. Matches refuses other lengths, so a change here shuts
// out the passwords already stored.
constexpr std::size_t kSalt = 16, kDigest = 32;

std::string Random(std::size_t size) {
  std::string bytes(size, '\0');
  if (RAND_bytes(reinterpret_cast<unsigned char*>(bytes.data()), static_cast<int>(size)) != 1)
    throw std::runtime_error("no random bytes");
  return bytes;
}

// scrypt with 16 MiB: slow enough for whoever steals the file.
std::string Derive(const std::string& secret, const std::string& salt) {
  std::string digest(kDigest, '\0');
  // 128 * 8 * 16384 bytes make the 16 MiB, below the limit of 64 MiB. These numbers are not stored
  // with the digest, so after a change the known passwords no longer match.
  if (EVP_PBE_scrypt(secret.data(), secret.size(), reinterpret_cast<const unsigned char*>(salt.data()),
                     salt.size(), 1 << 14, 8, 1, 64 << 20, reinterpret_cast<unsigned char*>(digest.data()),
                     digest.size()) != 1)
    throw std::runtime_error("scrypt failed");
  return salt + digest;
}

std::string Digest(const std::string& secret) { return ToBase64(Derive(secret, Random(kSalt))); }

// A device's number is long and random, so one round will do.
std::string DigestOfDevice(const std::string& device) {
  std::string digest(EVP_MAX_MD_SIZE, '\0');
  unsigned size = 0;
  if (EVP_Digest(device.data(), device.size(), reinterpret_cast<unsigned char*>(digest.data()), &size,
                 EVP_sha256(), nullptr) != 1)
    throw std::runtime_error("SHA-256 failed");
  return ToBase64(digest.substr(0, size));
}

bool Matches(const std::string& secret, const std::string& digest) {
  std::string known = FromBase64(digest);
  // A stored value of the wrong length still costs a derivation, so refusing it takes about as
  // long as refusing a wrong password. Testing `usable` first then keeps the comparison within the
  // 48 bytes.
  bool usable = known.size() == kSalt + kDigest;
  std::string now = Derive(secret, usable ? known.substr(0, kSalt) : std::string(kSalt, '\0'));
  return usable && CRYPTO_memcmp(now.data(), known.data(), now.size()) == 0;
}

}  // namespace

Accounts::Accounts(std::string path) : file(std::move(path)) {
  std::ifstream in(file, std::ios::binary);
  if (file.empty() || !in) return;
  Json all = Json::Parse(std::string(std::istreambuf_iterator<char>(in), {}));
  for (auto& [name, entry] : all.AllMembers()) {
    auto account = std::make_unique<Account>();
    account->name = name;
    account->usersn = entry["usersn"].Int();
    account->password = entry["password"].Text();
    account->device = entry["device"].Text();
    account->data = entry["data"];
    accounts[Lower(name)] = std::move(account);
  }
}

Account* Accounts::Find(const std::string& name) {
  auto found = accounts.find(Lower(name));
  return found == accounts.end() ? nullptr : found->second.get();
}

Account* Accounts::Find(int usersn) {
  for (auto& [name, account] : accounts)
    if (account->usersn == usersn) return account.get();
  return nullptr;
}

Account* Accounts::Register(const std::string& name, const std::string& password) {
  if (Find(name)) return nullptr;
  // Numbers continue from the highest in use; the first account gets 10001.
  int last = 10000;
  for (auto& [other, account] : accounts) last = std::max(last, account->usersn);
  auto& account = accounts[Lower(name)] = std::make_unique<Account>();
  account->name = name;
  account->usersn = last + 1;
  account->password = Digest(password);
  Save();
  return account.get();
}

Account* Accounts::Guest(const std::string& device, std::string& password) {
  // 15 bytes give 20 Base64 characters without padding. Each call sets a new password, so a
  // returning device's former one stops working.
  password = ToBase64(Random(15));
  std::string digest = DigestOfDevice(device);
  for (auto& [name, account] : accounts) {
    if (account->device != digest) continue;
    account->password = Digest(password);
    Save();
    return account.get();
  }
  Account* account = nullptr;
  // Register returns null for a taken name: with Guest1 and Guest2 taken, the third try makes
  // Guest3.
  for (int number = 1; !account; ++number) account = Register("Guest" + std::to_string(number), password);
  account->device = digest;
  Save();
  return account;
}

bool Accounts::Check(const Account* account, const std::string& password) const {
  return Matches(password, account ? account->password : "");
}

void Accounts::Save() const {
  if (file.empty()) return;
  Json all = Json::Object();
  for (auto& [key, account] : accounts)
    all.Set(account->name, Json::Object({{"usersn", account->usersn},
                                         {"password", account->password},
                                         {"device", account->device},
                                         {"data", account->data}}));
  // Beside the old file first: a crash leaves one of the two whole.
  std::string fresh = file + ".new";
  std::filesystem::create_directories(std::filesystem::absolute(file).parent_path());
  std::ofstream out(fresh, std::ios::binary);
  // Set before anything is written, so that the digests do not pass through a file with wider
  // rights.
  std::filesystem::permissions(fresh,
                               std::filesystem::perms::owner_read | std::filesystem::perms::owner_write);
  out << all.Readable();
  // Closing flushes, so a failed write shows in `out` before the rename, and the old file stays.
  out.close();
  if (!out) return LogError("The accounts could not be saved to " + fresh);
  std::filesystem::rename(fresh, file);
}

bool Accounts::IsName(const std::string& name) {
  // The parameter is unsigned because isalnum is undefined for negative values.
  return name.size() >= 3 && name.size() <= 20 && std::all_of(name.begin(), name.end(), [](unsigned char c) {
           return std::isalnum(c) || c == '.' || c == '_' || c == '-';
         });
}

bool Accounts::IsPassword(const std::string& password) {
  // Counts bytes, so a character outside ASCII takes up several in UTF-8.
  return password.size() >= 6 && password.size() <= 64;
}
