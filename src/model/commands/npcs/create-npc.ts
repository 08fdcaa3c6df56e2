/*
 * Checks the new id against the state before the command, then writes the person, a purse and the
 * belongings into the draft, all tied together by that one id.
 */
import { derivedId } from '../../base/derived-id.ts'
import { copperToCoins } from '../../base/money/coins.ts'
import { must } from '../../base/refusal.ts'
import type { NpcInventoryLine } from '../../records/npcs/npc-import-document.ts'
import type { Npc } from '../../records/npcs/npc.ts'
import { emptyWorld, readWorld } from '../../records/world/world-state.ts'
import type { CommandContext } from '../command-context.ts'

/** Adds one of the world's people, with a purse and belongings of their own. */
export function createNpc(
  { before, draft }: CommandContext,
  npc: Npc,
  copper: number,
  items: readonly NpcInventoryLine[],
): void {
  const { id, name, portrait } = npc
  // The person's id becomes the purse's id as well, so it has to be free in both lists.
  const taken = [...before.purses, ...readWorld(before.journal.world).npcs]
  must(!taken.some((other) => other.id === id), 'NPC ID already exists.')
  draft.journal.world ??= emptyWorld()
  draft.journal.world.npcs.push(npc)
  draft.purses.push({
    id,
    name,
    kind: 'character',
    control: 'npc',
    nonParty: true,
    coins: copperToCoins(copper),
    ...(portrait !== undefined && { portrait }),
  })
  // The new id, purseId and kind follow the spread, so they win over fields of the same name in
  // the line.
  draft.holdings.push(
    ...items.map((item, index) => ({
      ...item,
      id: derivedId(id, `-item-${index}`),
      purseId: id,
      kind: 'item' as const,
    })),
  )
}
