/*
 * A fixed-size byte queue guarded by a mutex. `first` is the oldest byte and `used` the number
 * held, so writing starts at their sum, modulo the size. Reading is all or nothing, while writing
 * may be partial.
 */
#include "client/net/ring_buffer.hpp"

#include <algorithm>

namespace {

// Copies a range that may wrap around.
template <class F>
void CopyWrapped(std::size_t from, std::size_t count, std::size_t size, F copy) {
  // With size 8, from 6 and count 5, it copies 2 bytes at 6, then 3 at 0.
  std::size_t head = std::min(count, size - from);
  copy(from, std::size_t{0}, head);
  copy(std::size_t{0}, head, count - head);
}

}  // namespace

std::size_t RingBuffer::Push(std::string_view data) {
  std::scoped_lock lock(mutex);
  // Unread bytes are not overwritten: what does not fit is left to the caller, who learns the
  // count.
  std::size_t count = std::min(data.size(), bytes.size() - used);
  CopyWrapped((first + used) % bytes.size(), count, bytes.size(),
              [&](std::size_t at, std::size_t from, std::size_t n) {
                std::copy_n(data.data() + from, n, bytes.data() + at);
              });
  used += count;
  if (count < data.size()) wasFull = true;
  return count;
}

std::size_t RingBuffer::Size() const {
  std::scoped_lock lock(mutex);
  return used;
}

bool RingBuffer::Peek(char* to, std::size_t count) const {
  std::scoped_lock lock(mutex);
  if (count > used) return false;
  CopyWrapped(first, count, bytes.size(), [&](std::size_t at, std::size_t from, std::size_t n) {
    std::copy_n(bytes.data() + at, n, to + from);
  });
  return true;
}

bool RingBuffer::Pop(char* to, std::size_t count) {
  // `Peek` takes the lock itself, so it must be released before locking again here. In between,
  // `Push` can only append, but a second reader or a `Clear` could take the peeked bytes: all
  // reading belongs on one thread.
  if (!Peek(to, count)) return false;
  std::scoped_lock lock(mutex);
  first = (first + count) % bytes.size();
  used -= count;
  // Stays set until the buffer is quite empty, so the reader keeps its faster pace for the whole
  // backlog.
  if (!used) wasFull = false;
  return true;
}

void RingBuffer::Clear() {
  std::scoped_lock lock(mutex);
  first = used = 0;
  wasFull = false;
}

bool RingBuffer::WasFull() const {
  std::scoped_lock lock(mutex);
  return wasFull;
}
