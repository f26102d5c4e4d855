#include <algorithm>
#include <future>

#include "client/media/picture_upload.hpp"
#include "engine/device/device.hpp"
#include "engine/device/files.hpp"
#include "engine/device/phone.hpp"
#include "engine/graphics/texture.hpp"

// Replaces a phone's gallery: shows pictures from the player's own folder, or takes a file dropped on the
// window. Opened with [callback].
class StandInGalleryWindow : public UIWindow {
 public:
  void OnOpen(Args pars) override;
  bool OnUpdate(float seconds) override;

 private:
  void Choose(const std::string& file);
  void Add(const std::string& file, Picture small);

  OnStringChange choose;
  std::vector<std::string> files;  // still to be shown, the newest last
  std::future<std::optional<Picture>> loading;
  int leftOut = 0;
};

CLASS(StandInGalleryWindow, UIWindow);

namespace {

constexpr std::size_t kMost = 60;
constexpr int kSide = 256;  // pixels
const std::string kGrid = "Board/List/View/Grid";

std::optional<Picture> Small(const std::string& file) {
  try {
    return Picture::Load(file).Scaled(kSide);
  } catch (const std::exception&) {
    return std::nullopt;
  }
}

}  // namespace

void StandInGalleryWindow::OnOpen(Args pars) {
  UIWindow::OnOpen(pars);
  choose = pars.Get<OnStringChange>(0);
  const std::string folder = PictureUpload::Folder();
  for (auto& name : Files::List(folder))
    for (auto* ending : {".png", ".jpg", ".jpeg"})
      if (Lower(name).ends_with(ending)) files.push_back(Files::Join(folder, name));
  std::ranges::sort(files, {}, Files::LastUse);
  if (files.size() > kMost) files.erase(files.begin(), files.end() - kMost);
  OnTap("Board/Close", {this, [this] { Qm::UIManager::CloseWindow(Name()); }});
  OnTap("Board/Sample", {this, [this] { Choose(""); }});
  GetChildComponent<Label>("Board/About")->SetText(Format(Helper::GetLanguage("gallery_about"), folder));
  StartUpdate();
}

bool StandInGalleryWindow::OnUpdate(float) {
  auto* desktop = dynamic_cast<DesktopPhone*>(&Phone::Instance());
  if (desktop && !desktop->samplePicture.empty())
    return Choose(std::exchange(desktop->samplePicture, {})), true;
  if (loading.valid()) {
    if (loading.wait_for(std::chrono::seconds(0)) != std::future_status::ready) return false;
    if (auto small = loading.get())
      Add(files.back(), std::move(*small));
    else
      GetChildComponent<Label>("Board/About")
          ->SetText(Format(Helper::GetLanguage("gallery_left_out"), ++leftOut));
    files.pop_back();
  }
  if (!files.empty()) loading = std::async(std::launch::async, Small, files.back());
  return false;
}

void StandInGalleryWindow::Add(const std::string& file, Picture small) {
  const auto original = GetChild(kGrid + "/Picture");
  Node* cell = original->Copy(original->Parent());
  cell->name = Format("Picture{0}", original->Parent()->Children().size() - 1);
  cell->SetActive(true);
  const auto image = cell->GetInChildren<Image>();
  image->SetTexture(std::make_shared<Texture>(std::move(small)));
  image->CropToFill();
  OnTap(kGrid + "/" + cell->name, {this, [this, file] { Choose(file); }});
  GetChildComponent<Grid>(kGrid)->Reposition();
}

void StandInGalleryWindow::Choose(const std::string& file) {
  const auto chosen = std::exchange(choose, nullptr);
  Qm::UIManager::CloseWindow(Name());
  if (chosen) chosen(file);
}
