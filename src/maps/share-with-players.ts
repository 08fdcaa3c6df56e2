import { assertDmTurn } from '#ledger/guards.ts'
import { reportCommand } from '#ledger/run.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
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
