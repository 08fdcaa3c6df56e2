import { hashText } from '../../base/canonical-hash.ts'
import { canonicalJson } from '../../base/canonical-json.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { Holding } from '../../records/items/holding.ts'
import { redactForTable } from '../items/redact-unidentified.ts'
import { toldHolding, toldHoldingJson } from '../items/told-holding.ts'

/** Requests stay for years: an item's picture isn't kept with each. */
const longest = 2000

/** An item as players see it, for whoever asks for it: it is given only while it stays so. Of a long one, a hash. */
export function itemBefore(table: CampaignTable, holding: Holding): string {
  const text = canonicalJson(redactForTable(table, toldHolding(holding)))
  return text.length > longest ? hashText(text) : text
}

/** Whether an item is what somebody asked for. Older requests could tell it as the DM sees it. */
export function sameItemBefore(table: CampaignTable, holding: Holding, before: string): boolean {
  return [itemBefore(table, holding), toldHoldingJson(holding), canonicalJson(holding)].includes(before)
}
