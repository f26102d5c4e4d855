// Commands that make the phone's share library post a picture or a recording.
#include "client/core/game.hpp"
#include "client/model/platform/sdkhelper.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "engine/data/json.hpp"
#include "engine/device/phone.hpp"

// Each share method returns a command as JSON text and leaves the sending to the caller. The video
// methods differ in the address they give as music and in whether a picture goes along; the image
// methods differ in the fields they leave out. QQZoneImage and QQImage can also show a tip while
// they build the command.
class ShareWeibo : public Object {
 public:
  // `url` is the recording's page.
  static std::string SinaWeiboVideo(std::string url, std::string media_url);
  static std::string TXWeiboVideo(std::string url, std::string media_url);
  static std::string QQZoneVideo(std::string url, std::string media_url);
  static std::string QQVideo(std::string url, std::string media_url);
  static std::string WXChatVideo(std::string url, std::string media_url);
  static std::string WXChatMomentsVideo(std::string url, std::string media_url);

  static std::string SinaWeiboImage(std::string url);
  static std::string TXWeiboImage(std::string url);
  static std::string QQZoneImage(std::string url);
  static std::string QQImage(std::string url);
  static std::string WXChatImage(std::string url);
  static std::string WXChatMomentsImage(std::string url);

  static bool CheckClient(std::string clientname);  // true if any application to share with is installed
};

CLASS(ShareWeibo, Object);

namespace {

// IDs of language texts. kAboutRecording and kAboutPicture are patterns into which the page
// address is formatted, and kNoClient takes the application's name.
constexpr int kTitle = 4164, kAboutRecording = 4165, kComment = 4166, kAboutPicture = 4167, kNoClient = 4342;
// The second command type is used for QQ and QZone pictures when no application to share with is
// found.
constexpr const char *kShare = "weiboshare", *kShareWithoutClient = "weiboshare11";

// An ordered list of fields. Set keeps the keys unique, provided the list it starts from has no
// duplicates.
struct Parameters {
  Json::Members members;
  void Set(const std::string& key, const std::string& value) {
    // An existing key gets the new value in its old place. This lets the builders start from
    // common fields and override single ones later.
    auto found = std::ranges::find(members, key, &Json::Members::value_type::first);
    if (found == members.end())
      members.emplace_back(key, value);
    else
      found->second = value;
  }
  // Does nothing if the key is absent, so callers need not check.
  void Remove(const std::string& key) {
    std::erase_if(members, [&](auto& member) { return member.first == key; });
  }
};

// Web server and web page addresses are build settings of the edition.
std::string Setting(const char* name) {
  auto& settings = Game::BuildSettings.Store;
  // A setting that the edition lacks reads as empty, and no exception is thrown.
  return settings.contains(name) ? settings.at(name) : "";
}
std::string SharedPictureUrl() {
  const std::string server = Setting("WEB_SERVER");
  // Without a server the result is empty, not a bare path that leads nowhere.
  return server.empty() ? "" : server + "/GameResources/1.jpg";
}

// One page address fills the title, site and general links, and one title serves for the site name
// as well.
Parameters CommonShareFields(const std::string& page, const std::string& text, const std::string& picture) {
  const std::string title = Helper::GetLanguage(kTitle);
  return {{{"setTitle", title},
           {"setTitleUrl", page},
           {"setText", text},
           {"setImageUrl", picture},
           {"setUrl", page},
           {"setComment", Helper::GetLanguage(kComment)},
           {"setSite", title},
           {"setSiteUrl", page},
           {"setSilent", "1"}}};
}

// Fields for a recording: its own page is the link and also appears in the text, while the picture
// is the shared one from the web server. setMusicUrl is a first value that VideoShareCommand
// overrides or removes.
Parameters addBaseInfo(const std::string& url) {
  auto share = CommonShareFields(url, Format(Helper::GetLanguage(kAboutRecording), url), SharedPictureUrl());
  share.Set("setMusicUrl", url);
  share.Set("disableSSOWhenAuthorize", "1");
  return share;
}

// Fields for a picture: `url1` is the picture itself, and the links and text lead to the edition's
// web page. They are empty if WEB_PAGE is not set.
Parameters addImageBaseInfo(const std::string& url1) {
  const std::string page = Setting("WEB_PAGE");
  auto share = CommonShareFields(page, Format(Helper::GetLanguage(kAboutPicture), page), url1);
  share.Set("disableSSOWhenAuthorize", "1");
  return share;
}

std::string Command(const char* type, const Parameters& share) {
  // The fields are written to text first and then placed in the outer object as a string. The
  // receiver therefore has to parse twice, first the command and then weibodata.
  return Json::Object({{"type", type}, {"weibodata", Json::Object(share.members).Write()}}).Write();
}

// `music`: URL for one platform; omitted when empty.
std::string VideoShareCommand(const char* platform, const std::string& url, const std::string& media_url,
                              const std::string& music, bool hasPicture = true) {
  auto share = addBaseInfo(url);
  share.Set("setPlatform", platform);
  // Only Android uses `music` and `hasPicture`; other platforms get `media_url` as music and keep
  // the picture. Before the phone has answered, platform() is "win" and takes the first branch.
  if (sdkhelper::Instance().platform() != "android") {
    share.Set("setMusicUrl", media_url);
  } else {
    share.Set("setMusicUrl", music);
    // Removing the key is necessary because addBaseInfo has already set it; skipping the Set would
    // leave the recording's page there.
    if (music.empty()) share.Remove("setMusicUrl");
    if (!hasPicture) share.Remove("setImageUrl");
  }
  // Both addresses are sent on every platform, whatever happened to setMusicUrl above.
  share.Set("aaaa", url);
  share.Set("bbbb", media_url);
  return Command(kShare, share);
}

std::string ImageShareCommand(const char* platform, const std::string& url,
                              std::initializer_list<const char*> without = {}, const char* type = kShare) {
  auto share = addImageBaseInfo(url);
  share.Set("setPlatform", platform);
  // Runs after the common fields are filled in, so `without` can drop any of them, and even
  // setPlatform.
  for (auto* key : without) share.Remove(key);
  return Command(type, share);
}

// Besides answering, this tells the player by a tip when the check fails, so one call per share is
// enough.
bool IsAppInstalled(const std::string& name) {
  if (ShareWeibo::CheckClient(name)) return true;
  TopUI::Instance().ShowTip(Format(Helper::GetLanguage(kNoClient), name));
  return false;
}

}  // namespace

std::string ShareWeibo::SinaWeiboVideo(std::string url, std::string media_url) {
  SCRIPTED_STATIC(ShareWeibo, SinaWeiboVideo, url, media_url);
  return VideoShareCommand("SinaWeibo", url, media_url, url);
}

std::string ShareWeibo::TXWeiboVideo(std::string url, std::string media_url) {
  SCRIPTED_STATIC(ShareWeibo, TXWeiboVideo, url, media_url);
  return VideoShareCommand("TencentWeibo", url, media_url, url);
}

std::string ShareWeibo::QQZoneVideo(std::string url, std::string media_url) {
  SCRIPTED_STATIC(ShareWeibo, QQZoneVideo, url, media_url);
  return VideoShareCommand("QZone", url, media_url, url);
}

std::string ShareWeibo::QQVideo(std::string url, std::string media_url) {
  SCRIPTED_STATIC(ShareWeibo, QQVideo, url, media_url);
  // Gives the recording's file as music on Android too, so QQ gets the same setMusicUrl on all
  // platforms.
  return VideoShareCommand("QQ", url, media_url, media_url);
}

std::string ShareWeibo::WXChatVideo(std::string url, std::string media_url) {
  SCRIPTED_STATIC(ShareWeibo, WXChatVideo, url, media_url);
  // On Android the false drops setImageUrl, so Wechat gets the link without a picture there.
  return VideoShareCommand("Wechat", url, media_url, url, false);
}

std::string ShareWeibo::WXChatMomentsVideo(std::string url, std::string media_url) {
  SCRIPTED_STATIC(ShareWeibo, WXChatMomentsVideo, url, media_url);
  // The empty `music` makes Android leave setMusicUrl out; other platforms still receive
  // `media_url`.
  return VideoShareCommand("WechatMoments", url, media_url, "");
}

std::string ShareWeibo::SinaWeiboImage(std::string url) {
  SCRIPTED_STATIC(ShareWeibo, SinaWeiboImage, url);
  return ImageShareCommand("SinaWeibo", url);
}

std::string ShareWeibo::TXWeiboImage(std::string url) {
  SCRIPTED_STATIC(ShareWeibo, TXWeiboImage, url);
  return ImageShareCommand("TencentWeibo", url);
}

std::string ShareWeibo::QQZoneImage(std::string url) {
  SCRIPTED_STATIC(ShareWeibo, QQZoneImage, url);
  // The fields are the same either way; only the command type depends on the check, which may show
  // a tip.
  return ImageShareCommand("QZone", url, {}, IsAppInstalled("QQ") ? kShare : kShareWithoutClient);
}

std::string ShareWeibo::QQImage(std::string url) {
  SCRIPTED_STATIC(ShareWeibo, QQImage, url);
  // Without a client all the fields are kept and the other command type is used, after the player
  // has seen the tip.
  if (!IsAppInstalled("QQ")) return ImageShareCommand("QQ", url, {}, kShareWithoutClient);
  // With a client the title, its link and the text are dropped. Of the 11 fields, 9 common ones
  // plus disableSSOWhenAuthorize and setPlatform, 8 remain, among them the picture.
  return ImageShareCommand("QQ", url, {"setTitle", "setTitleUrl", "setText"});
}

std::string ShareWeibo::WXChatImage(std::string url) {
  SCRIPTED_STATIC(ShareWeibo, WXChatImage, url);
  // Leaves out the text but keeps the title, unlike WXChatMomentsImage, which sends every field.
  return ImageShareCommand("Wechat", url, {"setText"});
}

std::string ShareWeibo::WXChatMomentsImage(std::string url) {
  SCRIPTED_STATIC(ShareWeibo, WXChatMomentsImage, url);
  return ImageShareCommand("WechatMoments", url);
}

bool ShareWeibo::CheckClient(std::string clientname) {
  SCRIPTED_STATIC(ShareWeibo, CheckClient, clientname);
  return Phone::Instance().HasShareClient();
}
