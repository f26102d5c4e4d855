#include "client/net/request_number.hpp"

#include <random>

std::int64_t RequestNumber::New() {  // random: unique across sessions and devices
  std::random_device random;
  return (std::int64_t{random() >> 1} << 32 | random()) | 1;
}
