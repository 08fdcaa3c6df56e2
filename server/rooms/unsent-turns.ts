import type { Kysely } from 'kysely'
import { isRecord } from '#model/base/is-record.ts'
import type { Schema } from '../database/schema.ts'

export interface UnsentTurn {
  code: string
  seatId: string
  takenAt: number
  commands: readonly unknown[]
}

/**
 * What was taken off seats and is still undone, oldest first. The devices keep those commands and may send them later:
 * whoever settled them with the DM as well would be given everything twice.
 */
export async function findUnsentTurns(
  db: Kysely<Schema>,
  seats: { 'seat.id'?: string; 'seat.userId'?: string; 'seat.code'?: string },
): Promise<UnsentTurn[]> {
  const taken = await db
    .selectFrom('unsentTurn')
    .innerJoin('seat', 'seat.id', 'unsentTurn.seatId')
    .select(['seat.code', 'unsentTurn.seatId', 'unsentTurn.takenAt', 'unsentTurn.commands'])
    .where((where) => where.and(seats))
    .orderBy('unsentTurn.takenAt')
    .orderBy('unsentTurn.id')
    .execute()
  const turns: UnsentTurn[] = []
  for (const { commands: text, ...turn } of taken) {
    const commands = await withoutDone(db, turn.code, JSON.parse(text) as unknown[])
    if (commands.length > 0) turns.push({ ...turn, commands })
  }
  return turns
}

async function withoutDone(db: Kysely<Schema>, code: string, commands: readonly unknown[]) {
  const idOf = (command: unknown) => (isRecord(command) ? command['id'] : undefined)
  const ids = commands.map(idOf).filter((id) => typeof id === 'string')
  if (ids.length === 0) return commands
  const receipts = await db
    .selectFrom('commandReceipt')
    .select('commandId')
    .where('code', '=', code)
    .where('commandId', 'in', ids)
    .execute()
  const done = new Set<unknown>(receipts.map(({ commandId }) => commandId))
  return commands.filter((command) => !done.has(idOf(command)))
}
