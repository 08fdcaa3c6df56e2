/*
 * Tests the token layer as the DM and a player see it, and the rules beneath it: reach, disc size,
 * names, initials, speeds and the phrase for who acts. The rendered tests go through open, which
 * puts the layer under a router and a camera, with one drag under way and one refused token. The
 * rest call their functions directly, with tokens that the schema has filled in from a few fields.
 */
import { createMemoryHistory, createRootRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { render, screen } from '@testing-library/react'
import { afterEach, expect, test } from 'vitest'
import { mapRecord } from '#model/testing/campaign.ts'
import { mapGridSchema } from '#model/records/world/map-grid.ts'
import { type MapToken, mapTokenSchema } from '#model/records/world/map-token.ts'
import { createStore } from '#platform/store.ts'
import { defaultSeat, setSeat } from '#storage/device/seat.ts'
import { createMapCamera } from '../camera/map-camera.ts'
import { StandingLayer } from '../camera/map-layers.tsx'
import type { Placement } from '../tools/placement.ts'
import type { TurnStatus } from '../tools/scene-tool.ts'
import type { TokenMove } from '../tools/token-moves.ts'
import type { SelectionBox } from '../tools/use-token-selection.ts'
import { speedInFeet } from '../turns/movement-chips.tsx'
import { reachOutline } from './reach.tsx'
import { TokenLayer } from './token-layer.tsx'
import { actingPhrase, discSize, nameParts, tellingWords, tokenInitial } from './token-look.ts'

// The seat outlasts a test, so a player's seat would otherwise leak into the next one.
afterEach(() => setSeat(defaultSeat))

/**
 * Without other fields this is a token in column 3, row 3, both counted from 0, that the party may
 * see.
 */
const token = (fields: object): MapToken =>
  mapTokenSchema.parse({ id: 'mira', label: 'Mira', kind: 'other', column: 3, row: 3, visibility: 'party', ...fields })
const mira = token({ kind: 'character', entityId: 'mira' })
/**
 * Stands in the square right below Mira, and shows its name only while selected, which open takes
 * care of.
 */
const guard = token({ id: 'guard', label: 'Guard', column: 3, row: 4, style: { labels: 'selected' } })
const spy = token({ id: 'spy', label: 'Spy', column: 8, visibility: 'dm' })

/**
 * Renders the layer with the guard selected and dragged from column 3 to 5, and with Mira refused.
 * Whether that refusal shows depends on the turn that is handed in.
 */
async function open(tokens: MapToken[], { grid = true, turn }: { grid?: boolean; turn?: TurnStatus } = {}) {
  const map = mapRecord('bridge', { name: 'Bridge', tokens, ...(grid && { grid: { columns: 10, rows: 10 } }) })
  // The drag also keeps the reach from being drawn, though a speed is given.
  const moves = createStore<readonly TokenMove[]>([{ tokenId: 'guard', before: guard, after: { column: 5, row: 4 } }])
  const placing = createStore<Placement | undefined>(undefined)
  const tools = {
    selection: { ids: ['guard'], box: createStore<SelectionBox | undefined>(undefined) },
    moving: { moves, refused: createStore<readonly TokenMove[]>([]), notTurn: 'mira' },
    group: { placing, plan: createStore(undefined) },
  }
  const camera = createMapCamera()
  const component = () => (
    <StandingLayer camera={camera}>
      <TokenLayer
        {...{ map, tokens, tools, turn, camera }}
        requests={[]}
        onPressRequest={() => {}}
        speedFeet={30}
        onActivate={() => {}}
      />
    </StandingLayer>
  )
  // The notice holds a TextLink, so the layer is rendered as the root route of a router kept in
  // memory.
  const router = createRouter({ routeTree: createRootRoute({ component }), history: createMemoryHistory() })
  await router.load()
  render(<RouterProvider router={router as never} />)
}

test('the DM sees what is hidden, and where a dragged token would stand', async () => {
  await open([mira, guard, spy])
  expect(screen.getAllByRole('button').map((button) => button.getAttribute('aria-label'))).toEqual([
    'Mira',
    'Guard',
    'Spy (DM only)',
  ])
  // The guard's label is limited to selected tokens, so this text also proves that the selection
  // counts.
  screen.getByText('Guard · Medium (moving)')
  // Squares are shown counted from 1: column 5, row 4 reads as col 6, row 5. Two squares of 5 feet
  // make the 10 feet.
  screen.getByText('Drop: col 6, row 5 · 10 ft')
  // The guard stands right below: her name gives way.
  const figure = screen.getByRole('button', { name: 'Mira', description: /^column \d, row \d$/ })
  expect(figure.className).toContain('is-named-above is-crowded')
})

/**
 * The acting label is written without an article; the expected sentence has "The guard", which
 * actingPhrase adds.
 */
const guardActs = { combat: true, acting: { tokenId: 'guard', label: 'guard' } }

// Without a turn there is no fight, so the refused token gets no notice and the expected text
// stays undefined. In the last row the seat is on turn, yet with the guard, so the notice names
// Mira.
test.each<[string, TurnStatus | undefined, string, string?]>([
  ['outside a fight', undefined, 'Mira (you)'],
  ['in a fight', { ...guardActs, myTurn: false }, 'You', 'Not your turn.'],
  ['while another one of theirs acts', { ...guardActs, myTurn: true }, 'You', 'Not Mira’s turn.'],
])('a player finds the own token %s', async (_, turn, name, refusal) => {
  setSeat({ ...defaultSeat, role: 'player', purseIds: ['mira'] })
  await open([mira, guard], { ...(turn && { turn }) })
  screen.getByText(name)
  screen.getByText('Release to move')
  expect(screen.queryByText(/You can move Mira on their turn/)?.textContent).toBe(
    refusal &&
      `${refusal} The guard is acting. You can move Mira on their turn. Pings, measuring and your sheet still work.`,
  )
})

test('without a grid there are no tokens', async () => {
  await open([mira, guard], { grid: false })
  expect(screen.queryAllByRole('button')).toEqual([])
})

// A box of 100 loses 9 of 100 on either side, which leaves 82. At 20 that would be 16.4, so the
// minimum of 28 holds; a tiny token at 10 would get 9 and is raised to 16.
test.each([
  ['of a square from near by', 100, {}, 82],
  ['of a square from far off', 20, {}, 28],
  ['of a tiny token from far off', 10, { sizeClass: 'tiny' }, 16],
])('the disc %s', (_, box, fields, disc) => {
  expect(discSize({ width: box, height: box + 5 }, token(fields))).toBeCloseTo(disc)
})

// With 10 feet a token has two steps. Alternating diagonals let the second one cost double, so the
// corner two squares away both ways is out of reach and the lowest row ends at 3 rather than 4;
// that token stands near the corner, so its outline is also cut at 0.
test.each([
  ['equal', 'M1 1H6V2H6V3H6V4H6V5H6V6H1V5H1V4H1V3H1V2H1V1z', { column: 3, row: 3 }, 10],
  ['orthogonal', 'M3 1H4V2H5V3H6V4H5V5H4V6H3V5H2V4H1V3H2V2H3V1z', { column: 3, row: 3 }, 10],
  ['alternating', 'M0 0H4V1H4V2H4V3H3V4H0V3H0V2H0V1H0V0z', { column: 1, row: 1 }, 10],
] as const)('reach with %s diagonals', (diagonal, outline, at, feet) => {
  const grid = mapGridSchema.parse({ columns: 10, rows: 10, diagonal })
  expect(reachOutline(grid, token(at), feet)).toBe(outline)
})

// The first speed in the text counts, a decimal comma is understood, and metres become feet. Text
// without a number gives undefined.
test.each([
  ['30 ft., fly 60 ft.', 30],
  ['9 m, im Flug 18 m', 30],
  ['7,5 mètres', 25],
  ['30', 30],
  ['slow', undefined],
])('the speed "%s"', (text, feet) => {
  expect(speedInFeet(text)).toBe(feet)
})

test.each([
  ['Goblin 2', 'The Goblin 2 is acting'],
  ['The Tallow King', 'The Tallow King is acting'],
  ['Bram’s wolf', 'Bram’s wolf is acting'],
  ['Osk the lich', 'Osk the lich is acting'],
])('whoever is called “%s” has one article at most', (label, phrase) => {
  expect(actingPhrase({ acting: { tokenId: 'foe', label } }, [token({ id: 'foe', label })])).toBe(phrase)
})

// "Wolf" begins three labels and "Goblin" two, so the word after it stands out. The bare "Wolf"
// has no further word and leaves the middle empty, while "Mira Vale" shares nothing and stays
// whole.
test('of names that begin alike, the word stands out that tells them apart', () => {
  const labels = ['Wolf 1', 'Wolf 2', 'Mira Vale', 'Goblin Archer of Reef', 'Goblin Boss', 'Wolf']
  const tokens = labels.map((label) => token({ id: label, label }))
  const telling = tellingWords(tokens)
  expect(labels.map((label) => nameParts(label, label, telling.get(label) ?? 0))).toEqual([
    ['Wolf', '1', ''],
    ['Wolf', '2', ''],
    ['', 'Mira Vale', ''],
    ['Goblin', 'Archer', 'of Reef'],
    ['Goblin', 'Boss', ''],
    ['Wolf', '', ''],
  ])
})

// A second letter is taken only with a number, hence "O" for "Orc raider" but "OR2" with one. A
// bracket is passed over for the first letter behind it, and a blank label falls back to a
// question mark.
test('from far away, letters tell kinds apart, and numbers those of a kind', () => {
  const labels = ['Ogre 2', 'Orc raider 2', 'Orc raider', ' ', 'élan 12', 'Wolf (large) 2']
  expect(labels.map((label) => tokenInitial({ label }))).toEqual(['O2', 'OR2', 'O', '?', 'É12', 'WL2'])
})
