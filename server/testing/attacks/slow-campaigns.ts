import { randomUUID } from 'node:crypto'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { campaign, holding, purse } from '#model/testing/campaign.ts'
import { campaignWithDungeon } from '#model/testing/large-dungeon.ts'
import { gull, harbour, shipTemplate } from '#model/testing/ship.ts'
import { newPropertySite } from '#model/rules/estates/setup-purchased-property.ts'
import { host, join, read, send } from '../play.ts'
import type { Attack } from './besieged-server.ts'

/** What comes of it is theirs alone: most is refused in the end. */
const whateverHappens = (asked: readonly Promise<unknown>[]) => Promise.allSettled(asked)

/** Maps on which every player's view asks of hundreds of marks which light reaches them around a thousand walls. */
function darkMaps(): CampaignTable {
  const purses = Array.from({ length: 20 }, (_, index) => purse({ id: `hero-${index}`, name: `Hero ${index}` }))
  const { journal, ...stores } = campaignWithDungeon(campaign({ purses }))
  const { world } = journal
  const dungeon = world?.maps.at(-1)
  if (!world || !dungeon?.tabletop) throw new Error('There is no dungeon.')
  const spot = (index: number) => ({ x: (index % 31) / 31, y: (Math.floor(index / 31) % 37) / 37 })
  const markers = Array.from({ length: 500 }, (_, index) => ({
    ...spot(7 * index),
    id: `mark-${index}`,
    label: 'X',
    description: '',
    visibility: 'party' as const,
  }))
  const lights = Array.from({ length: 200 }, (_, index) => ({
    id: `light-${index}`,
    at: spot(11 * index),
    radiusFeet: 1000,
    color: '#ffffff',
    visible: true,
  }))
  const tabletop = { ...dungeon.tabletop, ambientLight: false, fog: { ...dungeon.tabletop.fog, shapes: [] }, lights }
  const maps = Array.from({ length: 10 }, (_, index) => ({ ...dungeon, id: `map-${index}`, markers, tabletop }))
  return { ...stores, journal: { ...journal, world: { ...world, maps } } }
}

/** Hundreds of ships, each with its costs for every day. */
function fullHarbour(): CampaignTable {
  const table = harbour()
  const { fleet, propertyOperations } = table.journal
  const ids = Array.from({ length: 400 }, (_, index) => `ship-${index}`)
  return {
    ...table,
    holdings: [
      ...table.holdings,
      ...ids.map((id) => holding({ id, purseId: 'fund', kind: 'property', name: id, locationId: 'docks' })),
    ],
    journal: {
      ...table.journal,
      ...(propertyOperations && {
        propertyOperations: {
          ...propertyOperations,
          sites: [...(propertyOperations.sites ?? []), ...ids.map((id) => newPropertySite(id, shipTemplate, []))],
        },
      }),
      ...(fleet && {
        fleet: {
          ...fleet,
          vessels: [...fleet.vessels, ...ids.map((propertyId) => ({ ...gull, propertyId, dockedCopper: 1 }))],
        },
      }),
    },
  }
}

/** What takes a server's time by what is kept in a campaign. */
export const slowCampaigns: Attack[] = [
  {
    name: 'maps of a thousand walls and two hundred lights, looked at by their players',
    async run(target) {
      const dm = await host(target.server, darkMaps())
      const players = await Promise.all(['hero-0', 'hero-1', 'hero-2'].map((id) => join(target.server, dm, id)))
      for (let round = 0; round < 3; round += 1) await whateverHappens(players.map((seat) => read(target.server, seat)))
    },
  },
  {
    name: 'ten years that pass at four hundred ships',
    async run(target) {
      const dm = await host(target.server, fullHarbour())
      const plan = () => send(target.server, dm, [{ kind: 'downtime-plan', name: 'Rest', days: 3650 }])
      await whateverHappens([plan(), plan(), plan()])
      // Each says first that it is about another room.
      const asked = Array.from({ length: 40 }, (_, at) => ({ other: { code: `ROOM${at}` }, ...dm }))
      await whateverHappens(asked.map((seat) => read(target.server, seat)))
    },
  },
  {
    name: 'a hundred corrections in ended evenings of many megabytes',
    async run(target) {
      const { server } = target
      const line = (id: string) => ({
        id,
        purseId: 'ana',
        shopId: null,
        summary: `(void:${'(void:'.repeat(80)}`,
        copper: 1,
        at: 1,
      })
      const table = campaign({ ledger: Array.from({ length: 5000 }, (_, index) => line(`line-${index}`)) })
      const dm = await host(target.server, table)
      for (let evening = 0; evening < 3; evening += 1) {
        await server.call('closeCloudRoom', { ...dm, keepOnline: true })
        await server.call('setCloudRoomMode', { ...dm, live: true })
        await send(server, dm, [{ kind: 'message', to: 'party', purseId: 'ana', text: 'On we go.' }])
      }
      const command = (index: number) => ({
        kind: 'ledger-void',
        target: { kind: 'ledger', id: `line-${index}` },
        before: randomUUID(),
        reason: 'x',
      })
      const batch = () =>
        send(
          server,
          dm,
          Array.from({ length: 100 }, (_, index) => command(index)),
        )
      await whateverHappens(Array.from({ length: 10 }, batch))
    },
  },
  {
    name: 'a hundred actions among eighteen thousand unidentified things',
    async run(target) {
      const holdings = Array.from({ length: 18_000 }, (_, index) =>
        holding({ id: `thing-${index}`, name: `T${index}`, unidentified: { name: '?' } }),
      )
      const dm = await host(target.server, campaign({ holdings }))
      const act = () => send(target.server, dm, [{ kind: 'message', to: 'party', purseId: 'ana', text: 'Hm.' }])
      await whateverHappens(Array.from({ length: 100 }, act))
    },
  },
]
