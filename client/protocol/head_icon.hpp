#pragma once

// A head icon's number names a built-in picture, or a likeness: the item code of the hair, and the skin's
// tone as one more digit.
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
