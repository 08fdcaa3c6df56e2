/*
 * Checks what buildPlayerDisplayFrame lets through to the table's shared screen, and whose dice
 * mayShowRollOnDisplay allows there. Each test of a frame builds a small campaign, at times a
 * fight, and display settings, then looks at the frame or searches its JSON for words that must
 * not be there. The helpers plant such words: a combatant's own name holds "Secret", its
 * conditions "Curse", while its figure on the map has a harmless label. One test also compares the
 * screen with what players get on their devices through playerView.
 */
import { describe, expect, test } from 'vitest'
import { createDraft, finishDraft } from '../../base/draft.ts'
import type { CampaignTable, TableDraft } from '../../records/campaign-table.ts'
import { blankCharacterSheet } from '../../records/characters/blank-sheet.ts'
import type { Combatant } from '../../records/encounters/combatant.ts'
import { newCustomEnemy } from '../../records/encounters/combatant.ts'
import { newLootRow } from '../../records/encounters/encounter-loot.ts'
import { newEncounter } from '../../records/encounters/encounter.ts'
import { mapGridSchema } from '../../records/world/map-grid.ts'
import { mapRecordSchema } from '../../records/world/map-record.ts'
import { defaultPlayerDisplaySettings, playerDisplayFrameSchema } from '../../records/world/player-display.ts'
import { emptyWorld } from '../../records/world/world-state.ts'
import { campaign, combatOn, mapRecord, player, position, purse } from '../../testing/campaign.ts'
import { Chance } from '../../testing/random/chance.ts'
import { randomCampaign } from '../../testing/random/random-campaign.ts'
import type { Truth } from '../../testing/secrets/secret.ts'
import { secrets } from '../../testing/secrets/secrets.ts'
import { playerView } from '../player-view.ts'
import { buildPlayerDisplayFrame, mayShowRollOnDisplay, type ShownEncounter } from './player-display.ts'

/**
 * Settings for a screen that is not blanked. Tests spread these and add a map or a fight; without
 * `paused: false` a search for forbidden words could pass merely because nothing is shown.
 */
const open = { ...defaultPlayerDisplaySettings, paused: false, grid: true }

/**
 * The code 'device' has to match the last argument of buildPlayerDisplayFrame, or the frame has no
 * encounter, as the 'ROOM1' case below shows. The award stays null here, so a test of loot must
 * add its own.
 */
function encounter(fields: Partial<ShownEncounter['body']>, status: ShownEncounter['status'] = 'active') {
  return { id: 'ambush', code: 'device', status, body: { ...newEncounter(), ...fields }, award: null } as ShownEncounter
}

/**
 * Name and conditions are bait for the text searches below, and 7 is the number expected wherever
 * hit points are shown. Changing any of them means changing those expectations too.
 */
const combatant = (id: string, fields: Partial<Combatant> = {}): Combatant => ({
  ...newCustomEnemy(id),
  name: `Secret ${id}`,
  conditions: `Curse of ${id}`,
  hp: 7,
  ...fields,
})

test('two campaigns that differ in secrets look the same on the table’s screen', () => {
  // Runs once for each truth, so the comparison relies on randomCampaign() giving the same
  // campaign at both calls. Only what the secrets write into the draft may then differ.
  const withTruth = (truth: Truth): CampaignTable => {
    const draft = createDraft(randomCampaign()) as TableDraft
    for (const secret of secrets) secret(draft, truth)
    return finishDraft(draft) as CampaignTable
  }
  const [one, other] = [
    withTruth({ text: 'The first truth', copper: 111, extra: false }),
    withTruth({ text: 'Another secret', copper: 99_999, extra: true }),
  ]
  const maps = one.journal.world?.maps ?? []
  const frames = maps.map(({ id }) => buildPlayerDisplayFrame(one, undefined, { ...open, mapId: id }, 'device'))
  // Keeps the comparison from being empty: at least two maps must really appear on the screen,
  // since frames without a map could be equal for no good reason.
  expect(frames.filter(({ map }) => map).length).toBeGreaterThan(1)
  // The map ids come from the first campaign and are used for both, so each pair of frames differs
  // in nothing but the campaign it was built from.
  for (const [index, frame] of frames.entries()) {
    const settings = { ...open, mapId: maps[index]?.id ?? '' }
    expect(buildPlayerDisplayFrame(other, undefined, settings, 'device')).toEqual(frame)
  }
})

describe('a fight', () => {
  const grid = mapGridSchema.parse({ columns: 9, rows: 9 })
  const base = { row: 1, visibility: 'party' as const }
  const creature = (id: string, column: number) => ({
    ...base,
    id: `token-${id}`,
    label: `Figure ${id}`,
    kind: 'creature' as const,
    encounterId: 'ambush',
    combatantId: id,
    column,
  })

  // Draws 60 random fights and settings and derives each expectation from what was drawn. All
  // rounds share one Chance, so an added or moved draw changes the cases that come after it.
  test('shows only who was revealed, by the name of their figure, and of them only what was chosen', () => {
    const chance = new Chance(7)
    for (let round = 0; round < 60; round += 1) {
      const ids = Array.from({ length: 1 + chance.below(8) }, (_, index) => `c${index}x`)
      // May be empty, which is why several expectations below weigh revealed.length.
      const revealed = chance.some(ids, ids.length)
      const [showHp, showConditions] = [chance.below(2) === 1, chance.below(2) === 1]
      const style = { size: 1, labels: chance.pick(['always', 'selected', 'never'] as const) }
      const visibility = chance.pick(['party', 'dm'] as const)
      // All figures of a round share one visibility. With 'dm' none of them may stand on the
      // screen's map, even those whose combatants are revealed.
      const tokens = ids.map((id, column) => ({ ...creature(id, column), style, visibility }))
      const field = { id: 'field', name: 'Field', image: '/art/field.webp', locationId: null, visible: true }
      const map = mapRecordSchema.parse({ ...field, anchors: [], markers: [], grid, tokens })
      const table = campaign({ journal: { world: { maps: [map] } } } as never)
      const fight = encounter({ combatants: ids.map((id) => combatant(id)), activeId: chance.pick(ids) ?? '' })
      const settings = {
        ...open,
        mapId: 'field',
        encounterId: 'ambush',
        combatantIds: revealed,
        showHp,
        showConditions,
      }
      const frame = buildPlayerDisplayFrame(table, fight, settings, 'device')
      // The frame must come out of its own schema unchanged: nothing stripped, nothing filled in.
      expect(playerDisplayFrameSchema.parse(frame)).toEqual(frame)
      const text = JSON.stringify(frame)
      // This holds for figures with visibility 'dm' as well: the list of combatants takes the
      // label of a revealed one's figure although the map leaves that figure out.
      for (const id of ids) expect(text.includes(`"name":"Figure ${id}"`)).toBe(revealed.includes(id))
      expect(text).not.toContain('Secret')
      expect(frame.map?.tokens).toHaveLength(visibility === 'party' ? revealed.length : 0)
      // Both 'selected' and 'never' must mark a figure as unnamed; only 'always' leaves the mark
      // off. A missing mark counts as false.
      expect(frame.map?.tokens.every(({ unnamed = false }) => unnamed === (style.labels !== 'always'))).toBe(true)
      expect(text.includes('Curse')).toBe(showConditions && revealed.length > 0)
      // Also fails if there is no encounter, because undefined is not true. An active fight
      // therefore keeps its place in the frame even when nobody is revealed.
      expect(
        frame.encounter?.combatants.every(({ hp, maxHp }) => (showHp ? hp === 7 : hp === null && maxHp === null)),
      ).toBe(true)
      // The same fight with everybody at 0 hit points: every figure shown must then be marked as
      // fallen, and at 7 none. This is expected whether or not showHp is on.
      const dead = fight.body.combatants.map((one) => ({ ...one, hp: 0 }))
      const lost = buildPlayerDisplayFrame(
        table,
        { ...fight, body: { ...fight.body, combatants: dead } },
        settings,
        'device',
      )
      expect([frame, lost].map(({ map: shown }) => shown?.tokens.filter(({ fallen }) => fallen).length)).toEqual([
        0,
        frame.map?.tokens.length,
      ])
      const planned = buildPlayerDisplayFrame(table, { ...fight, status: 'draft' }, settings, 'device')
      // Unlike an active fight, a draft is told only once somebody in it is revealed.
      expect(planned.encounter === null).toBe(revealed.length === 0)
      // Once it is over, it is nobody's turn.
      const [now, over] = [fight, { ...fight, status: 'review' as const }].map((each) =>
        JSON.stringify(buildPlayerDisplayFrame(table, each, settings, 'device')).includes('"active":true'),
      )
      // If the one whose turn it is wasn't revealed, nobody may be marked active, or the screen
      // would tell that somebody unseen is acting.
      expect([now, over]).toEqual([revealed.includes(fight.body.activeId), false])
      // Another campaign's fight tells nothing, neither does a blanked screen.
      expect(buildPlayerDisplayFrame(table, fight, settings, 'ROOM1').encounter).toBeNull()
      expect(
        JSON.stringify(buildPlayerDisplayFrame(table, fight, { ...settings, paused: true }, 'device')),
      ).not.toMatch(/Secret|Field/)
    }
  })

  test('leaves the next scene its place once it is over', () => {
    const combatantIds = ['orc']
    const maps = ['field', 'town'].map((id) => mapRecord(id))
    const table = campaign({ journal: { world: { ...emptyWorld(), maps, combat: combatOn('field', 'ambush') } } })
    const fight = encounter({ combatants: [combatant('orc')] })
    // Tells whether the fight, which the table's combat places on 'field', is in the frame for the
    // given map and status.
    const isTold = (mapId: string, status: ShownEncounter['status'], seen = table) => {
      const settings = { ...open, mapId, encounterId: 'ambush', combatantIds }
      return buildPlayerDisplayFrame(seen, { ...fight, status }, settings, 'device').encounter !== null
    }
    // A running fight is told even while the screen shows 'town'. One in review is told on its own
    // map, or when no map is chosen.
    expect([isTold('town', 'active'), isTold('field', 'review'), isTold('', 'review')]).toEqual([true, true, true])
    const explored = campaign({ journal: { world: { ...emptyWorld(), maps } } })
    // In review it no longer covers 'town'. Without combat in the world, an awarded fight isn't
    // told on 'field' either.
    expect([isTold('town', 'review'), isTold('field', 'awarded', explored)]).toEqual([false, false])
  })

  test('tells of its loot by the names that players know, however long they are', () => {
    // The repeated name comes to 155 characters, so the schema check below proves that a long name
    // still gives a valid frame. "Doom" stands only in the real name, which must not appear.
    const loot = [
      { ...newLootRow('a'), name: 'Blade of Doom', unidentified: { name: 'An old blade '.repeat(12).trim() } },
      { ...newLootRow('b'), name: 'Rope', quantity: 2 },
    ]
    const award = { receiptId: 'r1', at: 5 }
    const given = { ...encounter({ loot }, 'awarded'), award }
    const settings = { ...open, encounterId: 'ambush', showLoot: true }
    const frame = buildPlayerDisplayFrame(campaign({}), given, settings, 'device')
    expect(playerDisplayFrameSchema.safeParse(frame).error).toBeUndefined()
    expect(frame.loot?.items.map(({ quantity }) => quantity)).toEqual([1, 2])
    expect(JSON.stringify(frame)).not.toContain('Doom')
    // With the same loot and showLoot on, a fight that is active and has no award must show no
    // loot.
    expect(buildPlayerDisplayFrame(campaign({}), encounter({ loot }), settings, 'device').loot).toBeNull()
  })
})

test('figures are as wide there as on the map', () => {
  const token = { label: 'Figure', kind: 'other', column: 4, row: 4, visibility: 'party' }
  const sizes = [{}, { sizeClass: 'tiny' }, { sizeClass: 'huge', anchor: 'corner' }]
  const tokens = sizes.map((size, index) => ({ ...token, ...size, id: `token-${index}` }))
  const field = { id: 'field', name: 'Field', image: '/art/field.webp', locationId: null, visible: true }
  const map = mapRecordSchema.parse({ ...field, anchors: [], markers: [], grid: { columns: 9, rows: 9 }, tokens })
  const table = campaign({ journal: { world: { maps: [map] } } as never })
  const frame = buildPlayerDisplayFrame(table, undefined, { ...open, mapId: 'field' }, 'device')
  // In the order of `sizes`: a figure without a size class has no `squares` at all, a tiny one
  // takes half a square and a huge one three.
  expect(frame.map?.tokens.map(({ squares }) => squares)).toEqual([undefined, 0.5, 3])
})

test('characters have their face there, unless only a sheet has it that players may not open', () => {
  const sheet = { ...blankCharacterSheet(), portrait: '/art/somebody.webp' }
  const token = { kind: 'character', row: 1, column: 1, visibility: 'party', label: 'Somebody' } as const
  const tokens = ['open', 'closed'].map((id) => ({ ...token, id: `token-${id}`, entityId: id }))
  const field = { id: 'field', name: 'Field', image: '/art/field.webp', locationId: null, visible: true }
  const map = mapRecordSchema.parse({ ...field, anchors: [], markers: [], grid: { columns: 9, rows: 9 }, tokens })
  // Both characters carry the same sheet with the same portrait, and only sheetVisible in their
  // positions differs, so that alone must decide about the face.
  const table = campaign({
    purses: ['open', 'closed'].map((id) => purse({ id, control: 'npc', sheet })),
    journal: {
      world: {
        maps: [map],
        characterPositions: ['open', 'closed'].map((id) => position({ purseId: id, sheetVisible: id === 'open' })),
      },
    } as never,
  })
  const frame = buildPlayerDisplayFrame(table, undefined, { ...open, mapId: 'field' }, 'device')
  expect(frame.map?.tokens.map(({ face }) => face)).toEqual(['/art/somebody.webp', ''])
})

test('who goes by another name on a map is nobody that players know, on their devices as on the table’s screen', () => {
  const token = { id: 'figure', kind: 'character', entityId: 'baron', row: 1, column: 1, visibility: 'party' } as const
  const field = { id: 'field', name: 'Field', image: '/art/field.webp', locationId: null, visible: true }
  // Returns what gives the baron away: the entity id that another player's copy of the figure has,
  // and the face on the screen. Either both are known or neither is.
  const shownAs = (label: string, control: 'npc' | 'player') => {
    const tokens = [{ ...token, label }]
    const map = mapRecordSchema.parse({ ...field, anchors: [], markers: [], grid: { columns: 9, rows: 9 }, tokens })
    const baron = purse({ id: 'baron', name: 'Baron Velk', control, nonParty: true, portrait: '/art/baron.webp' })
    const table = campaign({ purses: [purse(), baron], journal: { world: { maps: [map] } } as never })
    const [own, others] = ['baron', 'ana'].map(
      (id) => playerView(table, player(id)).journal.world?.maps[0]?.tokens?.[0],
    )
    // The baron's own player keeps the link to the character under any label; only others may lose
    // it.
    expect(own?.entityId).toBe('baron')
    const { map: shown } = buildPlayerDisplayFrame(table, undefined, { ...open, mapId: 'field' }, 'device')
    return [others?.entityId, shown?.tokens[0]?.face]
  }
  const known = ['baron', '/art/baron.webp']
  expect(shownAs('Old beggar', 'npc')).toEqual([undefined, undefined])
  // "Velk" is a part of "Baron Velk" and still counts as the name. A character that a player
  // controls stays known even as "Old beggar".
  expect([shownAs('Baron Velk', 'npc'), shownAs('Velk', 'npc'), shownAs('Old beggar', 'player')]).toEqual([
    known,
    known,
    known,
  ])
})

test('the screen throws the dice of those whom everybody knows', () => {
  // A position in the party and in plain sight. Each entry below spreads it and changes what
  // should keep that character's dice off the screen.
  const place = { inParty: true, locationId: null, visible: true, sheetVisible: true }
  const downtime = {
    id: 'd',
    name: 'Study',
    startedMinute: 0,
    finishMinute: 9,
    returnInParty: true,
    returnLocationId: null,
  }
  // 'ana' is the one character without a position entry, and must be shown all the same. The
  // 'fund' has none either, but is ruled out as a purse of kind 'party'.
  const table = campaign({
    purses: [
      purse({ id: 'ana', profileId: 'p-ana' }),
      purse({ id: 'away' }),
      purse({ id: 'hidden' }),
      purse({ id: 'studying' }),
      purse({ id: 'scout' }),
      purse({ id: 'guide', control: 'npc' }),
      purse({ id: 'fund', kind: 'party' }),
    ],
    journal: {
      world: {
        characterPositions: [
          { ...place, purseId: 'away', inParty: false },
          { ...place, purseId: 'hidden', visible: false },
          { ...place, purseId: 'studying', downtime },
          { ...place, purseId: 'scout', groupId: 'scouts' },
          { ...place, purseId: 'guide', sheetVisible: false },
        ],
        groups: [
          {
            id: 'scouts',
            name: 'Scouts',
            colour: 'blue',
            status: 'active',
            locationId: null,
            hidden: true,
            createdAt: 1,
          },
        ],
      },
    } as never,
  })
  const shown = ['ana', 'p-ana', 'away', 'hidden', 'studying', 'scout', 'guide', 'fund', '', 'gone'].filter((id) =>
    mayShowRollOnDisplay(table, id),
  )
  // 'ana' is found by purse id and by profile id alike. An id that belongs to nobody, such as
  // 'gone', is refused instead of throwing. A new reason to refuse needs its own purse above and
  // its id in this list.
  expect(shown).toEqual(['ana', 'p-ana'])
})
