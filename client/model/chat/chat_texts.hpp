#pragma once

// Text ids of chat and voice.
namespace Texts {
constexpr int kPrivate = 1152, kSystem = 2022, kNoVoiceDuringSongs = 2297, kCannotHearYou = 4132,
              kNoTalkDuringSongs = 9167;
}  // namespace Texts
