/*
 * Issues, replaces and ends the tokens with which home-screen widgets ask for an account, and
 * finds the owner behind a token. The table keeps only a SHA-256 hash, so a plain token leaves the
 * server once, as the result of a create, and cannot be shown again. Both functions take the time
 * from their caller, in milliseconds.
 */
import { createHash, randomBytes, randomUUID } from 'node:crypto'
import type { Kysely } from 'kysely'
import type { widgetSessionInput } from '#contract/accounts/monitor-journal.ts'
import type { z } from '#model/base/schema.ts'
import type { Account } from '../accounts/read-account.ts'
import type { Schema } from '../database/schema.ts'
import { currentStatus } from '../staff/standing.ts'
import { writeEntry } from './journal.ts'

const lifetime = 365 * 24 * 60 * 60_000

/** The token is as random as a key: nobody guesses it from its hash. */
const hashOf = (token: string) => createHash('sha256').update(token).digest('base64url')

export async function changeWidgetSession(
  db: Kysely<Schema>,
  { id: userId }: Account,
  asked: z.output<typeof widgetSessionInput>,
  now: number,
): Promise<{ token?: string }> {
  const old = asked.action === 'create' ? asked.previousToken : asked.token
  const token = asked.action === 'create' ? randomBytes(32).toString('base64url') : undefined
  // In one transaction, so that a failing journal entry or insert also brings back the old
  // session.
  await db.transaction().execute(async (change) => {
    await change.deleteFrom('widgetSession').where('expiresAt', '<=', now).execute()
    const ended = old && (await change.deleteFrom('widgetSession').where('hash', '=', hashOf(old)).executeTakeFirst())
    // Ending a token that is unknown or has just expired deletes no row, and so leaves no journal
    // entry. A create goes on without an old row.
    if (!token && !(ended && ended.numDeletedRows > 0n)) return
    const outcome = token ? 'connected' : 'disconnected'
    const entry = { id: `widget-${randomUUID()}`, source: 'devices', observedAt: now, outcome }
    await writeEntry(change, { ...entry, summary: `A home-screen widget was ${outcome}.` }, now)
    if (token)
      await change
        .insertInto('widgetSession')
        .values({ hash: hashOf(token), userId, expiresAt: now + lifetime })
        .execute()
  })
  return token ? { token } : {}
}

/** The owner for whom a widget asks. Its session ends for good with the owner’s role, or a restriction. */
export async function readWidgetOwner(
  db: Kysely<Schema>,
  authorization: string | undefined,
  now: number,
): Promise<{ name: string; email: string } | undefined> {
  // 32 random bytes are 256 bits, which at 6 bits a character make 43 characters of base64url
  // without padding. Anything else is turned away before the database is asked.
  const [, token] = /^Bearer ([\w-]{43})$/i.exec(authorization ?? '') ?? []
  if (!token) return undefined
  const hash = hashOf(token)
  const found = await db
    .selectFrom('widgetSession')
    .innerJoin('user', 'user.id', 'widgetSession.userId')
    .select(['user.name', 'user.email', 'user.role', currentStatus(now).as('standing')])
    .where('hash', '=', hash)
    .where('expiresAt', '>', now)
    .executeTakeFirst()
  if (found?.role === 'owner' && found.standing === 'active') return { name: found.name, email: found.email }
  if (found) await db.deleteFrom('widgetSession').where('hash', '=', hash).execute()
  return undefined
}
