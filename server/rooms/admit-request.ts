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
const mostNetworks = 10_000

interface Asked {
  total: number
  /** By sender. */
  counts: Map<string, number>
}

/**
 * Counts requests in memory: a guard against floods, not against guessing. Where a network asks for too much, everybody
 * there still has an equal share of what it may.
 */
function countRequests(): (network: string, sender?: string) => void {
  const networks = new LRUCache<string, Asked>({ max: mostNetworks, ttl: countedTogether })
  return (network, sender = '') => {
    const asked = networks.get(network) ?? { total: 0, counts: new Map() }
    if (asked.total === 0) networks.set(network, asked)
    const count = (asked.counts.get(sender) ?? 0) + 1
    asked.total += 1
    asked.counts.set(sender, count)
    if (asked.total > mostAsked && count > mostAsked / asked.counts.size)
      throw new HttpRefusal(429, 'Too many requests came from here. Wait a few seconds and try again.')
  }
}

/**
 * Lets requests in before anything of them is read, so that no network's flood is at the cost of the others. Nor is it at
 * the cost of a table behind the same address: each seat there counts by itself, and all strangers count as one. Nor may a
 * seat ask for more from many networks than from one.
 */
export function admitRequests({ trustedProxies }: Settings, hash?: KeyedHash): MiddlewareHandler {
  const count = countRequests()
  return (context, next) => {
    const seat = hash && provenSeat(hash, context)
    if (seat) count(seat.token)
    count(networkAt(context, trustedProxies), seat?.token)
    return next()
  }
}

/** For whom it counts what a page asks of a shared room. */
export function admitSenders(hash: KeyedHash, readAccount: AccountReader): NonNullable<Requests['admit']> {
  return async (name, context) => {
    const isSearch = name === 'searchOpen5e' || name === 'searchScopedOpen5e'
    if (name !== 'createCloudRoom') return { ...provenSeat(hash, context), isSearch }
    const account = await readAccount(context.req.header('authorization'))
    assertSignedIn(account)
    return { account: account.id }
  }
}
