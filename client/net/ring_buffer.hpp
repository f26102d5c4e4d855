#pragma once
#include <mutex>
#include <string>
#include <string_view>
#include <vector>

// Passes bytes from the socket's thread to the main thread.
class RingBuffer {
 public:
  explicit RingBuffer(std::size_t size) : bytes(size) {}

  std::size_t Push(std::string_view data);  // returns how many bytes fitted
  std::size_t Size() const;
  bool Peek(char* to, std::size_t count) const;  // false if the buffer holds fewer
  bool Pop(char* to, std::size_t count);         // like Peek, but removes the bytes
  void Clear();
  // True if data did not fit since the buffer was last empty.
  bool WasFull() const;

 private:
  mutable std::mutex mutex;
  std::vector<char> bytes;
  std::size_t first = 0, used = 0;
  bool wasFull = false;
};
