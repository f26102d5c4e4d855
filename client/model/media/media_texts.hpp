#pragma once

// Texts of recordings and pictures.
namespace Texts {
constexpr int kCommentIsGone = 2308, kNotSent = 9009, kUnknownSong = 9093, kSortOut = 9115, kSorted = 9116,
              kDownloadFailed = 9173;
}  // namespace Texts
