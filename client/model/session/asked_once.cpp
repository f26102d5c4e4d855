/*
 * Keeps a list of requests and refuses one while a matching one is pending. Send and Await both go
 * through Find, which makes sure that answers are heard, drops settled entries and returns a
 * matching or new one. The entry's AwaitedAnswer then decides whether to send. Arriving answers
 * are matched by kind and request number.
 */
#include "client/model/session/asked_once.hpp"

#include "client/net/request_number.hpp"

CLASS(AskedOnce, LuaObjectBase);
METHODS(AskedOnce, Send, Await, IsAwaited);

bool AskedOnce::Send(const std::shared_ptr<Message>& request, bool isAlone, const MethodCallback1& send) {
  const std::string bytes = request->Encode();
  return Instance().Find(Frames::ReadIds(bytes), bytes, isAlone).answer.Ask([&] { send(); });
}

bool AskedOnce::Await(const std::shared_ptr<Message>& request, const std::string& about,
                      const MethodCallback2& answered) {
  auto& asked = Instance().Find(Frames::ReadIds(request->Encode()), about, false);
  // A pending entry keeps its first callback, as the Ask below refuses the new request.
  if (!asked.answer.IsOnItsWay()) asked.answered = answered;
  return asked.answer.Ask([&] { Client::Channel().Send(request); });
}

bool AskedOnce::IsAwaited(const std::string& about) {
  return std::ranges::any_of(
      Instance().all, [&](const Asked& each) { return each.about == about && each.answer.IsOnItsWay(); });
}

AskedOnce::Asked& AskedOnce::Find(Frames::Ids ids, const std::string& about, bool isAlone) {
  ListenForAnswers(ids);
  // Comes before the search, so that a match is always a pending request.
  std::erase_if(all, [](const Asked& each) { return !each.answer.IsOnItsWay(); });
  const auto same = std::ranges::find_if(
      all, [&](const Asked& each) { return each.kind == ids.Key() && (isAlone || each.about == about); });
  if (same != all.end()) return *same;
  auto& asked = all.emplace_back();
  asked.kind = ids.Key();
  asked.about = about;
  return asked;
}

// Answers have the ids of their requests; so do notifications caused by other players.
void AskedOnce::ListenForAnswers(Frames::Ids ids) {
  // One listener serves all requests of a kind; a second would handle each answer twice.
  if (!heardKinds.insert(ids.Key()).second) return;
  Listen(static_cast<Qm::PacketID>(ids.id1), static_cast<Qm::PacketID2>(ids.id2),
         [this, kind = ids.Key()](const Bytes& stream) {
           for (auto& each : all) {
             // End changes the entry, so it is asked last, once kind and number fit.
             if (each.kind != kind || !RequestNumber::IsAnswered(each.answer.Number()) || !each.answer.End())
               continue;
             // Moved out first, because `tell` may make a new request and Find would then erase
             // this entry. For the same reason the loop ends here.
             if (const auto tell = std::exchange(each.answered, nullptr)) tell(stream);
             return;
           }
         });
}
