#include "client/model/session/asked_once.hpp"

#include "client/net/numbered.hpp"

RECORD(AskedOnce);
METHODS(AskedOnce, Send);

bool AskedOnce::Send(const std::shared_ptr<Message>& request, bool isAlone, const MethodCallback1& send) {
  auto& all = Instance().all;
  const std::string bytes = request->Encode();
  const auto ids = Frames::ReadIds(bytes);
  Instance().HearKind(ids);
  std::erase_if(all, [](const Asked& each) { return !each.answer.IsOnItsWay(); });
  auto same = std::ranges::find_if(
      all, [&](const Asked& each) { return each.kind == ids.Key() && (isAlone || each.request == bytes); });
  if (same == all.end()) {
    same = all.emplace(all.end());
    same->kind = ids.Key();
    same->request = bytes;
  }
  return same->answer.Ask([&] { send(); });
}

// Answers travel under the ids of their requests, and so does news of what others have asked.
void AskedOnce::HearKind(Frames::Ids ids) {
  if (!heardKinds.insert(ids.Key()).second) return;
  Listen(static_cast<Qm::PacketID>(ids.id1), static_cast<Qm::PacketID2>(ids.id2),
         [this, kind = ids.Key()](const Bytes&) {
           for (auto& each : all)
             if (each.kind == kind && Numbered::IsAnswered(each.answer.Number()) && each.answer.End()) return;
         });
}
