import { expect, test } from 'vitest'
import { type Coins, coinsToCopper } from '../base/money/coins.ts'
import { attempt } from '../base/refusal.ts'
import type { Actor } from '../records/actor.ts'
import type { CampaignTable } from '../records/campaign-table.ts'
import type { Purse } from '../records/characters/purse.ts'
import type { Journal } from '../records/journal/journal.ts'
import type { EstateStaff } from '../records/estates/estate-staff.ts'
import { playerShareBytes } from '../rules/journal/player-share.ts'
import { dm, player } from '../testing/campaign.ts'
import { Chance } from '../testing/random/chance.ts'
import { Forger } from '../testing/random/forger.ts'
import { randomCampaign } from '../testing/random/random-campaign.ts'
import { randomCommands } from '../testing/random/random-commands.ts'
import { greta, staffedMill } from '../testing/staffed-mill.ts'
import { unchecked } from '../testing/unchecked.ts'
import { applyCommand } from './apply-command.ts'
import { vocabulary } from './vocabulary.ts'

type Fields = Readonly<Record<string, unknown>>
interface Sent {
  id: string
  kind: string
}

/** Only the DM's own commands write there. */
const ofDm = [
  'referenceAccess',
  'resourceLibrary',
  'nextSeason',
  'pastSeasons',
  'market',
  'downtimePrompt',
  'blackMarketMarkup',
  'marketEvents',
  'marketAdjustments',
  'factionAdjustments',
  'settlements',
  'shopLists',
  'quests',
  'reports',
  'editReports',
  'sessions',
] as const satisfies readonly (keyof Journal)[]

/** All that a player may change of the own character; the rest says what they may do. */
const ofPlayer: readonly (keyof Purse)[] = ['coins', 'sheet', 'sheetRevision', 'portrait', 'name', 'fought']

/** What is done to others' things with their word, or is everybody's: by the command, and where it stands. */
const agreed: Partial<Record<string, RegExp>> = {
  'estate-storage': /^holdings/,
  give: /^holdings\+/,
  'npc-barter-decide': /^(?:purses|holdings)/,
  'npc-barter-offer': /^(?:purses|holdings)/,
  // The coach that takes nobody now.
  'service-cancel': /^journal\.world\.journeys\./,
  // The work on it rests.
  'ship-berth': /^journal\.propertyOperations\.jobs/,
  'ship-name': /\.name$/,
  'trade-buy': /^purses/,
  'trade-decision': /^(?:purses|holdings)/,
  // Whoever is offered something asks for something else.
  'trade-offer': /^journal\.world\.trades\.(?:left|right)/,
  'trade-sell': /^purses/,
  // Whoever leaves a group may end it, with its journey and its votes.
  'zone-request': /^journal\.world\./,
  'zone-vote': /^journal\.world\./,
}

/** Like goods become one lot before some of them are taken: whoever was offered them is offered that. */
const gathered = /^journal\.world\.trades\.(?:left|right)\.items/

/** Whose a record is, as far as it says so. */
const ownerFields = ['purseId', 'characterId', 'senderId', 'trainerId', 'payerId', 'controllerPurseId', 'requestedBy']

const isFields = (value: unknown): value is Fields => typeof value === 'object' && value !== null
const ownerOf = (place: string, record: Fields) => {
  const owner = place === 'purses' ? record.id : ownerFields.map((name) => record[name]).find(Boolean)
  return typeof owner === 'string' ? owner : undefined
}
/** What has no id is another one once it changed. */
const byKey = (list: unknown) =>
  new Map(
    (Array.isArray(list) ? list : []).map((each: unknown) => [
      isFields(each) ? (each.id ?? JSON.stringify(each)) : each,
      each,
    ]),
  )

/** Where something of others is no more what it was, or was made in their name. Nobody minds more coins. */
function harmed(before: unknown, after: unknown, isOwn: (id: string) => boolean, place = '', owner = ''): string[] {
  if (before === after) return []
  if (Array.isArray(before)) {
    const [was, now] = [byKey(before), byKey(after)]
    const isForged = (each: unknown) => isFields(each) && !isOwn(ownerOf(place, each) ?? '')
    return [
      ...[...was].flatMap(([key, each]) => harmed(each, now.get(key), isOwn, place, owner)),
      ...[...now].flatMap(([key, each]) => (!was.has(key) && isForged(each) ? `${place}+` : [])),
    ]
  }
  if (place === 'purses.coins' && coinsToCopper(after as Coins) >= coinsToCopper(before as Coins)) return []
  if (!isFields(before)) return isOwn(owner) ? [] : [place]
  const now = isFields(after) ? after : {}
  const next = ownerOf(place, before) ?? owner
  return Object.keys({ ...before, ...now }).flatMap((name) =>
    harmed(before[name], now[name], isOwn, place ? `${place}.${name}` : name, next),
  )
}

const size = (value: object) => JSON.stringify(value).length

/** Whatever a forged command comes to, it does nobody any harm. */
function expectFair(before: CampaignTable, after: CampaignTable, cheat: Actor, command: Sent): void {
  const [own] = cheat.purseIds
  // What names nobody is everybody's.
  const isOwn = (id: string) => id === '' || cheat.purseIds.includes(id) || id === cheat.id
  for (const section of ofDm) expect(after.journal[section], section).toBe(before.journal[section])
  expect([after.realm, after.handouts]).toEqual([before.realm, before.handouts])

  // What happened is only ever added to.
  for (const history of ['ledger', 'notes'] as const) {
    const kept = new Set<object>(after[history])
    expect(before[history].filter((line) => !kept.has(line))).toEqual([])
  }
  const lists = ({ ledger: _, notes: _notes, journal, ...table }: CampaignTable) => ({
    ...table,
    journal: { ...journal, events: [], news: [] },
  })
  const isAgreed = (place: string) =>
    agreed[command.kind]?.test(place) || (vocabulary.get(command.kind)?.takes && gathered.test(place))
  expect(harmed(lists(before), lists(after), isOwn).filter((place) => !isAgreed(place))).toEqual([])

  const rightsOf = ({ purses }: CampaignTable) =>
    Object.entries(purses.find(({ id }) => id === own) ?? {}).filter(
      ([name]) => !ofPlayer.includes(name as keyof Purse),
    )
  expect(rightsOf(after)).toEqual(rightsOf(before))

  // Who writes much fills their own share of the campaign, or the one place that they have for it.
  if (size(command) < longText || replaced.has(command.kind)) return
  const shareOf = (table: CampaignTable) => cheat.purseIds.reduce((sum, id) => sum + playerShareBytes(table, id), 0)
  expect(size(after) - size(before) - shareOf(after) + shareOf(before)).toBeLessThan(longText)
}

const longText = 4000
const replaced = new Set(['character', 'sheet', 'portrait', 'property-details'])

const tried = new Set<string>()

test.each([
  [1, player('ana')],
  [2, player('ana', 'fund')],
  [3, player('ana')],
  [4, player('ana', 'fund')],
  [5, player('ana')],
])('a player with a browser’s console harms nobody (seed %i)', (seed, cheat) => {
  const chance = new Chance(seed * 7919)
  const forger = new Forger(chance)
  const ben = { ...player('ben', 'fund'), id: 'ben-seat' }
  const playerSeats = [cheat, ben]
  const options = { source: 'server', random: () => 1 + chance.below(100), playerSeats } as const
  let table = randomCampaign()
  forger.learn(table)
  for (let round = 0; round < 8 * randomCommands.length; round += 1) {
    const maker = randomCommands[round % randomCommands.length]
    const apply = (actor: Actor, command: Sent) =>
      attempt(() => applyCommand(table, actor, unchecked(command), options))
    const make = (purses = table.purses) => attempt(() => ({ kind: '', ...maker?.({ ...table, purses }, chance) }))
    const own = table.purses.filter(({ id }) => cheat.purseIds.includes(id) || !chance.below(4))
    const sound = make(own)
    if (typeof sound !== 'string' && vocabulary.get(sound.kind)?.forPlayers) {
      forger.learn(sound)
      for (let turn = 0; turn < 12; turn += 1) {
        const command = { ...(turn ? forger.altered(sound) : sound), id: `forged${round}x${turn}` }
        const after = apply(cheat, command)
        // Nothing that is refused as it is meant gets better by it.
        if (typeof after === 'string') {
          if (turn) continue
          break
        }
        tried.add(sound.kind)
        try {
          expectFair(table, after, cheat, command)
        } catch (error) {
          if (error instanceof Error) error.message += `\n\n${JSON.stringify(command)}`
          throw error
        }
      }
    }
    const usual = make()
    const after =
      typeof usual === 'string' ? usual : apply(chance.pick([dm, dm, ben, cheat]), { ...usual, id: `r${round}` })
    if (typeof after !== 'string') table = after
  }
})

test('most of what players may do was forged, or these runs would prove little', () => {
  const forPlayers = Array.from(vocabulary.values()).filter((command) => command.forPlayers)
  expect(tried.size).toBeGreaterThan(forPlayers.length * 0.6)
})

test('however often a player asks, so much waits for the DM, who goes on hiring', () => {
  const hire = (table: CampaignTable, actor: Actor, name: string, status: EstateStaff['status']) => {
    const staff = { ...greta, id: name, name, status }
    return applyCommand(table, actor, { id: name, kind: 'estate-staff', before: null, staff }, { source: 'server' })
  }
  let table = staffedMill()
  for (let count = 0; count < 50; count += 1) table = hire(table, player('ana'), `hand${count}`, 'proposed')
  expect(() => hire(table, player('ana'), 'another', 'proposed')).toThrow('already wait for the DM')
  expect(hire(table, dm, 'cook', 'active').journal.propertyOperations?.staff).toHaveLength(52)
})
