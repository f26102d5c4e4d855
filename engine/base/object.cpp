/*
 * Keeps the table of living objects behind Handle and Ref, and ends objects in steps. A
 * constructor takes a slot and a new id, and a Handle finds its object only while the slot holds
 * that id. Destroy queues a handle, DestroyNow ends the object and makes its handles fail, and
 * FinishDestroyed deletes it. The mutex guards slots and watched ids, but not `ending` and
 * `ended`, so these calls belong on one thread.
 */
#include "engine/base/object.hpp"

#include <array>
#include <atomic>
#include <memory>
#include <mutex>
#include <vector>

#include "engine/base/names.hpp"

namespace {

struct Slot {
  std::atomic<std::uint32_t> id{0};
  std::atomic<Object*> object{nullptr};
  bool isWatched = false;
};

// Pages never move, so other threads can look up objects without a lock.
constexpr std::size_t kPageSize = 4096;
std::array<std::atomic<Slot*>, 1024> pages{};
std::mutex mutex;
std::uint32_t used = 1, lastId = 0;  // slot 0 is reserved for empty Refs

std::vector<std::uint32_t>& FreeSlotList() {
  static auto* slots = new std::vector<std::uint32_t>;  // never freed: other static objects use it at exit
  return *slots;
}

// Slot 5000 is entry 904 of page 1.
Slot& At(std::uint32_t slot) {
  return pages[slot / kPageSize].load(std::memory_order_acquire)[slot % kPageSize];
}

Handle Take(Object* object) {
  std::scoped_lock lock(mutex);
  std::uint32_t slot;
  if (auto& free = FreeSlotList(); !free.empty()) {
    slot = free.back();
    free.pop_back();
  } else {
    slot = used++;
    auto& page = pages.at(slot / kPageSize);
    if (!page) page = new Slot[kPageSize];
  }
  // The object is stored before the id: a thread that reads the new id in Handle::Find then also
  // sees the object.
  At(slot).object = object;
  At(slot).id.store(++lastId, std::memory_order_release);
  return {slot, lastId};
}

// Holds handles, not pointers: an object queued twice, or deleted in the meantime, is simply not
// found.
std::vector<Handle> ending;
std::vector<std::unique_ptr<Object>> ended;

std::vector<std::function<void(Object*)>>& Stops() {
  static std::vector<std::function<void(Object*)>> stops;
  return stops;
}

std::vector<int>& EndedWatchedIds() {  // ids that FinishDestroyed will report
  static auto* ids = new std::vector<int>;
  return *ids;
}
std::function<void(int id)> tellWatchedEnd;

}  // namespace

void ThrowNoObject(const std::type_info& type) {
  throw DeadReference(("there is no " + reflect::ScriptName(type)).c_str());
}

Object* Handle::Find(Handle handle) {
  if (!handle.id) return nullptr;
  const Slot& slot = At(handle.slot);
  return slot.id.load(std::memory_order_acquire) == handle.id ? slot.object.load(std::memory_order_relaxed)
                                                              : nullptr;
}

Object::Object() : handle(Take(this)) {}

Object::~Object() {
  // Look-ups must fail before the slot is free for another object.
  At(handle.slot).id = 0;
  std::scoped_lock lock(mutex);
  if (std::exchange(At(handle.slot).isWatched, false)) EndedWatchedIds().push_back(Id());
  FreeSlotList().push_back(handle.slot);
}

void Destroy(Object* object) {
  if (object) ending.push_back(object->handle);
}

void DestroyNow(Object* object) {
  if (!object || !Handle::Find(object->handle)) return;
  object->End();
  if (!Handle::Find(object->handle)) return;  // End() has destroyed it
  for (auto& stop : Stops()) stop(object);
  // Cleared only after End() and the listeners, which may still use Refs to the object. From here
  // on, a second DestroyNow does nothing.
  At(object->handle.slot).id = 0;
  ended.emplace_back(object);
}

void FinishDestroyed() {
  for (std::size_t i = 0; i < ending.size(); ++i) DestroyNow(Handle::Find(ending[i]));  // End() may add more
  ending.clear();
  // Moved out first, since destructors may call DestroyNow and add to `ended`. Those objects wait
  // for the next call.
  std::exchange(ended, {}).clear();
  std::vector<int> gone;
  {
    std::scoped_lock lock(mutex);
    // Swapped out so that the callbacks run without the lock, which creating or deleting an object
    // needs.
    gone.swap(EndedWatchedIds());
  }
  for (int id : gone) tellWatchedEnd(id);
}

void WhenDestroyed(std::function<void(Object*)> stop) { Stops().push_back(std::move(stop)); }

void WatchEnd(const Object* object) {
  std::scoped_lock lock(mutex);
  At(object->handle.slot).isWatched = true;
}
void WhenWatchedEnds(std::function<void(int id)> forget) { tellWatchedEnd = std::move(forget); }
