#pragma once
#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <vector>

// A web page that the phone shows above the game.
class WebPage {
 public:
  virtual ~WebPage() = default;                                           // closes the page
  virtual void SetMargins(int left, int top, int right, int bottom) = 0;  // pixels
  virtual void SetVisible(bool visible) = 0;
  virtual void Load(const std::string& address) = 0;
  virtual void RunScript(const std::string& script) = 0;  // runs in the page
};

// The phone's native host app: takes commands as JSON, and a few direct calls. Replies and events come back
// as a text for a method of a named object, on the main thread at the start of a frame.
class Phone {
 public:
  virtual ~Phone() = default;

  virtual void Function(const std::string& command) = 0;  // returns at once
  virtual int GetNetworkType() = 0;                       // 0 none, 1 wireless, 2 mobile
  virtual void Restart() = 0;                             // throws when nothing can restart the game
  virtual void ShowLoading(const std::string& text) = 0;
  virtual void HideLoading() = 0;
  virtual void CopyToClipboard(const std::string& text) = 0;
  virtual std::string TextFromClipboard() = 0;
  virtual bool HasExternalStorage() = 0;
  virtual std::int64_t FreeStorage(bool external) = 0;  // bytes
  virtual std::int64_t TotalStorage(bool external) = 0;
  virtual std::string PackageName() = 0;
  virtual int PackageVersion() = 0;
  virtual int SystemLevel() = 0;
  virtual std::string ExternalStoragePath() = 0;
  virtual void InstallPackage(const std::string& path) = 0;
  virtual int Patch(const std::string& old, const std::string& made,
                    const std::string& patch) = 0;  // 0 = success
  virtual bool HasShareClient() = 0;
  virtual void Vibrate() = 0;
  virtual std::unique_ptr<WebPage> OpenWebPage(std::function<void(std::string)> onMessage) = 0;

  static Phone& Instance();
  static void Use(std::unique_ptr<Phone> phone);

  // Sends a host message to the component method `object.method(text)`. Any thread.
  static void Send(std::string object, std::string method, std::string text);
};

// Simulates the phone on the desktop and in tests: answers commands as a phone would, and records them. Its
// settings are plain members.
class DesktopPhone : public Phone {
 public:
  std::string sdk, platform,
      platformSource;             // answers to "getplatform", which is only echoed if `platform` is empty
  std::string account, password;  // for signing in; empty: an account for this device
  std::string loginType;          // kind of account: "2" or "3" for one of a social network
  // Simulated store. It answers with `rechargeResult` after three seconds. If that is empty, it calls
  // `showOrder`, and whatever shows the order answers by Settle.
  static constexpr const char *kPaid = "0", *kFailed = "1", *kCancelled = "2", *kSilent = "silent";
  std::string rechargeResult;
  std::function<void(std::map<std::string, std::string>)> showOrder;
  void Settle(std::map<std::string, std::string> order, const std::string& result, double seconds = 0);
  std::function<bool(const std::map<std::string, std::string>&)> answerDialog;  // if unset, all are confirmed
  std::function<void()> restart;                                                // if unset, Restart throws
  std::string samplePicture;  // file for the next photo picked or taken; used once
  std::string packageName = "game.desktop";
  int packageVersion = 1;

  std::vector<std::string> commands;  // all commands received, secrets masked
  std::string loadingText;
  std::string installed;
  int vibrations = 0;

  void Function(const std::string& command) override;
  int GetNetworkType() override;
  void Restart() override;
  void ShowLoading(const std::string& text) override { loadingText = text; }
  void HideLoading() override { loadingText.clear(); }
  void CopyToClipboard(const std::string& text) override;
  std::string TextFromClipboard() override;
  bool HasExternalStorage() override { return false; }
  std::int64_t FreeStorage(bool external) override;
  std::int64_t TotalStorage(bool external) override;
  std::string PackageName() override { return packageName; }
  int PackageVersion() override { return packageVersion; }
  int SystemLevel() override { return 0; }
  std::string ExternalStoragePath() override { return {}; }
  void InstallPackage(const std::string& path) override { installed = path; }
  int Patch(const std::string& old, const std::string& made, const std::string& patch) override;
  bool HasShareClient() override { return true; }
  void Vibrate() override { ++vibrations; }
  std::unique_ptr<WebPage> OpenWebPage(std::function<void(std::string)> onMessage) override;
  std::vector<std::string> webPages;              // calls to web pages, a line each: "load https://..."
  std::function<void(std::string)> onWebMessage;  // listener of the page opened last

  // Sends an event to the listener that a command of that type registered.
  void Raise(const std::string& type, std::map<std::string, std::string> members = {});

 private:
  void Answer(std::map<std::string, std::string> reply, double seconds = 0);
  std::map<std::string, std::string> listeners;  // opid of the listener, by command type
  std::string clipboard;
};

// The text with the values of passwords, keys and tokens replaced by asterisks; for logs.
std::string WithoutSecrets(std::string_view text);
