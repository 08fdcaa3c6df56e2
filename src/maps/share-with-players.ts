import { assertDmTurn } from '#ledger/guards.ts'
import { reportCommand, reportFailure } from '#ledger/run.ts'
import { getSnapshot } from '#ledger/snapshot.ts'
import { findById } from '#model/base/index-of-id.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import { shareMap } from '#model/rules/visibility/toggle-commands.ts'

/** Players see at once what the DM meant for later, or has no fog over yet: the way back is at hand. */
export function shareWithPlayers(map: MapRecord): Promise<boolean> {
  const takeBack = () => reportCommand(shareMap(map, false), { guard: assertDmTurn, text: 'Only you see it again.' })
  return reportCommand(shareMap(map), {
    guard: assertDmTurn,
    text: `Players can open ${map.name} now.`,
    undo: () => void takeBack(),
  })
}

/** Whoever waits for a map, or was just brought there, sees nothing of it while only the DM can open it. */
export function wayToPlayers({ id, name, visible }: MapRecord, shared?: () => Promise<unknown>) {
  if (visible) return undefined
  const share = async () => {
    const map = findById(readWorld(getSnapshot().table?.journal.world).maps, id)
    if (map && (await shareWithPlayers(map))) await shared?.()
  }
  return { reason: `Players don’t see ${name} yet.`, label: 'Share it', onClick: () => void reportFailure(share) }
}
