#pragma once
// Shared by the windows for uploading own pictures.
#include "client/core/native.hpp"
#include "client/model/media/media_upload.hpp"

namespace PictureUpload {

// Returns the folder of the player's own pictures, if possible outside of the game.
std::string Folder();

// Sends one of PhotoOperateCmd's commands. A desktop lets the player choose a file first.
void Ask(const std::string& command, ExcuNativeInterface::NativeCallBack reply);
void CancelPictureRequest(Object* asker);

// Returns the picture file delivered by the phone, scaled to `largestSide`; empty, with a tip, if invalid.
std::string ScaleDeliveredPicture(const ExcuNativeInterface::Reply& reply, int largestSide);

// Uploads a file, with progress. `finished` gets the job.
void Start(const std::string& file, Qm::MEDIA_TYPE type, MediaPost::Finished finished);

// Copies the uploaded file within its folder, named by player id and MD5. Returns the MD5.
std::string StoreByMd5(const Value& job);

// Sets the uploaded picture as the player's head icon; false if the service returned no URL.
bool SetAsHeadIcon(const std::string& md5, const MediaPost::Keys& extra);

}  // namespace PictureUpload
