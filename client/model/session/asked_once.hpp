#pragma once
#include <list>
#include <set>

#include "client/model/session/awaited_answer.hpp"
#include "client/net/frames.hpp"

// Requests without a waiting window, such as payments: none is pending twice, and after a disconnect the
// player is told the outcome. Scripts call AskServerOnce.
class AskedOnce : public Singleton<AskedOnce>, public Ears {
 public:
  // AskedOnce::Ask<CS_PacketPetEvolReq>([&](auto& request) { request.petuid = id; });
  // False if not sent; the player has been told.
  template <class Request>
  static bool Ask(const std::function<void(Request&)>& fill = nullptr, bool isAlone = false) {
    const auto request = Message::New<Request>();
    if (fill) fill(*request);
    return Send(request, isAlone, [&] { Client::Channel().Send(request); });
  }
  // Like Ask, but with only one pending request of this type, as for a rename.
  template <class Request>
  static bool AskOneAtATime(const std::function<void(Request&)>& fill) {
    return Ask(fill, true);
  }
  static bool Send(const std::shared_ptr<Message>& request, bool isAlone, const MethodCallback1& send);

  // Implements the scripts' AwaitedAnswer: `answered` gets the answer's bytes or, if lost, whether the
  // request was granted. Refused while one with the same `about` is pending.
  static bool Await(const std::shared_ptr<Message>& request, const std::string& about,
                    const MethodCallback2& answered);
  static bool IsAwaited(const std::string& about);

 private:
  struct Asked {
    std::uint32_t kind = 0;
    std::string about;         // usually the encoded request
    MethodCallback2 answered;  // if null, a tip tells the player
    AwaitedAnswer answer{[this](bool isGranted) {
      const auto tell = std::exchange(answered, nullptr);  // `tell` may destroy this
      tell ? tell(isGranted) : AwaitedAnswer::Say(isGranted);
    }};
  };
  Asked& Find(Frames::Ids ids, const std::string& about, bool isAlone);
  void ListenForAnswers(Frames::Ids ids);
  std::list<Asked> all;  // the oldest first
  std::set<std::uint32_t> heardKinds;
};
