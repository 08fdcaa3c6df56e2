import type { MiddlewareHandler } from 'hono'
import { LRUCache } from 'lru-cache'
import { type AccountReader, assertSignedIn } from '../accounts/read-account.ts'
import type { Requests } from '../answer-operations.ts'
import { networkAt } from '../client-address.ts'
import { HttpRefusal } from '../http-refusal.ts'
import type { KeyedHash } from '../keyed-hash.ts'
import type { Settings } from '../settings.ts'
import { provenSeat } from './proven-seats.ts'

/** A table of six behind one address asks three times a second, and more often after a pause. */
const mostAsked = 1000
const countedTogether = 10_000

/** Of those who asked, the latest: however many come, memory has room for them. */
const mostSenders = 10_000

/** Counts what each sender asks for, in memory: a guard against floods, not against guessing. */
function countSenders(): (sender: string) => void {
  const counts = new LRUCache<string, number>({ max: mostSenders, ttl: countedTogether, noUpdateTTL: true })
  return (sender) => {
    const count = (counts.get(sender) ?? 0) + 1
    counts.set(sender, count)
    if (count > mostAsked)
      throw new HttpRefusal(429, 'Too many requests came from here. Wait a few seconds and try again.')
  }
}

/** Lets requests in before anything of them is read, so that no network's flood is at the cost of the others. */
export function admitRequests({ trustedProxies }: Settings): MiddlewareHandler {
  const count = countSenders()
  return (context, next) => {
    count(networkAt(context, trustedProxies))
    return next()
  }
}

/** For whom it counts what a page asks of a shared room. A seat has its own count, however many networks it asks from. */
export function admitSenders(hash: KeyedHash, readAccount: AccountReader): NonNullable<Requests['admit']> {
  const count = countSenders()
  return async (name, context) => {
    if (name !== 'createCloudRoom') {
      const seat = provenSeat(hash, context)
      if (seat) count(seat.token)
      return seat ?? {}
    }
    const account = await readAccount(context.req.header('authorization'))
    assertSignedIn(account)
    return { account: account.id }
  }
}
