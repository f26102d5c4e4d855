#pragma once
#include "engine/base/value.hpp"

// The cipher of the connection, the installed archives and the recordings.
class Rc4 {
 public:
  // Copies `In` to `Out` and encrypts its first `datalen` bytes; decrypts likewise, so `Type` is ignored.
  // Returns 1.
  static int rc4_go(Bytes& Out, const Bytes& In, int datalen, const Bytes& Key, int keylen, int Type);

  // Eight bytes shared by client, server and content tools; set by the build. Every copy of the game contains
  // them, so they protect no secrets.
  static const Bytes& BuiltInKey();
};
