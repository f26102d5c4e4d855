/*
 * Forwards static calls for the busy spinner, storage and the clipboard to the Phone singleton,
 * and hands its answers straight back to the caller. No state is kept here, so the calls need no
 * setup among themselves. The storage sizes share two Phone calls, one for free and one for total
 * space, whose flag selects external storage when true and internal when false.
 */
#include "client/model/platform/device_services.hpp"

#include "engine/device/phone.hpp"

CLASS(SystemLoading, Object);
CLASS(StorageUtil, Object);
CLASS(ClipBoardOp, Object);
CLASS(IOSVersionCode, Object);

void SystemLoading::ShowSystemLoading(std::string str) {
  SCRIPTED_STATIC(SystemLoading, ShowSystemLoading, str);
  Phone::Instance().ShowLoading(str);
}

void SystemLoading::HideSystemLoading() {
  SCRIPTED_STATIC(SystemLoading, HideSystemLoading);
  Phone::Instance().HideLoading();
}

bool StorageUtil::externalMemoryAvailable() {
  SCRIPTED_STATIC(StorageUtil, externalMemoryAvailable);
  return Phone::Instance().HasExternalStorage();
}

std::int64_t StorageUtil::getAvailableExternalMemorySize() {
  SCRIPTED_STATIC(StorageUtil, getAvailableExternalMemorySize);
  return Phone::Instance().FreeStorage(true);
}

std::int64_t StorageUtil::getAvailableInternalMemorySize() {
  SCRIPTED_STATIC(StorageUtil, getAvailableInternalMemorySize);
  return Phone::Instance().FreeStorage(false);
}

std::int64_t StorageUtil::getTotalExternalMemorySize() {
  SCRIPTED_STATIC(StorageUtil, getTotalExternalMemorySize);
  return Phone::Instance().TotalStorage(true);
}

std::int64_t StorageUtil::getTotalInternalMemorySize() {
  SCRIPTED_STATIC(StorageUtil, getTotalInternalMemorySize);
  return Phone::Instance().TotalStorage(false);
}

float StorageUtil::GetExternalMemorySize() {
  SCRIPTED_STATIC(StorageUtil, GetExternalMemorySize);
  // Availability is asked first, so the external size is read only where such storage exists.
  const auto free =
      externalMemoryAvailable() ? getAvailableExternalMemorySize() : getAvailableInternalMemorySize();
  // The cast comes before the divisions so that they keep the fraction: 1572864 bytes give 1.5,
  // where integer division would give 1.
  return static_cast<float>(free) / 1024 / 1024;
}

void ClipBoardOp::CopyTo(std::string str) {
  SCRIPTED_STATIC(ClipBoardOp, CopyTo, str);
  Phone::Instance().CopyToClipboard(str);
}

std::string ClipBoardOp::GetTextFromClipboard() {
  SCRIPTED_STATIC(ClipBoardOp, GetTextFromClipboard);
  return Phone::Instance().TextFromClipboard();
}

int IOSVersionCode::GetIOSVersionCode() {
  SCRIPTED_STATIC(IOSVersionCode, GetIOSVersionCode);
  return 0;
}
