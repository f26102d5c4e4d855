#pragma once
#include <deque>
#include <mutex>
#include <optional>

#include "engine/base/value.hpp"

// Queue of decoded voice from the worker thread to the player. Drops blocks when full.
class DecodedBlocks {
 public:
  struct Block {
    Bytes pcm;
    int begin = 0, end = 0;  // positions in the sender's samples
  };

  void Push(Block block) {
    std::scoped_lock lock(mutex);
    if (bytes + block.pcm.size() > kMostBytes) return;
    bytes += block.pcm.size();
    blocks.push_back(std::move(block));
  }
  std::optional<Block> Pop() {
    std::scoped_lock lock(mutex);
    if (blocks.empty()) return {};
    std::optional<Block> first = std::move(blocks.front());
    blocks.pop_front();
    bytes -= first->pcm.size();
    return first;
  }
  void Clear() {
    while (Pop()) continue;
  }

 private:
  static constexpr std::size_t kMostBytes = 4 << 20;  // some twenty seconds
  std::mutex mutex;
  std::deque<Block> blocks;
  std::size_t bytes = 0;
};
