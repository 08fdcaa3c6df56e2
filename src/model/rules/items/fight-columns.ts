/** The pattern of what a book's table of prices tells of weapons and armor: "1d8 slashing", "11 + Dex modifier", "16 Str 13". */
export const fightColumns = String.raw`(?:\d*d?\d+ (?:slashing|piercing|bludgeoning)\b|\d\d (?:\+ Dex\b|Str \d)|(?:\d\d|\+\d) [—–-] (?:disadvantage\b|[—–-]))`
