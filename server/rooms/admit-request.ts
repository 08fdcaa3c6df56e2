import type { MiddlewareHandler } from 'hono'
import { type AccountReader, assertSignedIn } from '../accounts/read-account.ts'
import type { Requests } from '../answer-operations.ts'
import { networkAt } from '../client-address.ts'
import { HttpRefusal } from '../http-refusal.ts'
import type { KeyedHash } from '../keyed-hash.ts'
import type { Settings } from '../settings.ts'
import { provenRoom } from './proven-seats.ts'

/** A table of six behind one address asks three times a second, and more often after a pause. */
const mostOfNetwork = 1000
const countedTogether = 10_000

/**
 * Lets requests in before anything of them is read, so that no network's flood is at the cost of the others. They are
 * counted in memory: a guard against floods, not against guessing.
 */
export function admitRequests({ trustedProxies }: Settings): MiddlewareHandler {
  const counts = new Map<string, number>()
  let endsAt = 0
  return (context, next) => {
    const now = Date.now()
    if (now >= endsAt) {
      counts.clear()
      endsAt = now + countedTogether
    }
    const network = networkAt(context, trustedProxies)
    const count = (counts.get(network) ?? 0) + 1
    counts.set(network, count)
    if (count > mostOfNetwork)
      throw new HttpRefusal(429, 'Too many requests came from here. Wait a few seconds and try again.')
    return next()
  }
}

/** For whom it counts what a page asks of a shared room. */
export function admitSenders(hash: KeyedHash, readAccount: AccountReader): NonNullable<Requests['admit']> {
  return async (name, context) => {
    if (name !== 'createCloudRoom') return { room: provenRoom(hash, context) }
    const account = await readAccount(context.req.header('authorization'))
    assertSignedIn(account)
    return { account: account.id }
  }
}
