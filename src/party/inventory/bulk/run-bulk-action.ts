import { useSyncExternalStore } from 'react'
import { toast } from '#platform/toasts.ts'
import { assertOwnPurse } from '#ledger/guards.ts'
import { reportFailure, runCommand, runEdit, tellOutcome } from '#ledger/run.ts'
import { failureText } from '#platform/failure-text.ts'
import { getSnapshot } from '#ledger/snapshot.ts'
import { countOf } from '#model/base/text.ts'
import type { Holding } from '#model/records/items/holding.ts'
import { createListeners } from '#platform/listeners.ts'
import { type CommandOutcome, editOutcome } from '#rooms/command-outcome.ts'
import { assertSeatContext, captureSeatContext, type SeatContext } from '#storage/device/room/seat-context.ts'
import { assertNotPreviewing } from '#storage/state/preview.ts'
import { type BulkItem, type BulkRun, forgetBulkRun, keepBulkRun, readBulkRun, remainingBulkItems } from './bulk-run.ts'

const labels = { give: 'Give', pool: 'Move to pool', remove: 'Remove' } as const

const { subscribe, notify } = createListeners()
/** How many runs go on or wait for the one before them. */
let underWay = 0
/** How far the run that goes on is. */
let progress = ''
let lastRun: Promise<unknown> = Promise.resolve()

export function useIsBulkRunning(): boolean {
  return useSyncExternalStore(subscribe, () => underWay > 0)
}

export function useBulkProgress(): string {
  return useSyncExternalStore(subscribe, () => progress)
}

/** The run that was stopped here and can go on. */
export function useStoppedRun(): BulkRun | undefined {
  return useSyncExternalStore(subscribe, () => (underWay > 0 ? undefined : readBulkRun()))
}

export function dismissBulkRun(run: BulkRun): void {
  forgetBulkRun(run)
  notify()
}

/** How many it has done. What is gone otherwise, such as sold meanwhile, counts only where nothing else is known. */
const doneOf = ({ items, done }: BulkRun, remaining: number) => done ?? items.length - remaining

/** How far a run got. */
export function stoppedText(run: BulkRun, remaining: number): string {
  return `${labels[run.action]} stopped after ${doneOf(run, remaining)} of ${run.items.length}.`
}

export const countOfEntries = (count: number) => countOf(count, 'entry', 'entries')

/**
 * Applies what remains of a run, one entry after the other, until one fails; says whether all went well. Only the run
 * itself speaks: forty notices of single gifts would bury its own.
 */
export async function runBulkAction(run: BulkRun): Promise<boolean> {
  const begun = captureSeatContext()
  underWay += 1
  notify()
  const turn = lastRun.then(() => applyRemaining(run, begun))
  lastRun = turn
  const isFinished = await turn
  underWay -= 1
  progress = ''
  notify()
  return isFinished
}

async function applyRemaining(run: BulkRun, begun: SeatContext): Promise<boolean> {
  // Goods of the same ids can be there in another campaign too, which the user may open at any moment.
  const assertHere = () => {
    assertNotPreviewing()
    assertSeatContext(begun)
  }
  if (!(await reportFailure(async () => assertHere()))) return false
  const remaining = remainingBulkItems(run, getSnapshot().table?.holdings ?? [])
  // A single entry leaves nothing to resume, and doesn't take the place of a run that was stopped.
  const isKept = run.items.length > 1
  if (isKept) keepBulkRun({ ...run, done: undefined })
  let outcome: CommandOutcome = { status: 'committed' }
  for (const [index, [item, holding]] of remaining.entries()) {
    progress = `${index} of ${remaining.length} done`
    notify()
    try {
      assertHere()
      outcome = await apply(run, item, holding)
    } catch (error) {
      const fault = `${holding.name}: ${failureText(error, 'This could not be saved.')}`
      if (isKept) {
        const stopped = { ...run, done: doneOf(run, remaining.length) + index }
        keepBulkRun(stopped)
        const text = `${stoppedText(stopped, remaining.length - index)} Nothing was applied twice; Resume sends the rest.`
        toast.error(text, { description: fault })
      } else toast.error(fault)
      return false
    }
  }
  if (isKept) forgetBulkRun(run)
  tellOutcome(outcome, doneText(run, remaining.length))
  return true
}

async function apply({ action, to }: BulkRun, { purseId, commandId }: BulkItem, holding: Holding) {
  const { id: holdingId, quantity } = holding
  if (action === 'pool') return runCommand({ kind: 'loot-pool-set', id: commandId, holdingId, pooled: true })
  if (action === 'give') {
    assertOwnPurse(purseId)
    const gift = { fromId: purseId, toId: to?.id ?? '', copper: 0, holdingId, quantity }
    return runCommand({ kind: 'give', id: commandId, ...gift })
  }
  await runEdit(({ removeHolding }) => removeHolding(holdingId))
  return editOutcome()
}

/** Tells only what this attempt did: the others were told when they stopped. */
function doneText({ action, to }: BulkRun, count: number): string {
  const what = countOfEntries(count)
  if (action === 'give') return `Gave ${what} to ${to?.name}.`
  return action === 'pool' ? `Put ${what} in the treasure pool.` : `Removed ${what}.`
}
