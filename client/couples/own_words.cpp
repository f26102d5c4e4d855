#include "client/couples/own_words.hpp"

#include "client/model/chat/chat_manager.hpp"
#include "client/model/couples/lovers_tree_mgr.hpp"
#include "client/net/client.hpp"
#include "client/protocol/messages/couples.hpp"
#include "client/ui/ui_manager.hpp"

bool SendOwnWords(const std::string& words) {
  const auto search = Qm::UIManager::GetWindow("ReconnectServerWindow");
  if (search && search->IsOpen()) return false;  // Return reaches a field also behind it
  return Client::Send<Qm::CS_PacketCoupleModifyReq>([&](auto& request) {
    auto couple = LoversTreeMgr::Ins().coupleInfo;
    request.name = couple->name;
    request.notice = ChatManager::Instance().ValidateText(words);
    request.ring = couple->ringcode;
  });
}
