import { hashText } from '../../base/canonical-hash.ts'
import { canonicalJson } from '../../base/canonical-json.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { Holding } from '../../records/items/holding.ts'
import { redactForTable } from '../items/redact-unidentified.ts'
import { toldHolding } from '../items/told-holding.ts'

/** Requests stay for years: an item's picture isn't kept with each. */
const longest = 2000

/** An item as players see it, for whoever asks for it: it is given only while it stays so. Of a long one, a hash. */
export function itemBefore(table: CampaignTable, holding: Holding): string {
  // Others take from the same lot: how much is left is asked when it is taken.
  const { quantity: _, ...item } = redactForTable(table, toldHolding(holding))
  return shortened(canonicalJson(item))
}

/** Whether an item is what somebody asked for. Older requests told its quantity as well, or it as the DM sees it. */
export function sameItemBefore(table: CampaignTable, holding: Holding, before: string): boolean {
  if (before === itemBefore(table, holding)) return true
  const told = toldHolding(holding)
  const texts = [redactForTable(table, told), redactForTable(table, holding), told, holding].map(canonicalJson)
  return texts.some((text) => shortened(text) === before || withoutCount(text) === withoutCount(before))
}

const withoutCount = (text: string) => text.replace(/"quantity":\d+,/, '')
const shortened = (text: string) => (text.length > longest ? hashText(text) : text)
