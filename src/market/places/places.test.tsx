/*
 * Runs the places screens against the device's real storage, as a user would. `open` stores a
 * campaign, follows it and renders a component inside a router; `press`, `choose` and `write` then
 * work the controls. Results are checked both on the screen and by reading the campaign back.
 * `change` writes past the forms, which stands for an edit made elsewhere while a form is open.
 */
import { createMemoryHistory, createRootRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { fireEvent, render, screen, waitFor, within } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import type { ReactNode } from 'react'
import { afterEach, beforeEach, describe, expect, onTestFinished, test } from 'vitest'
import { followCampaign } from '#ledger/snapshot.ts'
import type { Journal } from '#model/records/journal/journal.ts'
import type { MarketLocation } from '#model/records/places/market-location.ts'
import { emptyWorld } from '#model/records/world/world-state.ts'
import { campaign, shop } from '#model/testing/campaign.ts'
import { changeCampaign, readCampaign } from '#storage/db/change-table.ts'
import { defaultSeat, setSeat } from '#storage/device/seat.ts'
import { ensureDeviceCampaignReady } from '#storage/ops/seed-campaign.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { MarketLocationsSection } from './market-locations-section.tsx'
import { PartyPlace, PartySurroundings } from './party-place.tsx'

// Storage outlives a single test, so each one starts from an emptied device.
beforeEach(emptyDevice)
// Tests for players switch the seat, and it would otherwise stay switched for the next test.
afterEach(() => setSeat(defaultSeat))

const coast: MarketLocation = { id: 'coast', kind: 'region', parentId: null, name: 'Coast', description: 'Fog.' }
/**
 * The spread would copy Coast's description, so it is blanked: "Fog." can then only come from the
 * region.
 */
const reef: MarketLocation = { ...coast, id: 'reef', kind: 'town', parentId: 'coast', name: 'Reef', description: '' }
const market = { locations: [coast, reef], currentLocationId: null }

/** What players find of it, on the market's page. */
const forPlayers = () => (
  <>
    <PartyPlace />
    <PartySurroundings />
  </>
)

/**
 * Passing `undefined` for `shops` keeps the default shop in Reef, which lets a test name only the
 * component.
 */
async function open(
  journal: Partial<Journal> = { market },
  shops = [shop({ locationId: 'reef' })],
  component: () => ReactNode = MarketLocationsSection,
) {
  await ensureDeviceCampaignReady()
  // The campaign is replaced before anything renders, so the first screen already shows the wanted
  // journal.
  await changeCampaign(() => campaign({ journal, shops }))
  // `followCampaign` returns the function that stops it, and it is run when the test ends.
  onTestFinished(followCampaign())
  const routeTree = createRootRoute({ component })
  render(<RouterProvider router={createRouter({ routeTree, history: createMemoryHistory() }) as never} />)
  // The router renders asynchronously; waiting for a heading lets callers use synchronous queries
  // right after.
  await screen.findByRole('heading', { name: 'Where the party is' })
}

const press = async (name: string | RegExp) => userEvent.click(await screen.findByRole('button', { name }))
/**
 * The options are looked up only after the click that opens the list.
 */
const choose = async (label: string, option: RegExp) => {
  await userEvent.click(await screen.findByRole('combobox', { name: label }))
  await userEvent.click(await screen.findByRole('option', { name: option }))
}
/**
 * Looks inside one form, as several forms are on the page at once. An empty `text` just leaves the
 * field cleared.
 */
const write = async (form: HTMLElement, label: RegExp, text: string) => {
  const field = within(form).getByLabelText(label)
  await userEvent.clear(field)
  if (text) await userEvent.type(field, text)
}
/**
 * Replaces only the journal keys it is given; the rest of the campaign stays as stored.
 */
const change = (changed: Partial<Journal>) =>
  changeCampaign((table) => ({ ...table, journal: { ...table.journal, ...changed } }))

test('players read where the party is, and change nothing', async () => {
  setSeat({ ...defaultSeat, role: 'player', purseIds: ['ana'] })
  await open(
    {
      market: { ...market, currentLocationId: 'reef' },
      settlements: { places: { reef: { tier: 'village', population: 'about 300' } } },
    },
    undefined,
    forPlayers,
  )
  screen.getByText('Party location: Reef')
  screen.getByText('Village · about 300')
  // The party is in Reef, yet the text belongs to Coast: the surrounding region is shown as well.
  screen.getByText('Fog.')
  expect(screen.queryAllByRole('button')).toEqual([])
  expect(screen.queryByRole('combobox')).toBeNull()
})

test('players out on the road read that no place is within reach', async () => {
  setSeat({ ...defaultSeat, role: 'player', purseIds: ['ana'] })
  // `currentLocationId` is still null here, so the road has to come from the party's position in
  // the world.
  const world = { ...emptyWorld(), partyPosition: { environment: 'Roads' as const, description: '' } }
  await open({ market, world }, undefined, forPlayers)
  screen.getByText('Party location: On the road')
  screen.getByText('Shops that stand somewhere are out of reach from here.')
})

describe('the DM’s places', () => {
  // The place forms appear only after this button is pressed; the picker's arrival shows that they
  // are ready.
  const manage = async () => {
    await press(/^Manage regions/)
    await screen.findByRole('combobox', { name: 'Edit location' })
  }

  test('a party out on the road is said to be there, and can be let into all shops again', async () => {
    await open({ market, world: { ...emptyWorld(), partyPosition: { environment: 'Roads', description: '' } } })
    expect(screen.getByRole('combobox', { name: 'Party location' })).toHaveProperty('value', 'On the road')
    await choose('Party location', /^All campaign shops/)
    await screen.findByText('All shops are available until the Dungeon Master sets a location.')
  })

  test('one is created in another, and a change over somebody else’s stays in the form', async () => {
    await open()
    await manage()
    await press('Create location')
    const form = await screen.findByRole('form', { name: 'New location' })
    await userEvent.selectOptions(within(form).getByLabelText('Location type'), 'area')
    // The spaces are deliberate: the stored name is expected without them.
    await write(form, /^Location name/, ' Docks ')
    // An area can't be saved without a parent, even with a name. Choosing Reef below enables the
    // button.
    expect(within(form).getByRole('button', { name: 'Save location' })).toHaveProperty('disabled', true)
    await choose('Parent location', /Reef/)
    await press('Save location')
    // The form goes away only after a successful save, so the read that follows sees the new
    // place.
    await waitFor(() => expect(screen.queryByRole('form', { name: 'New location' })).toBeNull())
    // A new location is appended, so it is the last one.
    const docks = (await readCampaign()).journal.market?.locations.at(-1)
    expect(docks).toMatchObject({ kind: 'area', parentId: 'reef', name: 'Docks' })

    await choose('Edit location', /^Coast/)
    await write(await screen.findByRole('form', { name: 'Edit Coast' }), /^Location name/, 'Shore')
    await press('Save location')
    // Polls the storage until the write has arrived. The strict comparison also shows that nothing
    // but the name changed.
    await waitFor(async () =>
      expect((await readCampaign()).journal.market?.locations[0]).toEqual({ ...coast, name: 'Shore' }),
    )

    await choose('Edit location', /^Reef/)
    const edit = await screen.findByRole('form', { name: 'Edit Reef' })
    // By now Reef holds a shop and Docks, and removing it is not offered.
    expect(within(edit).getByRole('button', { name: 'Remove location' })).toHaveProperty('disabled', true)
    await write(edit, /^Location name/, 'Great Reef')
    // Renames Reef in storage after its form was opened and typed in, so the save starts from an
    // outdated place.
    await change({ market: { ...market, locations: [coast, { ...reef, name: 'Cove' }] } })
    await press('Save location')
    await screen.findByText('This location changed elsewhere. Refresh before saving.')
    // The refused save must not cost the user what was typed.
    expect(within(edit).getByLabelText(/^Location name/)).toHaveProperty('value', 'Great Reef')
  })

  test('a first town brings its region along', async () => {
    // Starts without any market in the journal and without shops, so there is no region to choose
    // yet.
    await open({}, [])
    await manage()
    await press('Create location')
    const form = await screen.findByRole('form', { name: 'New location' })
    await write(form, /^Location name/, 'Reef')
    await userEvent.selectOptions(within(form).getByLabelText('Location type'), 'town')
    // The town has a name but its region has none, which is not enough to save.
    expect(within(form).getByRole('button', { name: 'Save location' })).toHaveProperty('disabled', true)
    await write(form, /^Region/, 'Coast')
    await press('Save location')
    await waitFor(() => expect(screen.queryByRole('form', { name: 'New location' })).toBeNull())
    // One save stores two locations, the region before the town that refers to it.
    const [region, town] = (await readCampaign()).journal.market?.locations ?? []
    expect([region, town]).toMatchObject([
      { kind: 'region', name: 'Coast' },
      { kind: 'town', name: 'Reef' },
    ])
    // The ids are random, so the link is checked by comparing them with each other.
    expect(town?.parentId).toBe(region?.id)

    // The next one is a town there, too.
    await press('Create location')
    await write(await screen.findByRole('form', { name: 'New location' }), /^Location name/, 'Cove')
    await press('Save location')
    await waitFor(() => expect(screen.queryByRole('form', { name: 'New location' })).toBeNull())
    const next = (await readCampaign()).journal.market?.locations.at(-1)
    expect(next).toMatchObject({ kind: 'town', name: 'Cove', parentId: region?.id })
  })

  test('a town’s size is sent only when its amounts can be read', async () => {
    await open()
    await manage()
    await choose('Edit location', /Reef/)
    const form = await screen.findByRole('form', { name: 'Size of Reef' })
    // The amount fields are rendered only once a size is chosen, so this has to come before
    // `save`.
    await userEvent.selectOptions(within(form).getByLabelText('Size'), 'Village')
    // Writes all three amounts each time, so nothing from the previous round is left behind.
    const save = async (purse: string, refill: string, limit: string) => {
      await write(form, /merchant purse/, purse)
      await write(form, /^Refill/, refill)
      await write(form, /^Most a shop/, limit)
      await userEvent.click(within(form).getByRole('button', { name: 'Save size' }))
    }
    // One case for each refusal: text that is no amount, a refill without a purse, and a limit of
    // zero.
    for (const [purse, refill, limit, sentence] of [
      ['ten', '', '', /^Enter a valid amount/],
      ['', '5', '', 'Set a merchant purse before its refill.'],
      ['5', '', '0', /^The most paid for one item/],
    ] as const) {
      await save(purse, refill, limit)
      within(form).getByText(sentence)
    }
    // None of the refused rounds may have sent anything.
    expect((await readCampaign()).journal.settlements).toBeUndefined()
    // Amounts are typed in gold and stored in copper: 2.5 becomes 250 and 10 becomes 1000. The
    // blank limit leaves no key at all.
    await save('2.5', '10', '')
    await screen.findByText('Settlement size saved.')
    await screen.findByText('New shops here start with a 2 gp, 5 sp purse, refilled to 10 gp.')
    expect((await readCampaign()).journal.settlements?.places).toEqual({
      reef: { tier: 'village', purse: 250, refill: 1000 },
    })
    // Without a size the button's text changes to "Clear size", and saving sends null.
    await userEvent.selectOptions(within(form).getByLabelText('Size'), 'No size set')
    await press('Clear size')
    await screen.findByText('Settlement size cleared.')
    // The only profile is gone, so the journal drops the whole `settlements` entry instead of
    // keeping an empty one.
    expect((await readCampaign()).journal.settlements).toBeUndefined()
  })

  test('limits differ from the ladder’s only where somebody says so, and follow another ladder', async () => {
    await open()
    await manage()
    const limits = await screen.findByRole('form', { name: 'Settlement limits' })
    // `hidden` lets the query match a button outside the accessibility tree. It is a function
    // because the button is looked up anew each time.
    const save = () => within(limits).getByRole('button', { name: 'Save limits', hidden: true })
    // There is one such field per tier, in ladder order, and the thorp comes first.
    const [thorp] = within(limits).getAllByLabelText<HTMLInputElement>(/^Most paid/)
    if (!thorp) throw new Error('There is no field for a thorp.')
    // The same amount as the ladder's own, only written differently, so there is nothing to save.
    fireEvent.change(thorp, { target: { value: '50.00' } })
    expect(save()).toHaveProperty('disabled', true)
    fireEvent.change(thorp, { target: { value: '7' } })
    fireEvent.click(save())
    await within(limits).findByText('Settlement limits saved.')
    // 7 gp is stored as 700 cp. The sale policy and rarity settings were sent too, but are left
    // out as they are the defaults.
    expect((await readCampaign()).journal.settlements?.limits).toEqual({ saleLimits: { thorp: 700 } })

    const ladder = screen.getByRole('form', { name: 'Settlement sizes' })
    fireEvent.change(within(ladder).getByLabelText('Ladder'), { target: { value: 'simple' } })
    fireEvent.change(within(ladder).getByLabelText(/^Capital/), { target: { value: ' Crown ' } })
    fireEvent.click(within(ladder).getByRole('button', { name: 'Save sizes', hidden: true }))
    // The value of a text field doesn't count as text, so this waits until the new name is shown
    // somewhere else.
    await screen.findByText('Crown')
    expect((await readCampaign()).journal.settlements).toMatchObject({ ladder: 'simple', names: { capital: 'Crown' } })
  })
})

describe('an import of names', () => {
  // Sets the files on the change event itself, with a file made in memory.
  const load = async (name: string, text: string) => {
    const field = await screen.findByLabelText('Import names file')
    fireEvent.change(field, { target: { files: [new File([text], name)] } })
  }

  test('reads a file, tells what it can’t use, and reviews page by page', async () => {
    await open()
    await press('Import names')
    // The content would be fine; the name's extension is what gets it refused.
    await load('names.pdf', 'Reef')
    await screen.findByText('Choose a TXT, CSV, TSV or JSON file.')
    // One byte over the limit, as each "x" takes one byte and 128 KB means 128,000 here.
    await load('names.csv', 'x'.repeat(128_001))
    await screen.findByText('Choose a file no larger than 128 KB.')
    // The extension is accepted in capitals, too. Twenty-one names need a second page, and the
    // last of them is found there.
    await load('Names.TXT', Array.from({ length: 21 }, (_, index) => `Region ${index + 1}`).join('\n'))
    await screen.findByText('Loaded Names.TXT. Editing below uses the same format.')
    await press('Review import')
    await screen.findByText('Page 1 of 2')
    await press('Next')
    await screen.findByText('Region 21')
  })

  test('is refused when names changed since the review, and keeps them', async () => {
    await open()
    await press('Import names')
    const names = await screen.findByLabelText('Names to import')
    // "coast" counts as the existing Coast: letter case makes no new name.
    await userEvent.type(names, 'coast')
    await press('Review import')
    await screen.findByText('All names already exist at these locations. Nothing will be added.')
    expect(screen.getByRole('button', { name: 'Import 0 new entries' })).toHaveProperty('disabled', true)
    // Adds to the text already there, making "coasts", which is new and has to be reviewed again.
    await userEvent.type(names, 's')
    await press('Review import')
    // Takes Reef away between review and import. "coasts" would still be new, but the preview no
    // longer rests on the same names.
    await change({ market: { ...market, locations: [coast] } })
    await press('Import 1 new entry')
    await screen.findByText('Location or shop names changed elsewhere. Review a fresh import preview.')
    expect(names).toHaveProperty('value', 'coasts')
  })
})
