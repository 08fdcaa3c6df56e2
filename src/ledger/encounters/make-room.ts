import { randomId } from '#contract/cryptography.ts'
import type { CombatPresentation } from '#model/records/world/combat-presentation.ts'
import { returnId } from '#model/records/world/tabletop-session.ts'
import { readWorld, type WorldState } from '#model/records/world/world-state.ts'
import { readCampaign } from '#storage/db/change-table.ts'
import { assertSeatContext, type SeatContext } from '#storage/device/room/seat-context.ts'
import { runCommand } from '../run.ts'
import { encounterRequest } from './encounter-request.ts'

export const storedWorld = async (): Promise<WorldState> => readWorld((await readCampaign()).journal.world)

/** Takes an encounter onto a map, or off it. False while that waits. */
export async function turnTo(
  begun: SeatContext,
  before: CombatPresentation | null,
  binding: CombatPresentation | null,
): Promise<boolean> {
  const { tabletop = null } = await storedWorld()
  assertSeatContext(begun)
  const id = binding ? randomId() : returnId(randomId())
  const { status } = await runCommand({ id, kind: 'map-combat-transition', before, binding, beforeSession: tabletop })
  return status === 'committed'
}

/** Takes the last fight off its map if its loot is given: nothing is left to do there. False while that waits. */
export async function makeRoom(begun: SeatContext, ask = encounterRequest): Promise<boolean> {
  const { combat } = await storedWorld()
  if (!combat) return true
  const { status } = await ask('encounters/detail', { id: combat.encounterId })
  assertSeatContext(begun)
  return status !== 'awarded' || turnTo(begun, combat, null)
}
