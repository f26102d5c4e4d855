-- Lists in windows. Both kinds hide the original row and show copies of it.

-- Fills a short list: each entry gets a copy of the row, and copies that are left over hide. They lie beside the original,
-- or in `layout`, whose grid or table arranges them.
--   FillRows(self.window:GetChild 'Page/Grid/Offer', offers, function(row, offer, i) ... end)
function FillRows(original, entries, fill, layout)
  layout = layout or original:Parent()
  original:SetActive(false)
  original.copies = original.copies or {}
  local rows = original.copies
  for i = 1, math.max(#entries, #rows) do
    rows[i] = rows[i] or original:Copy(layout)
    rows[i]:SetActive(i <= #entries)
    if i <= #entries then ListRows.Refill(rows[i], function() fill(rows[i], entries[i], i) end) end
  end
  local arranging = layout:GetComponent 'Grid' or layout:GetComponent 'Table'
  if arranging then arranging:Reposition() end
end

-- Makes a long list, of which only the rows in view exist: self.list = LongList(row, bar), where `row` is the `element` of the
-- piece `table`. self.list:setData(count, { fill }) begins at the top; Refill, for changes while the list is open, keeps its
-- scroll position, and with KnowEntriesBy also if entries above come or go. In OnDestroy destroy(self.list).
function LongList(original, bar)
  local list = TableView.ScrollList()
  list:InitOn(original, nil)
  if bar then list:setProgressBar(bar) end
  return list
end
