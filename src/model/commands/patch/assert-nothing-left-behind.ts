import { must } from '../../base/refusal.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'

/**
 * Refuses a patch that takes a purse or a shop away and leaves its goods: no backup of such a campaign could be
 * restored. What was left behind before is no fault of this patch.
 */
export function assertNothingLeftBehind(before: CampaignTable, after: CampaignTable): void {
  must(
    leavesNone([before.purses, before.holdings], [after.purses, after.holdings], ({ purseId }) => purseId),
    'This change would leave an item without its account. Nothing was saved. Refresh and retry.',
  )
  must(
    leavesNone([before.shops, before.stock], [after.shops, after.stock], ({ shopId }) => shopId),
    'This change would leave an item for sale without its shop. Nothing was saved. Refresh and retry.',
  )
}

type Goods<T> = readonly [owners: readonly { readonly id: string }[], goods: readonly T[]]

function leavesNone<T>(before: Goods<T>, after: Goods<T>, ownerOf: (record: T) => string): boolean {
  if (before[0] === after[0] && before[1] === after[1]) return true
  const left = withoutOwner(after, ownerOf)
  if (left.length === 0) return true
  const known = new Set(withoutOwner(before, ownerOf))
  return left.every((record) => known.has(record))
}

function withoutOwner<T>([owners, goods]: Goods<T>, ownerOf: (record: T) => string): T[] {
  const ids = new Set(owners.map(({ id }) => id))
  return goods.filter((record) => !ids.has(ownerOf(record)))
}
