/*
 * Keeps sign-in accounts in the store and checks their passwords. The decoded length of a digest
 * tells its kind: 48 bytes are a salt and a scrypt digest, 32 are the SHA-256 of a guest's
 * password. Add creates the login and its name entry, and Guest builds on it with a second entry
 * for the device. Digest and Matches do not touch the store.
 */
#include "server/core/accounts.hpp"

#include <openssl/crypto.h>
#include <openssl/evp.h>

#include "engine/base/log.hpp"
#include "engine/base/text.hpp"
#include "engine/data/base64.hpp"
#include "server/core/random_bytes.hpp"

namespace Server {

namespace {

constexpr std::size_t kSalt = 16, kDigest = 32;
constexpr int kFirstAccount = 10001;

// scrypt with 16 MiB, to slow down attacks on a stolen database.
std::string SlowDigest(const std::string& secret, const std::string& salt) {
  std::string digest(kDigest, '\0');
  if (EVP_PBE_scrypt(secret.data(), secret.size(), reinterpret_cast<const unsigned char*>(salt.data()),
                     salt.size(), 1 << 14, 8, 1, 64 << 20, reinterpret_cast<unsigned char*>(digest.data()),
                     digest.size()) != 1)
    throw std::runtime_error("scrypt failed");
  // The salt goes in front, so that Matches can cut it off again: 16 + 32 = 48 bytes.
  return salt + digest;
}

// A device ID and a guest's password are long and random, so one round of SHA-256 is enough.
std::string QuickDigest(const std::string& secret) {
  std::string digest(EVP_MAX_MD_SIZE, '\0');
  unsigned size = 0;
  if (EVP_Digest(secret.data(), secret.size(), reinterpret_cast<unsigned char*>(digest.data()), &size,
                 EVP_sha256(), nullptr) != 1)
    throw std::runtime_error("SHA-256 failed");
  return digest.substr(0, size);
}

}  // namespace

std::string Accounts::Digest(const std::string& password) {
  return ToBase64(SlowDigest(password, RandomBytes(kSalt)));
}

bool Accounts::IsGuestDigest(const std::string& digest) { return FromBase64(digest).size() == kDigest; }

bool Accounts::Matches(const std::string& password, const std::string& digest) {
  std::string known = FromBase64(digest), salt = known;
  // An empty digest is padded to a full salt here, so scrypt still runs; then the sizes 48 and 0
  // differ.
  salt.resize(kSalt);
  std::string now = IsGuestDigest(digest) ? QuickDigest(password) : SlowDigest(password, salt);
  // CRYPTO_memcmp takes the same time wherever the bytes differ, but needs equal sizes, hence the
  // check before it.
  return now.size() == known.size() && CRYPTO_memcmp(now.data(), known.data(), now.size()) == 0;
}

int Accounts::Find(const std::string& name) {
  return IsValidName(name) ? store.FindByName<Kept::Login>(Lower(name)) : 0;
}

int Accounts::Add(const std::string& name, const std::string& digest) {
  if (Find(name)) return 0;
  // One above the highest number, but at least 10001: after 10007 comes 10008.
  int usersn = std::max(kFirstAccount, store.Highest<Kept::Login>() + 1);
  auto& login = store.Get<Kept::Login>(usersn);
  login.name = name;
  login.password = digest;
  store.SetName<Kept::Login>(Lower(name), usersn);
  return usersn;
}

int Accounts::Guest(const std::string& device, std::string& password) {
  const std::string key = "device " + ToBase64(QuickDigest(device));  // has a space, unlike chosen names
  int usersn = store.FindByName<Kept::Login>(key);
  if (!usersn) {
    // Aligns a guest's name with its number: if the highest is 10007, this starts at 7, and the
    // first try is Guest8 for account 10008. For a taken name Add returns 0, and the loop tries
    // the next.
    int number = std::max(0, store.Highest<Kept::Login>() + 1 - kFirstAccount);
    while (!usersn) usersn = Add("Guest" + std::to_string(++number));
    store.SetName<Kept::Login>(key, usersn);
  }
  password = ToBase64(RandomBytes(15));
  // Replaces the digest at each call, so a password handed out earlier stops matching.
  store.Get<Kept::Login>(usersn).password = ToBase64(QuickDigest(password));
  return usersn;
}

bool Accounts::IsKnownAddress(int usersn, const std::string& address) {
  return std::ranges::count(store.Get<Kept::Login>(usersn).places, address);
}

void Accounts::RememberAddress(int usersn, const std::string& address) {
  constexpr std::size_t kMost = 5;
  auto& places = store.Get<Kept::Login>(usersn).places;
  // Erasing first keeps each address once, so the list grows by at most one and a single pop_back
  // is enough.
  std::erase(places, address);
  places.insert(places.begin(), address);
  if (places.size() > kMost) places.pop_back();
}

std::string Accounts::LastAddressOf(int usersn) {
  auto& places = store.Get<Kept::Login>(usersn).places;
  return places.empty() ? std::to_string(usersn) : places[0];
}

bool Accounts::IsValidName(const std::string& name) {
  return name.size() >= 3 && name.size() <= 20 && std::all_of(name.begin(), name.end(), [](unsigned char c) {
           return std::isalnum(c) || c == '.' || c == '_' || c == '-';
         });
}

bool Accounts::IsValidPassword(const std::string& password) {
  return password.size() >= 6 && password.size() <= 64;
}

}  // namespace Server
