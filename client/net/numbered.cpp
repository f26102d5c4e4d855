#include "client/net/numbered.hpp"

#include <random>

#include "client/net/client.hpp"

RECORD(Numbered);
METHODS(Numbered, Send);

std::int64_t Numbered::New() {  // never one of an earlier evening, nor of another device
  std::random_device random;
  return (std::int64_t{random() >> 1} << 32 | random()) | 1;
}

std::int64_t Numbered::Send(const std::shared_ptr<Message>& request) {
  const Numbered one;
  return Client::Channel().Send(request) ? one.number : 0;
}
