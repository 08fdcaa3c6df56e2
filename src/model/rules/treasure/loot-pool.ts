import { must } from '../../base/refusal.ts'
import type { CampaignTable, TableDraft } from '../../records/campaign-table.ts'
import type { Holding } from '../../records/items/holding.ts'
import { isServiceHolding } from '../market/merchant-buys.ts'
import { partyFundIds } from '../party/party-funds.ts'

/** Only what the party owns together, and has at hand, can be divided. */
export function assertPoolable(table: CampaignTable, holding: Holding): void {
  must(partyFundIds(table).has(holding.purseId), 'Only items held by a party fund can go in the treasure pool.')
  must(
    holding.kind === 'item' && !holding.deed && !isServiceHolding(holding),
    'Only physical items can go in the treasure pool.',
  )
  must(
    !holding.custody && !holding.reservedFor,
    'Retrieve this item from its property first; stored or reserved goods cannot go in the pool.',
  )
  must(!holding.equipped, 'Unequip this item before putting it in the treasure pool.')
}

/** Forgets the marks on items that are gone, and those of a character who is. */
export function dropLootClaims(
  draft: TableDraft,
  { holdingIds = [], purseId }: { holdingIds?: readonly string[]; purseId?: string },
): void {
  const { lootClaims } = draft.journal
  if (!lootClaims) return
  const isOver = (claim: { holdingId: string; purseId: string }) =>
    holdingIds.includes(claim.holdingId) || claim.purseId === purseId
  if (lootClaims.claims.some(isOver)) lootClaims.claims = lootClaims.claims.filter((claim) => !isOver(claim))
}
