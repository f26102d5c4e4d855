/*
 * Keeps one selected couple on show, with its avatar, name board and left menu, and remembers the
 * records received. setCoupleId shows a known record at once; for an unknown one it clears the
 * view and asks the server, and onCoupleInfoRes shows the answer if that couple is still selected.
 * The static methods reach the current instance through live. While the ranking is open, Show does
 * nothing, but the selection is still recorded.
 */
#include "client/couples/tree/couple_avatar.hpp"

#include "client/model/player/role_manager.hpp"
#include "client/protocol/messages/couples.hpp"

CLASS(CoupleAvatar, ChildWindow);
CONSTRUCTOR(CoupleAvatar, Node*);
FIELDS(CoupleAvatar, _coupleInfos);

using namespace Qm;

namespace {
int OwnCoupleId() { return static_cast<int>(RoleManager::Instance().SelfData()->CoupleID); }
}  // namespace

CoupleAvatar::CoupleAvatar(Node* root) : ChildWindow(root) {
  _coupleInfos[OwnCoupleId()] = LoversTreeMgr::Ins().coupleInfo;
  Listen<CS_PacketCoupleInfoRes>({this, &CoupleAvatar::onCoupleInfoRes});
  Listen(MH_LoversTree, MA_CoupleChange, {this, &CoupleAvatar::OnRankingToggled});
  live = this;  // last, since a missing player throws above
}

CoupleAvatar::~CoupleAvatar() {
  // A newer instance may have taken over live, and it must stay.
  if (live == this) live = nullptr;
}

void CoupleAvatar::selectCoupleId(int id) {
  SCRIPTED_STATIC(CoupleAvatar, selectCoupleId, id);
  if (live) live->setCoupleId(id);
}

int CoupleAvatar::getSelectCoupleId() {
  SCRIPTED_STATIC(CoupleAvatar, getSelectCoupleId);
  return live ? live->_curcoupleid : 0;
}

void CoupleAvatar::Show(LoversTreeMgr::Couple couple) {
  if (isSuspended) return;
  auto& couples = LoversTreeMgr::Ins();
  if (couple) {
    couples.setAvatar(couple);
    couples.OpenCoupleNameBoard(couple->coupleid, couple->name);
    couples.OpenCoupleLeftMenu(couple->coupleid, couple->malesn);
  } else {
    couples.closeAvatar();
    couples.CloseCoupleNameBoard();
    couples.CloseCoupleLeftMenu();
  }
}

void CoupleAvatar::OnRankingToggled(Args news) {
  const auto tag = news.Get<UITag>(0, UITag::ALL);
  if (tag == UITag::RankOpen) {
    // Has to come before the flag, which would make Show return without clearing anything.
    Show(nullptr);
    isSuspended = true;
  } else if (tag == UITag::RankClose) {
    isSuspended = false;
    // The exchange to 0 gets the same id past the first test in setCoupleId: with 12 selected,
    // setCoupleId(12) finds 0 and shows the couple again.
    setCoupleId(std::exchange(_curcoupleid, 0));
  }
}

void CoupleAvatar::setCoupleId(int id) {
  SCRIPTED(CoupleAvatar, setCoupleId, id);
  // The player's own couple may be selected again, so that a changed record is shown.
  if (id == _curcoupleid && id != OwnCoupleId()) return;
  _curcoupleid = id;
  if (id == 0) return Show(nullptr);
  _coupleInfos[OwnCoupleId()] = LoversTreeMgr::Ins().coupleInfo;
  auto known = _coupleInfos.find(id);
  Show(known == _coupleInfos.end() ? nullptr : known->second);
  if (known == _coupleInfos.end()) sendMsg(id);
}

void CoupleAvatar::sendMsg(int id) {
  SCRIPTED(CoupleAvatar, sendMsg, id);
  Client::Send<CS_PacketCoupleInfoReq>([&](auto& request) { request.coupleid = id; });
}

// Shows the selected couple. The player's own couple is shown by its panel.
void CoupleAvatar::onCoupleInfoRes(const Bytes& ms) {
  SCRIPTED(CoupleAvatar, onCoupleInfoRes, ms);
  auto couple = Message::Read<CS_PacketCoupleInfoRes>(ms)->coupleinfo;
  if (!couple) return;
  _coupleInfos[couple->coupleid] = couple;
  if (couple->coupleid == _curcoupleid && _curcoupleid != OwnCoupleId()) Show(couple);
}

void CoupleAvatar::Destroy() {
  SCRIPTED(CoupleAvatar, Destroy);
  ChildWindow::Destroy();
  live = nullptr;
  StopListening();
  Show(nullptr);
}
