#pragma once
// What the windows share that let a player upload a picture of his own.
#include "client/core/native.hpp"
#include "client/model/media/media_upload.hpp"

namespace PictureUpload {

// The player's own pictures, outside of the game.
std::string Folder();

// Sends one of PhotoOperateCmd's commands. A desktop lets the player choose a file first.
void Ask(const std::string& command, ExcuNativeInterface::NativeCallBack reply);
void StopAsking(Object* asker);

// The file that the phone has delivered, no larger than that; empty, and the player knows, when it is none.
std::string Delivered(const ExcuNativeInterface::Reply& reply, int largestSide);

// Shows its progress. `finished` is given the job.
void Start(const std::string& file, Qm::MEDIA_TYPE type, MediaPost::Finished finished);

// Keeps the uploaded file under the name by which the photo folder finds it. Gives its MD5.
std::string Keep(const Value& job);

// The uploaded picture is the player's head icon from now on; false when the service has told no address.
bool WearAsHead(const std::string& md5, const MediaPost::Keys& extra);

}  // namespace PictureUpload
