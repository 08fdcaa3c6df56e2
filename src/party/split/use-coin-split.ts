import { useState } from 'react'
import { useCommandId } from '#ledger/use-command-id.ts'
import { useLedgerActions } from '#ledger/ledger-actions.ts'
import { useSeat } from '#ledger/use-ledger.ts'
import { findById } from '#model/base/index-of-id.ts'
import { coinsToCopper } from '#model/base/money/coins.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import { attempt } from '#model/base/refusal.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { RemainderRule } from '#model/records/journal/coin-split.ts'
import { planCoinSplit, type SplitPlan } from '#model/rules/splits/plan-coin-split.ts'

interface SplitChoices {
  sourceId: string
  /** Null while the amount can't be read. */
  copper: number | null
  recipientIds: readonly string[]
  rule: RemainderRule
  /** Who or which fund gets the leftover; empty while nobody was chosen. */
  leftoverId?: string
  makeDefault?: boolean
}

/** Where the leftover goes. A purse that was chosen for another rule has no part in it. */
export function remainderOf(rule: RemainderRule, purseId: string): { rule: RemainderRule; purseId?: string } {
  return { rule, ...((rule === 'recipient' || rule === 'party-fund') && purseId && { purseId }) }
}

/** What a split comes to, down to the copper, and the way to carry out just that. */
export function useCoinSplit(table: CampaignTable, choices: SplitChoices) {
  const { role } = useSeat()
  const { split } = useLedgerActions()
  /** What is being carried out: the campaign changes before the answer is here. */
  const [sent, setSent] = useState<SplitPlan>()
  const [error, setError] = useState('')
  const { sourceId, copper, recipientIds, rule, leftoverId = '', makeDefault = false } = choices
  const remainder = remainderOf(rule, leftoverId)
  const inputs = [sourceId, copper, recipientIds.join(','), rule, remainder.purseId, makeDefault].join('|')
  const { commandId, renew } = useCommandId(inputs)
  const source = findById(table.purses, sourceId)

  const planned = (): SplitPlan | string => {
    if (copper === null) return 'Enter an amount, for example 50 gp.'
    if (!source) return 'Choose whose coins are split.'
    const input = { sourceId: source.id, copper, recipientIds, ...remainder }
    return attempt(() => planCoinSplit(table, input, { actor: role, projected: role === 'player' }))
  }
  const outcome = planned()
  const held = source ? coinsToCopper(source.coins) : 0
  const isOver = !sent && typeof outcome !== 'string' && outcome.debit > held
  const plan = sent ?? (typeof outcome === 'string' || isOver ? null : outcome)
  const problem = typeof outcome === 'string' ? outcome : `${source?.name} holds ${formatCopper(held)}.`

  /** Whether everybody was paid; `error` tells why not. */
  const send = async (): Promise<boolean> => {
    if (!plan || !source) return false
    setSent(plan)
    setError('')
    const { share, remainderTo } = plan
    const fields = { sourceId: source.id, copper: plan.copper, recipientIds: [...recipientIds], remainder }
    const failure = await split(
      { ...fields, expect: { share, remainderTo }, ...(makeDefault && { makeDefault }) },
      { commandId },
    )
    setSent(undefined)
    if (failure === null) renew()
    else setError(failure)
    return failure === null
  }
  return { plan, problem, isOver, isBusy: sent !== undefined, error, send }
}
