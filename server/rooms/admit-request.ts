import type { MiddlewareHandler } from 'hono'
import { type AccountReader, assertSignedIn } from '../accounts/read-account.ts'
import type { Requests } from '../answer-operations.ts'
import { clientAddress, networkOf } from '../client-address.ts'
import { RequestMeter } from '../request-meter.ts'
import type { Settings } from '../settings.ts'
import { refuseStranger, seatedAt, seatOf } from './admit-seat.ts'
import type { RoomService } from './room-service.ts'

/** A table of six behind one address asks three times a second, and more often after a pause. */
const mostASecond = 100

/** Lets requests in before anything of them is read, so that no network's flood is at the cost of the others. */
export function admitRequests({ trustedProxies }: Settings): MiddlewareHandler {
  const meter = new RequestMeter(mostASecond)
  return (context, next) => {
    meter.count(networkOf(clientAddress(context, trustedProxies)))
    return next()
  }
}

/** Who may send a shared room something large: nothing of it is read before that is known. */
export function admitSenders(
  service: RoomService,
  readAccount: AccountReader,
): Required<Pick<Requests, 'admit' | 'admitLarge'>> {
  return {
    async admit(name, context) {
      if (name !== 'createCloudRoom') return undefined
      const account = await readAccount(context.req.header('authorization'))
      assertSignedIn(account)
      return account.id
    },
    // Devices name their seat first.
    async admitLarge(name, head) {
      if (name === 'createCloudRoom') return
      const named = (field: string) => new RegExp(`"${field}":"([^"\\\\]*)"`).exec(head)?.[1]
      const [code, token] = [named('code'), named('token')]
      if (code === undefined || token === undefined) refuseStranger()
      seatedAt(await seatOf(service, { code, token }))
    },
  }
}
