/*
 * Brings shown media up to date in place, but changes nothing unless both lists hold the same ids,
 * in whatever order.
 */
#include "client/media/media_counts.hpp"

bool MediaCounts::CopyCounts(const List& shown, const List& latest) {
  auto id = [](auto& info) { return info->mediaid; };
  if (!std::ranges::is_permutation(shown, latest, {}, id, id)) return false;
  for (auto& info : shown) {
    auto& news = **std::ranges::find(latest, info->mediaid, id);
    info->praise = news.praise;
    info->comments = news.comments;
    info->commentlimit = news.commentlimit;
  }
  return true;
}
