#pragma once

// Texts of the chat, and about voices.
namespace Texts {
constexpr int kPrivate = 1152, kSystem = 2022, kNoVoiceDuringSongs = 2297, kCannotHearYou = 4132,
              kNoTalkDuringSongs = 9167;
}  // namespace Texts
