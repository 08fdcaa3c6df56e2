import { hashText } from '../../base/canonical-hash.ts'
import { canonicalJson } from '../../base/canonical-json.ts'
import { longestItemBefore } from '../../records/estates/property-site.ts'
import type { Holding } from '../../records/items/holding.ts'
import { shownHoldingJson } from '../items/shown-holding.ts'

/** An item as players see it, for whoever asks for it: it is given only while it stays so. Of a long one, a hash. */
export function itemBefore(holding: Holding): string {
  const text = shownHoldingJson(holding)
  return text.length > longestItemBefore ? hashText(text) : text
}

/** Whether an item is what somebody asked for. Older requests could tell it as the DM sees it. */
export function sameItemBefore(holding: Holding, before: string): boolean {
  return before === itemBefore(holding) || before === canonicalJson(holding)
}
