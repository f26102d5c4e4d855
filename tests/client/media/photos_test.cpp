// Tests players' own pictures, from choosing a file to other players' screens.
#include <cstdio>  // jpeglib.h needs this header

#include <jpeglib.h>
#include <sys/resource.h>

#include <csignal>

#include "client/app/game_updater.hpp"
#include "client/core/game.hpp"
#include "client/model/friends/social_system_mgr.hpp"
#include "client/model/media/web_file_operate.hpp"
#include "client/model/platform/sdkhelper.hpp"
#include "client/protocol/messages/account.hpp"
#include "client/protocol/messages/media.hpp"
#include "client/ui/overlay/touch_effects.hpp"
#include "engine/data/checksum.hpp"
#include "engine/data/json.hpp"
#include "engine/device/files.hpp"
#include "engine/device/phone.hpp"
#include "engine/graphics/screen.hpp"
#include "engine/http/http.hpp"
#include "server/player/players.hpp"
#include "server/town/inhabitants.hpp"
#include "tests/client/dead_line.hpp"
#include "tests/client/held_server_messages.hpp"
#include "tests/server/uploading.hpp"
#include "tools/journey/double_tap.hpp"

using namespace Qm;

namespace {

// Red grows from left to right and green from top to bottom, so a pixel's colour tells where it
// came from, even after a rotation. Blue changes between 0 and 200 every 20 columns. In a picture
// of 60 by 40, the pixel at (30, 20) is 127, 127, 200.
Picture StripedPicture(int width, int height) {
  Picture picture(width, height);
  for (int y = 0; y < height; ++y)
    for (int x = 0; x < width; ++x) {
      const int colour[] = {x * 255 / width, y * 255 / height, (x / 20 % 2) * 200, 255};
      std::ranges::copy(colour, picture.At(x, y));
    }
  return picture;
}

// Simulates a full disk: during its lifetime, this process can create files, but not fill them.
struct FullDevice {
  FullDevice() { SetMost(0); }
  ~FullDevice() { SetMost(RLIM_INFINITY); }
  // The destructor of a copy would lift the limit while the original still lives.
  FullDevice(const FullDevice&) = delete;
  static void SetMost(rlim_t bytes) {
    // By default this signal ends the process when a write exceeds the limit. Once it is ignored,
    // the write itself fails, which is what the client has to handle.
    std::signal(SIGXFSZ, SIG_IGN);
    // Only the soft limit changes. The hard limit stays infinite, because an ordinary process
    // could not raise it again in the destructor.
    const rlimit most{bytes, RLIM_INFINITY};
    setrlimit(RLIMIT_FSIZE, &most);
  }
};

}  // namespace

TEST(Pictures, WithOversizedOrDamagedHeadersAreRejected) {
  const Picture picture(70, 30);
  // The intact picture has to decode, or the rejections below would prove nothing.
  EXPECT_EQ(Picture::Decode(picture.Jpeg()).width, 70);
  std::string jpeg = picture.Jpeg(), png = picture.Png();
  const auto frame = jpeg.find("\xff\xc0");
  ASSERT_NE(frame, jpeg.npos);
  const std::string cut = jpeg.substr(0, frame);
  // Height and width start 5 bytes after the start of the frame marker, behind the marker, a
  // two-byte length and the precision. Both become 0x3fff, which is 16383.
  jpeg.replace(frame + 5, 4, "\x3f\xff\x3f\xff");
  // The PNG signature takes 8 bytes, and the length and name of the first chunk take 8 more, so
  // the width starts at 16 and the height at 20. The string needs its explicit length because it
  // starts with a zero byte.
  png.replace(16, 8, std::string("\0\0\x3f\xff\0\0\x3f\xff", 8));
  for (auto& bytes : {jpeg, png, cut, std::string("\xff\xd8"), std::string("\x89PNG"), std::string("GIF89a")})
    EXPECT_THROW(Picture::Decode(bytes), std::runtime_error);
}

// Returns a portrait photo as cameras store it: a wide picture with an EXIF rotation.
std::string CameraJpeg(const Picture& picture, int width = 0, int height = 0) {
  // The length is passed explicitly because the text contains zero bytes, and a view made from the
  // pointer alone would end at the first one. It must change together with the text.
  constexpr std::string_view kTurned{
      "\xff\xe1\x00\x22"
      "Exif\0\0MM\0*\0\0\0\x08\0\x01\x01\x12\0\x03\0\0\0\x01\0\x06\0\0\0\0\0\0",
      36};
  std::string jpeg = picture.Jpeg();
  // Overwrites only the size in the header, so that a small file claims to be huge. The pixel data
  // stays that of the small picture. Without a width, the header is left as it is.
  if (width) {
    const auto size = jpeg.find("\xff\xc0") + 5;
    // Writes the high byte first, then the low one: 8000 is 0x1f40 and becomes 0x1f, 0x40. The
    // height precedes the width in the frame header.
    for (int i : {0, 1}) {
      jpeg[size + i] = static_cast<char>(height >> (8 - 8 * i));
      jpeg[size + 2 + i] = static_cast<char>(width >> (8 - 8 * i));
    }
  }
  // The segment goes right behind the two-byte marker that starts each JPEG.
  return jpeg.insert(2, kTurned);
}

TEST(Pictures, FromACameraAreRotatedAndScaledDown) {
  Picture picture = StripedPicture(60, 40);
  const Picture upright = Picture::Decode(CameraJpeg(picture));
  ASSERT_EQ(std::pair(upright.width, upright.height), std::pair(40, 60));
  // Compares only the red channel, with some tolerance because JPEG compression alters the values.
  const auto isLike = [](const std::uint8_t* a, const std::uint8_t* b) { return std::abs(a[0] - b[0]) < 20; };
  // Turning the picture clockwise moves its top left corner to the top right, and its top right
  // corner to the bottom right. Their red values are 0 and 250, so a turn in the wrong direction
  // would be noticed.
  EXPECT_TRUE(isLike(upright.At(39, 0), picture.At(0, 0)) && isLike(upright.At(39, 59), picture.At(59, 0)));
  const Picture large = Picture::Decode(CameraJpeg(picture, 8000, 6000));
  // Upright, the claimed size is 6000 by 8000. Halving both sides gives 3000 by 4000 and keeps the
  // proportions.
  EXPECT_EQ(std::pair(large.width, large.height), std::pair(3000, 4000));
}

// Returns a CMYK JPEG. Its values are inverted: they say how much white each ink leaves.
std::string CmykJpeg(std::array<JSAMPLE, 4> white) {
  constexpr int kSide = 8;
  jpeg_compress_struct file{};
  jpeg_error_mgr faults{};
  // The standard error handler ends the process on a fatal error, so no return values need
  // checking here.
  file.err = jpeg_std_error(&faults);
  jpeg_create_compress(&file);
  unsigned char* bytes = nullptr;
  unsigned long size = 0;
  // The library allocates the output buffer and stores its address and size in these variables.
  // The caller has to free it, which destroying the compressor does not do.
  jpeg_mem_dest(&file, &bytes, &size);
  file.image_width = file.image_height = kSide;
  file.input_components = 4;
  file.in_color_space = JCS_CMYK;
  // The defaults depend on the input colour space, so it has to be set before this call.
  jpeg_set_defaults(&file);
  jpeg_start_compress(&file, TRUE);
  std::vector<JSAMPLE> pixels;
  // Builds a single row of 8 pixels with 4 values each. The loop below writes this same row for
  // every line of the picture.
  for (int i = 0; i < kSide; ++i) pixels.insert(pixels.end(), white.begin(), white.end());
  for (JSAMPROW row = pixels.data(); file.next_scanline < kSide;) jpeg_write_scanlines(&file, &row, 1);
  jpeg_finish_compress(&file);
  jpeg_destroy_compress(&file);
  const std::string result(reinterpret_cast<char*>(bytes), size);
  std::free(bytes);
  return result;
}

TEST(Pictures, InCmykKeepTheirColours) {
  // Each colour is its ink value times the black value, divided by 255. With black at 255 the
  // colours stay 255 and 128; with 102 they become 102 and 128 * 102 / 255, which is about 51.
  const Picture orange = Picture::Decode(CmykJpeg({255, 128, 0, 255})),
                dark = Picture::Decode(CmykJpeg({255, 128, 0, 102}));
  for (auto& [picture, red, green] : {std::tuple(&orange, 255, 128), {&dark, 102, 51}}) {
    const std::uint8_t* pixel = picture->At(4, 4);
    EXPECT_NEAR(pixel[0], red, 3);
    EXPECT_NEAR(pixel[1], green, 3);
    EXPECT_NEAR(pixel[2], 0, 3);
    EXPECT_EQ(pixel[3], 255);
  }
}

// Gives each test a folder with one real picture and one file that only has the name of a picture.
// The path constants lead to the album tab of a player's page, and the helpers open that page or
// fill the album directly on the server.
struct Photos : Playing {
  Photos() {
    Files::Write(folder + "/beach.png", StripedPicture(400, 300).Png());
    Files::Write(folder + "/letter.jpg", "no picture");
  }
  // Hidden labels are skipped, since the list may still contain them with old text. Only the end
  // of a label is compared, so a name or other text may precede the words.
  bool Shows(const std::string& list, std::string_view words) {
    return std::ranges::any_of(WaitFor(list)->AllInChildren<Label>(), [&](Label* label) {
      return label->IsActive() && label->Text().ends_with(words);
    });
  }
  void OpenPageOf(const std::string& inhabitant) {
    auto role = std::make_shared<RoleData>();
    // The number of an inhabitant is known only to the server, so it is looked up there before the
    // client opens the page with it.
    server.Do([&] {
      role->ID = static_cast<decltype(role->ID)>(Server::Inhabitants::Named(server, inhabitant).usersn);
    });
    role->Name = inhabitant;
    Open("PersonalWindow", {role});
  }
  void OpenAlbumWithPhotos(int photos) {
    server.Do([&] {
      for (int i = 0; i < photos; ++i) {
        // The width differs from photo to photo, so each has its own bytes and its own checksum.
        const std::string bytes = StripedPicture(100 + i, 80).Jpeg();
        Kept::Upload photo;
        photo.type = static_cast<int>(MEDIA_TYPE::MEDIA_PHOTO);
        photo.name = "photo";
        photo.md5 = Md5(bytes);
        // Stores the photos without an HTTP upload. This happens before the album is opened, so
        // the client finds them in its first list.
        AddUpload(*server.FindPlayer(usersn), photo, bytes);
      }
    });
    Until("the media service", [] { return !WebFileOperate::Instance().delurl.empty(); });
    Tap("CommunityWindow/TopLeft/Face");
    Tap("PersonalWindow/Mask/Tabs/Tab7");
  }
  static const std::vector<std::string>& Commands() {
    return static_cast<DesktopPhone&>(Phone::Instance()).commands;
  }
  const std::string folder = Device::persistentPath + "/Pictures", tab = "PersonalWindow/Mask/Page/Photos/",
                    grid = tab + "HasPhoto/Board/Scroll View/Grid/";
};

TEST_F(Photos, AProfilePictureIsSeenByOtherPlayers) {
  Guest ada(server, "Ada");
  // Asks the server as another player, so this shows what others get and not what the client
  // believes about itself.
  auto seen = [&] {
    return ada
        .Ask<CS_PacketUserinfoDetailRes, CS_PacketUserinfoDetailReq>(
            [&](auto& request) { request.targetsn = usersn; })
        ->baseinfo->headmd5;
  };
  Picture drawn = StripedPicture(400, 300);
  // Sets the alpha and the colours to 0 in columns 150 to 249 of rows 100 to 199, which is the
  // middle of the picture. JPEG knows no transparency, so without a white background this square
  // would turn black.
  for (int y = 100; y < 200; ++y) std::fill_n(drawn.At(150, y), 100 * 4, std::uint8_t(0));  // clears a square
  Files::Write(folder + "/beach.png", drawn.Png());
  Tap("CommunityWindow/TopLeft/Face");
  Seconds(1);
  Shot("own_page");
  const std::string details = "PersonalWindow/Mask/Page/Details/", menu = details + "HeadMenu/Plate/";
  Tap(details + "Face/Change");
  Seconds(0.5);
  Shot("head_menu");
  Tap(menu + "Local");
  WaitFor("StandInGalleryWindow/Board/List/View/Grid/Picture1");
  Seconds(0.5);
  Shot("gallery");
  Tap("StandInGalleryWindow/Board/List/View/Grid/Picture1");
  auto self = RoleManager::Instance().SelfData();
  // The checksum alone is not enough: the window must also have closed, as the next steps tap what
  // lies behind it.
  Until("the new picture", [&] { return !self->HeadIconMd5.empty() && !Sees("HeadPortraitWindow"); });
  EXPECT_EQ(seen(), self->HeadIconMd5);
  // The client names its copy after the player's number, directly followed by the checksum.
  const Picture kept =
      Picture::Load(Format("{0}/photos/{1}{2}.jpg", Device::persistentPath, usersn, self->HeadIconMd5));
  EXPECT_EQ(std::pair(kept.width, kept.height), std::pair(128, 128));
  EXPECT_GT(kept.At(64, 64)[0], 240) << "behind a drawing lies white paper";
  const auto face = WaitFor("PersonalWindow/Mask/Page/Details/Face/Icon")->Get<Image>();
  Until("its showing", [&] { return face->GetTexture() && face->GetTexture()->Width() == 128; });
  Seconds(1);
  Shot("new_head");

  // A picture that is invalid, or that a full disk cannot hold, changes nothing.
  const std::string before = self->HeadIconMd5;
  const std::string sound = folder + "/beach.png";
  for (auto& wrong : {folder + "/letter.jpg", std::string("/usr"), sound}) {  // folders can be dropped, too
    std::optional<FullDevice> full;
    // The real picture comes last and fails only because nothing can be written, whereas the other
    // two fail because of what they are.
    if (wrong == sound) full.emplace();
    Tap(details + "Face/Change");
    static_cast<DesktopPhone&>(Phone::Instance()).samplePicture = wrong;
    Tap(menu + "Take");
    WaitForTip(*this, "It is no PNG or JPEG picture, it is too large, or this device is full.");
    // The limit holds for the whole process, so it has to be lifted before the test writes its own
    // screenshot.
    full.reset();
    Shot("head_window");
    // The server must still name the old picture after each failure.
    EXPECT_EQ(seen(), before);
    ExpectErrors("/usr lies outside");
    Tap("HeadPortraitWindow/Mask/ButtonClose");
    // Waits until the tip has gone, or the next round could mistake it for its own.
    Until("no tip", [&] { return !Sees("TopUI/Tips/Tip(Clone)"); });
  }
  Tap(details + "Face/Change");
  Tap(menu + "Square");
  Until("the square", [&] { return Reaches("CommunityWindow/TopLeft/Face"); });
}

TEST_F(Photos, APhonePhotoBecomesAnUprightProfilePicture) {
  const std::string gallery = "StandInGalleryWindow/Board/List/View/Grid/",
                    face = "PersonalWindow/Mask/Page/Details/";
  // Leaves only pictures in camera format, besides the file that is no picture.
  Files::Delete(folder + "/beach.png");
  Files::Write(folder + "/phone.jpg", CameraJpeg(StripedPicture(400, 300)));
  Files::Write(folder + "/large.jpg", CameraJpeg(StripedPicture(400, 300), 8000, 6000));
  Tap("CommunityWindow/TopLeft/Face");
  Tap(face + "Face/Change");
  Tap(face + "HeadMenu/Plate/Local");
  WaitFor(gallery + "Picture2");
  Seconds(0.5);
  Shot("phones_pictures");
  static_cast<DesktopPhone&>(Phone::Instance()).samplePicture = folder + "/phone.jpg";  // like a dropped file
  auto self = RoleManager::Instance().SelfData();
  Until("the new picture", [&] { return !self->HeadIconMd5.empty() && !Sees("HeadPortraitWindow"); });
  // Red grows from left to right in the stored photo. After the clockwise turn it grows from top
  // to bottom, so the pixel near the lower edge must be clearly redder than the one near the upper
  // edge. Without the turn, both would lie in one column and have nearly the same red.
  const Picture kept =
      Picture::Load(Format("{0}/photos/{1}{2}.jpg", Device::persistentPath, usersn, self->HeadIconMd5));
  EXPECT_GT(kept.At(64, 120)[0], kept.At(64, 8)[0] + 50) << "what was on the right lies below";
}

TEST_F(Photos, AlbumPhotosCanBeAddedLikedCommentedAndDeleted) {
  Tap("CommunityWindow/TopLeft/Face");
  Tap("PersonalWindow/Mask/Tabs/Tab7");
  WaitFor(grid + "Photo1/photo1/SpriteAdd");
  Seconds(0.5);
  Shot("empty_album");
  Tap(grid + "Photo1/photo1/SpriteAdd");
  Seconds(0.5);
  Shot("new_photo");
  Tap("UploadPhotoWindow/Mask/ButtonLocal");
  Tap("StandInGalleryWindow/Board/List/View/Grid/Picture1");
  auto picture = WaitFor(grid + "Photo1/photo1/TexturePic")->Get<Image>();
  Until("the photo", [&] { return Sees(grid + "Photo2/photo1/SpriteAdd"); });
  // Looks the image up again, because the album has changed since the first lookup and now has a
  // second slot.
  picture = WaitFor(grid + "Photo1/photo1/TexturePic")->Get<Image>();
  Until("its picture", [&] { return picture->GetTexture() != nullptr; });
  // The chosen picture has a ratio of 400 / 300, about 1.33, while 221 / 172 is about 1.28. The
  // tolerance of 0.02 keeps the two apart, so an uncropped picture would fail.
  EXPECT_NEAR(double(picture->GetTexture()->Width()) / picture->GetTexture()->Height(), 221. / 172, 0.02);
  Shot("album");

  Guest ada(server, "Ada");
  auto album = [&] {
    return ada
        .Ask<CS_PacketGetMediaInfoRes, CS_PacketGetMediaInfoReq>([&](auto& request) {
          request.usersn = usersn;
          request.type = MEDIA_TYPE::MEDIA_PHOTO;
        })
        ->info;
  };
  ASSERT_EQ(album().size(), 1u);
  const auto photo = album()[0]->mediaid;
  // Rates the photo as Ada and returns the server's verdict. The words matter only for comments,
  // so the other kinds leave them empty.
  auto say = [&](EVALUATE_TYPE type, const char* words = "") {
    return ada
        .Ask<CS_PacketEvaluateMediaRes, CS_PacketEvaluateMediaReq>([&](auto& request) {
          request.type = type;
          request.mediaid = photo;
          request.content = words;
        })
        ->res;
  };
  using enum ret_error_code;
  EXPECT_EQ(say(EVALUATE_TYPE::EVALUATE_PRAISE), ERROR_NONE);
  // A player can praise a photo only once, and the second attempt must not raise the count that is
  // checked further below.
  EXPECT_EQ(say(EVALUATE_TYPE::EVALUATE_PRAISE), ERROR_MEDIA_PRAISEAGAIN);

  Tap(grid + "Photo1/photo1/ButtonPhoto");
  Seconds(0.7);
  EXPECT_EQ(say(EVALUATE_TYPE::EVALUATE_COMMENT, "What a beach"), ERROR_NONE);
  const std::string comments = grid + "Photo1/photo1/ButtonPraise/LabComment",
                    viewer = "PhotoViewWindow/Mask/PhotoView/BottomRight/mine/";
  Until("what she has said", [&] { return Text(comments) == "1"; });
  // Joins two texts, so "11" means one praise and one comment.
  EXPECT_EQ(Text(viewer + "LabelPraiseNum") + Text(viewer + "BtnComment/Label_dengji"), "11");
  Shot("own_photo");
  const std::string toggle = "PhotoViewWindow/Mask/PhotoView/BottomRight/mine/Toggle";
  const auto closes = WaitFor(toggle)->Get<Toggle>();
  // The switch is on when comments are closed. Turned on and off again at once, it has to leave
  // them open on the server as well.
  for (bool value : {true, false}) closes->SetValue(value);  // toggles twice before the first answer
  Seconds(1);
  EXPECT_FALSE(album()[0]->commentlimit);
  Tap(toggle);
  Until("closed comments", [&] { return album()[0]->commentlimit; });
  // The server now refuses the change, so the client has to turn the switch back on by itself.
  server.Replace<CS_PacketMediaCommentCloseReq>([](Session& player, const auto& request) {
    player.Send<CS_PacketMediaCommentCloseRes>(
        [&](auto& answer) { answer.id = request.id, answer.res = ERROR_OPERATE_FAILED; });
  });
  Tap(toggle);
  Until("the switch where it was", [&] { return closes->Value(); });
  // Loses a request twice: first with the photo still in view, then after its viewer was closed.
  // In both cases the client has to send the wish again once it is connected. Each round closes
  // the comments at its end, so the next one starts from the same state.
  for (bool leaves : {false, true}) {
    // Receives the request without answering it. The real handler returns only after the
    // connection is cut, so the change can come about only through a repeated request.
    server.Replace<CS_PacketMediaCommentCloseReq>([](auto&, const auto&) {});
    Tap(toggle);
    Seconds(0.5);
    if (leaves) Tap("PhotoViewWindow/Mask/PhotoView/TopRight/ButtonClose");
    server.CutLines();  // loses the request that changes the setting
    server.Restore<CS_PacketMediaCommentCloseReq>();
    Until("open comments", [&] { return !album()[0]->commentlimit; }, 20);
    if (leaves) Tap(grid + "Photo1/photo1/ButtonPhoto");
    Seconds(0.7);
    Tap(toggle);
    Until("closed comments", [&] { return album()[0]->commentlimit; });
  }
  {
    // The server carries out the first change, but its answer is held back until the end of this
    // block. Meanwhile the second tap asks for the opposite. The late answer to the first request
    // must not make the client forget the second.
    const HeldServerMessages answer(*this);
    Tap(toggle);
    Until("open comments", [&] { return !album()[0]->commentlimit; });
    server.Replace<CS_PacketMediaCommentCloseReq>([](auto&, const auto&) {});
    Seconds(0.7);
    Tap(toggle);
  }
  Seconds(0.5);
  server.CutLines();  // loses the second request
  server.Restore<CS_PacketMediaCommentCloseReq>();
  Until("closed comments, as she wished last", [&] { return album()[0]->commentlimit; }, 20);
  // Closed comments refuse new words, and the counts below show that nothing was added.
  EXPECT_EQ(say(EVALUATE_TYPE::EVALUATE_COMMENT, "More"), ERROR_MEDIA_COMMENTLIMIT_INBLACKLIST);
  EXPECT_EQ(album()[0]->praise, 1);
  EXPECT_EQ(album()[0]->comments, 1);

  // The picture's owner can read and delete its comments.
  const std::string logs = "CommentAndPraiseLogWindow/Mask/";
  {
    const HeldServerMessages comments(*this);
    Tap("PhotoViewWindow/Mask/PhotoView/BottomRight/mine/BtnComment");
    Seconds(1);
    // Until the answer arrives, the list must not claim that there are no comments.
    EXPECT_FALSE(Sees(logs + "Board/pinglun/Empty")) << "nobody knows that yet";
  }
  Until("Ada's comment", [&] { return Shows(logs + "Board/pinglun", "What a beach"); });
  Seconds(0.5);
  Shot("own_comments");
  Tap(logs + "Board/Title/TogglePraise");
  Seconds(0.5);
  EXPECT_TRUE(Shows(logs + "Board/dianzan", "likes it."));
  Shot("own_praise");
  Tap(logs + "Board/Title/ToggleComment");
  Tap(logs + "BtnOk");

  EXPECT_EQ(say(EVALUATE_TYPE::EVALUATE_FLOWER), ERROR_NONE);
  Open("CommentAndHotLogWindow", {photo});
  const std::string whole = "CommentAndHotLogWindow/Mask/";
  // The opening bracket here is a full-width character without a space before it, unlike the one
  // in the gift text below. Both have to match exactly.
  Until("her comment", [&] { return Shows(whole + "Board", "What a beach（1 min ago)"); });
  Seconds(0.5);
  Shot("whole_log");
  Tap(whole + "Board/Title/TogglePraise");
  Until("her flower", [&] { return Shows(whole + "Board", "gave a flower (1 min ago)"); });
  Shot("whole_gifts");
  Tap(whole + "BtnOk");
  Tap(grid + "Photo1/photo1/ButtonPraise");
  Until("the list", [&] { return Shows(logs + "Board/pinglun", "What a beach"); });
  // Looks for the one delete button that is active, as the list may also contain hidden rows.
  for (auto* button : WaitFor(logs + "Board/pinglun")->AllInChildren<Button>())
    if (button->node->name == "delButton" && button->IsActive()) Tap(PointOf(button->node));
  // Checks both sides: the server counts no comment any more, and the client's list shows that it
  // is empty.
  Until("its end", [&] { return album()[0]->comments == 0 && Sees(logs + "Board/pinglun/Empty"); });
  Tap(logs + "BtnOk");
  Until("no comment", [&] { return Text(comments) == "0"; });
  Tap(grid + "Photo1/photo1/ButtonPhoto");
  Tap("PhotoViewWindow/Mask/PhotoView/BottomRight/mine/ButtonHeadIcon");
  auto self = RoleManager::Instance().SelfData();
  Until("the new head", [&] { return !self->HeadIconMd5.empty() && !Sees("UpFileProgress"); });
  Tap("PhotoViewWindow/Mask/PhotoView/BottomRight/mine/ButtonDel");
  Tap("MessageBoxWindow/Mask/Background/OK");
  Until("an empty album", [&] { return album().empty() && Sees(grid + "Photo1/photo1/SpriteAdd"); });
}

TEST_F(Photos, ClosedCommentsStayClosedAfterViewingAnotherPhoto) {
  const std::string view = "PhotoViewWindow/Mask/PhotoView/", toggle = view + "BottomRight/mine/Toggle";
  auto look = [&](const char* photo) {
    Tap(grid + photo + "/photo1/ButtonPhoto");
    Seconds(0.3);
  };
  OpenAlbumWithPhotos(2);
  // Waits for both pictures first, so that loading them cannot disturb the order of events below.
  for (const char* photo : {"Photo1", "Photo2"})
    Until("its picture", [&] {
      return WaitFor(grid + photo + "/photo1/TexturePic")->Get<Image>()->GetTexture() != nullptr;
    });
  look("Photo1");
  {
    // Holds back the answer for the first photo until the second one is on the screen. The client
    // must then apply it to the photo it belongs to, and not to the one in view.
    const HeldServerMessages answer(*this);
    Tap(toggle);
    Tap(view + "TopRight/ButtonClose");
    look("Photo2");
  }
  // Gives the client time to process the released answer before the viewer changes again.
  Frames(2);
  Tap(view + "TopRight/ButtonClose");
  look("Photo1");
  EXPECT_TRUE(WaitFor(toggle)->Get<Toggle>()->Value());
}

TEST_F(Photos, AScreenshotIsSavedAndItsPathIsShown) {
  Lua("Screenshots.Take()");
  WaitFor("SelectSharePlatform/Board/Copy");
  Seconds(0.5);
  Shot("screenshot");
  const std::string place = Text("SelectSharePlatform/Board/Place");
  EXPECT_TRUE(place.starts_with(folder)) << place;
  EXPECT_EQ(Picture::Load(place).width, Screen::Width());
  Tap("SelectSharePlatform/Board/Copy");
  EXPECT_EQ(Phone::Instance().TextFromClipboard(), place);
  Tap("SelectSharePlatform/Board/OK");
  Until("the square", [&] { return Reaches("CommunityWindow/TopLeft/Face"); });
  // Both pictures are taken within one script call, so their names must differ by more than the
  // time in seconds.
  Lua("for i = 1, 2 do Screenshots.Keep(Screen.Copy()) end");
  // Counts the fixture's two files, the first screenshot and the two from the script, which makes
  // 5. If one had overwritten the other, there would be 4.
  const auto files = std::distance(std::filesystem::directory_iterator(folder), {});
  EXPECT_EQ(files, 5) << "two of one second are two";
}

// One edition adds its logo to the screenshot, uploads it, and passes the address to its publisher's SDK.
TEST_F(Photos, SharingAScreenshotUploadsItInOneEdition) {
  // Selects the edition whose sharing window and upload this test covers.
  sdkhelper::Instance()._sdk = "taiguo";
  Until("the media service", [] { return !WebFileOperate::Instance().addurl.empty(); });
  GameUpdater::Instance()->Run(GameUpdater::Instance()->ScreenSnapshot("test.jpg"));
  WaitFor("LumoSelectSharePlatform/bg/Grid/FaceBook");
  Seconds(0.5);
  Shot("shared_world");
  Tap("LumoSelectSharePlatform/bg/Grid/FaceBook");
  // The last command passed to the phone holds the address of the uploaded screenshot. Downloading
  // it from there proves that it really reached the server.
  const Json command = Json::Parse(Commands().back());
  const std::string shared = HttpStream(HttpRequest::Get(command["imageUrl"].Text())).ReadAll();
  EXPECT_EQ(Picture::Decode(shared).width, Screen::Width());
  Tap("LumoSelectSharePlatform/close");
  Tap("TakePhotoWindow/Mask/TopRight/ButtonClose");
  Until("the square", [&] { return Reaches("CommunityWindow/TopLeft/Face") && !Sees("LogoWindow"); });
}

// Scripts hide the touch effect while they take a screenshot, as the client does.
TEST_F(Photos, TouchEffectsHiddenForAScreenshotComeBack) {
  auto isThere = [] { return TopTouchEffect::Instance()->node->IsActive(); };
  for (const char* picture : {"ScreenSnapshot", "ResultScreenSnapshot"}) {
    // Deactivates the parent and not the effect itself, so the effect is hidden although its own
    // setting stays unchanged.
    Lua("TopTouchEffect.Instance.node:Parent():SetActive(false)");
    EXPECT_FALSE(isThere());
    // The script never turns the effect on again, so the routine has to do that itself.
    Lua(Format("GameUpdater.Instance:StartRoutine('{0}', 'test.jpg')", picture));
    Until(picture, isThere);
  }
}

TEST_F(Photos, PhonesShareMediaThroughOtherApps) {
  // Placeholder addresses that are only compared as text. The table says which of them each target
  // gets as its music address on each platform, and whether it gets a picture.
  const std::string page = "http://page", media = "http://media";
  Game::BuildSettings.Store = {{"WEB_SERVER", "http://web"}};
  struct {
    std::string platform, builder, music;
    bool hasPicture;
  } const cases[] = {
      {"android", "SinaWeiboVideo", page, true}, {"android", "QQVideo", media, true},
      {"android", "WXChatVideo", page, false},   {"android", "WXChatMomentsVideo", "", true},
      {"ios", "WXChatVideo", media, true},       {"ios", "WXChatMomentsVideo", media, true},
  };
  for (auto& one : cases) {
    sdkhelper::Instance()._platform = one.platform;
    const auto command = Lua(Format("return ShareWeibo.{0}('{1}', '{2}')", one.builder, page, media));
    // The inner data is itself JSON, stored as text within the outer JSON, so it needs a second
    // parse.
    const Json share = Json::Parse(Json::Parse(command.To<std::string>())["weibodata"].Text());
    EXPECT_EQ(share["setMusicUrl"].Text(), one.music) << one.platform << one.builder;
    EXPECT_EQ(share["setImageUrl"].Text(), one.hasPicture ? "http://web/GameResources/1.jpg" : "")
        << one.platform << one.builder;
  }
  // The setting is shared by the whole process and must not affect the upload below or later
  // tests.
  Game::BuildSettings.Store.clear();

  Until("the media service", [] { return !WebFileOperate::Instance().addurl.empty(); });
  Open("SelectSharePlatform", {folder + "/beach.png", 2});
  Seconds(0.5);
  Shot("share_targets");
  Tap("SelectSharePlatform/Board/Targets/QQ");
  Until("the command", [&] { return Commands().back().find("weiboshare") != std::string::npos; });
  const Json share = Json::Parse(Json::Parse(Commands().back())["weibodata"].Text());
  EXPECT_EQ(share["setPlatform"].Text(), "QQ");
  EXPECT_FALSE(share["setTitle"]);
  // The shared picture keeps its full width of 400, unlike a profile picture, which is reduced to
  // 128.
  EXPECT_EQ(Picture::Decode(HttpStream(HttpRequest::Get(share["setImageUrl"].Text())).ReadAll()).width, 400);
}

TEST_F(Photos, AVisitorCanLikeAndCommentPhotos) {
  Guest ada(server, "Ada");
  SocialSystemMgr::Ins().GoLookPlayer(ada.usersn);
  Tap("PersonalWindow/Mask/Tabs/Tab7");
  WaitFor(tab + "OtherNoPhoto");
  Shot("no_album");
  // Two of the uploads below are damaged on purpose, so the errors the client logs about them are
  // expected.
  ExpectErrors("crc not match", "download file");
  const std::string bytes = StripedPicture(442, 344).Jpeg();
  int id = 0;
  server.Do([&] {
    Kept::Upload photo;
    photo.type = static_cast<int>(MEDIA_TYPE::MEDIA_PHOTO);
    photo.name = "photo";
    // All three uploads have the same bytes, but only the first checksum fits them. Afterwards id
    // names the last photo, so id - 2 is the first one, which the rest of the test uses.
    for (std::string md5 : {Md5(bytes), Md5("another"), Md5("a third")}) {
      photo.md5 = md5;
      id = AddUpload(*server.FindPlayer(ada.usersn), photo, bytes);
    }
    // Replaces the third checksum with a path. The client names its files after checksums, so it
    // must refuse this one instead of leaving its folder.
    server.store.Get<Kept::Upload>(id).md5 = "../../../outside";
    const std::string head = StripedPicture(96, 96).Jpeg();
    photo.type = static_cast<int>(MEDIA_TYPE::MEDIA_HEADICON);
    photo.md5 = Md5(head);
    AddUpload(*server.FindPlayer(ada.usersn), photo, head);
  });
  auto pictureOf = [&](int photo) {
    return WaitFor(Format("{0}Photo{1}/photo1/TexturePic", grid, photo))->Get<Image>()->GetTexture();
  };
  Until("the photo", [&] { return pictureOf(1) != nullptr; });
  Seconds(1);
  EXPECT_FALSE(pictureOf(2)) << "a false checksum";
  EXPECT_FALSE(pictureOf(3)) << "a false name";
  // Three photos were stored. The profile picture is an upload as well but must not appear in the
  // album, and a visitor gets no slot for adding one.
  EXPECT_FALSE(Sees(grid + "Photo4"));
  Shot("anothers_album");
  Tap("PersonalWindow/Mask/Tabs/Tab0");
  const auto face = WaitFor("PersonalWindow/Mask/Page/Details/Face/Icon")->Get<Image>();
  Until("her new head", [&] { return face->GetTexture() && face->GetTexture()->Width() == 96; });
  Tap("PersonalWindow/Mask/Tabs/Tab7");
  Until("the photo again", [&] { return pictureOf(1) != nullptr; });
  Tap(grid + "Photo1/photo1/ButtonPhoto");
  const std::string corner = "PhotoViewWindow/Mask/PhotoView/BottomRight/other/";
  Tap(corner + "ButtonPraise");
  Until("the praise", [&] { return Text(corner + "LabelPraiseNum") == "1"; });
  // Another tap by the same player must leave the count at 1.
  Tap(corner + "ButtonPraise");
  Seconds(1);
  EXPECT_EQ(Text(corner + "LabelPraiseNum"), "1");
  Guest ben(server, "Ben");
  // Ben rates the photo while the player is looking at it, so the count has to rise without
  // reopening the viewer.
  ben.Send<CS_PacketEvaluateMediaReq>([&](auto& request) {
    request.type = EVALUATE_TYPE::EVALUATE_PRAISE;
    request.media_type = MEDIA_TYPE::MEDIA_PHOTO;
    request.mediaid = static_cast<std::uint64_t>(id - 2);
  });
  Until("his praise", [&] { return Text(corner + "LabelPraiseNum") == "2"; });
  Shot("anothers_photo");
  Tap(corner + "BtnComment");
  WaitFor("CommentPhotoWindow/Mask/Board/pinglun/Empty");
  Shot("no_comments");
  const std::string comments = "CommentPhotoWindow/", list = comments + "Mask/Board/pinglun";
  for (std::string words : {"What a beach", "WOW, THOSE WARM WAVES! HOW MANY MEMORIES! [:(1)]"}) {
    Type(comments + "PrivateUI/InputChat", words);
    // A double tap must send the words just once. If the second tap counted too, it would find an
    // empty field and cause the tip that is checked for below.
    TapTwice(*this, PointOf(WaitFor(comments + "PrivateUI/ButtonSend")));
    Until("the comment", [&] { return Shows(list, words); });
    Seconds(1.5);  // a wrong tip would follow the confirmation tip
    EXPECT_FALSE(Shows("TopUI/Tips", "Write something first."));
  }
  Type(comments + "PrivateUI/InputChat", "Take me along!");
  Input::PostKey(Key::Return);
  Until("the third", [&] { return Shows(list, "Take me along!"); });
  Seconds(1);
  Shot("comments");
  EXPECT_FALSE(Sees(list + "/Empty"));

  const std::string input = comments + "PrivateUI/InputChat";
  Type(input, "And me");
  Tap(comments + "Mask/BtnClose");
  Tap(grid + "Photo1/photo1/ButtonPraise");
  // Closing the window keeps unsent words, and they return when it is opened again.
  EXPECT_EQ(WaitFor(input)->Get<InputField>()->Value(), "And me") << "closed by mistake";
  server.Do([&] { server.between = [](auto&, auto&) {}; });  // drops all messages, unnoticed by the client
  Tap(comments + "PrivateUI/ButtonSend");
  // Sending clears the field at once, before the server has answered.
  EXPECT_EQ(WaitFor(input)->Get<InputField>()->Value(), "");
  // Only the cut tells the client that its comment was lost. It then has to put the words back
  // into the field.
  server.CutLines();
  server.Do([&] { server.between = nullptr; });
  Until("the lost words", [&] { return WaitFor(input)->Get<InputField>()->Value() == "And me"; });
  // Ada closes the comments while the player's window is still open. The next comment is refused,
  // and again its words must come back.
  ada.Send<CS_PacketMediaCommentCloseReq>([&](auto& request) { request.id = id - 2, request.closed = true; });
  Until("that she has closed it", [&] { return !ada.Heard<CS_PacketMediaCommentCloseRes>().empty(); });
  Tap(comments + "PrivateUI/ButtonSend");
  Until("the words that nobody got", [&] { return WaitFor(input)->Get<InputField>()->Value() == "And me"; });
  Shot("refused_comment");
  Tap(comments + "Mask/BtnClose");
  // Opens the comments again and again until the client knows that they are closed and no longer
  // shows the window. Each window that still opens is closed, so the next tap can reach the photo.
  Until("the news", [&] {
    Tap(grid + "Photo1/photo1/ButtonPraise");
    Seconds(0.5);
    const bool isOpen = Sees("CommentPhotoWindow");
    if (isOpen) Tap(comments + "Mask/BtnClose");
    return !isOpen;
  });
  Tap("PersonalWindow/Mask/TopLeft/Return");
}

// The file travels over HTTP, so the upload can succeed while the game connection is down. The
// client then has to learn about the new photo after it has connected again.
TEST_F(Photos, APhotoUploadedDuringADisconnectAppearsInTheAlbum) {
  Until("the media service", [] { return !WebFileOperate::Instance().addurl.empty(); });
  Tap("CommunityWindow/TopLeft/Face");
  Tap("PersonalWindow/Mask/Tabs/Tab7");
  Tap(grid + "Photo1/photo1/SpriteAdd");
  Tap("UploadPhotoWindow/Mask/ButtonLocal");
  line.value().delay = 3;
  Client::Instance().ping();
  Frames(1);
  server.CutLines();  // cuts after the client has read pending messages
  Tap("StandInGalleryWindow/Board/List/View/Grid/Picture1");
  // Restores the default delay, so that the album can catch up at normal speed.
  line.value().delay = ConnectionDelay();
  Until("the photo", [&] { return Sees(grid + "Photo2/photo1/SpriteAdd"); });
}

TEST_F(Photos, ADoubleTapDeletesOnlyOnePhoto) {
  OpenAlbumWithPhotos(3);
  Tap(tab + "HasPhoto/BtnMgr");
  TapTwice(*this, PointOf(WaitFor(grid + "Photo1/photo1/ButtonDel")));
  Seconds(0.5);
  // The album has three photos and a slot for adding one, so Photo4 exists as long as nothing is
  // deleted.
  EXPECT_TRUE(Sees(grid + "Photo4")) << "not before she has agreed";
  Tap("MessageBoxWindow/Mask/Background/OK");
  Until("one less", [&] { return !Sees(grid + "Photo4"); });
  Seconds(1);
  // Two photos must be left. If the double tap had deleted two, Photo2 would be the adding slot,
  // without this button.
  EXPECT_TRUE(Sees(grid + "Photo2/photo1/ButtonDel"));

  {
    const HeldServerMessages shorterList(
        *this);  // the shorter list arrives while Juno confirms the next deletion
    // The client still shows the old list, so the second round asks for a photo that is already
    // deleted. This must not lead to an error message.
    for (int time = 0; time < 2; ++time) {
      Tap(grid + "Photo1/photo1/ButtonDel");
      Tap("MessageBoxWindow/Mask/Background/OK");
      Seconds(1);
    }
    EXPECT_FALSE(Shows("TopUI/Tips", "You have no such upload.")) << "that one has gone already";
    Tap(grid + "Photo2/photo1/ButtonDel");
    WaitFor("MessageBoxWindow");
  }
  // One of the two remaining photos is gone, so the photo chosen for deletion has moved from the
  // second place to the first. Confirming must delete that photo and not whatever is now in second
  // place.
  Until("the shorter list", [&] { return !Sees(grid + "Photo3"); });
  Tap("MessageBoxWindow/Mask/Background/OK");
  Until("an empty album", [&] { return !Sees(grid + "Photo2"); });
}

TEST_F(Photos, DeletingAPhotoKeepsTheScrollPosition) {
  OpenAlbumWithPhotos(15);
  Tap(tab + "HasPhoto/BtnMgr");
  const Vector2 first = PointOf(WaitFor(grid + "Photo1"));
  // Drags upwards three times, which scrolls towards the end of the album.
  for (int i = 0; i < 3; ++i) Drag(first - Vector2(0, 150), first);
  Seconds(1);
  Tap(grid + "Photo14/photo1/ButtonDel");
  Tap("MessageBoxWindow/Mask/Background/OK");
  // 15 photos and the adding slot make 16 entries. After the deletion there are 15, so Photo16
  // disappears.
  Until("one less", [&] { return !Sees(grid + "Photo16"); });
  Seconds(1);
  Shot("album_stays");
  // The former fifteenth photo has moved up into this place. It can be tapped without scrolling
  // only if the list has not jumped back to its start.
  EXPECT_TRUE(Reaches(grid + "Photo14/photo1/ButtonDel"));
}

TEST_F(Photos, AFullAlbumIsReportedBeforeChoosingAPicture) {
  // Lowers the limit, so that three photos already fill the album.
  Lua("GlobalConfig.values.ALBUM_PHOTOS_MAX = 3");
  OpenAlbumWithPhotos(3);
  Tap(grid + "Photo4/photo1/SpriteAdd");
  Seconds(0.5);
  EXPECT_TRUE(Shows("TopUI/Tips", "Delete some first."));
  EXPECT_FALSE(Sees("UploadPhotoWindow"));
  Shot("full_album");
}

// While the next page is delayed, a comment is deleted and one added, so the page boundary moves.
TEST_F(Photos, NoCommentIsMissedWhenThePagesShift) {
  constexpr int kWords = 36;
  Guest ada(server, "Ada");
  int photo = 0;
  server.Do([&] {
    Kept::Upload upload;
    upload.type = static_cast<int>(MEDIA_TYPE::MEDIA_PHOTO);
    upload.name = "photo";
    photo = AddUpload(*server.FindPlayer(usersn), upload, StripedPicture(100, 80).Jpeg());
  });
  auto say = [&](const std::string& words) {
    Time::Turn(4);  // avoids the rate limit for comments
    ada.Ask<CS_PacketEvaluateMediaRes, CS_PacketEvaluateMediaReq>([&](auto& request) {
      request.type = EVALUATE_TYPE::EVALUATE_COMMENT;
      request.mediaid = static_cast<std::uint64_t>(photo);
      request.content = words;
    });
  };
  // Two digits per number keep every word distinct, as "Word 1" would otherwise also be the start
  // of "Word 10".
  for (int i = 1; i <= kWords; ++i) say(Format("Word {0:00}", i));
  Tap("CommunityWindow/TopLeft/Face");
  Tap("PersonalWindow/Mask/Tabs/Tab7");
  Tap(grid + "Photo1/photo1/ButtonPraise");
  const std::string list = "CommentAndPraiseLogWindow/Mask/Board/pinglun";
  Until("the comments", [&] { return Shows(list, "Word 36"); });
  Seconds(0.5);

  std::set<std::string> seen;
  // Drags the list 15 times and collects the visible words after each drag. Looking only at the
  // end would miss rows that have scrolled away. The set drops repeated sightings, and searching
  // for "Word" cuts off what precedes it.
  auto read = [&](float from, float to) {
    for (int i = 0; i < 15; ++i) {
      Drag({480, from}, {480, to}, 0.2);
      for (auto* label : WaitFor(list)->AllInChildren<Label>())
        if (const auto word = label->Text().find("Word"); label->IsActive() && word != std::string::npos)
          seen.insert(label->Text().substr(word));
    }
  };
  {
    const HeldServerMessages late(*this);
    const auto buttons = WaitFor(list)->AllInChildren<Button>();
    // Taps the first active button in the list, which deletes one comment.
    Tap(PointOf((*std::ranges::find_if(buttons, &Button::IsActive))->node));
    // Scrolls to the end, so the client asks for more while no answer can arrive.
    read(150, 450);
    say("One more");
  }
  Seconds(1);
  // Starts afresh, so that only what the list shows after the late answers counts.
  seen.clear();
  read(150, 450);
  read(450, 150);
  // One of the 36 comments was deleted, which leaves 35. "One more" does not count, because it
  // lacks the searched word. A deletion moves later comments forward by one, so asking for the
  // next page by its old position would skip one.
  EXPECT_EQ(std::ssize(seen), kWords - 1);
}

// The client repeats lost requests.
TEST_F(Photos, AnAlbumAndItsCommentsSurviveADisconnect) {
  OpenPageOf("Ravolo");
  // Finds the switch before the connection is cut, so that the request follows the cut without any
  // waiting in between.
  const auto photos = WaitFor("PersonalWindow/Mask/Tabs/Tab7")->Get<Toggle>();
  server.CutLines();
  photos->SetValue(true);
  const std::string photo = grid + "Photo1/photo1/";
  // Waits longer than usual, because the client first has to notice the cut and connect again.
  Until("his photo", [&] { return Reaches(photo + "ButtonPraise"); }, 60);
  const auto opinions = WaitFor(photo + "ButtonPraise")->Get<Listener>();
  server.CutLines();
  opinions->OnClick();
  Until("a friend's words", [&] { return Shows("CommentPhotoWindow/Mask/Board", "I was there!"); }, 60);
}

TEST_F(Photos, InhabitantsHavePhotoAlbumsWithComments) {
  OpenPageOf("Ravolo");
  Tap("PersonalWindow/Mask/Tabs/Tab7");
  const std::string photo = grid + "Photo1/photo1/";
  Until("his photo", [&] { return WaitFor(photo + "TexturePic")->Get<Image>()->GetTexture() != nullptr; });
  Seconds(0.5);
  Shot("ravis_album");
  Tap(photo + "ButtonPraise");
  const std::string board = "CommentPhotoWindow/Mask/Board";
  Until("a friend's words", [&] { return Shows(board, "I was there!"); });
  Seconds(0.5);
  Shot("friends_words");
  Tap("CommentPhotoWindow/Mask/BtnClose");
  Seconds(0.5);
  Tap(photo + "ButtonPraise");
  Until("them again", [&] { return Shows(board, "I was there!"); });
  Seconds(0.5);
  const auto labels = WaitFor(board)->AllInChildren<Label>();
  // Opening the same comments twice must replace the first list and not append to it.
  EXPECT_EQ(std::ranges::count_if(labels, [](auto* label) { return label->Text().ends_with("there!"); }), 1);
  Type("CommentPhotoWindow/PrivateUI/InputChat", "So was I!");
  // The delay makes the server's answer arrive after the window has been closed and opened again.
  // The new comment must then appear next to the old one.
  line->delay = 1;
  Tap("CommentPhotoWindow/PrivateUI/ButtonSend");
  Tap("CommentPhotoWindow/Mask/BtnClose");
  Tap(photo + "ButtonPraise");
  Until("both", [&] { return Shows(board, "I was there!") && Shows(board, "So was I!"); });
}

TEST_F(Photos, SwitchingFromCommentsToGiftsStartsAtTheTop) {
  // Answers every request with 20 empty entries, enough to scroll. The media number 1 below
  // therefore needs no real upload.
  server.Replace<CS_PacketMediaRecordReq>([](Session& player, auto& request) {
    player.Send<CS_PacketMediaRecordRes>([&](auto& answer) {
      answer.type = request.type;
      answer.media_id = request.media_id;
      for (int i = 0; i < 20; ++i) answer.info.push_back(std::make_shared<MediaComment>());
    });
  });
  Open("CommentAndHotLogWindow", {std::uint64_t{1}});
  const std::string board = "CommentAndHotLogWindow/Mask/Board/", view = board + "Scroll View/";
  const Vector2 middle = PointOf(WaitFor(board + "Scroll View"));
  auto first = [&](const char* grid) { return WaitFor(view + grid)->Get<Grid>()->GetChild(0); };
  Until("the comments", [&] { return first("CommentLogGrid"); });
  const float top = PointOf(first("CommentLogGrid")).y;
  for (int i = 0; i < 3; ++i) Drag(middle, middle + Vector2(0, 150));
  Seconds(1);
  // Makes sure that the comments have really scrolled. Otherwise the last check would pass even if
  // the gifts took over the old position.
  ASSERT_GT(std::abs(PointOf(first("CommentLogGrid")).y - top), 100);
  Tap(board + "Title/TogglePraise");
  Until("the gifts", [&] { return first("PraiseLogGrid"); });
  // The first gift must lie where the first comment was before scrolling, with a little room for
  // differences in layout.
  EXPECT_NEAR(PointOf(first("PraiseLogGrid")).y, top, 10);
}
