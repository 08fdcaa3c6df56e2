/*
 * Checks, for one role and situation after another, exactly which entries actionsAt offers and
 * which of them are idle. From each case, offered builds just as much of a scene as the menu
 * needs, asks actionsAt, and turns menu and wheel into plain ids, with a leading dash for an idle
 * entry. The menu must then match the expected list in full and in order, while the wheel only has
 * to be drawn from that menu and stay small.
 */
import { expect, test } from 'vitest'
import type { MapToken } from '#model/records/world/map-token.ts'
import { defaultFormation } from '#model/rules/maps/formation.ts'
import { campaign, mapRecord, purse } from '#model/testing/campaign.ts'
import { defaultSeat } from '#storage/device/seat.ts'
import { entriesOf, isIdle, wheelEntries } from './action-menu.ts'
import type { ActionScene } from './action-scene.ts'
import { actionsAt } from './map-actions.ts'

const token = (id: string, fields: object = {}) => ({
  id,
  label: id,
  kind: 'other',
  column: 1,
  row: 1,
  visibility: 'party',
  ...fields,
})
const map = (id: string, fields: object = {}) => mapRecord(id, fields)
const grid = { columns: 9, rows: 9 }
const ana = token('ana', { kind: 'character', entityId: 'ana' })
/**
 * Hidden from players, so alone it is offered 'show'; together with ana, whom players see, the
 * expected entry is 'hide'.
 */
const wolf = token('wolf', { kind: 'creature', combatantId: 'w', encounterId: 'e', visibility: 'dm', column: 3 })
const lone = map('lone')
const field = map('field', { grid, tokens: [ana, wolf, token('rock', { column: 5, locked: true })] })
/**
 * Takes the grid and tokens from field, so the fog is what makes its menu differ: 'reveal' loses
 * its dash.
 */
const cave = map('cave', { ...field, tabletop: { fog: { enabled: true } } })
/**
 * Names field as its parent, but counts as a destination only in cases that pass both maps in
 * among. There 'move-party' and 'send-to' lose their dash.
 */
const den = map('den', { grid, connected: { parentMapId: 'field', links: [], placements: [] } })

interface Case {
  on?: typeof field
  /**
   * Left out, the map itself is the only one, so there is nowhere to send tokens or move the
   * party.
   */
  among?: (typeof field)[]
  player?: boolean
  /**
   * Ids of the tokens at the spot; none means bare ground.
   */
  tokens?: string[]
  selected?: string[]
  /**
   * Only an explicit false takes the setup tools away.
   */
  hasSetup?: boolean
  ownPurseId?: string
  encounterId?: string
  isSilent?: boolean
}

/** What is offered there, with a mark before all that can't be done. */
function offered({ on = field, among = [on], player = false, tokens = [], selected = [], ...more }: Case) {
  const all: readonly MapToken[] = on.tokens ?? []
  // Holds what is read while the menu is built. No run is called here, so an empty tools.menu is
  // enough. The cast keeps the type checker from noticing gaps: an entry that reads more of the
  // scene while it is built needs that added here.
  const scene = {
    props: {
      map: on,
      maps: among,
      table: campaign({ purses: [purse()] }),
      setup: more.hasSetup === false ? undefined : {},
    },
    seat: player ? { ...defaultSeat, role: 'player', purseIds: ['ana'] } : { ...defaultSeat, role: 'dm' },
    tools: { selection: { ids: selected }, group: { formation: defaultFormation }, menu: {} },
    actions: { isSilent: more.isSilent === true },
    encounterId: more.encounterId,
    // Depends on the id alone. Without an encounterId, both initiative entries are still expected
    // to be idle, even for the wolf.
    isFighting: ({ id }: MapToken) => id === 'wolf',
    partyPlacement: { first: () => ({ tokens: [], mode: 'formation' }) },
    point: { x: 0.5, y: 0.5 },
    tokens: all.filter(({ id }) => tokens.includes(id)),
    markers: on.markers,
    party: { follow: true, placeTokens: true },
    ownPurseId: more.ownPurseId,
  } as unknown as ActionScene
  const menu = actionsAt(scene)
  const marked = (entry: Parameters<typeof isIdle>[0]) => `${isIdle(entry) ? '-' : ''}${entry.id}`
  return { menu: entriesOf(menu.groups).map(marked), wheel: wheelEntries(menu).map(marked), title: menu.title }
}

const placing = ['place-record', 'marker', 'entrance']
const fight = ['start-encounter', 'add-creatures', 'add-characters']
/**
 * 'reveal' is idle here because field and lone have no fog; the case on cave swaps the dash away.
 */
const table = ['ping', 'measure', 'share-view', '-reveal', 'light']
const noFight = ['-add-initiative', '-remove-combat']
const one = ['hide', 'lock', ...noFight, 'size', 'controllers', '-send-to', 'remove']

// Each row holds a name, the case and the ids in menu order. An entry added, renamed or moved in a
// menu has to change in each row that shows it.
test.each<[string, Case, string[]]>([
  [
    'the DM, on the ground',
    {},
    [...fight, 'place-party', '-place-selected', '-move-party', 'party-position', ...placing, ...table],
  ],
  [
    'the DM, where something is covered',
    { on: cave },
    [
      ...fight,
      'place-party',
      '-place-selected',
      '-move-party',
      'party-position',
      ...placing,
      ...table.map((id) => id.replace('-reveal', 'reveal')),
    ],
  ],
  [
    'the DM, with tokens selected and a map inside',
    { selected: ['rock'], among: [field, den] },
    [...fight, 'place-party', 'place-selected', 'move-party', 'party-position', ...placing, ...table],
  ],
  [
    'the DM, without squares or setup tools',
    { on: lone, hasSetup: false },
    [
      'start-encounter',
      ...[
        'add-creatures',
        'add-characters',
        'place-party',
        'place-selected',
        'move-party',
        'party-position',
        ...placing,
      ].map((id) => `-${id}`),
      ...table,
    ],
  ],
  [
    'the DM, on a marker',
    { on: { ...field, markers: [{ id: 'trap', label: 'Trap', description: '', visibility: 'dm', x: 0.5, y: 0.5 }] } },
    [
      'edit-marker',
      'turn-marker',
      'remove-marker',
      ...fight,
      'place-party',
      '-place-selected',
      '-move-party',
      'party-position',
      ...placing,
      ...table,
    ],
  ],
  ['the DM, on a character', { tokens: ['ana'] }, ['open-sheet', 'move-to', ...one]],
  [
    'the DM, on a hidden creature',
    { tokens: ['wolf'], among: [field, den] },
    ['open-tracker', 'move-to', 'show', 'lock', ...noFight, 'size', 'controllers', 'send-to', 'remove'],
  ],
  [
    'the DM, on what is locked',
    { tokens: ['rock'] },
    ['move-to', 'hide', 'unlock', ...noFight, 'size', 'controllers', '-send-to', 'remove'],
  ],
  [
    'the DM, on several of whom one fights',
    { tokens: ['ana', 'wolf'], encounterId: 'e' },
    ['move-to', 'hide', 'lock', 'add-initiative', 'remove-combat', 'size', '-send-to', 'remove'],
  ],
  [
    'the DM, on one who fights',
    { tokens: ['wolf'], encounterId: 'e' },
    [
      'open-tracker',
      'move-to',
      'show',
      'lock',
      '-add-initiative',
      'remove-combat',
      'size',
      'controllers',
      '-send-to',
      'remove',
    ],
  ],
  ['a player, on the ground', { player: true }, ['ping', 'measure', 'my-sheet']],
  ['a player without a token', { player: true, ownPurseId: 'ana' }, ['place-mine', 'ping', 'measure', 'my-sheet']],
  ['a player, while nobody plays', { player: true, isSilent: true }, ['measure', 'my-sheet']],
  ['a player, on the own token', { player: true, tokens: ['ana'] }, ['my-sheet', 'ping', 'centre']],
])('%s', (_, where, expected) => {
  const { menu, wheel } = offered(where)
  expect(menu).toEqual(expected)
  // Around the finger stands a part of the same, in the same state.
  expect(menu).toEqual(expect.arrayContaining(wheel))
  // The DM's wheel on the ground names seven entries, so it already stands at this limit.
  expect(wheel.length).toBeLessThanOrEqual(7)
})
