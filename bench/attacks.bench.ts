import { attacks, severalAtOnce } from '../server/testing/attacks/attacks.ts'
import { BesiegedServer } from '../server/testing/attacks/besieged-server.ts'
import { atEnd } from './begun.ts'
import { judged, report, reportTime } from './measure.ts'

/*
 * How long the players of a large campaign wait at most while somebody wants their small server down.
 *
 * DATABASE=postgres tries PostgreSQL at TEST_DATABASE_URL, RESTARTED=1 begins each attack together with the server, and
 * ATTACK='ships|portrait' takes only those with such a name.
 */
const { DATABASE = 'sqlite', RESTARTED, ATTACK = '' } = process.env
const besieged = await BesiegedServer.start(DATABASE)
atEnd(() => besieged.close())
for (const attack of [...attacks, ...severalAtOnce].filter(({ name }) => new RegExp(ATTACK).test(name))) {
  if (RESTARTED) await besieged.restart()
  let longest = 0
  try {
    const attacked = await clock(async () => (longest = await besieged.bear(attack)))
    reportTime(`the longest wait during ${attack.name}`, judged({ ...attacked, time: longest }), 1000)
  } catch (error) {
    report(`what was wrong during ${attack.name}`, String(error), false)
  }
}
