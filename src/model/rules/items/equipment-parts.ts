/** Equipment that the rules call by its kind first. */
const turnedNames = [
  'crossbow, (?:light|heavy|hand)',
  'rope, (?:hemp(?:en)?|silk)',
  'lantern, (?:hooded|bullseye)',
  "clothes, (?:common|costume|fine|travell?er[’']?s)",
  '(?:pot|spikes?), iron',
  'case, (?:crossbow bolt|map or scroll)',
  'saddle, (?:exotic|military|pack|riding)',
  'horse, (?:draft|riding)',
  'mirror, steel|bottle, glass|hammer, sledge|ram, portable|poison, basic|tent, two-person',
  "(?:pick, miner|scale, merchant)[’']?s",
].join('|')

/**
 * A comma in brackets, in a number or in a name parts nothing: "Ball bearings (bag of 1,000)", "Rope, hempen",
 * "Longsword, +1", "Chain, 10 feet", "Lantern, 2 kg", "1,5 kg Mehl".
 */
const equipmentPart = new RegExp(
  String.raw`(?:\([^()\r\n]*\)|\d,(?:\d{3}|\d+ ?(?:k?g|m|l|lbs?|pfund|liter|meter))\b|\b(?:${turnedNames})(?=\s*(?:$|[\r\n,;(×]|x?\s*\d))|, ?\+\d\b|, ?\d+(?:[.,]\d+)? ?(?:ft|feet|foot|m|k?g|lbs?)\b(?!\.? (?!long\b)[a-z])|[^\r\n,;])+`,
  'gi',
)

/** What stands beside each other in one line, and in several: "Rope, hempen, 5 torches; and a bell". */
export const equipmentParts = (text: string): string[] =>
  (text.match(equipmentPart) ?? []).map((part) => part.trim().replace(/^and /i, ''))
