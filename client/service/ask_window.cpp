/*
 * Runs the form for a question to customer service: text, name, telephone number and up to three
 * pictures, with drafts kept between visits. A submission is a chain of replies: OnClickSubmit
 * checks the input, UploadPhotoOrSubmitRecord uploads one picture, Uploaded stores its address and
 * calls it again, and when no picture is left the question itself goes out and ends in Accepted.
 * The lists photo and urls run in parallel, so a change to one must keep the other in step.
 * GMWindow grants or withdraws the right to send through LastQustionReply.
 */
#include "client/media/picture_upload.hpp"
#include "client/model/media/photo_operate_cmd.hpp"
#include "client/service/gm_window.hpp"
#include "client/ui/drafts.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "engine/device/device.hpp"
#include "engine/device/files.hpp"
#include "engine/graphics/texture.hpp"

CLASS(AskWindow, ChildWindow);
CONSTRUCTOR(AskWindow, Node*);
FIELDS(AskWindow, labelInfo, inputInfo, inputName, inputTel, photoItem, photo, urls, lastQustionReply,
       finishCallback, host);

namespace {
constexpr int kNoQuestion = 440, kShortNumber = 441, kSent = 442, kOneAtATime = 443;
constexpr std::size_t kSlots = 3, kShortestNumber = 11;
constexpr int kLargestSide = 1600, kSideInASlot = 256;  // pixels
constexpr Color kRed{0.82f, 0.1f, 0.16f, 1};

constexpr const char *kQuestion = "question",
                     *kPictures = "question's pictures";  // draft: one file path per line

// Turns the last character of the node's name into an index: "Photo1" gives 0 and "Photo3" gives
// 2. It works for single digits, so kSlots must not exceed 9.
std::size_t SlotOf(const Node* slot) { return slot->name.back() - '1'; }
}  // namespace

AskWindow::AskWindow(Node* root) : ChildWindow(root) {
  labelInfo = &*GetChildComponent<Label>("LabelInfo");
  captionColor = labelInfo->GetColor();
  inputInfo = &*GetChildComponent<InputField>("InputInfo");
  Drafts::Instance().Follow(inputInfo.get(), kQuestion);
  inputName = &*GetChildComponent<InputField>("InputName");
  Drafts::Instance().Follow(inputName.get(), "question's name");
  inputTel = &*GetChildComponent<InputField>("InputPhone");
  Drafts::Instance().Follow(inputTel.get(), "question's telephone number");
  for (std::size_t number = 1; number <= kSlots; ++number) {
    const std::string slot = Format("Photo{0}", number);
    // Filled in the order of the numbers, so that photoItem[i] shows photo[i].
    photoItem.emplace_back(&*GetChild(slot));
    OnTap(slot, {this, &AskWindow::OnClickPhotoItem});
    OnTap(slot + "/DeleteBtn", {this, &AskWindow::OnClickDeletePhoto});
  }
  OnTap("ButtonOK", {this, &AskWindow::OnClickSubmit});
  GetChild("DropHint")->SetActive(!Device::IsPhone());
  host = root->Get<Widget>();
  const std::string files = Drafts::Instance().Of(kPictures);
  // Files deleted since the draft was kept are dropped here, and DrawPhotoSlots then writes the
  // shortened list back to the draft.
  for (auto file : Split(files, '\n'))
    if (Files::Exists(std::string(file))) photo.emplace_back(file);
  DrawPhotoSlots();
}

// GMWindow calls this when the list of questions has arrived. Storing the callback matters beyond
// its use in Accepted: OnClickSubmit takes a missing one as a sign that the list is still unknown.
void AskWindow::LastQustionReply(bool b, MethodCallback1 callback) {
  SCRIPTED(AskWindow, LastQustionReply, b, callback);
  lastQustionReply = b;
  finishCallback = callback;
}

// Call it after each change to photo, as it also saves the draft. It shows the taken slots and one
// empty slot for the next picture: with one photo, slot 0 is taken, slot 1 is empty and slot 2 is
// hidden. With three photos no empty slot remains.
void AskWindow::DrawPhotoSlots() {
  std::string files;
  for (auto& file : photo) files += (files.empty() ? "" : "\n") + file;
  Drafts::Instance().Keep(kPictures, files);
  for (std::size_t i = 0; i < kSlots; ++i) {
    const bool isTaken = i < photo.size();
    photoItem.at(i)->SetActive(i <= photo.size());
    photoItem.at(i)->Need("DeleteBtn")->SetActive(isTaken);
    const auto image = photoItem.at(i)->GetInChildren<Image>();
    image->node->SetActive(isTaken);
    if (!isTaken) continue;
    RunGuarded("a question's picture", [&] {
      image->SetTexture(std::make_shared<Texture>(Picture::Load(photo[i]).Scaled(kSideInASlot)));
      image->CropToFill();
    });
  }
}

// Asks about the form's own host, not the host of GMWindow, under which the list and the unread
// status are requested.
bool AskWindow::IsSending() { return GMManager::Instance().IsBusy(host.get()); }

void AskWindow::OnRefresh() {
  SCRIPTED(AskWindow, OnRefresh);
  GetChild("Sending")->SetActive(IsSending());
  // An attempt that ended without acceptance leaves unsent true with nothing under way. If the
  // list then shows an open question, lastQustionReply is false and the notice disappears.
  GetChild("Unsent")->SetActive(unsent && lastQustionReply && !IsSending());
}

void AskWindow::OnClickPhotoItem(Node* go) {
  SCRIPTED(AskWindow, OnClickPhotoItem, go);
  // Only the empty slot opens the picker: with two photos, "Photo2" gives 1 and is ignored, while
  // "Photo3" gives 2 and passes. During sending the list must stay as it is, because urls is
  // matched to it by position.
  if (SlotOf(go) < photo.size() || IsSending()) return;
  PictureUpload::Ask(PhotoOperateCmd::getPickPhotoRandomSizeCmd(false, 1, 1), {this, &AskWindow::Picked});
}

// The picker answers later, so the form, the file and the number of photos are checked at this
// point and not just at the tap.
void AskWindow::Picked(ExcuNativeInterface::Reply reply) {
  const std::string path = reply["filefloder"] + reply["filename"];
  if (!m_Root || !Files::Exists(path) || photo.size() >= kSlots) return;
  if (!Helper::AdjustImageMaxSize(kLargestSide, path))
    return TopUI::Instance().ShowTip(Helper::GetLanguage("photo_no_picture"));
  photo.push_back(path);
  DrawPhotoSlots();
}

void AskWindow::OnClickDeletePhoto(Node* go) {
  SCRIPTED(AskWindow, OnClickDeletePhoto, go);
  // The tapped node is the delete button, so the slot's number comes from its parent.
  const std::size_t slot = SlotOf(go->Parent());
  if (slot >= photo.size() || IsSending()) return;
  photo.erase(photo.begin() + slot);
  // Pictures uploaded by an earlier attempt keep their addresses. With photos A, B, C and
  // addresses a, b, deleting A must also remove a; otherwise B would be taken as uploaded under
  // the address of A.
  if (slot < urls.size()) urls.erase(urls.begin() + slot);
  DrawPhotoSlots();
}

void AskWindow::OnClickSubmit(Node* go) {
  SCRIPTED(AskWindow, OnClickSubmit, go);
  if (IsSending()) return;
  const bool isEmpty = Trim(inputInfo->Value()).empty();
  // Set on both outcomes, so that the red of an earlier attempt goes away once there is text.
  labelInfo->SetColor(isEmpty ? kRed : captionColor);
  if (isEmpty) return TopUI::Instance().ShowTip(kNoQuestion);
  // The number is optional: an empty field passes, 10 characters are refused and 11 are accepted.
  if (!inputTel->Value().empty() && Utf16Length(inputTel->Value()) < kShortestNumber)
    return TopUI::Instance().ShowTip(kShortNumber);
  if (!lastQustionReply && !finishCallback)  // question list never received
    return TopUI::Instance().ShowTip(Helper::GetLanguage("service_unreached"));
  if (!lastQustionReply || GMManager::Instance().isUnRead()) return TopUI::Instance().ShowTip(kOneAtATime);
  // Set before the first request, so that OnRefresh can report an attempt that never reaches
  // Accepted.
  unsent = true;
  UploadPhotoOrSubmitRecord();
}

// The size of urls says how far the upload has come. With two photos and one address, photo[1] is
// sent next; with two addresses, the question goes out with "a;b". After a failed attempt, a new
// submission therefore continues at the first picture without an address.
void AskWindow::UploadPhotoOrSubmitRecord() {
  SCRIPTED(AskWindow, UploadPhotoOrSubmitRecord);
  auto& service = GMManager::Instance();
  if (urls.size() < photo.size())
    return service.SubmitImage(host.get(), {this, &AskWindow::Uploaded}, photo[urls.size()]);
  std::string addresses;
  for (auto& url : urls) addresses += (addresses.empty() ? "" : ";") + url;
  service.SubmitRecord(host.get(), {this, &AskWindow::Accepted}, inputInfo->Value(), inputName->Value(),
                       inputTel->Value(), addresses);
}

void AskWindow::Uploaded(std::shared_ptr<GMDataBase> reply) {
  urls.push_back(reply->msg);
  UploadPhotoOrSubmitRecord();
}

void AskWindow::Accepted(std::shared_ptr<GMDataBase>) {
  // Blocks a second question until GMWindow has fetched the list again and decided anew.
  unsent = lastQustionReply = false;
  Drafts::Instance().Keep(kQuestion, "");  // clears the draft; the form still shows the text
  // Both lists are emptied before the redraw, which also stores the empty list as the draft.
  photo.clear();
  urls.clear();
  DrawPhotoSlots();
  TopUI::Instance().ShowTip(kSent);
  if (finishCallback) finishCallback();
}
