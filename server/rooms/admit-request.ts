import type { MiddlewareHandler } from 'hono'
import { type AccountReader, assertSignedIn } from '../accounts/read-account.ts'
import type { Requests } from '../answer-operations.ts'
import { networkAt } from '../client-address.ts'
import { RequestMeter } from '../request-meter.ts'
import type { Settings } from '../settings.ts'
import type { ProvenSeats } from './proven-seats.ts'

/** A table of six behind one address asks three times a second, and more often after a pause. */
const mostOfNetwork = 100

/** Lets requests in before anything of them is read, so that no network's flood is at the cost of the others. */
export function admitRequests({ trustedProxies }: Settings): MiddlewareHandler {
  const meter = new RequestMeter(mostOfNetwork)
  return (context, next) => {
    meter.count(networkAt(context, trustedProxies))
    return next()
  }
}

/** For whom it counts what a page asks of a shared room. */
export function admitSenders(seats: ProvenSeats, readAccount: AccountReader): NonNullable<Requests['admit']> {
  return async (name, context) => {
    if (name !== 'createCloudRoom') return { room: seats.roomOf(context) }
    const account = await readAccount(context.req.header('authorization'))
    assertSignedIn(account)
    return { account: account.id }
  }
}
