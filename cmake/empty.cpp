// A floor that has no sources yet.
