import type { Npc } from '../../records/npcs/npc.ts'
import { readWorld } from '../../records/world/world-state.ts'
import { controlsNpc, npcPresentForGroups } from '../../rules/npcs/npc-presence.ts'
import { ownGroups, ownPurses, seat, setting } from '../setting.ts'
import { viewPart, type Viewing } from '../viewing.ts'

const world = ({ table }: Viewing) => readWorld(table.journal.world)

/** The NPCs whom the viewer's groups can meet. How they barter stays the DM's: those rules aren't part of this version. */
export const metNpcs = viewPart(
  (viewing) => [setting(viewing), ownGroups(viewing)],
  (table, groupIds): Npc[] =>
    readWorld(table.journal.world)
      .npcs.filter((npc) => npcPresentForGroups(npc, table, groupIds))
      .map(({ barter: _, ...npc }) => npc),
)

export const metNpcIds = viewPart(
  (viewing) => [metNpcs(viewing)],
  (npcs): ReadonlySet<string> => new Set(npcs.map(({ id }) => id)),
)

/** The purses that the viewer speaks for: the own ones, and those of NPCs lent to them. */
export const voices = viewPart(
  (viewing) => [setting(viewing), seat(viewing)],
  (table, actor): ReadonlySet<string> => {
    const lent = readWorld(table.journal.world).npcs.filter((npc) => controlsNpc(npc, actor))
    return new Set([...actor.purseIds, ...lent.map(({ id }) => id)])
  },
)

export const shownConversations = viewPart(
  (viewing) => [world(viewing).conversations, voices(viewing), metNpcIds(viewing)],
  (threads, own, met) => threads.filter(({ npcId, purseId }) => met.has(npcId) && (own.has(purseId) || own.has(npcId))),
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
