import { type Kysely, sql } from 'kysely'
import { HttpRefusal } from '../http-refusal.ts'
import type { Schema } from '../database/schema.ts'

const minute = 60_000
const day = 24 * 60 * minute

/** How long a network's requests are counted together. */
const requestWindow = 30 * minute

/** After these, one more guess a minute. */
const freeGuesses = 5
const wait = minute

/*
 * What ends later than it can was counted while the server's clock went ahead. It is over, too: nobody has to wait until the
 * clock gets there again.
 */

/** Counts a request and refuses it when its network sent too many. */
export async function countRequest(db: Kysely<Schema>, key: string, most: number, now = Date.now()): Promise<void> {
  const goesOn = sql<boolean>`"requestCount"."endsAt" between ${now + 1} and ${now + requestWindow}`
  const counted = db.selectFrom('requestCount').select('requests').where('key', '=', key).where(goesOn)
  // Others wait for whoever writes: what is refused anyway only reads.
  if (((await counted.executeTakeFirst())?.requests ?? 0) >= most) refuseTooMany()
  // One statement, so that a burst can't slip through.
  const { requests } = await db
    .insertInto('requestCount')
    .values({ key, requests: 1, endsAt: now + requestWindow })
    .onConflict((conflict) =>
      conflict.column('key').doUpdateSet({
        requests: sql<number>`case when ${goesOn} then "requestCount"."requests" + 1 else 1 end`,
        endsAt: sql<number>`case when ${goesOn} then "requestCount"."endsAt" else excluded."endsAt" end`,
      }),
    )
    .returning('requests')
    .executeTakeFirstOrThrow()
  if (requests > most) refuseTooMany()
}

function refuseTooMany(): never {
  throw new HttpRefusal(429, 'Too many tries from your network. Wait half an hour and try again.')
}

/**
 * Counts a guess as wrong before it is looked at, so that many at once gain nothing; `forgetGuesses` takes it back when
 * it was right. Addresses without an account count alike.
 */
export async function countGuess(db: Kysely<Schema>, key: string, now = Date.now()): Promise<void> {
  const counted = await db
    .insertInto('wrongGuess')
    .values({ key, guesses: 1, lastAt: now, waitsUntil: 0 })
    .onConflict((conflict) =>
      conflict
        .column('key')
        .doUpdateSet({
          guesses: sql<number>`"wrongGuess"."guesses" + 1`,
          lastAt: now,
          waitsUntil: sql<number>`case when "wrongGuess"."guesses" + 1 < ${freeGuesses} then 0 else excluded."lastAt" + ${wait} end`,
        })
        .where((guess) => guess.not(guess.between('wrongGuess.waitsUntil', now + 1, now + wait))),
    )
    .returning('guesses')
    .executeTakeFirst()
  if (!counted) throw new HttpRefusal(429, 'Too many wrong tries for this email address. Wait a minute and try again.')
}

export async function forgetGuesses(db: Kysely<Schema>, keys: readonly string[]): Promise<void> {
  await db.deleteFrom('wrongGuess').where('key', 'in', keys).execute()
}

/** Deletes what has been counted long enough. */
export async function forgetOldCounts(db: Kysely<Schema>, now = Date.now()): Promise<void> {
  await db.deleteFrom('requestCount').where('endsAt', '<=', now).execute()
  await db
    .deleteFrom('wrongGuess')
    .where('lastAt', '<=', now - day)
    .execute()
}
