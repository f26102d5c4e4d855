-- Loads an effect by its number, from the templates in content/effects.
function Helper.LoadEffect(id, parent) return PrefabManager.Load('Effect/' .. id, parent) end
