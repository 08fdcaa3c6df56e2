import { afterAll, beforeAll, describe, test } from 'vitest'
import { purse } from '#model/testing/campaign.ts'
import { randomCampaign } from '#model/testing/random/random-campaign.ts'
import { attacks } from './testing/attacks/attacks.ts'
import { BesiegedServer } from './testing/attacks/besieged-server.ts'
import { testDatabases } from './testing/test-server.ts'

describe.each(testDatabases)('a small server on %s, with a table that plays on,', (database) => {
  let besieged: BesiegedServer
  beforeAll(async () => {
    const campaign = randomCampaign()
    besieged = await BesiegedServer.start(database, {
      ...campaign,
      purses: [...campaign.purses, purse({ id: 'dan', name: 'Dan' })],
    })
  })
  afterAll(() => besieged.close())

  test.each(attacks)('bears $name', async (attack) => {
    console.log(attack.name, await besieged.bear(attack))
  })
})
