import { largeCampaign } from '#model/testing/large-campaign.ts'
import { attacks } from '../server/testing/attacks/attacks.ts'
import { BesiegedServer } from '../server/testing/attacks/besieged-server.ts'
import { ms, report } from './measure.ts'

/** How long the players of a large campaign wait at most while somebody wants their small server down. */
const campaign = largeCampaign()
const besieged = await BesiegedServer.start('sqlite', { ...campaign, ledger: campaign.ledger.slice(0, 10_000) })
for (const attack of attacks) report(`the longest wait during ${attack.name}`, ms(await besieged.bear(attack)))
await besieged.close()
