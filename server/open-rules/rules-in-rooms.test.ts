/*
 * Tests rule searches through a whole server: openly, from a seat in a room, and from a device
 * that has to choose between the two. One rules service and one server serve all the tests, so
 * what the server keeps carries over from test to test, and only the record of requests is emptied
 * in between. The room tests change the state step by step, so the order of their lines matters.
 */
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { readServer } from '#contract/call-server.ts'
import type { Open5eQuery } from '#contract/open-rules/open5e-search.ts'
import { newEncounter } from '#model/records/encounters/encounter.ts'
import type { ReferencePolicy } from '#model/records/library/reference-policy.ts'
import { campaign } from '#model/testing/campaign.ts'
import { openWindow } from '#rooms/testing/open-window.ts'
import { shareCampaign } from '#rooms/testing/share-campaign.ts'
import { host, join, signUp } from '../testing/play.ts'
import { type RulesService, startRulesService } from '../testing/rules-service.ts'
import { startTestServer, type TestServer } from '../testing/test-server.ts'

let service: RulesService
let server: TestServer

beforeAll(async () => {
  // The service has to run first, because its origin goes into the server's settings.
  service = await startRulesService()
  server = await startTestServer('sqlite', { VITE_OPEN_RULES_ORIGIN: service.origin })
})
afterAll(async () => {
  await server.close()
  service.close()
})
// Emptied in place, so that each test sees only the requests made since it began.
beforeEach(() => void (service.asked.length = 0))

const spells: Open5eQuery = { kind: 'spells', edition: 'srd-2014', query: 'invis', page: 1 }

/**
 * Takes any object, so that tests can also send queries that the type forbids. The request never
 * touches the network, so the socket with its remote address is handed over by hand.
 */
const search = (query: object) =>
  readServer('searchOpen5e', query as Open5eQuery, async (path) =>
    server.app.request(path as string, {}, { incoming: { socket: { remoteAddress: '192.0.2.1' } } }),
  )

test('entries come with their facts and their credit, a page at a time', async () => {
  const credit = (srd: string) =>
    expect.stringMatching(`^${srd} by Wizards of the Coast LLC · CC BY 4.0 · via Open5e · `)
  // "invis" is enough to find the whole word. The facts have no line for components or classes,
  // since empty facts are dropped.
  expect(await search(spells)).toEqual({
    count: 1,
    more: false,
    entries: [
      {
        edition: 'srd-2014',
        kind: 'spells',
        key: 'srd_invisibility',
        name: 'Invisibility',
        source: 'SRD 5.1',
        copper: null,
        facts: [
          'Spell level: 2',
          'School: Illusion',
          'Casting time: Action',
          'Range: Touch',
          'Duration: Concentration, 1 hour',
        ],
        description: 'A creature that you touch can’t be seen until it attacks or casts a spell.',
        url: `${service.origin}/v2/spells/srd_invisibility/`,
        attribution: credit('SRD 5.1'),
      },
    ],
  })
  // Blanks around the query and its capitals make no difference to what is found.
  const {
    entries: [wolf],
  } = await search({ ...spells, kind: 'creatures', edition: 'srd-2024', query: ' WOLF ' })
  expect(wolf).toMatchObject({
    facts: [
      'Type: Beast',
      'Size: Medium',
      'Armor class: 13',
      'Hit points: 11',
      'Challenge rating: 1/4',
      'XP: 50',
      'Found in: Forest, Hills',
    ],
    description: 'Keen: It smells.\n\nBite: It bites.',
    attribution: credit('SRD 5.2'),
  })
  const {
    entries: [potion],
  } = await search({ ...spells, kind: 'magicitems', query: 'potion' })
  expect(potion).toMatchObject({ category: 'apothecary', copper: null, facts: ['Type: Potion', 'Rarity: Common'] })
  // 131 spells at 20 a page fill six pages and leave 11 for the seventh. A page past the end is
  // empty and no error, and still tells the full count.
  const pages = await Promise.all([1, 7, 8].map((page) => search({ ...spells, query: '', page })))
  expect(pages.map(({ count, more, entries }) => [count, more, entries.length])).toEqual([
    [131, true, 20],
    [131, false, 11],
    [131, false, 0],
  ])
})

// Each row spoils one field of a good query, and the error has to name that field in quotes. The
// last query has 101 characters.
test.each([{ kind: 'feats' }, { edition: 'srd-2034' }, { page: 0 }, { page: 1.5 }, { query: 'x'.repeat(101) }])(
  'a search for %j is refused before anything is looked up',
  async (part) => {
    await expect(search({ ...spells, ...part })).rejects.toThrow(`"${Object.keys(part)[0]}"`)
    expect(service.asked).toEqual([])
  },
)

test('a room lets its players look up what the DM allows, and not in a fight', async () => {
  // Only spells are allowed, so a search for conditions tests the list of sections and a search
  // for spells tests the rule about encounters.
  const policy: ReferencePolicy = { enabled: true, sections: ['spells'], allowDuringEncounters: false }
  const token = await signUp(server)
  const dm = await host(server, campaign({ journal: { referenceAccess: policy } }), { token })
  const player = await join(server, dm, 'ana')
  const count = async (campaign: { code: string; token: string }, kind: Open5eQuery['kind'] = 'spells') =>
    (await server.call('searchScopedOpen5e', { ...spells, query: '', kind, campaign })).count

  // The DM's token with its last character replaced: the room's code is right, but the token
  // belongs to no seat.
  await expect(count({ ...player, token: dm.token.replace(/.$/, '-') })).rejects.toThrow('not seated at that table')
  await expect(count(player, 'conditions')).rejects.toThrow('This reference index is disabled by your DM.')
  expect(service.asked).toEqual([])
  // The DM is not bound by the sections and gets the one condition that the player was refused.
  expect([await count(player), await count(dm, 'conditions')]).toEqual([131, 1])

  const { answer } = await server.ask('encounters/create', {
    token,
    body: { code: dm.code, encounter: newEncounter() },
  })
  // Creating the encounter is not enough to pause lookups; it has to be started, here from its
  // first revision, 0.
  await server.ask('encounters/start', { token, body: { id: answer.id, revision: 0 } })
  await expect(count(player)).rejects.toThrow('Reference lookup is paused while an encounter is active.')
  // The pause holds for players alone: the DM still finds all 131 spells during the fight.
  expect(await count(dm)).toBe(131)
})

test('a device asks its room wherever it plays in one, and else the server', async () => {
  await search(spells)
  const asked: string[] = []
  const window = await openWindow(server.app, await signUp(server))
  // Notes which search operation the device chooses, and reports the line as up each time.
  window.line = (operation) => {
    if (operation.startsWith('search')) asked.push(operation)
    return 'up'
  }
  const searchThere = () =>
    window.run(async () => {
      // Imported within the run and not at the top, so that the module is asked for inside the
      // window.
      const { searchCampaignOpen5e } = await import('#ledger/search-campaign-open5e.ts')
      return (await searchCampaignOpen5e(spells)).count
    })
  const alone = await searchThere()
  await shareCampaign(window, campaign())
  // The same query finds one spell both times. Only the way differs: before the campaign is shared
  // the device asks the server, and afterwards its room.
  expect([alone, await searchThere(), asked]).toEqual([1, 1, ['searchOpen5e', 'searchScopedOpen5e']])
})
