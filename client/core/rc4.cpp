/*
 * Offers the engine's RC4 to scripts and client code with explicit lengths, and holds the built-in
 * key.
 */
#include "client/core/rc4.hpp"

#include "engine/base/reflect.hpp"
#include "engine/data/rc4.hpp"

RECORD(Rc4);

int Rc4::rc4_go(Bytes& Out, const Bytes& In, int datalen, const Bytes& Key, int keylen, int Type) {
  SCRIPTED_STATIC(Rc4, rc4_go, Out, In, datalen, Key, keylen, Type);
  if (datalen < 0 || static_cast<std::size_t>(datalen) > In.size())
    throw std::out_of_range("rc4_go: datalen");
  if (keylen < 1 || static_cast<std::size_t>(keylen) > Key.size()) throw std::out_of_range("rc4_go: keylen");
  // Follows the checks, so `Out` is unchanged if they throw. Bytes beyond `datalen` stay plain:
  // with 10 bytes and a `datalen` of 4, the last 6 are merely copied.
  Out = In;
  Rc4InPlace(Out.data(), static_cast<std::size_t>(datalen),
             std::string_view(Key).substr(0, static_cast<std::size_t>(keylen)));
  return 1;
}

const Bytes& Rc4::BuiltInKey() {
  static const Bytes key(std::string(BUILT_IN_KEY));
  // The size includes the literal's terminating zero, hence nine.
  static_assert(sizeof(BUILT_IN_KEY) == 9, "the built-in key has eight bytes");
  return key;
}
