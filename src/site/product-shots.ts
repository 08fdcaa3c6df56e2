/** What each picture of the application shows, for those who don't see it. */
export const productShotAlts = {
  ledger:
    'The DM desk lists recent activity: encounter loot, a shop sale and trade purchases, each with the coins that moved.',
  loot: 'Reviewed loot about to be transferred once: each recipient’s items, and the coins for the party purse.',
  party: 'Party funds and inventory: the party’s combined wealth above an inventory that can be searched.',
  character:
    'A character sheet in Play view with hit points, armor class, attacks, a dice tray and the log of past rolls.',
  market: 'A shop counter that takes payment from the party purse, with stock totals and Buy buttons.',
  trade: 'A trade exchange with prices for commodities, what is in stock and wanted, and a chart of seasonal prices.',
  barter: 'Two characters trade and barter: the goods and coins offered and requested, with their values.',
  maps: 'A battle map with labelled rooms, combatants’ tokens, markers and the map toolbar.',
  encounter: 'The initiative tracker in a running round, with controls for damage and healing.',
  downtime:
    'A downtime preview awaits the DM’s approval: days of revenue, installments, interest, expenses and activities.',
  properties: 'The operations of a warehouse: storage, construction, staff and its manager’s contract.',
  ships: 'A ship with the place where it is docked, its cargo, a form to rename it and its stat block.',
  journal: 'The session journal open at an entry by the party, with the session’s report attached.',
  room: 'A shared room: the party’s chat beside panels for the connection, device backups and sharing by hand.',
  'phone-home':
    'Player Home on a phone: the character at a glance, links to sheet, campaign and downtime, and services.',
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
