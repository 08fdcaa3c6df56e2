import { derivedId } from '../../base/derived-id.ts'
import { addCopperToCoins } from '../../base/money/coins.ts'
import { must, refuse } from '../../base/refusal.ts'
import type { CampaignTable, TableDraft } from '../../records/campaign-table.ts'
import type { RemainderRule } from '../../records/journal/coin-split.ts'
import type { LedgerLine } from '../../records/ledger/ledger-line.ts'
import { planCoinSplit, type SplitInput, type SplitPlan, unbalanced } from './plan-coin-split.ts'
import { leftoverRuleLabel } from './split-text.ts'

/** How an encounter's coins are shared. They come from no purse, so nothing can stay in one. */
interface EncounterCoinSplit {
  purseIds: readonly string[]
  remainderRule: Exclude<RemainderRule, 'source'>
  remainderPurseId?: string
}

/** What such a split asks for. Who was deleted since the encounter was prepared gets no share, and stands on no form. */
export function encounterSplitInput(
  { purses }: CampaignTable,
  { purseIds, remainderRule: rule, remainderPurseId: purseId }: EncounterCoinSplit,
  copper: number,
): SplitInput {
  const isThere = (id: string | undefined) => purses.some((purse) => purse.id === id)
  const recipientIds = purseIds.filter(isThere)
  return { sourceId: null, copper, recipientIds, rule, ...(purseId && isThere(purseId) && { purseId }) }
}

interface EncounterAward {
  receiptId: string
  at: number
  encounterName: string
}

interface EncounterSplitResult {
  plan: SplitPlan
  ledger: LedgerLine[]
  /** What the award's receipt keeps of the split. */
  receipt: {
    coinShares: { purseId: string; copper: number }[]
    coinRemainder?: { purseId: string; copper: number; rule: RemainderRule }
    coinSplitId: string
  }
}

/** Shares new money among the party: `table` is the campaign before the award, `draft` the one that is paid into. */
export function splitEncounterCoins(
  table: CampaignTable,
  draft: TableDraft,
  coinSplit: EncounterCoinSplit,
  copper: number,
  { receiptId, at, encounterName }: EncounterAward,
): EncounterSplitResult {
  const plan = planCoinSplit(table, encounterSplitInput(table, coinSplit, copper), { actor: 'dm' })
  const credit = (purseId: string, amount: number, role: 'share' | 'remainder', suffix: string, summary: string) => {
    const purse =
      draft.purses.find(({ id }) => id === purseId) ??
      refuse('Choose an existing recipient for every item and coin award.')
    purse.coins = addCopperToCoins(purse.coins, amount)
    const line: LedgerLine = {
      id: derivedId(receiptId, suffix),
      at,
      purseId,
      shopId: null,
      summary,
      copper: amount,
      transactionType: 'adjustment',
      split: { id: receiptId, role },
    }
    draft.ledger.push(line)
    return line
  }

  const ledger = plan.shares.map((share) =>
    credit(share.purseId, share.copper, 'share', `-share-${share.index}`, `Encounter loot share: ${encounterName}`),
  )
  const { remainder, remainderTo, rule, rotation } = plan
  if (remainderTo !== null) {
    const summary = `Encounter loot leftover: ${encounterName} (${leftoverRuleLabel(rule)} rule)`
    ledger.push(credit(remainderTo, remainder, 'remainder', '-remainder', summary))
  }
  must(ledger.reduce((sum, line) => sum + line.copper, 0) === copper, unbalanced)
  if (rotation !== null) draft.journal.coinSplit = { ...draft.journal.coinSplit, rotation: { lastPurseId: rotation } }

  return {
    plan,
    ledger,
    receipt: {
      coinShares: plan.shares.map((share) => ({ purseId: share.purseId, copper: share.copper })),
      ...(remainderTo !== null && { coinRemainder: { purseId: remainderTo, copper: remainder, rule } }),
      coinSplitId: receiptId,
    },
  }
}
