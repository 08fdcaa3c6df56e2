import { randomId } from '#contract/cryptography.ts'
import { assertDmTurn } from '#ledger/guards.ts'
import { reportCommand, reportFailure, runCommand, tellOutcome } from '#ledger/run.ts'
import { getSnapshot } from '#ledger/snapshot.ts'
import { findById } from '#model/base/index-of-id.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import { tabletopSessionOf } from '#model/records/world/tabletop-session.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import { activateScene, shareMap } from '#model/rules/visibility/toggle-commands.ts'
import { dismissSuggestion } from '#platform/toasts.ts'

const shareLabel = 'Share it'

/** Lets players open a map; what suggested it would go on saying that they can’t. */
export async function showToPlayers(map: MapRecord) {
  const outcome = await runCommand(shareMap(map))
  dismissSuggestion(shareLabel)
  return outcome
}

/** Players see at once what the DM meant for later, or has no fog over yet: the way back is at hand. */
export function shareWithPlayers(map: MapRecord): Promise<boolean> {
  const takeBack = () => reportCommand(shareMap(map, false), { guard: assertDmTurn, text: 'Only you see it again.' })
  return reportFailure(async () => {
    assertDmTurn()
    tellOutcome(await showToPlayers(map), `Players can open ${map.name} now.`, { undo: () => void takeBack() })
  })
}

/** Whoever waits for a map, or was just brought there, sees nothing of it while only the DM can open it. */
export function wayToPlayers({ id, name, visible }: MapRecord, shared?: () => Promise<unknown>) {
  if (visible) return undefined
  const share = async () => {
    const map = findById(readWorld(getSnapshot().table?.journal.world).maps, id)
    if (map && (await shareWithPlayers(map))) await shared?.()
  }
  return { reason: `Players don’t see ${name} yet.`, label: shareLabel, onClick: () => void reportFailure(share) }
}

/**
 * A view that is shared moves only the maps of those who look at it: at a table, most have their sheet open, also some time
 * after they were called there.
 */
export function wayToCall({ id, name }: MapRecord) {
  const call = () => {
    const world = getSnapshot().table?.journal.world
    const command = activateScene({ world }, id, randomId())
    const { camera } = tabletopSessionOf(readWorld(world))
    void reportCommand(
      { ...command, session: { ...command.session, camera } },
      { guard: assertDmTurn, text: `Players are called to ${name} now` },
    )
  }
  return { reason: 'All others stay where they are.', label: 'Bring players here', onClick: call }
}
