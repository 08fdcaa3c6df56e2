import { createHash } from 'node:crypto'
import type { Kysely, Transaction } from 'kysely'
import { canonicalJson } from '#model/base/canonical-json.ts'
import { isFreshId } from '#model/base/derived-id.ts'
import { must, parseOrRefuse } from '#model/base/refusal.ts'
import { askedFor } from '#model/commands/terms.ts'
import { type Command, commandSchema } from '#model/engine/vocabulary.ts'
import { splitJournalPatch } from '#model/rules/patch/diff-to-patch.ts'
import { forgetOldest } from '../database/growth.ts'
import type { Schema } from '../database/schema.ts'
import { HttpRefusal } from '../http-refusal.ts'
import type { Room, Seat } from './room.ts'
import { idOf } from './unsent-turns.ts'

/** A command of a request. Two with one hash ask for the very same. */
export interface SentCommand {
  id: string
  command: Command
  hash: string
  /** As the device wrote it, and compares it later. */
  sent: unknown
  /** When it was done, where it waited for a connection. */
  doneAt?: number
}

/** The hash of commands that were taken back with their turn: they aren't done, and may come again from a recovery file. */
const takenBack = ''

const reusedAction = 'This action ID was already used for a different action. Refresh before retrying.'

/** How many of a seat's settled commands every answer names; devices hold fewer that wait. */
const mostNamed = 200

/** Devices come back after a summer. What would be older than this has a clock that was set meanwhile. */
const longestWait = 365 * 24 * 60 * 60_000

/**
 * Reads a list of commands. One that it holds twice counts once. `ages` tell how long ago each was done, since the clocks of
 * devices may be wrong by days; a seat's commands stay in their order.
 */
export function readCommands(list: readonly unknown[], ages: readonly number[] = []): SentCommand[] {
  const commands = new Map<string, SentCommand>()
  const arrivedAt = Date.now()
  let doneAt = arrivedAt - longestWait
  for (const [index, sent] of list.entries()) {
    doneAt = Math.max(doneAt, arrivedAt - (ages[index] ?? 0))
    const command = splitJournalPatch(parseOrRefuse(commandSchema, sent))
    const hash = hashOf(askedFor(command))
    must((commands.get(command.id)?.hash ?? hash) === hash, reusedAction)
    commands.set(command.id, { id: command.id, command, hash, sent, ...(doneAt < arrivedAt && { doneAt }) })
  }
  return [...commands.values()]
}

function hashOf(value: unknown): string {
  return createHash('sha256').update(canonicalJson(value)).digest('base64url')
}

/** What tells a batch from another one with its id. */
export function batchHash(commands: readonly SentCommand[]): string {
  return hashOf(commands.map(({ hash }) => hash))
}

/** Whether the seat sent this batch before, and it was done. */
export async function isRepeatedBatch(
  transaction: Transaction<Schema>,
  { id: seatId }: Seat,
  batch: { batchId: string; hash: string },
): Promise<boolean> {
  const receipt = await transaction
    .selectFrom('batchReceipt')
    .select('hash')
    .where('seatId', '=', seatId)
    .where('batchId', '=', batch.batchId)
    .executeTakeFirst()
  must(!receipt || receipt.hash === batch.hash, 'This batch ID was already used for different actions. Try again.')
  return receipt !== undefined
}

/** The commands that the room hasn't done yet. After a lost answer, a device sends done ones again in another batch. */
export async function notYetDone(
  transaction: Transaction<Schema>,
  { id: seatId, code, role }: Seat,
  commands: readonly SentCommand[],
): Promise<SentCommand[]> {
  if (commands.length === 0) return []
  const ids = commands.map(({ id }) => id)
  if (role === 'player' && !ids.every(isFreshId)) throw new HttpRefusal(409, reusedAction)
  const receipts = await transaction
    .selectFrom('commandReceipt')
    .select(['commandId', 'seatId', 'hash'])
    .where('code', '=', code)
    .where('commandId', 'in', ids)
    .where('hash', '!=', takenBack)
    .execute()
  const done = new Map(receipts.map((receipt) => [receipt.commandId, receipt]))
  return commands.filter(({ id, hash }) => {
    const receipt = done.get(id)
    if (receipt && (receipt.seatId !== seatId || receipt.hash !== hash)) throw new HttpRefusal(409, reusedAction)
    return !receipt
  })
}

/** Notes what is done with the very change that does it. A seat's last years are enough: devices come back after weeks. */
export async function writeReceipts(
  transaction: Transaction<Schema>,
  room: Room,
  seat: Seat,
  batch: { batchId: string; hash: string },
  commands: readonly SentCommand[],
): Promise<void> {
  const { id: seatId } = seat
  await transaction
    .insertInto('batchReceipt')
    .values({ seatId, ...batch, revision: room.revision + 1 })
    .execute()
  await forgetOldest(transaction, 'batchReceipt', { seatId })
  await noteCommands(transaction, room, seat, commands)
}

/** Notes what a seat took back: its other devices may have slept since, and would do it all the same. */
export function noteTakenBack(transaction: Transaction<Schema>, room: Room, seat: Seat, draft: readonly unknown[]) {
  const commands = draft.map((command) => ({ id: idOf(command), hash: takenBack }))
  return noteCommands(transaction, room, seat, commands)
}

async function noteCommands(
  transaction: Transaction<Schema>,
  { code, revision }: Room,
  { id: seatId }: Seat,
  commands: readonly { id: string; hash: string }[],
): Promise<void> {
  if (commands.length === 0) return
  const receipts = commands.map(({ id, hash }) => ({ code, commandId: id, seatId, hash, revision: revision + 1 }))
  const insert = transaction.insertInto('commandReceipt').values(receipts)
  await insert
    .onConflict((conflict) =>
      conflict
        .columns(['code', 'commandId'])
        .doUpdateSet((value) => ({
          seatId,
          hash: value.ref('excluded.hash'),
          revision: revision + 1,
        }))
        .where('commandReceipt.hash', '=', takenBack),
    )
    .execute()
  await forgetOldest(transaction, 'commandReceipt', { seatId })
}

/** The seat's newest commands up to this revision, as the room has settled them. */
export async function newestCommands(
  db: Kysely<Schema>,
  { revision }: Room,
  { id }: Seat,
): Promise<{ done: string[]; discarded: string[] }> {
  const receipts = await db
    .selectFrom('commandReceipt')
    .select(['commandId', 'hash'])
    .where('seatId', '=', id)
    // Later ones belong to a campaign that this answer doesn't show yet.
    .where('revision', '<=', revision)
    .orderBy('revision', 'desc')
    .limit(mostNamed)
    .execute()
  const idsOf = (isDone: boolean) =>
    receipts.filter(({ hash }) => (hash !== takenBack) === isDone).map(({ commandId }) => commandId)
  return { done: idsOf(true), discarded: idsOf(false) }
}
