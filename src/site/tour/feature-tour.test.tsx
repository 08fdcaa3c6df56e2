/*
 * Checks the tour's data, its search and the rendered page together. The data tests read the real
 * areas, so a change of wording or of a dm mark can fail them. The page tests mount the component
 * in a router with an in-memory history and then act through roles and labels as a user would. One
 * scroll stub is shared by all tests and emptied before each.
 */
import { createMemoryHistory, createRootRoute, createRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { render, screen, waitFor, within } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { beforeEach, expect, test, vi } from 'vitest'
import { featureTourAreas } from './feature-areas.ts'
import { searchFeatures } from './feature-search.ts'
import { FeatureTour } from './feature-tour.tsx'

const scrollIntoView = vi.fn<Element['scrollIntoView']>()

beforeEach(() => {
  // Requests made by the page get an empty 404, so no test depends on a network.
  vi.stubGlobal('fetch', async () => new Response('', { status: 404 }))
  // mockClear returns the mock itself, so this installs the same function again with its earlier
  // calls forgotten.
  Element.prototype.scrollIntoView = scrollIntoView.mockClear()
})

/**
 * The history starts with a single entry, which lets a test tell replaced addresses from added
 * ones. Waiting for the heading is needed because the router renders its route asynchronously.
 */
async function open(hash = '') {
  const root = createRootRoute()
  const page = createRoute({ getParentRoute: () => root, path: '/features', component: FeatureTour })
  const history = createMemoryHistory({ initialEntries: [`/features${hash}`] })
  const router = createRouter({ routeTree: root.addChildren([page]), history })
  render(<RouterProvider router={router as never} />)
  await screen.findByRole('heading', { name: 'Features' })
  return { user: userEvent.setup(), router, history }
}

const tab = (name: string) => screen.getByRole('tab', { name })
const selected = () => screen.getByRole('tab', { selected: true }).textContent
/**
 * getByRole passes over hidden elements and throws when several match, so this also demands that
 * just one panel is exposed at a time.
 */
const panel = () => within(screen.getByRole('tabpanel'))

/** Majors, minors, and how many of each are the DM's. */
test.each([
  ['money', 11, 1, 7, 2],
  ['characters', 7, 1, 9, 2],
  ['markets', 9, 3, 10, 8],
  ['world', 6, 1, 7, 4],
  ['maps', 6, 1, 9, 5],
  ['encounters', 5, 5, 5, 4],
  ['downtime', 6, 4, 5, 4],
  ['together', 5, 1, 9, 4],
  ['library', 5, 2, 8, 2],
  ['platforms', 5, 0, 5, 0],
])('%s tells all of its features', (id, ...counts) => {
  // An id that no area has gives two empty lists and the counts 0, 0, 0, 0, so a renamed area
  // fails here instead of being skipped.
  const { major = [], minor = [] } = featureTourAreas.find((area) => area.id === id) ?? {}
  const marked = (list: readonly { dm?: boolean }[]) => list.filter(({ dm }) => dm).length
  expect([major.length, marked(major), minor.length, marked(minor)]).toEqual(counts)
  // A Set drops repeated titles, so a smaller size means a duplicate within that list.
  for (const list of [major, minor]) expect(new Set(list.map(({ title }) => title)).size).toBe(list.length)
  for (const { title, details } of major) expect(details.length, title).toBeGreaterThan(1)
})

test('a search takes each word by itself, and twelve features at most', () => {
  expect(searchFeatures(' f ', 'all')).toBe(undefined)
  expect(searchFeatures('  FOG ', 'all')).toEqual(searchFeatures('fog', 'all'))
  expect(searchFeatures('fog', 'all')?.[0]?.title).toBe('Fog, walls and vision')
  expect(searchFeatures('the', 'all')).toHaveLength(12)
  expect(searchFeatures('vision fog', 'all')?.[0]?.title).toBe('Fog, walls and vision')
  expect(searchFeatures('fog dragon', 'all')).toEqual([])
  // The card's title ends in “(DM)” but it has no dm flag, and the flag alone decides.
  expect(searchFeatures('economy health', 'players')).toHaveLength(1)
  expect(searchFeatures('economy health', 'dm')).toEqual([])
})

// An unknown hash falls back to the first area yet still scrolls, since scrolling asks only
// whether there is a hash.
test.each([
  ['', 'Loot & money', false],
  ['#maps', 'Maps', true],
  ['#nowhere', 'Loot & money', true],
])('the address “%s” opens %s', async (hash, name, scrolls) => {
  await open(hash)
  expect(selected()).toBe(name)
  const explorer = screen.getByRole('region', { name: 'Feature explorer' })
  // The mock's contexts hold the element of each call, so scrolling something other than the
  // explorer doesn't count.
  expect(scrollIntoView.mock.contexts.includes(explorer)).toBe(scrolls)
})

test('keys walk round the tabs, and the address follows without a history of its own', async () => {
  const { user, router, history } = await open()
  // The click puts the focus on the tab that is already selected, because the keys are handled by
  // the focused tab.
  await user.click(tab('Loot & money'))
  for (const [key, name] of [
    ['ArrowUp', 'Platforms'],
    ['ArrowRight', 'Loot & money'],
    ['End', 'Platforms'],
    ['Home', 'Loot & money'],
    ['ArrowDown', 'Characters'],
  ] as const) {
    await user.keyboard(`{${key}}`)
    expect(selected()).toBe(name)
    expect(document.activeElement).toBe(tab(name))
  }
  await waitFor(() => expect(router.state.location.hash).toBe('characters'))
  // Six selections have navigated by now, and each replaced the one entry.
  expect(history.length).toBe(1)
})

test('a result opens its card, and the field is empty again', async () => {
  const { user } = await open()
  const field = screen.getByRole('searchbox', { name: 'Find a feature' })
  await user.type(field, 'player-view')
  await user.click(screen.getByRole('button', { name: /^Player-view preview/ }))
  expect([selected(), (field as HTMLInputElement).value]).toEqual(['Maps', ''])
  // The focus moves in an animation frame after the click, so it has to be awaited, unlike the tab
  // and the field above.
  await waitFor(() => expect(document.activeElement?.textContent).toBe('Player-view preview'))
  await user.type(field, 'walls and')
  await user.click(screen.getByRole('button', { name: /^Fog, walls/ }))
  await waitFor(() => expect(document.activeElement?.tagName).toBe('SUMMARY'))
  // A major result must arrive unfolded, with the focus on its summary.
  expect(document.activeElement?.closest('details')?.open).toBe(true)
})

test('the filter decides what is shown and what “Expand all” opens', async () => {
  const { user } = await open()
  await user.click(screen.getByRole('radio', { name: 'DM tools' }))
  await user.click(panel().getByRole('button', { name: 'Expand all' }))
  // getByRole throws if the button is missing, so this line is a check that the label has changed.
  panel().getByRole('button', { name: 'Collapse all' })
  await user.click(screen.getByRole('radio', { name: 'Everything' }))
  const cards = [...document.querySelectorAll('#money-panel details')] as HTMLDetailsElement[]
  // The cards hidden by the filter during “Expand all” must have stayed closed, which shows only
  // once the filter is lifted.
  expect(cards.filter((card) => card.open).map((card) => card.dataset.feature)).toEqual(['Unidentified items'])
  await user.click(screen.getByRole('radio', { name: 'DM tools' }))
  await user.click(tab('Platforms'))
  panel().getByText('Nothing in this area matches that filter.')
  await user.click(screen.getByRole('radio', { name: 'For players' }))
  await user.click(tab('Encounters'))
  expect(panel().queryByText('Major features')).toBe(null)
  // All 5 major cards of Encounters are marked dm, and so are 4 of its 5 minor ones, which leaves
  // a single item for players.
  expect(panel().getAllByRole('listitem')).toHaveLength(1)
})
