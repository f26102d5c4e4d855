-- The guild's new name, for a charter.

GuildName = {}

local kNotAllowed = 3041

function GuildName.Ask()
  local old = GuildManager.Instance.SelfGuildInfoDetail.name
  Qm.UIManager.OpenWindow('ModifyNameWindow', { Text 'guild_new_name', Text 'guild_new_name_hint', function(answer)
    local name = answer[2]
    if not answer[1] or name == old then return end
    ModifyGuildWindow.AskToRename(name, function() Qm.UIManager.GetWindow 'ModifyNameWindow'.sentName = name end)
  end, old })
end

-- From the bag.
function GuildName.Use()
  local manager = GuildManager.Instance
  if manager.SelfGuildId == 0 then return Hint(Texts.kNoGuild) end
  if not GuildManager.RightsOf(manager.Duty).rename then return Hint(kNotAllowed) end
  GuildName.Ask()
end

-- The settings ask for a window of their own. It is empty, and leaves at once.
GuildModifyNameWindow = class(WindowScript)
function GuildModifyNameWindow:OnOpen()
  Qm.UIManager.CloseWindow('GuildModifyNameWindow', true)
  GuildName.Ask()
end
