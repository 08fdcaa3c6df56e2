import type { MiddlewareHandler } from 'hono'
import { serverFunctionPath } from '#contract/call-server.ts'
import { type AccountReader, assertSignedIn } from '../accounts/read-account.ts'
import { clientAddress, networkOf } from '../client-address.ts'
import { FewAtATime } from '../few-at-a-time.ts'
import { RequestMeter } from '../request-meter.ts'
import type { Settings } from '../settings.ts'

/** A table of six behind one address asks three times a second, and more often after a pause. */
const mostASecond = 100

/** A larger body holds a whole campaign, or a picture. */
const large = 1_000_000
const mostLarge = 4
const creation = serverFunctionPath('createCloudRoom')

/** Lets requests in before anything of them is read, so that no network's flood is at the cost of the others. */
export function admitRequests(readAccount: AccountReader, { trustedProxies }: Settings): MiddlewareHandler {
  const meter = new RequestMeter(mostASecond)
  const largeBodies = new FewAtATime(mostLarge)
  return async (context, next) => {
    const network = networkOf(clientAddress(context, trustedProxies))
    meter.count(network)
    const header = (name: string) => context.req.header(name)
    if (context.req.path === creation) assertSignedIn(await readAccount(header('authorization')))
    if (Number(header('content-length') ?? 0) <= large && !header('transfer-encoding')) return next()
    return largeBodies.run(network, next)
  }
}
