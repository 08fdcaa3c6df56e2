/** Faces for characters without a portrait. */
export const personEmblems = [
  'dwarf-face',
  'monk-face',
  'barbarian',
  'samurai-helmet',
  'viking-head',
  'woman-elf-face',
  'wizard-face',
  'hooded-figure',
  'visored-helm',
  'nun-face',
  'bandit',
] as const
