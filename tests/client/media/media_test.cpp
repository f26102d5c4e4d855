/*
 * Checks media handling on three levels: how replies are parsed, how a folder is kept below a size
 * limit, and how files travel to a running server over HTTP. The MediaUploads fixture turns the
 * asynchronous transfers into plain calls: Post starts one and waits until the finish handler has
 * filled in the reply. Tests then compare that reply with what the server delivers at the returned
 * addresses. WritePhoto reuses a single path, so each call overwrites the file of the one before.
 */
#include "client/protocol/messages/media.hpp"
#include "client/core/dir_container.hpp"
#include "client/model/media/directory_size_mgr.hpp"
#include "client/model/media/httpconfuse.hpp"
#include "client/model/media/media_delete.hpp"
#include "client/model/media/media_upload.hpp"
#include "client/model/media/web_file_operate.hpp"
#include "engine/data/checksum.hpp"
#include "engine/device/files.hpp"
#include "server/media/uploads.hpp"
#include "tests/client/playing.hpp"

using namespace Qm;

TEST(MediaReplies, SucceedOnlyWithTheExactKeyAndValue) {
  // Each row gives the plain body, then the expected ok, info and remaining keys. The boolean true
  // and the text "True" mean success, but the number 1 does not. A number among the other keys
  // arrives as empty text, and an array or empty body gives a failure instead of an exception.
  const std::tuple<const char*, bool, const char*, MediaPost::Keys> cases[] = {
      {R"({"errorno": true, "info": "fine", "url": "u"})", true, "fine", {{"url", "u"}}},
      {R"({"errorno": "True", "size": 5})", true, "", {{"size", ""}}},
      {R"({"errorno": 1, "info": "why"})", false, "why", {}},
      {R"({"ERRORNO": true, "info": "unread"})", false, "", {}},
      {"[true]", false, "", {}},
      {"", false, "", {}}};
  for (auto& [body, ok, info, extra] : cases) {
    auto reply = MediaPost::Read(Bytes(httpconfuse::converToRc4(body)));
    EXPECT_EQ(std::tie(reply.ok, reply.info, reply.extra), std::tuple(ok, std::string(info), extra)) << body;
  }
}

TEST(MediaFolders, TheSizeLimitSparesTheFileJustSaved) {
  const auto folder = DirContainer::Instance().photo();
  for (auto name : {"a", "b", "c"}) Files::Write(Files::Join(folder, name), "12345");
  // Three files of 5 bytes make exactly 15, so this limit deletes nothing. With a limit of 1, only
  // the later SaveAFile deletes, and it keeps "b" although its 5 bytes exceed the limit.
  DirectorySizeMgr(folder, 15).SaveAFile(folder + "/a");
  DirectorySizeMgr(folder, 1).FileStateUpdate(folder + "/a", true);
  EXPECT_EQ(Files::List(folder).size(), 3u);
  DirectorySizeMgr(folder, 1).SaveAFile(folder + "\\b");
  EXPECT_EQ(Files::List(folder), std::vector<std::string>{"b"});
}

struct MediaUploads : Playing {
  MediaPost::Reply Post(const std::string& url, std::shared_ptr<WWWForm> form) {
    std::optional<MediaPost::Reply> reply;
    // The handler writes to a local variable by reference, so Post must not return before it has
    // run.
    MediaPost::Finished done = [&](Value, bool ok, std::string info, MediaPost::Keys extra) {
      reply = {ok, info, extra};
    };
    // A null form takes the upload branch, where a test expects it to be refused.
    if (form && !form->file)
      DelMediaFileFromWWW::DelMediaFile(url, form, done, {});
    else
      UpMediaFileToWWW::UpMediaFile(url, form, done, {});
    Until("the reply", [&] { return reply.has_value(); });
    return *reply;
  }
  UpMediaFileInfo WritePhoto(const std::string& bytes) {
    Files::Write(Device::persistentPath + "/photo", bytes);
    return {Device::persistentPath + "/photo", MEDIA_TYPE::MEDIA_PHOTO, "photo", GAMEMODE::GAMEMODE_ALL};
  }
  static std::string Fetch(const std::string& url) { return HttpStream(HttpRequest::Get(url)).ReadAll(); }
};

TEST_F(MediaUploads, OnlyTheOwnerCanUploadAndDeleteMedia) {
  Until("the addresses", [] { return !WebFileOperate::Instance().delurl.empty(); });
  Guest ada(server, "Ada");
  auto addressOfAda = [&](MEDIA_MODE mode) {
    return updates.Url() + ada.Ask<CS_PacketGetPhpSvrInfoRes, CS_PacketGetPhpSvrInfoReq>(
                                  [&](auto& request) { request.mode = mode; })
                               ->phpname;
  };
  const std::string bytes = Picture(8, 8).Png();
  auto photo = WritePhoto(bytes);
  auto form = photo.form();
  form->file->name = "../../outside";
  auto stored = Post(photo.url, form);
  ASSERT_TRUE(stored.ok) << stored.info;
  EXPECT_EQ(Fetch(stored.extra["url"]), bytes);
  // The address contains ".." in percent-encoded form.
  EXPECT_THROW(Fetch(updates.Url() + "media/files/%2e%2e/photo"), HttpError);

  for (auto& url : {addressOfAda(MEDIA_MODE::MEDIA_UPLOAD), updates.Url() + "media/upload/", std::string()})
    EXPECT_FALSE(Post(url, photo.form()).ok) << url;
  EXPECT_EQ(Post(photo.url, WritePhoto(std::string(5 << 20, 'x')).form()).info, "The file is too large.");
  EXPECT_FALSE(Post(photo.url, nullptr).ok);
  // Only the first photo was stored; the refused uploads left no file behind.
  EXPECT_EQ(Files::List(Device::persistentPath + "/uploads").size(), 1u);

  WritePhoto("a song");
  UpMp3FileInfo song(photo.filepath, "Glass Harbour");
  EXPECT_EQ(Fetch(Post(song.url, song.form()).extra["media_url"]), "a song");

  DelMediaFileInfo job(MEDIA_TYPE::MEDIA_PHOTO, std::stoi(stored.extra["mediaid"]), Md5(bytes));
  auto theft = job.form();
  // Form and address now both name Ada, yet the photo belongs to the other player.
  theft->fields[0].second = httpconfuse::converToRc4(std::to_string(ada.usersn));
  EXPECT_FALSE(Post(addressOfAda(MEDIA_MODE::MEDIA_DEL), theft).ok);
  EXPECT_TRUE(Post(job.url, job.form()).ok);
  EXPECT_THROW(Fetch(stored.extra["url"]), HttpError);
  EXPECT_FALSE(Post(job.url, job.form()).ok);
}

TEST_F(MediaUploads, ACancelledUploadCallsNoHandler) {
  WritePhoto("a photo");
  auto answers = std::make_shared<std::atomic<bool>>(false);
  // The handler blocks until the flag is no longer false, which keeps the upload unfinished while
  // the test cancels it. It shares ownership of the flag, as it may outlast the test's own
  // variable.
  updates.Answers("/slow", [=](auto&) { return answers->wait(false), HttpServer::Answer{}; });
  Lua(Format(R"(Job = UpMediaFileInfo('{0}/photo', 1, 'photo', 0)
    Job.upMediaFileToWWW = UpMediaFileToWWW.UpMediaFile('{1}slow', Job:form(), function() Called = true end, Job)
    Job.upMediaFileToWWW:ShowProgress()
    DirectorySizeMgr.LimitPhotosDir('some.jpg'))",
             Device::persistentPath, updates.Url()));
  Seconds(0.5);
  Shot("upload");
  Tap("UpFileProgress/mask/Cancel");
  *answers = true;
  // Only now can the server answer. The following pause gives a late reply time to reach the
  // cancelled job, where it must not set Called.
  answers->notify_all();
  Seconds(0.5);
  EXPECT_FALSE(UIManager::GetWindow("UpFileProgress"));
  EXPECT_TRUE(Lua("return not Called and Job:progress() == 0").To<bool>());
}
