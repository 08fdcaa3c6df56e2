import { anybodysKey, keepValue, parseValue, readValue } from './device-values.ts'

const key = anybodysKey('coinreckon.shop-payer.v1')
const mostKept = 200

function readPayers(): [string, string][] {
  const stored = parseValue(readValue(key))
  const entries = typeof stored === 'object' && stored && !Array.isArray(stored) ? Object.entries(stored) : []
  return entries.filter((entry): entry is [string, string] => typeof entry[1] === 'string')
}

/**
 * Who paid last at a shop of a campaign; empty for nobody. On a market day, players go on with the purse that they chose in
 * the shop before: `orElsewhere`.
 */
export function readShopPayer(campaignId: string, shopId: string, orElsewhere = false): string {
  const payers = readPayers()
  const here = payers.find(([shop]) => shop === `${campaignId}|${shopId}`)
  const last = payers.findLast(([shop]) => orElsewhere && shop.startsWith(`${campaignId}|`))
  return (here ?? last)?.[1] ?? ''
}

export function writeShopPayer(campaignId: string, shopId: string, purseId: string): void {
  const shop = `${campaignId}|${shopId}`
  const others = readPayers().filter(([known]) => known !== shop)
  if (purseId) keepValue(key, JSON.stringify(Object.fromEntries([...others, [shop, purseId]].slice(-mostKept))))
}
