/** What each picture of the application shows, for those who don't see it. */
export const productShotAlts = {
  ledger:
    'The desk’s recent activity: a trade purchase, a sale to a shop and shares of loot, each with its account and the coins that moved.',
  loot: 'Reviewed loot before its transfer: each recipient’s items and equal share of the coins, and what goes to the party fund and the treasure pool.',
  party: 'The party’s inventory, sorted by who holds each item, with quantities and values.',
  character:
    'A character sheet in play: hit points, armor class and attacks, with an attack roll of 22 below its button.',
  market: 'A shop’s inventory: each item with its price, how many are left and a button that buys it.',
  trade: 'Salt at a trade exchange: what it costs and pays, a chart of its seasonal prices, supply and demand.',
  barter: 'Two characters barter: one offers a hand axe, the other a gold ring, and both values are shown.',
  maps: 'A battle map of a tollgate by a river, with tokens for five characters and four enemies.',
  encounter: 'The initiative tracker in round 3, with controls for damage and healing of whoever’s turn it is.',
  downtime:
    'Seven days of downtime before the DM approves them: revenue, installments, interest, expenses and balances.',
  properties: 'A warehouse gets a loading crane: the progress of the work, and a form that plans more of it.',
  ships: 'A ship drawn with its cargo in the hold and the hit points of its sails, helm and hull.',
  journal: 'The session journal, open at an entry that the party shares, with the session’s report attached.',
  room: 'The party chat of a shared room, in which the DM and four characters’ players talk about rope.',
  'phone-home':
    'Player Home on a phone: the character with hit points, armor class and coins, above links to the sheet, inventory and chat.',
} as const

export type ProductShotName = keyof typeof productShotAlts

export function productShotSize(name: string): { width: number; height: number } {
  if (name === 'phone-home') return { width: 780, height: 1688 }
  return name.endsWith('-phone') ? { width: 780, height: 1120 } : { width: 1280, height: 800 }
}

/** The picture to show below 700 pixels of width. */
export function productShotPhoneVariant(name: ProductShotName): string | undefined {
  return name === 'phone-home' ? undefined : `${name}-phone`
}
