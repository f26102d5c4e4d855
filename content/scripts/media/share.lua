-- Tells where a picture lies. [its file or address, a kind]

require 'Lua.core.windows'

SelectSharePlatform = class(WindowScript)

function SelectSharePlatform:OnInit()
  self:On('Board/Copy', function()
    ClipBoardOp.CopyTo(self.place)
    TopUI.Instance:ShowTip(Helper.GetLanguage 'shot_copied', 0.5, nil)
  end)
  self:On('Board/OK', function()
    Qm.UIManager.CloseWindow('SelectSharePlatform', true)
    Qm.UIManager.CloseWindow('GameResultTakePhotoWindow', true)
  end)
end

function SelectSharePlatform:OnOpen(pars)
  self.place = pars[1]
  self:Part('Label', 'Board/Place').text = self.place
end
