import { type Kysely, sql } from 'kysely'
import type { MiddlewareHandler } from 'hono'
import type { TrafficSeries } from '#contract/accounts/monitor-snapshot.ts'
import type { Schema } from '../database/schema.ts'

export const minute = 60_000
export const halfHour = 30 * minute
const shownHalfHours = 48

interface Traffic {
  requests: number
  errors: number
}

const nothing: Traffic = { requests: 0, errors: 0 }

/** Counts in memory what this server answers, until it is added to what all servers answered. */
export class TrafficCounter {
  #counted = nothing

  readonly count: MiddlewareHandler = async (context, next) => {
    await next()
    const { status } = context.res
    // 503 tells that somebody else's service doesn't answer, which is no fault of ours.
    const isFault = status >= 500 && status !== 503
    this.#counted = { requests: this.#counted.requests + 1, errors: this.#counted.errors + Number(isFault) }
  }

  async save(db: Kysely<Schema>, now: number): Promise<void> {
    const { requests, errors } = this.#counted
    this.#counted = nothing
    // This is called just after a minute has ended, and counts as that minute.
    const middle = now - minute / 2
    const startsAt = middle - (middle % minute)
    try {
      await db
        .insertInto('monitorMinute')
        .values({ startsAt, requests, errors })
        .onConflict((conflict) =>
          conflict.column('startsAt').doUpdateSet({
            requests: sql<number>`"monitorMinute"."requests" + excluded."requests"`,
            errors: sql<number>`"monitorMinute"."errors" + excluded."errors"`,
          }),
        )
        .execute()
    } catch (error) {
      this.#counted = { requests: this.#counted.requests + requests, errors: this.#counted.errors + errors }
      throw error
    }
  }
}

/** What was answered between two moments, and when the last fault was; undefined when no server ran. */
export async function readTraffic(
  db: Kysely<Schema>,
  from: number,
  to: number,
): Promise<(Traffic & { faultAt?: number }) | undefined> {
  const { requests, errors, faultAt } = await db
    .selectFrom('monitorMinute')
    .where('startsAt', '>=', from)
    .where('startsAt', '<', to)
    .select(({ fn }) => [fn.sum<number | null>('requests').as('requests'), fn.sum<number>('errors').as('errors')])
    .select(sql<number | null>`max(case when "errors" > 0 then "startsAt" end)`.as('faultAt'))
    .executeTakeFirstOrThrow()
  if (requests === null) return undefined
  return { requests: Number(requests), errors: Number(errors), ...(faultAt !== null && { faultAt }) }
}

/** The last 24 hours, oldest first; null where no server ran. */
export async function readSeries(db: Kysely<Schema>, now: number): Promise<TrafficSeries> {
  const end = now - (now % halfHour) + halfHour
  const begin = end - shownHalfHours * halfHour
  const place = sql<number>`("startsAt" - ${sql.lit(begin)}) / ${sql.lit(halfHour)}`
  const rows = await db
    .selectFrom('monitorMinute')
    .where('startsAt', '>=', begin)
    .where('startsAt', '<', end)
    .select(({ fn }) => [fn.sum<number>('requests').as('requests'), fn.sum<number>('errors').as('errors')])
    .select(place.as('place'))
    .groupBy(place)
    .execute()
  const counted = new Map(rows.map((row) => [Number(row.place), row]))
  const seriesOf = (field: keyof Traffic) =>
    Array.from({ length: shownHalfHours }, (_, index) => {
      const row = counted.get(index)
      return row ? Number(row[field]) : null
    })
  return {
    state: 'ready',
    halfHour: {
      requests: seriesOf('requests'),
      errors: seriesOf('errors'),
      measured: counted.size,
      expected: shownHalfHours,
    },
  }
}

/** Deletes minutes that nothing shows any more. */
export async function forgetOldMinutes(db: Kysely<Schema>, now: number): Promise<void> {
  await db
    .deleteFrom('monitorMinute')
    .where('startsAt', '<', now - 2 * shownHalfHours * halfHour)
    .execute()
}
