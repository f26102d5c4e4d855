-- Renames the guild, which costs a Guild Charter.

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

-- Uses a Guild Charter from the bag.
function GuildName.Use()
  local manager = GuildManager.Instance
  if manager.SelfGuildId == 0 then return Hint(Texts.kNoGuild) end
  if not GuildManager.RightsOf(manager.Duty).rename then return Hint(kNotAllowed) end
  GuildName.Ask()
end

-- The guild's settings open this empty window to rename the guild. It closes at once, and opens the dialog.
GuildModifyNameWindow = class(WindowScript)
function GuildModifyNameWindow:OnOpen()
  Qm.UIManager.CloseWindow('GuildModifyNameWindow', true)
  GuildName.Ask()
end
