/*
 * Sorts goods into shops by testing patterns against their category and then their name. The first
 * matching row wins, so the order of rows decides wherever two would match.
 */
import type { ShopCategory } from '#model/records/shops/shop.ts'

type Signs = readonly (readonly [ShopCategory, RegExp])[]

/**
 * The dots stand for any one character, so "land vehicle" and "land-vehicle" both match.
 */
const byCategory: Signs = [
  ['smith', /\b(?:weapon|armor|shield|ammunition)/i],
  ['apothecary', /\b(?:potion|poison|oil)/i],
  ['scribe', /\bscroll/i],
  ['jewels', /\b(?:rings?|gem|jewel)/i],
  ['curios', /\b(?:wondrous|wand|rod|staff)\b/i],
  ['stable', /\b(?:mount|tack|land.vehicle|drawn.vehicle)/i],
  ['inn', /\b(?:service|lodging|food)/i],
  ['provisions', /\btrade.good/i],
]

/** Most gear has one category, from ink to saddles. */
const byName: Signs = [
  ['stable', /\b(?:saddle|saddlebags|bridle|feed|stabling|cart|carriage|wagon|sled|chariot)\b/i],
  ['scribe', /\b(?:ink|pen|paper|parchment|book|spellbook|scroll|sealing wax|calligrapher|cartographer|forgery)\b/i],
  ['apothecary', /\b(?:acid|alchemist|antitoxin|healer|herbalism|holy water|perfume|poison|poisoner)/i],
  ['cloth', /\b(?:clothes|robes?|blanket|costume|weaver)\b/i],
  ['provisions', /\b(?:rations?|candle|ale|wine|bread|cheese|meat|salt|flour|wheat)\b/i],
  ['jewels', /\b(?:signet|amulet|jeweler)/i],
]

/** The kind of shop that would sell something. */
export function sellerOf(category: string, name: string): ShopCategory {
  // The name counts only where the category matches nothing: "Adventuring Gear" with "Ink" gives
  // scribe, and with "Rope" falls through to general. The patterns carry no g flag, so test keeps
  // no position between calls.
  const told = ([signs, text]: readonly [Signs, string]) => signs.find(([, sign]) => sign.test(text))?.[0]
  return told([byCategory, category]) ?? told([byName, name]) ?? 'general'
}
