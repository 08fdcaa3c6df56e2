/*
 * Turns a selection into a question and, after a yes, into a run that pools or removes the
 * entries. Both confirm functions plan against the current snapshot, refuse with a toast if no
 * entry qualifies, ask, and then run just the entries in ok. A no, a refusal and a run that
 * stopped all come back as false. The summary shown in the question is also used by the dialog for
 * giving.
 */
import { askToRemove } from '#ledger/ask-to-remove.ts'
import { ledgerActions } from '#ledger/ledger-actions.ts'
import { toast } from '#platform/toasts.ts'
import { getSnapshot } from '#ledger/snapshot.ts'
import type { Holding } from '#model/records/items/holding.ts'
import { askConfirm } from '#platform/dialogs.ts'
import { type BulkPlan, newBulkRun, partyFundIds, planBulk } from './bulk-run.ts'
import { countOfEntries, runBulkAction } from './run-bulk-action.ts'

const mostNamed = 8
const mostReasons = 4

/** What the list shows of the goods, where a search or a filter may hide some of those that are selected. */
type Shown = readonly Holding[]

export function countHidden(holdings: readonly Holding[], shown: Shown): number {
  const ids = new Set(shown.map(({ id }) => id))
  return holdings.filter(({ id }) => !ids.has(id)).length
}

/** What an action is about to do, in a few paragraphs. */
export function bulkSummary({ ok, skipped }: BulkPlan, note: string, shown: Shown = ok): string {
  const names = ok.slice(0, mostNamed).map(({ name, quantity }) => `${name} ×${quantity}`)
  if (ok.length > mostNamed) names.push(`and ${ok.length - mostNamed} more`)
  const reasons = skipped.slice(0, mostReasons).map(([{ name }, reason]) => `${name} (${reason})`)
  const more = skipped.length > mostReasons ? ', …' : ''
  const left = skipped.length > 0 ? `Skipped ${skipped.length}: ${reasons.join(', ')}${more}` : ''
  // When shown is left out it is ok itself, so nothing counts as hidden.
  const hidden = countHidden(ok, shown)
  const unseen = hidden > 0 && `Hidden by your search or filters: ${hidden} of ${ok.length}.`
  const paragraphs = [note, unseen, names.join('\n'), left, 'Each entry is its own action with its own receipt.']
  // Parts with nothing to tell are false or an empty string; dropping them avoids blank
  // paragraphs.
  return paragraphs.filter(Boolean).join('\n\n')
}

/** Lets the party claim what its funds hold; says whether all of it went into the pool. */
export async function confirmBulkPool(holdings: readonly Holding[], shown?: Shown): Promise<boolean> {
  const plan = planNow('pool', holdings)
  if (plan.ok.length === 0) return refuseAll('None of these can go in the treasure pool', plan)
  // What counts is how many were selected, not how many qualify. If one of three qualifies, the
  // full summary still appears, to tell why two stay.
  const [only] = holdings.length === 1 ? plan.ok : []
  const note = `${only ? 'It stays' : 'They stay'} in the party fund until you resolve the pool in Review Inbox.`
  const isSure = await askConfirm({
    title: `Put ${only ? nameOfLot(only) : countOfEntries(plan.ok.length)} in the treasure pool?`,
    body: only ? note : bulkSummary(plan, note, shown),
    confirmLabel: 'Move to pool',
  })
  // The plan from before the question is used. Entries that vanished or were pooled in the
  // meantime drop out when the run compares its items with the snapshot.
  return isSure && runBulkAction(newBulkRun('pool', plan.ok))
}

export async function confirmBulkRemove(holdings: readonly Holding[], shown?: Shown): Promise<boolean> {
  const plan = planNow('remove', holdings)
  const [first] = plan.ok
  if (!first) return refuseAll('None of these can be removed here', plan)
  const note = 'Nobody’s coins are changed.'
  // The body depends on how many were selected, the kind of question below on how many qualify.
  // Three selected with one removable gives a title with that one's name and a body that lists the
  // skipped two.
  const body = holdings.length === 1 ? note : bulkSummary(plan, `These items are deleted. ${note}`, shown)
  const isSure =
    plan.ok.length === 1
      ? await askToRemove(({ removeHolding }) => removeHolding(first.id), {
          title: `Remove ${nameOfLot(first)}?`,
          named: { [first.kind]: 1 },
          body,
          alwaysAsks: true,
        })
      : await askConfirm({
          title: `Remove ${countOfEntries(plan.ok.length)}?`,
          body,
          tone: 'danger',
          copy: ledgerActions.download,
          confirmLabel: 'Remove',
        })
  return isSure && runBulkAction(newBulkRun('remove', plan.ok))
}

const nameOfLot = ({ name, quantity }: Holding) => (quantity > 1 ? `${quantity} × ${name}` : name)

function planNow(action: 'pool' | 'remove', holdings: readonly Holding[]): BulkPlan {
  const { table } = getSnapshot()
  // Without a table no purse counts as a party fund, so nothing qualifies for the pool. Removing
  // doesn't look at the funds.
  return planBulk(action, holdings, { partyFundIds: table ? partyFundIds(table) : [] })
}

function refuseAll(sentence: string, { skipped: [first] }: BulkPlan): false {
  // Only the first reason is told. There is none when the selection was empty, hence the fallback.
  toast.error(`${sentence} (${first?.[1] ?? 'nothing selected'}).`)
  return false
}
