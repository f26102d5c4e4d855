#pragma once
#include "client/protocol/records/media.hpp"

// What others say about a player's photos and recordings grows while she has them before her.
namespace MediaCounts {

using List = std::vector<std::shared_ptr<Qm::MEDIA_INFO>>;

// The records on show take the counts of the latest ones. False when these are of other media: then the list
// has to be drawn anew.
bool Take(const List& shown, const List& latest);

}  // namespace MediaCounts
