#pragma once

// The number of a head icon: a built-in picture, or a portrait, encoded as the hair's item code and one digit
// for the skin tone.
struct Likeness {
  static constexpr int kLastBuiltIn = 99, kFirstSkin = 22001, kTones = 5;
  int hair = 0, tone = 0;

  static constexpr int IconOf(int hair, int skin) {
    return hair * 10 + (skin >= kFirstSkin && skin < kFirstSkin + kTones ? skin - kFirstSkin : 0);
  }
  static constexpr Likeness Of(int icon) {
    return icon > kLastBuiltIn ? Likeness{icon / 10, icon % 10 % kTones} : Likeness{};
  }
};
