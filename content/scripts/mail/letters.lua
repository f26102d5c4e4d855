-- The texts of each kind of letter, and the items in a letter.

local kinds = Qm.NOTE_TYPE

GlobalConfig.Tune { PAY_OTHERS_NEED_LEVEL = 1 }

local fromPlayers = {
  [kinds.NOTE_TYPE_TAKE] = { title = 'mail_asks', text = 'mail_asks_text' },
  [kinds.NOTE_TYPE_TAKEBACK] = { title = 'mail_parcel', text = 'mail_parcel_text' },
  [kinds.NOTE_TYPE_SEND] = { title = 'mail_gift', text = 'mail_gift_text' },
  [kinds.NOTE_TYPE_WISHSEND] = { title = 'mail_wish', text = 'mail_wish_text' },
  [kinds.NOTE_TYPE_COUPLE_REFUSE] = { title = 'mail_answer', text = 'mail_no_couple_text' },
  [kinds.NOTE_TYPE_TAKE_REFUSE] = { title = 'mail_answer', text = 'mail_no_gift_text' },
  [kinds.NOTE_TYPE_COUPLE_BREAK] = { title = 'mail_parted' },
}
local notices = {
  [kinds.NOTE_TYPE_LOVER_BROKE] = { title = 'mail_couple' },
  [kinds.NOTE_TYPE_GUILD] = { title = 'mail_guild' },
}

function EmailManager:IsFromPlayer(kind) return fromPlayers[kind] ~= nil end

function EmailManager:GetTitleByTypeAndSenderNickName(kind, nick)
  local words = fromPlayers[kind] or notices[kind] or { title = 'mail_news' }
  return Text(words.title, nick)
end

function EmailManager:GetTileByNoteInfo(note)
  if note.titile ~= '' then return note.titile end
  if note.type == kinds.NOTE_TYPE_NORMAL and #note.pid > 0 then return Text 'mail_reward' end
  return self:GetTitleByTypeAndSenderNickName(note.type, note.sendernick)
end

function EmailManager:GetContentByType(kind)
  local words = fromPlayers[kind] and fromPlayers[kind].text
  return words and Text(words) or ''
end

function EmailGiftWindow:CaculateCost()
  local note, gold, diamonds, asked = self.readRes.noteinfo, 0, 0, {}
  for i = 1, math.min(#note.pid, #note.pidcnt, #note.isitem) do
    if not note.isitem[i] then
      asked[#asked + 1] = note.pid[i]
      local entry = ShopDataManager.Instance:GetItem(note.pid[i])
      local cost = entry.Cost * note.pidcnt[i]
      if entry.CostType == CostType.Diamond then diamonds = diamonds + cost else gold = gold + cost end
    end
  end
  self.needGoldNum, self.needDiamondsNum = gold, diamonds
  CostDisplay.Show(self.OneCost:Parent(), gold, diamonds)
  if not Prices.OfferToPay(self.OneCost:Parent():Find 'btnAccept', asked) then self.OneCost:SetActive(false) end
end

function EmailGiftWindow:FillEmailItemInfo(slot, id)
  local item = ItemCell.ThingOf(id)
  Helper.SetShopItemQuality(slot:GetComponent 'Sprite', item.Quality)
  ItemPicture.Show(slot:Part('Image', 'Icon'), item)
  slot:Part('Label', 'Name').text = item.Name
  Listener.Get(slot):SetClick(function() Qm.UIManager.OpenWindow('ItemTip', { false, item }) end)
end
