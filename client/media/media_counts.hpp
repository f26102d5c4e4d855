#pragma once
#include "client/protocol/records/media.hpp"

// Updates reaction counts of a player's photos and recordings while they are shown.
namespace MediaCounts {

using List = std::vector<std::shared_ptr<Qm::MEDIA_INFO>>;

// Copies the counts of `latest` to `shown`. False if the media differ: then the list must be rebuilt.
bool CopyCounts(const List& shown, const List& latest);

}  // namespace MediaCounts
