#pragma once
#include "engine/base/value.hpp"

// The cipher of the connection, the installed archives and the recordings.
class Rc4 {
 public:
  // Out becomes the input with its first `datalen` bytes ciphered; to encipher (0) and to decipher is the
  // same. Gives 1.
  static int rc4_go(Bytes& Out, const Bytes& In, int datalen, const Bytes& Key, int keylen, int Type);

  // Eight bytes that client, server and content tools share; they come from the build. Whoever has the game
  // has them: they keep nothing secret.
  static const Bytes& BuiltInKey();
};
