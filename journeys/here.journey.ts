/*
 * Lets a player on a phone do everything from the map: see what is at the party's place, buy,
 * talk, and find a quest's area. A DM's page first opens a room for the campaign `found`, and the
 * player joins from a second page by the link read there. The cards open over the map, and "Here"
 * is the way back from one to the next.
 */
import { expect, test } from 'vitest'
import { mapRecordSchema } from '#model/records/world/map-record.ts'
import { holding, purse, quest, shop, stockLine } from '#model/testing/campaign.ts'
import { person, serviceTown } from '#model/testing/services.ts'
import { createDmAccount } from './dm-account.ts'
import { findBarriers } from './find-barriers.ts'
import { joinRoom, readLink, startRoom } from './host-campaign.ts'
import { stage } from './stage.ts'
import { goTo, onPhone, ropeIn, travel } from './travel.ts'

/**
 * The docks, where the party is, are anchored on this map. The mill's map below has no anchor for
 * them, only a placement that points there.
 */
const town = mapRecordSchema.parse({
  id: 'town',
  name: 'Port',
  image:
    'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==',
  locationId: 'port',
  visible: true,
  anchors: [{ locationId: 'docks', x: 0.4, y: 0.4 }],
  markers: [],
})

/** A map of another town, which shows the way to the docks. */
const mill = mapRecordSchema.parse({
  ...town,
  id: 'mill',
  name: 'Mill',
  locationId: 'mill',
  anchors: [],
  connected: {
    placements: [{ id: 'way', x: 0.1, y: 0.5, record: { kind: 'location', id: 'docks' }, visibility: 'party' }],
  },
})

/** A shop, somebody to talk to, and a horse that is lost around the docks. */
const found = serviceTown({
  providers: [],
  purses: [purse({ copper: 5000 }), purse({ id: 'ben', name: 'Ben' })],
  people: [person('maro', { description: 'Keeps the harbour’s lamps.' })],
  shops: [shop({ name: 'The Silver Gull', locationId: 'docks' })],
  stock: [stockLine({ name: 'Hempen rope', copper: 100, quantity: 5 })],
  holdings: [holding({ id: 'house', name: 'House of Ben', purseId: 'ben', kind: 'property', locationId: 'docks' })],
  world: { maps: [town, mill] },
  journal: {
    quests: {
      quests: [
        quest({
          id: 'horse',
          title: 'A lost horse',
          audience: { kind: 'party' },
          areas: [{ id: 'area', mapId: 'town', x: 0.7, y: 0.6, r: 0.1, label: 'Somewhere in here' }],
        }),
      ],
    },
  },
})

test('a player walks from Here into a shop, buys, talks to somebody and finds a lost horse, on the map', async () => {
  const account = await createDmAccount(stage().site, 'here@example.org')
  const { page: dm } = await travel('/share', { asDm: true, account, campaign: found })
  await startRoom(dm)

  const ana = await joinRoom(await readLink(dm), 'Ana', onPhone)
  await goTo(ana, '/maps')
  // Looks through the whole page, so it also finds buttons inside the open card. Tapping needs a
  // page with touch, which the phone's settings bring.
  const press = (name: string | RegExp) => ana.getByRole('button', { name, exact: true }).tap()
  await press('Here')
  const here = ana.getByRole('dialog', { name: 'Here' })
  await here.getByText('Party is in Docks').waitFor()
  // Ben's house stands at the docks too, but Ana isn't to see it. The line about the party was
  // waited for first, as a card still empty would also count zero.
  await expect.poll(() => here.getByText('House of Ben').count()).toBe(0)
  await expect.poll(() => findBarriers(ana)).toEqual([])

  await press('Shop: The Silver Gull')
  const shopCard = ana.getByRole('dialog', { name: 'The Silver Gull' })
  await ropeIn(shopCard).getByRole('button', { name: 'Buy' }).tap()
  // One of the five ropes is bought, which leaves 4.
  await ropeIn(shopCard).getByText('4 left').waitFor()
  await expect.poll(() => findBarriers(ana)).toEqual([])

  await press('Here')
  await press('Talk: Maro')
  const maro = ana.getByRole('dialog', { name: 'Maro' })
  await maro.getByRole('group', { name: 'Your replies' }).waitFor()
  await expect.poll(() => findBarriers(ana)).toEqual([])

  await press('Quests')
  await press(/^A lost horse/)
  await ana.getByRole('button', { name: /^Quest area: A lost horse/ }).waitFor()
  // The quest was opened without leaving the map's screen.
  expect(new URL(ana.url()).pathname).toBe('/maps')

  // From a map without an anchor for the docks, "Here" has to offer the way back. The quest's area
  // lies on the town's map only, so its button proves that the map has changed.
  await goTo(ana, '/maps?map=mill')
  await press('Here')
  await press('Back to where the party is')
  await ana.getByRole('button', { name: /^Quest area: A lost horse/ }).waitFor()
})
