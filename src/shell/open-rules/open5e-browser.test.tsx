/*
 * Drives the Open5e browser as a user would, against a device campaign in the test's storage and a
 * stubbed fetch. A test sets reply to decide what the server answers, opens the component at an
 * address, searches, and then looks at the screen, at the queries collected in asked, or at what
 * was stored. Everything that a test changes outside the component, such as saved searches, the
 * campaign and the seat, is set back around each test. That is why open and search wait for the
 * search button to be enabled before they return.
 */
import { createMemoryHistory, createRootRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { render, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import type { Open5eEntry, Open5eQuery } from '#contract/open-rules/open5e-search.ts'
import { publishGoods } from '#ledger/device-goods.ts'
import { followCampaign } from '#ledger/snapshot.ts'
import { PreferencesProvider } from '#platform/preferences/preferences-provider.tsx'
import { readRecords } from '#storage/db/device-records.ts'
import { defaultSeat, setSeat } from '#storage/device/seat.ts'
import { ensureDeviceCampaignReady } from '#storage/ops/seed-campaign.ts'
import type { CatalogItem } from '#storage/rules/catalog-item.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { Open5eBrowser } from './open5e-browser.tsx'

const sword: Open5eEntry = {
  edition: 'srd-2014',
  kind: 'items',
  key: 'srd_longsword',
  name: 'Longsword',
  source: 'SRD 5.1',
  copper: 1500,
  category: 'smith',
  facts: ['Type: Weapon', 'Weight: 3 lb.'],
  description: '',
  url: 'https://rules.example/srd_longsword',
  attribution: 'SRD 5.1, CC BY 4.0',
}
/**
 * Without a price of its own, so the tests can tell it from the sword by the text of its row and
 * see what the browser asks for before taking it.
 */
const coin: Open5eEntry = { ...sword, key: 'srd_coin', name: 'Curious coin', copper: null, category: 'curios' }

/**
 * A message makes the answer a failure, with status 503 unless another is given; entries make it a
 * success.
 */
type Reply = { status?: number; message: string } | { entries: Open5eEntry[]; more?: boolean }

/** What the server answers to each search; it may take its time. */
let reply: (query: Open5eQuery) => Reply | Promise<Reply>
/**
 * Each query in the order in which it reached the server, recorded before the answer is known, so
 * a search that is still waiting counts too.
 */
const asked: Open5eQuery[] = []

// The device is emptied before the campaign is made ready, so that each test starts from a fresh
// one. Clearing localStorage removes the saved searches, which would otherwise answer for an
// earlier test.
beforeEach(async () => {
  localStorage.clear()
  await emptyDevice()
  await ensureDeviceCampaignReady()
  asked.length = 0
  reply = () => ({ entries: [sword, coin], more: true })
  vi.stubGlobal('fetch', async (address: string) => {
    // The whole query travels as JSON in the "data" parameter. The base is there only so that a
    // relative address can be parsed.
    const query = JSON.parse(new URL(address, 'http://site').searchParams.get('data') ?? '')
    asked.push(query)
    const answer = await reply(query)
    if ('message' in answer) return Response.json(answer, { status: answer.status ?? 503 })
    // The answer is spread last, so its own "more" wins over the false before it: the default
    // reply offers a next page, and one with entries alone doesn't.
    return Response.json({ count: answer.entries.length, more: false, ...answer })
  })
})
// The seat is kept outside the component, so a test that sits down as a player has to give it
// back.
afterEach(() => setSeat(defaultSeat))

/**
 * What followCampaign returns is run when the test ends, and the goods are published before the
 * first render. The router gets a memory history of its own, so the address given here is the one
 * that the browser reads its filters from. Without onSelect the prop is left out altogether, which
 * is the ordinary browser and not the choice of loot.
 */
async function open(onSelect?: (item: CatalogItem) => void, address = '/') {
  onTestFinished(followCampaign())
  await publishGoods()
  const routeTree = createRootRoute({ component: () => <Open5eBrowser {...(onSelect && { onSelect })} /> })
  const history = createMemoryHistory({ initialEntries: [address] })
  render(<RouterProvider router={createRouter({ routeTree, history }) as never} />, { wrapper: PreferencesProvider })
  await waitFor(() => expect(button('Search Open5e').disabled).toBe(false))
}

const button = (name: string) => screen.getByRole<HTMLButtonElement>('button', { name })
const choose = (field: string, option: string) =>
  userEvent.selectOptions(screen.getByRole('combobox', { name: field }), option)
/**
 * An empty text works too: the field is cleared and Enter alone sends the search.
 */
async function search(text: string) {
  const field = screen.getByRole('textbox', { name: 'Search by name' })
  await userEvent.clear(field)
  await userEvent.type(field, `${text}{Enter}`)
  await waitFor(() => expect(button('Search Open5e').disabled).toBe(false))
}
/**
 * Each saved search has its query as a JSON text for its key, so it is parsed twice. If nothing
 * was saved, the empty text makes JSON.parse throw and the test fails.
 */
const savedQueries = (): Open5eQuery[] =>
  JSON.parse(localStorage.getItem('coinreckon.open5e.search.v1') ?? '').map(({ key }: { key: string }) =>
    JSON.parse(key),
  )
const unavailable = { message: 'Open5e is unavailable. Try again later.' }

// The address starts the search without a click. Equipment has nothing, so spells are asked next,
// and the list of exactly two queries shows that the search stops at the first section with a
// result.
test('what another search didn’t find is looked up at once, in whatever section has it', async () => {
  reply = ({ kind }) => ({ entries: kind === 'spells' ? [{ ...sword, kind, name: 'Fire Bolt' }] : [] })
  await open(undefined, '/?pane=open5e&find=fire%20bolt')
  await screen.findByText('Fire Bolt')
  expect(asked.map(({ kind, query }) => [kind, query])).toEqual([
    ['items', 'fire bolt'],
    ['spells', 'fire bolt'],
  ])
})

// "shield" was never answered, so it shows only the failure and not the sword still found a moment
// ago. "sword" was, so its saved entries come back with a note of their age and without Retry.
test('what was found before is there while the service is down, and only that', async () => {
  await open()
  await search('sword')
  reply = () => unavailable
  await search('shield')
  await screen.findByText('Open5e is unavailable. Try again later.')
  expect(screen.queryByText('Longsword')).toBeNull()
  await search('sword')
  await screen.findByText(/^Saved results from .+\. Open5e is unavailable; these may be out of date\.$/)
  await screen.findByText('Longsword')
  expect(screen.queryByRole('button', { name: 'Retry' })).toBeNull()

  // This search still fails, as reply changes only after it; the click on Retry then has to ask
  // the server again to get the empty result.
  await search('shield')
  reply = () => ({ entries: [] })
  await userEvent.click(button('Retry'))
  await screen.findByText(/^No matching entries/)
})

// The same words were found and saved just before. A status of 400 is a refusal and not an outage
// like 503, so neither the saved entries nor Retry may appear.
test('who may not look something up doesn’t see what was found before either', async () => {
  await open()
  await search('sword')
  const message = 'Reference lookup is disabled by your DM.'
  reply = () => ({ status: 400, message })
  await search('sword')
  await screen.findByText(message)
  expect([screen.queryByText('Longsword'), screen.queryByRole('button', { name: 'Retry' })]).toEqual([null, null])
})

// There are 22 searches, from a to u and then c again. The twenty-first pushes out a, the oldest;
// the repeated c moves to the front instead of being kept twice, which leaves twenty.
test('the twenty newest searches are kept, each once', async () => {
  await open()
  for (const text of 'abcdefghijklmnopqrstuc') await search(text)
  const queries = savedQueries()
  expect(queries.map(({ query }) => query).join('')).toBe('cutsrqponmlkjihgfedb')
  expect(queries[0]).toEqual({ kind: 'items', edition: 'srd-2014', query: 'c', page: 1 })
})

test('pages belong to the filters that were searched, and a late answer to the section that asked', async () => {
  await open()
  await search('sword')
  expect(button('Previous').disabled).toBe(true)
  await userEvent.click(button('Next'))
  await screen.findByText('2 results · 2014 · Page 2')
  await choose('Rules edition', '2024 · SRD 5.2')
  await screen.findByText('Press Search to apply your new filters.')
  // The next page would belong to the 2014 rules while the filter already says 2024, so both
  // buttons wait for a new search. The old results stay visible until then.
  expect([button('Previous').disabled, button('Next').disabled]).toEqual([true, true])
  expect(screen.getByText('Longsword')).toBeTruthy()

  // The promise hands its resolver out, so the test can answer this search after the section has
  // changed.
  let answer = (_: Reply) => {}
  reply = () => new Promise((resolve) => void (answer = resolve))
  await userEvent.click(button('Search Open5e'))
  // The query is recorded in the same step that calls reply, so once there are three, answer
  // resolves the third.
  await waitFor(() => expect(asked).toHaveLength(3))
  await choose('Reference section', 'Spells')
  answer({ entries: [sword] })
  reply = () => ({ entries: [] })
  await search('sword')
  await screen.findByText('0 results · 2024 · Page 1')
  expect(screen.queryByText('Longsword')).toBeNull()
  // Three searches and no fourth: the late answer for equipment was neither shown among the spells
  // nor saved. toMatchObject compares the length of an array as well.
  expect(savedQueries()).toMatchObject([{ kind: 'spells' }, { page: 2 }, { page: 1 }])
})

test('the DM takes an item into the catalog once, at a price', async () => {
  await open()
  await search('')
  await userEvent.click(screen.getByText('Longsword'))
  await userEvent.click(button('Add to catalog'))
  // The button changes once the item is in the catalog, so the records are read only after this
  // wait.
  await waitFor(() => expect(button('Already in catalog').disabled).toBe(true))
  const added = (await readRecords('catalog')).find(({ origin }) => origin === 'open5e')
  expect(added).toMatchObject({ id: 'open5e:items:srd_longsword', name: 'Longsword (2014)', baseCopper: 1500 })
  expect(added?.notes).toContain('SRD 5.1, CC BY 4.0')

  // The coin has no price, so it can't be added until one is typed. Only one button still says
  // "Add to catalog" here, as the sword's has changed.
  await userEvent.click(screen.getByText('SRD 5.1 · Set a price'))
  expect(button('Add to catalog').disabled).toBe(true)
  // Both entries are open by now; the first price field is the sword's and the second the coin's.
  const [, price] = screen.getAllByRole('textbox', { name: 'Shop list price' })
  await userEvent.type(price as HTMLElement, '3 gp{Enter}')
  await waitFor(() => expect(screen.getAllByRole('button', { name: 'Already in catalog' })).toHaveLength(2))
})

// With onSelect the sections shrink to the two that hold items, so the spells in the address are
// ignored. The item goes to the callback in the catalog's form, and the catalog itself stays
// without it.
test('as loot, an item goes to whoever asked, whatever the address and the catalog say', async () => {
  const taken = vi.fn<(item: CatalogItem) => void>()
  await open(taken, '/?kind=spells')
  const sections = screen.getByRole('combobox', { name: 'Reference section' })
  expect(sections.textContent).toBe('EquipmentMagic items')
  await search('sword')
  await userEvent.click(screen.getByText('Longsword'))
  await userEvent.click(button('Use this loot'))
  expect(taken.mock.calls).toMatchObject([[{ name: 'Longsword (2014)', baseCopper: 1500, category: 'smith' }]])
  expect((await readRecords('catalog')).some(({ origin }) => origin === 'open5e')).toBe(false)
})

// The seat is set before the browser opens. The coin's row says "No listed price" where the DM is
// asked to set one, and its facts can be read without a price field.
test('a player reads what the address names, and takes nothing', async () => {
  setSeat({ ...defaultSeat, role: 'player' })
  await open(undefined, '/?kind=magicitems')
  await search('')
  expect(asked[0]?.kind).toBe('magicitems')
  await userEvent.click(screen.getByText('SRD 5.1 · No listed price'))
  await screen.findByText('Weight: 3 lb.')
  expect(screen.queryByRole('textbox', { name: 'Shop list price' })).toBeNull()
})
