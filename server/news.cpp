// What is new for a player: the dots on buttons, and the box of short news.
#include "client/protocol/messages/account.hpp"
#include "server/game_server.hpp"

using namespace Qm;

namespace {

// Features put their dots into the account: data["new"]["3"] = true, by the number of the kind.
bool IsNew(const Account& account, REDPOINT point) {
  return account.data["new"][std::to_string(static_cast<int>(point))].Bool();
}

// The time is divided by 1000 here because the message box handler copies it unchanged into `sec`.
// An entry starts unread.
Json Entry(int id, MessageType type, const char* nick, const char* content) {
  return Json::Object({{"id", id},
                       {"type", static_cast<int>(type)},
                       {"nick", nick},
                       {"content", content},
                       {"time", Time::Utc() / 1000},
                       {"read", false}});
}

// The first call for an account stores three entries, highest id first, so their times are those
// of that call. Later calls return the stored list. The reference points into the account's data,
// so copy the entries before replacing the list.
const Json& News(Account& account) {
  if (!account.data["news"])
    account.data.Set("news",
                     Json::Array{Entry(3, MessageType::MessageType_Zan, "Noor", ""),
                                 Entry(2, MessageType::MessageType_Flower, "Kofi", ""),
                                 Entry(1, MessageType::MessageType_System, "", "Welcome to the festival!")});
  return account.data["news"];
}

const Handlers kNews{
    On<CS_PacketRedPointReq>([](Session& session, const auto& request) {
      session.Send<CS_PacketRedPointRes>([&](auto& answer) {
        answer.point = request.point;
        // Asking leaves the flag as it is, so the dot does not go out by being looked up.
        answer.bNew = IsNew(*session.account, request.point);
      });
    }),

    On<CS_PacketMessageBoxReq>([](Session& session, const auto&) {
      session.Send<CS_PacketMessageBoxRes>([&](auto& answer) {
        for (const Json& entry : News(*session.account).Items()) {
          auto& info = answer.messagebox.emplace_back(std::make_shared<MessageBoxInfo>());
          info->id = entry["id"].Int();
          info->type = static_cast<MessageType>(entry["type"].Int());
          info->nick = entry["nick"].Text();
          info->content = entry["content"].Text();
          info->sec = entry["time"].Int();
          info->readflag = entry["read"].Bool();
        }
      });
    }),

    On<CS_PacketMessageBoxReadReq>([](Session& session, const auto& request) {
      // A copy, since News gives read-only access; it replaces the stored list as a whole below.
      Json::Array news = News(*session.account).Items();
      // One request marks all entries of its type up to its id, and leaves other types alone. With
      // the three first entries, the flower type and id 3 mark entry 2 only.
      for (Json& entry : news)
        if (entry["type"].Int() == static_cast<int>(request.messagetype) && entry["id"].Int() <= request.id)
          entry.Set("read", true);
      session.account->data.Set("news", std::move(news));
      session.server.accounts.Save();
      session.Send<CS_PacketMessageBoxReadRes>([&](auto& answer) {
        answer.messagetype = request.messagetype;
        answer.id = request.id;
      });
    }),
};

}  // namespace
