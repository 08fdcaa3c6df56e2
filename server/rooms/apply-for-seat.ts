import { randomInt } from 'node:crypto'
import { findById } from '#model/base/index-of-id.ts'
import type { ApplyOptions } from '#model/commands/apply-options.ts'
import { applyCommands } from '#model/engine/apply-commands.ts'
import type { Command } from '#model/engine/vocabulary.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import { archivedFor } from './archives.ts'
import type { SentCommand } from './receipts.ts'
import type { Room, Seat } from './room.ts'
import { actorOf, pursesOf, seated } from './seats.ts'

/** The campaign after a seat's commands, all or none of them. */
export function applyForSeat(
  room: Room,
  seat: Seat,
  commands: readonly SentCommand[],
  options: ApplyOptions = {},
): CampaignTable {
  const players = seated(room).filter(({ role }) => role === 'player')
  const applied: ApplyOptions = {
    source: 'server',
    random: () => randomInt(1, 101),
    manualRolls: seat.role === 'dm',
    playerSeats: players.map((player) => ({ id: player.id, purseIds: pursesOf(room, player) })),
    ...options,
  }
  const complete = commands.map(({ command }) => withEditBaseline(room.table, command))
  return archivedFor(
    room,
    applyCommands(room.table, actorOf(room, seat), complete, () => applied),
  )
}

/** No view has a character's sheet from before its editing was opened, so a purse that is changed by hand comes without. */
function withEditBaseline({ purses }: CampaignTable, command: Command): Command {
  if (command.kind !== 'patch') return command
  const complete = (purse: unknown, { editBaseline }: Partial<Purse>) =>
    purse && editBaseline ? { editBaseline, ...purse } : purse
  return {
    ...command,
    changes: command.changes.map((change) => {
      const stored = change.store === 'purses' ? findById(purses, change.id) : undefined
      if (!stored?.editBaseline) return change
      return { ...change, before: complete(change.before, stored), after: complete(change.after, stored) }
    }),
  }
}
