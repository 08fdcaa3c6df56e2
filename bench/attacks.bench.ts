import { attacks } from '../server/testing/attacks/attacks.ts'
import { BesiegedServer } from '../server/testing/attacks/besieged-server.ts'
import { ms, report } from './measure.ts'

/** How long the players of a large campaign wait at most while somebody wants their small server down. */
const besieged = await BesiegedServer.start('sqlite')
try {
  for (const attack of attacks) report(`the longest wait during ${attack.name}`, ms(await besieged.bear(attack)))
} finally {
  await besieged.close()
}
