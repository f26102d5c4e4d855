#include "client/config/client_configs.hpp"
#include "client/core/dir_container.hpp"
#include "client/model/pay/advert.hpp"
#include "engine/device/files.hpp"
#include "engine/device/settings.hpp"
#include "engine/http/http.hpp"

// Top-up adverts, as pages with dots. Pictures are downloaded once per date, then cached on disk. Lua reads
// the list and makes the pages.
class ChargeBrocastWindow : public UIWindow {
 public:
  void OnInit() override;
  Routine LoadIcon();
  void GetIcon(std::string rsl);          // implemented in Lua
  Routine LoadAsset(Ref<Image> texture);  // loads the entry described by the fields below
  void OnDotShow(Args pars);
  void OnClickClose();
  void OnClickGoto(Node* button);  // implemented in Lua

  int index = 0;
  std::string date, image, imgUrl;  // `imgUrl` begins with "file://" once it is on disk
  std::string saveImgPath = DirContainer::Instance().photo() + "/", versionKey = "CHARGE_AD_VERSION";
  Ref<Grid> dotGrid;
  std::vector<int> mDots;  // positions of the dots in `dotGrid`
};
CLASS(ChargeBrocastWindow, UIWindow);
FIELDS(ChargeBrocastWindow, index, date, image, imgUrl, saveImgPath, versionKey, dotGrid, mDots);

void ChargeBrocastWindow::OnInit() {
  SCRIPTED(ChargeBrocastWindow, OnInit);
  Listen(MH_Dot, MA_Dot, {this, &ChargeBrocastWindow::OnDotShow});
}

Routine ChargeBrocastWindow::LoadIcon() {
  SCRIPTED_ROUTINE(ChargeBrocastWindow, LoadIcon);
  auto list = HttpCall::Start(HttpRequest::Get(ClientConfigs::Instance().chargeAdUrl));
  co_await list->Wait();
  if (!list->Error().empty()) {
    LogError("GetChargeIcon fail! " + list->Error());
    co_return GetIcon("[]");
  }
  GetIcon(Advert::Clean(std::string(list->Bytes())));
}

void ChargeBrocastWindow::GetIcon(std::string rsl) { SCRIPTED(ChargeBrocastWindow, GetIcon, rsl); }

Routine ChargeBrocastWindow::LoadAsset(Ref<Image> texture) {
  SCRIPTED_ROUTINE(ChargeBrocastWindow, LoadAsset, texture);
  if (!Files::IsBareName(image)) {  // a path will contain it
    LogError("GetChargeIcon fail! no file name: " + image);
    co_return;
  }
  // Copied: the fields change to the next entry meanwhile.
  const std::string file = saveImgPath + image, key = versionKey + std::to_string(index), version = date;
  if (!imgUrl.starts_with("file://")) {
    auto call = HttpCall::Start(HttpRequest::Get(imgUrl));
    co_await call->Wait();
    if (!call->Error().empty()) {
      LogError(call->Error());
      co_return;
    }
    Files::Write(file, call->Bytes());
    Settings::SetText(key, version);
  }
  auto bytes = Files::Read(file);
  if (!texture || !bytes) co_return;
  texture->SetTexture(Texture::FromBytes(*bytes));
  texture->MakePixelPerfect();
}

void ChargeBrocastWindow::OnDotShow(Args pars) {
  SCRIPTED(ChargeBrocastWindow, OnDotShow, pars);
  for (int page = 0; page < static_cast<int>(mDots.size()); ++page)
    dotGrid->node->Child(mDots[page])
        ->Need<Sprite>()
        ->SetSprite(page == pars.Get<int>(0) ? "pic_dian_1" : "pic_dian_2");
}

void ChargeBrocastWindow::OnClickClose() {
  SCRIPTED(ChargeBrocastWindow, OnClickClose);
  Qm::UIManager::CloseWindow(Name());
}

void ChargeBrocastWindow::OnClickGoto(Node* button) { SCRIPTED(ChargeBrocastWindow, OnClickGoto, button); }
