#pragma once
#include <list>
#include <set>

#include "client/model/session/awaited_answer.hpp"
#include "client/net/frames.hpp"

// Requests that cost or bring something, and that no window need wait for: each is on its way once, and after
// a lost line the player hears what became of it. Scripts say AskServerOnce.
class AskedOnce : public Singleton<AskedOnce>, public Ears {
 public:
  // AskedOnce::Ask<CS_PacketPetEvolReq>([&](auto& request) { request.petuid = id; });
  // False when it did not go out, which the player has heard.
  template <class Request>
  static bool Ask(const std::function<void(Request&)>& fill = nullptr, bool isAlone = false) {
    const auto request = Message::New<Request>();
    if (fill) fill(*request);
    return Send(request, isAlone, [&] { Client::Channel().Send(request); });
  }
  // The same, for what is pointless twice, as another name is before the first has been answered.
  template <class Request>
  static bool AskAlone(const std::function<void(Request&)>& fill) {
    return Ask(fill, true);
  }
  static bool Send(const std::shared_ptr<Message>& request, bool isAlone, const MethodCallback1& send);

  // What a script's AwaitedAnswer rests on: `answered` gets the answer's bytes or, when they were lost,
  // whether the request was granted. What is `about` the same waits for its turn.
  static bool Await(const std::shared_ptr<Message>& request, const std::string& about,
                    const MethodCallback2& answered);
  static bool IsAwaited(const std::string& about);

 private:
  struct Asked {
    std::uint32_t kind = 0;
    std::string about;         // as a rule the whole request
    MethodCallback2 answered;  // none: the player is told
    AwaitedAnswer answer{[this](bool isGranted) {
      const auto tell = std::exchange(answered, nullptr);  // who hears it may end this
      tell ? tell(isGranted) : AwaitedAnswer::Say(isGranted);
    }};
  };
  Asked& Find(Frames::Ids ids, const std::string& about, bool isAlone);
  void HearKind(Frames::Ids ids);
  std::list<Asked> all;  // the oldest first
  std::set<std::uint32_t> heardKinds;
};
