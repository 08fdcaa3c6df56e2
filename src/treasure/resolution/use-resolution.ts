/*
 * Keeps the DM's choices for handing out the treasure pool and derives the rest from them on each
 * render: the requested lots, the favour totals, the plan and whether it can be sent. One request
 * feeds the plan, its comparison without favour, the expected state and the command, so that what
 * is sent is what was shown. Choices are stored in KeptChoicesContext where there is one, and a
 * later mount starts from them. After a successful submit the command id becomes the receipt id, a
 * new one is asked for, and the choices that belonged to that resolution are cleared.
 */
import { readNumber } from '#model/base/money/read-number.ts'
import { useLocation } from '@tanstack/react-router'
import { use, useEffect, useMemo, useState } from 'react'
import { useCommandId } from '#ledger/use-command-id.ts'
import { useLedgerActions } from '#ledger/ledger-actions.ts'
import { useRoomLink } from '#ledger/use-ledger.ts'
import { useRoomState } from '#ledger/use-room-state.ts'
import { attempt } from '#model/base/refusal.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { LootFavour } from '#model/records/treasure/loot-favour.ts'
import { favourTotals } from '#model/rules/treasure/favour-totals.ts'
import { lotClaims, poolLots } from '#model/rules/treasure/pool-lots.ts'
import { planLootResolution } from '#model/rules/treasure/resolution/plan-resolution.ts'
import {
  type LootMethod,
  type RequestedLot,
  resolutionExpect,
} from '#model/rules/treasure/resolution/resolution-request.ts'
import { usePreferences } from '#platform/preferences/preferences-provider.tsx'
import { useWholeHistory } from '#shell/history/use-history.ts'
import { useAction } from '#shell/use-action.ts'
import { useFairnessTable } from '../fairness/use-fairness-table.ts'
import { KeptChoicesContext } from './kept-choices.ts'

type RollMode = 'server' | 'manual'

/** What the DM has chosen so far. */
export interface ResolutionChoices {
  /**
   * With 'manual', lotId and counts say what is handed out; any other method takes the selected
   * lots whole.
   */
  method: LootMethod
  rollMode: RollMode
  /** The lots to hand out; undefined: all that somebody wants. */
  selected?: readonly string[] | undefined
  /** What was rolled at the table, as typed: by lot, character and round. */
  totals: Readonly<Record<string, string>>
  /** The lot that is handed out by choice, and who gets how many of it. */
  lotId: string
  counts: Readonly<Record<string, number>>
  isFavoured: boolean
  basis: LootFavour['basis']
  /** The lot that a link led to. */
  followed?: string | undefined
}

/**
 * Gives text such as ["lot","purse",1]. The filter for entries below relies on this form: it looks
 * for keys that begin with the lot's id in quotes, so that lot "a" doesn't match lot "ab".
 */
export const totalKey = (holdingId: string, purseId: string, round: number) =>
  JSON.stringify([holdingId, purseId, round])

const notWhole = 'Each d100 total must be a whole number from 1 to 100.'
/**
 * The message above names the same bounds, so change both together.
 */
export const d100 = { min: 1, max: 100 }

const totalIn = (text: string) => readNumber(text, d100).number

/** Keeps what the DM chooses, and works out anew what would come of it whenever something changes. */
export function useResolution(table: CampaignTable) {
  const { joined, live, mine, who } = useRoomLink()
  const { pending } = useRoomState()
  const { rollMode } = usePreferences().prefs
  const { lootResolve } = useLedgerActions()
  const kept = use(KeptChoicesContext)
  // The initial choices are worked out once. What was kept goes first; the preferred roll mode
  // counts only without it, and changing that preference later doesn't touch choices already made.
  const [choices, setChoices] = useState<ResolutionChoices>(
    () =>
      kept?.last() ?? {
        method: 'random',
        rollMode: rollMode === 'manual' ? 'manual' : 'server',
        totals: {},
        lotId: '',
        counts: {},
        isFavoured: false,
        basis: 'campaign',
      },
  )
  useEffect(() => kept?.keep(choices), [kept, choices])
  const { isBusy, whileBusy } = useAction()
  const [fault, setFault] = useState('')
  const [receiptId, setReceiptId] = useState<string>()
  // Merges into the latest state rather than that of this render, so several calls in a row all
  // hold. Any change also takes away the last error.
  const change = (part: Partial<ResolutionChoices>) => {
    setFault('')
    setChoices((last) => ({ ...last, ...part }))
  }

  const lots = poolLots(table)
  // A lot is wanted as soon as one claim on it is something other than a pass.
  const wanted = lots.filter(({ id }) => lotClaims(table, id).some(({ choice }) => choice !== 'pass'))
  const asked = useLocation({ select: ({ hash }) => lots.find(({ id }) => hash === `loot-${id}`)?.id })
  // State is set while rendering, which React allows only if it comes to an end: once followed
  // equals asked, this is skipped. So a link is applied once, and the DM may choose otherwise
  // afterwards. Without a matching hash followed is cleared, and the same link works again later.
  if (asked !== choices.followed) {
    setChoices((last) => ({ ...last, followed: asked }))
    const isWanted = wanted.some(({ id }) => id === asked)
    // By what people claimed, one that nobody did goes to nobody.
    if (asked) change({ lotId: asked, counts: {}, selected: [asked], ...(!isWanted && { method: 'manual' }) })
  }
  const { method, totals } = choices
  // Filtering the pool's lots keeps their order and drops chosen ids that are no longer there. An
  // empty selection means none, while undefined means all that are wanted.
  const selected = lots.filter(({ id }) => (choices.selected ?? wanted.map((lot) => lot.id)).includes(id))
  const manualLot = lots.find(({ id }) => id === choices.lotId) ?? lots[0]
  // Whoever was to get pieces of a lot that is gone gets none of the next.
  const counts = manualLot?.id === choices.lotId ? choices.counts : {}
  const requested = method === 'manual' ? chosenLot(manualLot?.id, counts) : selected.map(wholeLot)

  const isSessionRunning = table.journal.sessions.some(({ endedAt }) => endedAt === undefined)
  // The chosen basis counts only during a session; it stays in the choices and holds again once
  // another session runs.
  const basis = isSessionRunning ? choices.basis : 'campaign'
  const isFavoured = choices.isFavoured && method !== 'manual'
  const favour = useFavour(table, isFavoured ? basis : undefined)
  const isHistoryWhole = useWholeHistory(isFavoured)
  // No plan is made until both the totals and the whole history are there, as a plan from part of
  // it could name other winners.
  const isReadingHistory = isFavoured && (!favour || !isHistoryWhole)

  const isByHand = method === 'random' && choices.rollMode === 'manual'
  // Only filled fields of requested lots are looked at, so a bad total left in a lot that is no
  // longer selected doesn't block sending.
  const entries = requested.flatMap(({ holdingId }) =>
    Object.entries(totals).filter(([key, text]) => key.startsWith(`["${holdingId}"`) && text.trim() !== ''),
  )
  const rollOf = (holdingId: string, purseId: string, round: number) => {
    // What can't be a roll is told below; the field must stay to be corrected.
    return totalIn(totals[totalKey(holdingId, purseId, round)] ?? '')
  }
  const request = { method, lots: requested }
  const options = isByHand ? { rollOf } : {}
  // Either a plan, the text of a refusal, which is shown as the hint, or undefined while there is
  // nothing to plan.
  const planned =
    requested.length > 0 && !isReadingHistory
      ? attempt(() => planLootResolution(table, request, { ...options, favour: favour?.shown }))
      : undefined
  const plan = typeof planned === 'object' ? planned : undefined
  // Uses the same request and rolls, so that any difference from the plan comes from favour alone.
  const plain = favour && plan ? attempt(() => planLootResolution(table, request, options)) : undefined
  const isWrong = isByHand && entries.some(([, text]) => totalIn(text) === undefined)
  const expected =
    requested.length > 0 ? resolutionExpect(table, request, favour && { basis, totals: favour.shown }) : ''

  // Whatever has no effect now is put in as false. Typed totals, for example, change the intention
  // only while rolls are entered by hand.
  const intention = [method, choices.rollMode, expected, requested, isByHand && totals, isFavoured && basis]
  const { commandId, renew } = useCommandId(JSON.stringify(intention))
  // Only random rolls made by hand can be incomplete; without a plan, missing is undefined and so
  // not 0.
  const isComplete = method !== 'random' || choices.rollMode === 'server' || plan?.missing === 0
  const blocked = blockingReason(joined, mine, who, live ? pending : 0)
  const canSend = plan !== undefined && !blocked && !isBusy && !isReadingHistory && !isWrong && isComplete

  const submit = async () => {
    if (!canSend) return
    setFault('')
    // Taken from the plan, not from the typed totals, so totals that the plan had no use for
    // aren't sent.
    const manualRolls = isByHand
      ? plan.lots.flatMap(({ holdingId, rolls }) => rolls.map((rolled) => ({ holdingId, ...rolled })))
      : []
    const problem = await whileBusy(() =>
      lootResolve(
        {
          ...request,
          lots: requested.map(({ awards, ...lot }) => ({ ...lot, ...(awards && { awards: [...awards] }) })),
          ...(method === 'random' && { rolls: choices.rollMode }),
          ...(manualRolls.length > 0 && { manualRolls }),
          ...(isFavoured && { favour: { basis } }),
          expect: expected,
        },
        { commandId },
      ),
    )
    // After a failure the choices and the command id are left as they are, so the DM can try the
    // same again.
    if (problem !== null) {
      setFault(problem)
      return
    }
    setReceiptId(commandId)
    renew()
    // An undefined selection means all wanted lots again. Method, roll mode and favour stay for
    // the next resolution.
    change({ selected: undefined, totals: {}, counts: {} })
  }

  return {
    choices: { ...choices, counts },
    change,
    lots,
    wanted,
    selected,
    manualLot,
    plan,
    /** The same without favour, to compare. */
    plain: typeof plain === 'object' ? plain : undefined,
    favour,
    basis,
    isFavoured,
    isSessionRunning,
    /** Why there is no plan, or why it can't be carried out yet. */
    hint: typeof planned === 'string' ? planned : isWrong ? notWhole : '',
    blocked,
    canSend,
    isBusy,
    isByHand,
    isHistoryWhole,
    isReadingHistory,
    fault,
    setFault,
    receiptId,
    submit,
  }
}

export type Resolution = ReturnType<typeof useResolution>

const wholeLot = ({ id, quantity }: { id: string; quantity: number }): RequestedLot => ({ holdingId: id, quantity })

/**
 * Counts of 2, 0 and 3 become two awards and a quantity of 5. Without a lot, or when nobody gets
 * anything, the list is empty and no plan is made.
 */
function chosenLot(holdingId: string | undefined, counts: ResolutionChoices['counts']): RequestedLot[] {
  const awards = Object.entries(counts).flatMap(([purseId, quantity]) => (quantity > 0 ? { purseId, quantity } : []))
  if (holdingId === undefined || awards.length === 0) return []
  return [{ holdingId, quantity: awards.reduce((sum, { quantity }) => sum + quantity, 0), awards }]
}

/** What everybody has received: as players were told, which decides, and as it truly is, for the DM to see. */
function useFavour(table: CampaignTable, basis: LootFavour['basis'] | undefined) {
  // Only whether the fairness table is there matters here: until then there are no totals, and
  // resolving by favour has to wait.
  const fairness = useFairnessTable()
  const isRead = fairness !== undefined
  return useMemo(() => {
    if (!basis || !isRead) return undefined
    const totals = attempt(() => ({
      shown: favourTotals(table, basis, { presented: true }),
      true: favourTotals(table, basis),
    }))
    return typeof totals === 'object' ? totals : undefined
  }, [table, basis, isRead])
}

/** By turns, what waits is sent first. */
function blockingReason(joined: boolean, mine: boolean, who: string, pending: number): string {
  // Without a joined room there are no turns to wait for. Otherwise the turn is checked before
  // pending actions, so only the first obstacle is told.
  if (!joined) return ''
  if (!mine) return `Return the campaign turn to the DM before resolving (it is ${who}'s turn).`
  return pending > 0 ? 'Submit or discard your pending actions before resolving the treasure pool.' : ''
}
