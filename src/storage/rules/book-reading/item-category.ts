import type { MarketCategory } from '#model/records/trade/market-category.ts'

/**
 * Parts of words tell, too: "chainmail" is a smith's. Short signs stand for themselves, or herring would be a jeweller's
 * and twine an inn's. The first that fits decides.
 */
const signs: readonly (readonly [MarketCategory, RegExp])[] = [
  ['smith', /sword|armor|mail|axe|spear|blade|shield|helm|hinge|forge|anvil|\bnails?\b/],
  ['cloth', /cloak|boot|robe|glove|shirt|silk|mantle|\b(?:hood|hem)s?\b/],
  ['apothecary', /potion|herb|salve|tincture|willow|fever|draught|\b(?:vial|kit)s?\b/],
  ['inn', /supper|loaf|cider|cheese|honey|meal|\b(?:room|night|ale|wine|ration)s?\b/],
  ['stable', /horse|feed|saddle|harness|\bstabl|\b(?:mule|oat)s?\b/],
  ['scribe', /paper|scroll|quill|journal|charter|\bmaps?\b|\bink(?:pen|pot|well)?s?\b/],
  ['jewels', /pearl|jewel|brooch|signet|chain|\bgem(?:stone)?s?\b|\b(?:ear)?rings?\b/],
  ['curios', /charm|relic|cameo|clasp|idol|chalk|\bwards?\b/],
  ['provisions', /bread|flour|meat|fish|biscuit|herring|\bsalt|\boils?\b/],
]

/** What an inn serves and travellers take along. */
const provisions = /\b(?:loaf|cheese|honey|fish|tack|salt|saffron|cider)\b/

export function itemCategory(itemName: string): MarketCategory {
  const name = itemName.toLowerCase()
  const category = signs.find(([, sign]) => sign.test(name))?.[0] ?? 'general'
  return category === 'inn' && provisions.test(name) ? 'provisions' : category
}
