#include "server/core/accounts.hpp"

#include <openssl/crypto.h>
#include <openssl/evp.h>
#include <openssl/rand.h>

#include "engine/base/log.hpp"
#include "engine/base/text.hpp"
#include "engine/data/base64.hpp"
#include "server/player/kept.hpp"

namespace Server {

namespace {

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
  bool usable = known.size() == kSalt + kDigest;
  std::string now = Derive(secret, usable ? known.substr(0, kSalt) : std::string(kSalt, '\0'));
  return usable && CRYPTO_memcmp(now.data(), known.data(), now.size()) == 0;
}

}  // namespace

int Accounts::Find(const std::string& name) {
  for (int usersn : store.Numbers<Kept::Login>())
    if (SameText(store.Get<Kept::Login>(usersn).name, name)) return usersn;
  return 0;
}

int Accounts::Register(const std::string& name, const std::string& password) {
  if (Find(name)) return 0;
  auto all = store.Numbers<Kept::Login>();
  int usersn = all.empty() ? 10001 : all.back() + 1;
  auto& login = store.Get<Kept::Login>(usersn);
  login.name = name;
  login.password = Digest(password);
  return usersn;
}

int Accounts::Guest(const std::string& device, std::string& password) {
  password = ToBase64(Random(15));
  std::string digest = DigestOfDevice(device);
  for (int usersn : store.Numbers<Kept::Login>())
    if (auto& login = store.Get<Kept::Login>(usersn); login.device == digest) {
      login.password = Digest(password);
      return usersn;
    }
  int usersn = 0;
  for (int number = 1; !usersn; ++number) usersn = Register("Guest" + std::to_string(number), password);
  store.Get<Kept::Login>(usersn).device = digest;
  return usersn;
}

bool Accounts::Check(int usersn, const std::string& password) {
  return Matches(password, store.Get<Kept::Login>(usersn).password);
}

bool Accounts::IsName(const std::string& name) {
  return name.size() >= 3 && name.size() <= 20 && std::all_of(name.begin(), name.end(), [](unsigned char c) {
           return std::isalnum(c) || c == '.' || c == '_' || c == '-';
         });
}

bool Accounts::IsPassword(const std::string& password) {
  return password.size() >= 6 && password.size() <= 64;
}

}  // namespace Server
