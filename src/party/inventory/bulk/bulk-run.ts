import { randomId } from '#contract/cryptography.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Holding } from '#model/records/items/holding.ts'
import { isServiceHolding } from '#model/rules/market/merchant-buys.ts'
import { partyFunds } from '#model/rules/party/party-funds.ts'
import { keepValue, ownersKey, parseValue, readValue } from '#platform/device-values.ts'
import { windowUser } from '#storage/device/whose.ts'
import { getActiveCampaignId } from '#storage/state/active-campaign.ts'
import { isGuestSession } from '#storage/state/guest-session.ts'
import type { Recipient } from '../../give-recipients.ts'

export type BulkAction = 'give' | 'pool' | 'remove'

export interface BulkItem {
  holdingId: string
  /** Who held it when the run was planned. */
  purseId: string
  /** Stays the same for as long as the run lives: whatever is sent again counts once. */
  commandId: string
}

/** Something done with several entries, one command after the other. */
export interface BulkRun {
  /** Where it belongs: another campaign can have the same goods, such as one restored from the same backup. */
  campaignId: string
  action: BulkAction
  /** Who is given them. */
  to?: Recipient | undefined
  items: readonly BulkItem[]
  /** How many it had done when it stopped; unknown after the window closed in the middle of it. */
  done?: number | undefined
}

export interface BulkPlan {
  ok: readonly Holding[]
  skipped: readonly (readonly [Holding, reason: string])[]
}

interface BulkAim {
  partyFundIds?: readonly string[]
  toId?: string | undefined
}

export const partyFundIds = (table: CampaignTable): string[] => partyFunds(table).map(({ id }) => id)

export const notInFund = 'not held by a party fund'

/** Why an action leaves an entry out, if it does. */
export function bulkSkipReason(action: BulkAction, holding: Holding, aim: BulkAim): string | undefined {
  const isStored = holding.custody !== undefined || holding.reservedFor !== undefined
  const stored = isStored ? 'stored or reserved at a property' : undefined
  if (action === 'remove') return stored
  if (action === 'give') {
    if (holding.pool) return 'in the treasure pool'
    return stored ?? (aim.toId === holding.purseId ? 'already held by the recipient' : undefined)
  }
  if (holding.pool) return 'already in the treasure pool'
  if (!aim.partyFundIds?.includes(holding.purseId)) return notInFund
  const { kind, deed, property } = holding
  if (kind !== 'item' || deed || property || isServiceHolding(holding)) return 'not a physical item'
  return stored ?? (holding.equipped ? 'equipped' : undefined)
}

export function planBulk(action: BulkAction, holdings: readonly Holding[], aim: BulkAim): BulkPlan {
  const ok: Holding[] = []
  const skipped: [Holding, string][] = []
  for (const holding of holdings) {
    const reason = bulkSkipReason(action, holding, aim)
    if (reason === undefined) ok.push(holding)
    else skipped.push([holding, reason])
  }
  return { ok, skipped }
}

export function newBulkRun(action: BulkAction, holdings: readonly Holding[], to?: Recipient): BulkRun {
  const items = holdings.map(({ id, purseId }) => ({ holdingId: id, purseId, commandId: randomId() }))
  return { campaignId: openCampaign(), action, to, items }
}

/** What a run still has to do. The campaign tells it: no note of what was done could get lost with the window. */
export function remainingBulkItems(
  { action, items }: BulkRun,
  holdings: readonly Holding[],
): (readonly [BulkItem, Holding])[] {
  const known = new Map(holdings.map((holding) => [holding.id, holding]))
  return items.flatMap((item) => {
    const holding = known.get(item.holdingId)
    const remains =
      holding && (action === 'give' ? holding.purseId === item.purseId : action === 'remove' || !holding.pool)
    return remains ? [[item, holding] as const] : []
  })
}

/** A guest's campaign ends with the page, and has the id of the one that the device had open before. */
const openCampaign = () => (isGuestSession() ? `guest/${windowUser()}` : getActiveCampaignId())
const keyOf = (campaignId: string) => ownersKey`coinreckon.inventory-bulk.v1.${campaignId}`

let last: { text: string | null; run?: BulkRun } = { text: null }

/** The run that was stopped in this window and campaign; the same object until another one is kept. */
export function readBulkRun(): BulkRun | undefined {
  const campaignId = openCampaign()
  const text = readValue(keyOf(campaignId), 'sessionStorage')
  if (text !== last.text) {
    const { action, items, to, done } = (parseValue(text) ?? {}) as Partial<BulkRun>
    const isRun = Array.isArray(items) && (action === 'give' || action === 'pool' || action === 'remove')
    last = { text, ...(isRun && { run: { campaignId, action, to, items, done } }) }
  }
  return last.run
}

export function keepBulkRun(run: BulkRun): void {
  keepValue(keyOf(run.campaignId), JSON.stringify(run), 'sessionStorage')
}

export function forgetBulkRun({ campaignId }: BulkRun): void {
  keepValue(keyOf(campaignId), null, 'sessionStorage')
}
