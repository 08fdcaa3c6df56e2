import { attacks, severalAtOnce } from '../server/testing/attacks/attacks.ts'
import { BesiegedServer } from '../server/testing/attacks/besieged-server.ts'
import { judged, reportTime } from './measure.ts'

/** How long the players of a large campaign wait at most while somebody wants their small server down. */
const besieged = await BesiegedServer.start('sqlite')
try {
  for (const attack of [...attacks, ...severalAtOnce]) {
    let longest = 0
    const attacked = await clock(async () => (longest = await besieged.bear(attack)))
    reportTime(`the longest wait during ${attack.name}`, judged({ ...attacked, time: longest }), 1000)
  }
} finally {
  await besieged.close()
}
