import { remembered } from '../../base/remembered.ts'
import type { NpcBarterAttempt } from '../../records/npcs/npc-barter-attempt.ts'
import type { NpcBarterState } from '../../records/npcs/npc-barter-state.ts'
import type { Npc } from '../../records/npcs/npc.ts'
import { readWorld } from '../../records/world/world-state.ts'
import { npcBarterLine, npcTradesAlone } from '../../rules/npcs/barter/barter-lines.ts'
import { readNpcBarter } from '../../rules/npcs/barter/quote-npc-barter.ts'
import { controlsNpc, isNpcVisible, npcPresentForGroups } from '../../rules/npcs/npc-presence.ts'
import { hasLetter, isKept } from '../../rules/npcs/thread-messages.ts'
import { ownStandpoints, ownPurses, seat, setting } from '../setting.ts'
import { viewPart, type Viewing } from '../viewing.ts'

/** Players get these in place of the campaign's own. */
const usualRules = readNpcBarter({}).rules

const world = ({ table }: Viewing) => readWorld(table.journal.world)

/** The words with which an NPC meets somebody. */
const firstWords = ['greet', 'barter', 'bye'] as const

/** The NPCs whom the viewer's groups can meet. */
export const metNpcIds = viewPart(
  (viewing) => [setting(viewing), ownStandpoints(viewing)],
  (table, groupIds): ReadonlySet<string> =>
    new Set(
      readWorld(table.journal.world).npcs.flatMap((npc) => (npcPresentForGroups(npc, table, groupIds) ? npc.id : [])),
    ),
)

/** Those lent to the viewer who were written to: their letters can be answered from anywhere. */
const lentByLetter = viewPart(
  (viewing) => [setting(viewing), seat(viewing), world(viewing).conversations],
  (table, actor, threads): ReadonlySet<string> => {
    const written = new Set(threads.filter(hasLetter).map(({ npcId }) => npcId))
    const { npcs } = readWorld(table.journal.world)
    const lent = npcs.filter((npc) => written.has(npc.id) && controlsNpc(npc, actor) && isNpcVisible(npc, table))
    return new Set(lent.map(({ id }) => id))
  },
)

/**
 * The NPCs whom the viewer knows. How they judge offers stays the DM's; only what they say is heard. Nor is it told which
 * other player speaks for one: the NPC's own id stands there.
 */
export const shownNpcs = viewPart(
  (viewing) => [
    setting(viewing),
    seat(viewing),
    metNpcIds(viewing),
    lentByLetter(viewing),
    world(viewing).npcBarter?.rules,
  ],
  (table, actor, met, lent, rules): Npc[] =>
    readWorld(table.journal.world)
      .npcs.filter(({ id }) => met.has(id) || lent.has(id))
      .map((npc) => {
        const { barter, ...rest } = npc
        const isOthers = npc.controllerPurseId !== null && !controlsNpc(npc, actor)
        const shown = isOthers ? { ...rest, controllerPurseId: npc.id } : rest
        if (!npcTradesAlone(npc) || !(barter || rules)) return shown
        const lines = firstWords.map((key) => [key, npcBarterLine(npc, rules ?? usualRules, key)])
        return { ...shown, barter: { lines: Object.fromEntries(lines) } }
      }),
)

/** The viewer's own offers to NPCs, without what the NPC made of them. How long an NPC waits, it says itself. */
export const shownBarter = viewPart(
  (viewing) => [
    world(viewing).npcBarter?.attempts,
    readNpcBarter(world(viewing)).rules.cooldownMinutes,
    ownPurses(viewing),
  ],
  (attempts, cooldownMinutes, own): NpcBarterState | undefined =>
    attempts && {
      rules: { ...usualRules, cooldownMinutes },
      revision: 0,
      attempts: attempts.filter(({ purseId }) => own.has(purseId)).map(shownAttempt),
    },
)

const shownAttempt = remembered((attempt: NpcBarterAttempt): NpcBarterAttempt => {
  const { dmReason, showReason, quote, ...rest } = attempt
  return {
    ...rest,
    account: 'private',
    quote: { ...quote, received: 0, given: 0, ratio: 0 },
    ...(showReason && dmReason && { dmReason, showReason }),
  }
})

/** The purses that the viewer speaks for: the own ones, and those of NPCs lent to them. */
export const voices = viewPart(
  (viewing) => [setting(viewing), seat(viewing)],
  (table, actor): ReadonlySet<string> => {
    const lent = readWorld(table.journal.world).npcs.filter((npc) => controlsNpc(npc, actor))
    return new Set([...actor.purseIds, ...lent.map(({ id }) => id)])
  },
)

const hiddenNpcIds = viewPart(
  (viewing) => [setting(viewing)],
  (table): ReadonlySet<string> =>
    new Set(readWorld(table.journal.world).npcs.flatMap((npc) => (isNpcVisible(npc, table) ? [] : npc.id))),
)

/** What was said with those whom the viewer can meet. Of the others, what was paid for, and letters that they got. */
export const shownConversations = viewPart(
  (viewing) => [
    world(viewing).conversations,
    voices(viewing),
    metNpcIds(viewing),
    lentByLetter(viewing),
    hiddenNpcIds(viewing),
  ],
  (threads, own, met, lent, hidden) =>
    threads.filter((thread) => {
      const { npcId, purseId } = thread
      if (met.has(npcId)) return own.has(purseId) || own.has(npcId)
      return own.has(purseId) ? isKept(thread) && !hidden.has(npcId) : lent.has(npcId) && hasLetter(thread)
    }),
)

export const shownTrades = viewPart(
  (viewing) => [world(viewing).trades, voices(viewing)],
  (trades, own) => trades.filter(({ left, right }) => own.has(left.purseId) || own.has(right.purseId)),
)

export const shownTimeHistory = viewPart(
  (viewing) => [world(viewing).timeHistory, ownPurses(viewing)],
  (history, own) =>
    history.map((receipt) => ({ ...receipt, purseIds: receipt.purseIds.filter((purseId) => own.has(purseId)) })),
)
