import type { MarketCategory } from '#model/records/trade/market-category.ts'

/** Parts of words tell, too: "chainmail" is a smith's. The first that fits decides. */
const signs: readonly (readonly [MarketCategory, RegExp])[] = [
  ['smith', /sword|armor|mail|axe|spear|blade|shield|helm|hinge|nail|forge|anvil/],
  ['cloth', /cloak|boot|robe|glove|shirt|silk|mantle|hood|hem/],
  ['apothecary', /potion|herb|vial|salve|tincture|willow|fever|kit|draught/],
  ['inn', /room|night|ale|meal|supper|loaf|wine|cider|ration|cheese|honey/],
  ['stable', /horse|mule|feed|saddle|oat|harness|stabl/],
  ['scribe', /ink|paper|scroll|map|quill|journal|charter/],
  ['jewels', /gem|ring|pearl|jewel|brooch|signet|chain/],
  ['curios', /ward|charm|relic|cameo|clasp|idol|chalk/],
  ['provisions', /bread|flour|salt|oil|meat|fish|biscuit/],
]

/** What an inn serves and travellers take along. */
const provisions = /\b(?:loaf|cheese|honey|fish|tack|salt|saffron|cider)\b/

export function itemCategory(itemName: string): MarketCategory {
  const name = itemName.toLowerCase()
  const category = signs.find(([, sign]) => sign.test(name))?.[0] ?? 'general'
  return category === 'inn' && provisions.test(name) ? 'provisions' : category
}
