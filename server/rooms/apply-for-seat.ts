import { randomInt } from 'node:crypto'
import { findById } from '#model/base/index-of-id.ts'
import type { ApplyOptions } from '#model/commands/apply-options.ts'
import type { Command } from '#model/engine/vocabulary.ts'
import { remembered } from '#model/base/remembered.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import { parseJournalPath } from '#model/rules/patch/journal-path.ts'
import { applyCommands } from '../campaign-work.ts'
import { archivedFor } from './archives.ts'
import type { SentCommand } from './receipts.ts'
import type { Room, Seat } from './room.ts'
import { actorOf, playerSeatsOf } from './seats.ts'
import { withKnownImages } from './store/room-images.ts'

/** What came of the last commands for a campaign: a change that was tried first isn't worked out again. */
const lastWork = remembered((_table: CampaignTable) => ({
  question: '',
  answer: undefined as CampaignTable | undefined,
}))

/** The campaign after a seat's commands, all or none of them. */
export function applyForSeat(
  room: Room,
  seat: Seat,
  commands: readonly SentCommand[],
  options: ApplyOptions,
): CampaignTable {
  const applied: ApplyOptions = {
    source: 'server',
    random: () => randomInt(1, 101),
    manualRolls: seat.role === 'dm' && room.manualRolls === 1,
    playerSeats: playerSeatsOf(room),
    ...options,
  }
  const actor = actorOf(room, seat)
  const last = lastWork(room.table)
  const question = JSON.stringify([actor, commands.map(({ id, hash, doneAt }) => [id, hash, doneAt]), applied])
  if (last.question !== question || !last.answer) {
    const complete = commands.map(({ command }) => asStored(room.table, command))
    const times = new Map(commands.map(({ id, doneAt }) => [id, doneAt]))
    last.answer = applyCommands(room.table, actor, complete, ({ id }) => ({ ...applied, doneAt: times.get(id) }))
    last.question = question
  }
  return archivedFor(room, last.answer)
}

/**
 * A change by hand names what its device saw, and the room has two things otherwise: views leave out a character's sheet
 * from before its editing was opened, and devices hold the pictures that the room's maps only name.
 */
function asStored(table: CampaignTable, command: Command): Command {
  if (command.kind === 'map-save') {
    const { mapId, before, map } = command
    const named = (sent: typeof map) => withKnownImages(table, sent, ['journal', 'world', 'maps', { id: mapId }])
    return { ...command, before: named(before), map: named(map) }
  }
  if (command.kind !== 'patch') return command
  const complete = (purse: unknown, { editBaseline }: Partial<Purse>) =>
    purse && editBaseline ? { editBaseline, ...purse } : purse
  return {
    ...command,
    changes: command.changes.map((change) => {
      const { store, id, before, after } = change
      if (store === 'journal') {
        const path = ['journal', ...(parseJournalPath(id) ?? [])]
        return {
          ...change,
          before: withKnownImages(table, before, path),
          after: withKnownImages(table, after, path),
        }
      }
      const stored = store === 'purses' ? findById(table.purses, id) : undefined
      return stored?.editBaseline
        ? { ...change, before: complete(before, stored), after: complete(after, stored) }
        : change
    }),
  }
}
