-- Effects by number: the templates of content/effects.
function Helper.LoadEffect(id, parent) return PrefabManager.Load('Effect/' .. id, parent) end
