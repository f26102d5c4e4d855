/*
 * Draws bytes from OpenSSL's generator, and throws rather than return bytes that could be guessed.
 */
#include "server/core/random_bytes.hpp"

#include <openssl/rand.h>

#include <stdexcept>

std::string Server::RandomBytes(std::size_t count) {
  std::string bytes(count, '\0');
  if (RAND_bytes(reinterpret_cast<unsigned char*>(bytes.data()), static_cast<int>(count)) != 1)
    throw std::runtime_error("no random bytes");
  return bytes;
}
