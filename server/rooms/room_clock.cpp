/*
 * Keeps delayed jobs ordered by due time, with a wake-up set for the earliest. RunLater files a
 * job and SetTimer arms the server's timer, which hands due jobs to the server one by one and arms
 * itself again. The field `next` ties them together: a timer whose time no longer matches it does
 * nothing.
 */
#include "server/rooms/room_clock.hpp"

#include <limits>

namespace Server {

namespace {

struct RoomClock {
  static constexpr double kNever = std::numeric_limits<double>::max();
  std::multimap<double, RoomJob> jobs;
  double next = kNever;  // time of the next wake-up
};

void Run(const RoomJob& job) {
  if (auto room = job.room.lock()) job.run(*room);
}

void SetTimer(GameServer& server) {
  auto& clock = server.notes.Of<RoomClock>();
  // A wake-up at the same time or earlier will do, since it calls SetTimer again for the jobs that
  // remain.
  if (clock.jobs.empty() || clock.jobs.begin()->first >= clock.next) return;
  clock.next = clock.jobs.begin()->first;
  server.After(clock.next - Time::Real(), [&server, now = clock.next] {
    auto& clock = server.notes.Of<RoomClock>();
    if (clock.next != now) return;  // an earlier timer ran instead
    clock.next = RoomClock::kNever;
    while (!clock.jobs.empty() && clock.jobs.begin()->first <= Time::Real())
      server.After(0, [job = clock.jobs.extract(clock.jobs.begin()).mapped()] { Run(job); });
    SetTimer(server);
  });
}

void DropJobs(Room& room) {
  // CloseRoom calls this before it erases the room, so the weak pointers can still be locked and
  // compared.
  std::erase_if(room.server.notes.Of<RoomClock>().jobs,
                [&](auto& each) { return each.second.room.lock().get() == &room; });
}

const RoomListener kClock{{.closes = DropJobs}};

}  // namespace

void RunLater(GameServer& server, double seconds, RoomJob job) {
  if (seconds <= 0) return server.After(0, [job] { Run(job); });
  server.After(0, [&server, due = Time::Real() + seconds, job] {  // after the caller's commit
    if (job.room.expired()) return;
    server.notes.Of<RoomClock>().jobs.emplace(due, job);
    SetTimer(server);
  });
}

}  // namespace Server
