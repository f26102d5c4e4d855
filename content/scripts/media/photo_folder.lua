-- Bytes that the folder of photos may take on the device.
local MOST_BYTES = 50 * 1024 * 1024

function DirectorySizeMgr.LimitPhotosDir(filename)
  local folder = DirContainer.Instance:photo()
  DirectorySizeMgr(folder, MOST_BYTES):SaveAFile(folder .. '/' .. filename:match('[^/\\]*$'))
end
