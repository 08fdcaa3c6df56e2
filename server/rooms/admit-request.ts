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
/** One that floods leaves as much to the others behind its address. */
const mostOfSeat = mostAsked / 2
const countedTogether = 10_000

/** Of those who asked, the latest: however many come, memory has room for them. */
const mostSenders = 10_000

/** Counts what each sender asks for, in memory: a guard against floods, not against guessing. */
function countSenders(most: number): (sender: string) => void {
  const counts = new LRUCache<string, number>({ max: mostSenders, ttl: countedTogether, noUpdateTTL: true })
  return (sender) => {
    const count = (counts.get(sender) ?? 0) + 1
    counts.set(sender, count)
    if (count > most) throw new HttpRefusal(429, 'Too many requests came from here. Wait a few seconds and try again.')
  }
}

/**
 * Lets requests in before anything of them is read, so that no network's flood is at the cost of the others. A seat has its
 * own count, however many networks it asks from, and strangers behind the address of a table aren't at its cost.
 */
export function admitRequests({ trustedProxies }: Settings, hash?: KeyedHash): MiddlewareHandler {
  const count = countSenders(mostAsked)
  const countSeat = countSenders(mostOfSeat)
  return (context, next) => {
    const network = networkAt(context, trustedProxies)
    const seat = hash && provenSeat(hash, context)
    if (seat) countSeat(seat.token)
    count(seat ? `seats at ${network}` : network)
    return next()
  }
}

/** For whom it counts what a page asks of a shared room. */
export function admitSenders(hash: KeyedHash, readAccount: AccountReader): NonNullable<Requests['admit']> {
  return async (name, context) => {
    if (name !== 'createCloudRoom') return provenSeat(hash, context) ?? {}
    const account = await readAccount(context.req.header('authorization'))
    assertSignedIn(account)
    return { account: account.id }
  }
}
