/*
 * Simulates a phone's services on a desktop. The game passes a JSON command to Function, which
 * mostly sends the same members back with results added. Replies go through Answer, at once or
 * after a delay, to DeliverReply and then Phone::Send, which posts them to the node
 * "MobileMessageAcceptor". Photo commands do their work in the background and call DeliverReply
 * themselves. Paid orders pass through Settle, which stores a receipt before it answers;
 * DeliverReply posts the removal of that receipt after the message. Listeners with the lifetime
 * "forever" are stored, and hear from Raise later.
 */
#include "engine/device/phone.hpp"

#include <SDL.h>
#include <zstd.h>

#include <fstream>

#include <filesystem>

#include "engine/base/background.hpp"
#include "engine/base/log.hpp"
#include "engine/base/reflect.hpp"
#include "engine/base/time.hpp"
#include "engine/data/checksum.hpp"
#include "engine/data/file_limit.hpp"
#include "engine/data/json.hpp"
#include "engine/data/mapped_file.hpp"
#include "engine/device/device.hpp"
#include "engine/device/files.hpp"
#include "engine/graphics/picture.hpp"
#include "engine/graphics/picture_head.hpp"
#include "engine/objects/world.hpp"

namespace {
// Built at the first call, and returned by reference so that Use can replace it.
std::unique_ptr<Phone>& Current() {
  static std::unique_ptr<Phone> phone = std::make_unique<DesktopPhone>();
  return phone;
}

std::map<std::string, std::string> Members(const std::string& json) {
  std::map<std::string, std::string> members;
  for (auto& [key, value] : Json::Parse(json).AllMembers()) members[key] = value.Text();
  return members;
}

constexpr double kSlowAnswer = 3;  // seconds

// The picture that the simulated camera takes if `samplePicture` is not set.
Picture SamplePhoto() {
  constexpr int kSide = 256, kSun = 64;
  Picture picture(kSide, kSide);
  for (int y = 0; y < kSide; ++y)
    for (int x = 0; x < kSide; ++x) {
      // A disc with a radius of 64 around the middle. Elsewhere red rises from 0 to 255 down the
      // picture, while blue falls from 160 to 97.
      const bool isSun = std::hypot(x - kSide / 2, y - kSide / 2) < kSun;
      const int colour[] = {isSun ? 255 : y, isSun ? 191 : 140, isSun ? 47 : 160 - y / 4, 255};
      std::ranges::copy(colour, picture.At(x, y));
    }
  return picture;
}

// The middle of a picture, cropped to an aspect ratio.
Picture Cropped(const Picture& picture, int aspectX, int aspectY) {
  if (aspectX <= 0 || aspectY <= 0) return picture;
  const std::int64_t width = picture.width, height = picture.height;
  // Each side is the largest that fits the other, within the picture. For 400x300 and 16:9, the
  // width 533 is cut to 400 and the height becomes 225, with `top` at 37. The products are in 64
  // bits, so that large sides do not overflow.
  Picture result(static_cast<int>(std::clamp<std::int64_t>(height * aspectX / aspectY, 1, width)),
                 static_cast<int>(std::clamp<std::int64_t>(width * aspectY / aspectX, 1, height)));
  const int left = (picture.width - result.width) / 2, top = (picture.height - result.height) / 2;
  for (int y = 0; y < result.height; ++y)
    std::copy_n(picture.At(left, top + y), static_cast<std::ptrdiff_t>(result.width) * 4, result.At(0, y));
  return result;
}

// JPEG has no alpha: puts transparent pictures on white, or they would be on black.
Picture FlattenOnWhite(Picture picture) {
  constexpr int kWhite = 255;
  for (std::size_t at = 0; at < picture.pixels.size(); at += 4) {
    std::uint8_t* pixel = &picture.pixels[at];
    // Takes the old alpha and makes the pixel opaque. A channel of 100 with alpha 51 becomes (100
    // * 51 + 255 * 204) / 255 = 224.
    const int ink = std::exchange(pixel[3], kWhite);
    for (int i = 0; i < 3; ++i)
      pixel[i] = static_cast<std::uint8_t>((pixel[i] * ink + kWhite * (kWhite - ink)) / kWhite);
  }
  return picture;
}

// Crops and scales as `command` says. Returns "" for a damaged or missing `file`.
std::string FitPhoto(const std::string& file, std::map<std::string, std::string>& command) {
  // A missing or unreadable number counts as 0, with which Cropped leaves the picture as it is.
  auto number = [&](const char* name) { return ToNumber<int>(command[name]).value_or(0); };
  constexpr std::int64_t kMostBytes = 8 * kMostPicturePixels;  // a dropped file may be a huge video
  std::string bytes;
  try {
    bytes = Files::Read(file, 0, kMostBytes).value_or("");
  } catch (const std::exception& refusal) {  // a dropped folder, or a script's attempt to read elsewhere
    LogError("a picture of the gallery: " + std::string(refusal.what()));
    return {};
  }
  try {
    Picture picture = file.empty() ? SamplePhoto() : Picture::Decode(bytes);
    if (command["cut"] == "1") picture = Cropped(picture, number("aspectX"), number("aspectY"));
    return FlattenOnWhite(picture.Scaled(std::max(number("width"), number("height")))).Jpeg();
  } catch (const std::exception& fault) {
    LogWarning(fault.what());
    return {};
  }
}

// Keeps receipts until the game has received them, also if it is killed before that.
std::string ReceiptFile() { return Files::Join(Device::persistentPath, "pay.txt"); }

// Also runs on the background thread, for photos. It touches the receipts only in posted work.
void DeliverReply(const std::string& reply) {
  Phone::Send("MobileMessageAcceptor", "JavaInterface", reply);
  const std::string receipt = Json::Parse(reply)["receipt"].Text();
  if (receipt.empty()) return;
  // Queued behind the message instead of done here, so that a game killed before its posted work
  // runs still has the receipt on disk.
  World::Post([receipt] {
    // The line break belongs to the search: "a:1" must not match the start of "a:12".
    const std::string others = Replace(Files::Read(ReceiptFile()).value_or(""), receipt + "\n", "");
    if (others.empty())
      Files::Delete(ReceiptFile());
    else
      Files::Write(ReceiptFile(), others);
  });
}
}  // namespace

Phone& Phone::Instance() { return *Current(); }
// Destroys the earlier phone, so keep no reference from Instance across this call.
void Phone::Use(std::unique_ptr<Phone> phone) { Current() = std::move(phone); }

void Phone::Send(std::string object, std::string method, std::string text) {
  // Copies its arguments, as the caller is gone when this runs. The receiver is looked up only
  // then, so it may still appear after the call.
  World::Post([=] {
    Node* receiver = World::Find("/" + object);
    if (!receiver) return LogError("a message of the phone found no " + object);
    receiver->Tell(method, {text});
  });
}

void DesktopPhone::Function(const std::string& text) {
  // Looking up an absent member with [] adds it as empty text, and it then goes back with the
  // reply.
  auto command = Members(text);
  const std::string type = command["type"];
  // Recorded before anything is decided, so commands without an answer are listed, too.
  commands.push_back(type == "setparam" ? R"({"type":"setparam"})" : WithoutSecrets(text));
  // `count` goes first, or [] would add an empty "lifetime" to the replies.
  if (command.count("lifetime") && command["lifetime"] == "forever") {
    listeners[type] = command["opid"];  // replaces an earlier listener
    return;
  }
  // These get no answer. A type that no branch knows is sent back by the last line instead.
  for (auto* unanswered : {"setparam", "reportdata", "noreport", "ShowLumoPlatForm", "OpenLumoFaceBook"})
    if (type == unanswered) return;
  if (type == "Login") {
    command["res"] = "0";
    command["result"] = "11";
    command["logintype"] = loginType;
    // Made from the stored device id, so a device gets the same account at each login, and another
    // one for each "accounttype". A preset `account` or `password` goes first.
    command["username"] =
        account.empty() ? Md5(command["accounttype"] + Device::Id()).substr(0, 16) : account;
    command["password"] = password.empty() ? Md5("password " + Device::Id()) : password;
    return Answer(command, kSlowAnswer);
  }
  if (type == "LoginOut") return Raise("LoginOutListen", {{"res", "0"}});
  // Posted, so that the restart does not happen inside the game's own call. Asks for Instance
  // again at that time, so it needs no `this`.
  if (type == "ReStartApp")
    return World::Post([] { RunGuarded("restarting the game", [] { Instance().Restart(); }); });
  if (type == "Recharge") {
    // A preset result wins over `showOrder`, and with neither the order fails. An order given to
    // `showOrder` gets no answer here.
    if (rechargeResult.empty() && showOrder) return showOrder(command);
    return Settle(command, rechargeResult.empty() ? kFailed : rechargeResult, kSlowAnswer);
  }
  if (type == "ShowDialog") {
    command["res"] = !answerDialog || answerDialog(command) ? "0" : "1";
  } else if (type == "BindPhoneNumber" || type == "lumoshare" || type.starts_with("weiboshare")) {
    command["res"] = "0";
  } else if (type == "getplatform" && !platform.empty()) {
    command["sdk"] = sdk;
    command["platform"] = platform;
    command["platformSource"] = platformSource;
  } else if (type == "PickPhoto" || type == "TakePhoto" || type == "CutPhoto") {
    // Keeps the name from leading out of its folder. Such a command gets no answer, and nothing is
    // written.
    if (!Files::IsBareName(command["filename"])) return;
    // Uses `samplePicture` once. Large photos take a second, so this runs in the background.
    const std::string file = type == "CutPhoto" ? command["srcfilepath"] : std::exchange(samplePicture, {});
    // Captures copies and no `this`, so the other thread touches no state of the phone. It is
    // mutable because FitPhoto and [] may add members to the command.
    return RunInBackground([file, command]() mutable {
      const std::string kept = Files::Join(command["filefloder"], command["filename"]);
      try {
        Files::Write(kept, FitPhoto(file, command));
      } catch (const std::exception& fault) {
        LogWarning(fault.what());
        Files::Write(kept, "");  // works on a full disk, too, and tells the game that there is no picture
      }
      // Sent after the write, so the file is in place when the game hears of it.
      DeliverReply(Json(command).Write());
    });
  } else if (type == "QuitApp") {
    Device::quit = true;
  }
  Answer(command);
}

void DesktopPhone::Settle(std::map<std::string, std::string> order, const std::string& result,
                          double seconds) {
  // The game hears nothing, and no receipt is kept.
  if (result == kSilent) return;
  order["res"] = result;
  order["payway"] = "stand-in";
  if (result == kPaid) {
    order["receipt"] = order["cpid"] + ":" + order["accessKey"];  // parsed by server/pay/orders.cpp
    order["sendtoserver"] = "1";
    // Must come before Answer, which DeliverReply follows by removing this very line. The reply
    // may also leave seconds later, and the game may be killed meanwhile.
    Files::Append(ReceiptFile(), order["receipt"] + "\n");
  } else {
    order["result"] = result == kCancelled ? "cancelled" : "failed";
  }
  Answer(order, seconds);
}

void DesktopPhone::Answer(std::map<std::string, std::string> reply, double seconds) {
  std::string text = Json(reply).Write();
  if (seconds <= 0) return DeliverReply(text);
  Node* receiver = World::Find("/MobileMessageAcceptor");
  // A delayed reply needs a component to run its routine, and is dropped without one.
  if (!receiver || receiver->Components().empty()) return;
  struct Later {
    // Takes its values as parameters, since a coroutine keeps copies of those while it waits. The
    // captures of a lambda would be gone with the lambda.
    static Routine Send(std::string text, double seconds) {
      // The end time is fixed once, when the wait begins, and not at each check.
      co_await Until([until = Time::Real() + seconds] { return Time::Real() >= until; });
      DeliverReply(text);
    }
  };
  receiver->Components().front()->Run(Later::Send(text, seconds));
}

// Does nothing if no listener of this type is stored. A listener with the opid "7" for
// "LoginOutListen" gets res "0", opid "7" and lifetime "forever" after a "LoginOut".
void DesktopPhone::Raise(const std::string& type, std::map<std::string, std::string> members) {
  auto listener = listeners.find(type);
  if (listener == listeners.end()) return;
  members["opid"] = listener->second;
  members["lifetime"] = "forever";
  Answer(members);
}

int DesktopPhone::GetNetworkType() { return Device::network; }

void DesktopPhone::Restart() {
  if (!restart) throw std::runtime_error("this device cannot restart the game");
  restart();
}

void DesktopPhone::CopyToClipboard(const std::string& text) {
  // Kept here as well, so that copying and pasting work without a window.
  clipboard = text;
  if (SDL_WasInit(SDL_INIT_VIDEO)) SDL_SetClipboardText(text.c_str());
}

std::string DesktopPhone::TextFromClipboard() {
  if (!SDL_WasInit(SDL_INIT_VIDEO) || !SDL_HasClipboardText()) return clipboard;
  // SDL allocates this text, and SDL_free has to release it.
  std::unique_ptr<char, void (*)(void*)> text(SDL_GetClipboardText(), SDL_free);
  return text.get();
}

std::int64_t DesktopPhone::FreeStorage(bool) {
  std::error_code error;
  auto space = std::filesystem::space(Device::persistentPath, error);
  // `available` leaves out space that is reserved for the system, unlike `free`.
  return error ? 0 : static_cast<std::int64_t>(space.available);
}
std::int64_t DesktopPhone::TotalStorage(bool) {
  std::error_code error;
  auto space = std::filesystem::space(Device::persistentPath, error);
  return error ? 0 : static_cast<std::int64_t>(space.capacity);
}

std::unique_ptr<WebPage> DesktopPhone::OpenWebPage(std::function<void(std::string)> onMessage) {
  struct Recorded : WebPage {
    // Refers to `webPages` of the phone, so the page must not outlive that list.
    std::vector<std::string>& lines;
    explicit Recorded(std::vector<std::string>& lines) : lines(lines) {}
    void SetMargins(int left, int top, int right, int bottom) override {
      lines.push_back(Format("margins {0} {1} {2} {3}", left, top, right, bottom));
    }
    void SetVisible(bool visible) override { lines.push_back(visible ? "show" : "hide"); }
    void Load(const std::string& address) override { lines.push_back("load " + address); }
    void RunScript(const std::string& script) override { lines.push_back("run " + script); }
  };
  // One callback is kept: opening another page replaces that of the page before.
  onWebMessage = std::move(onMessage);
  return std::make_unique<Recorded>(webPages);
}

// The patch is a Zstandard frame with the old file as its dictionary.
int DesktopPhone::Patch(const std::string& oldPath, const std::string& newPath,
                        const std::string& patchPath) {
  // Mapped, as both may be large.
  auto old = MappedFile::Open(oldPath), patch = MappedFile::Open(patchPath);
  // Results: 0 for success, 1 if an input cannot be opened, 2 for a damaged or incomplete patch, 3
  // if writing failed. After 2 or 3 `newPath` may hold part of a file, so use it only after 0.
  if (!old || !patch) return 1;
  std::unique_ptr<ZSTD_DCtx, decltype(&ZSTD_freeDCtx)> context(ZSTD_createDCtx(), ZSTD_freeDCtx);
  // Accepts windows of up to 2^30 bytes; by default the decoder refuses those above 2^27.
  ZSTD_DCtx_setParameter(context.get(), ZSTD_d_windowLogMax, 30);
  // Only refers to the old file, which must stay mapped until the loop ends. It holds for a single
  // frame, so it is set right before decoding.
  ZSTD_DCtx_refPrefix(context.get(), old->Bytes().data(), old->Bytes().size());
  std::ofstream made(FileLimit::PathToWrite(newPath), std::ios::binary);
  std::string piece(ZSTD_DStreamOutSize(), '\0');
  ZSTD_inBuffer in{patch->Bytes().data(), patch->Bytes().size(), 0};
  // `left` is 0 once the frame is complete; it starts at 1 to enter the loop.
  for (std::size_t left = 1; left != 0;) {
    ZSTD_outBuffer out{piece.data(), piece.size(), 0};
    left = ZSTD_decompressStream(context.get(), &out, &in);
    // With all input used, no output and an unfinished frame, the patch is cut short, and the loop
    // would never end.
    if (ZSTD_isError(left) || (left && in.pos == in.size && !out.pos)) return 2;
    made.write(piece.data(), static_cast<std::streamsize>(out.pos));
  }
  made.close();
  // Tested after close, which writes the last buffered bytes and can fail as well.
  return made ? 0 : 3;
}
