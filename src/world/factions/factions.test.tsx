/*
 * Drives the factions screen as a user would, against campaign data in the device's storage, and
 * then checks both what is on screen and what was stored. A shared helper seeds a campaign with
 * two characters and one faction, and renders the screen in a router whose address already names
 * that faction. The tests then press, type and wait through a few small helpers. The last table
 * tests the renown meter by itself, without campaign or router.
 */
import { createMemoryHistory, createRootRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { render, screen, waitFor, within } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, beforeEach, describe, expect, onTestFinished, test } from 'vitest'
import { followCampaign } from '#ledger/snapshot.ts'
import type { Faction } from '#model/records/factions/faction.ts'
import type { FavorMarketEntry, FavorRequest } from '#model/records/factions/favor-market.ts'
import { blankFaction } from '#model/rules/factions/blank-faction.ts'
import { campaign, faction, purse } from '#model/testing/campaign.ts'
import { getDialog, settleDialog } from '#platform/dialogs.ts'
import { unhurried } from '#platform/testing/unhurried.ts'
import { changeCampaign, readCampaign } from '#storage/db/change-table.ts'
import { defaultSeat, setSeat } from '#storage/device/seat.ts'
import { ensureDeviceCampaignReady } from '#storage/ops/seed-campaign.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { FactionsScreen } from './factions-screen.tsx'
import { RenownMeter } from './renown-meter.tsx'

// Storage outlives a single test, so each one starts from an empty device.
beforeEach(emptyDevice)
// Only one test takes a player's seat, but the seat would stay with the device for those after it.
afterEach(() => setSeat(defaultSeat))

/**
 * The one offer that the favor tests share: 5 Favor, visible and available. Tests spread it to
 * vary a field.
 */
const house: FavorMarketEntry = {
  id: 'house',
  name: 'Safe house',
  description: '',
  kind: 'service',
  cost: 5,
  available: true,
  hidden: false,
}
/**
 * A request by Ana for the entry above; `entryId` has to match its id, and the cost is the same 5.
 */
const asked: FavorRequest = {
  id: 'asked',
  entryId: 'house',
  characterId: 'ana',
  name: 'Safe house',
  kind: 'service',
  cost: 5,
  at: 1,
  status: 'pending',
}

/** Shows the faction. */
async function open(fields: Partial<Faction> = {}, dm = true) {
  // The order matters: the device's campaign has to exist before it is replaced, and the data is
  // in place before the screen renders.
  await ensureDeviceCampaignReady()
  const purses = [purse(), purse({ id: 'ben', name: 'Ben' })]
  await changeCampaign(() => campaign({ purses, journal: { factions: [faction(fields)] } }))
  // What `followCampaign` returns is run at the end of the test, so the following doesn't go on
  // into the next one.
  onTestFinished(followCampaign())
  const routeTree = createRootRoute({ component: () => <FactionsScreen dm={dm} /> })
  // The record is open from the start, because the screen takes the id from the address. `guild`
  // has to be the id that `faction()` gives.
  const history = createMemoryHistory({ initialEntries: ['/?faction=guild'] })
  render(<RouterProvider router={createRouter({ routeTree, history }) as never} />)
  // The ledger may not be ready on the first render; after this wait, tests can use `getBy…` at
  // once.
  await screen.findByRole('heading', { name: 'The Guild' })
}

/**
 * Reads storage, not the screen, and only the first faction: the seeded one, as additions come
 * after it.
 */
const stored = async () => (await readCampaign()).journal.factions?.[0]
const press = async (name: string | RegExp) => userEvent.click(await screen.findByRole('button', { name }))
/**
 * `type` adds to what a field holds, hence the `clear` before it. Keep `{` and `[` out of `text`,
 * which user-event reads as special keys.
 */
const write = async (form: HTMLElement, label: RegExp, text: string) => {
  const field = within(form).getByLabelText(label)
  await userEvent.clear(field)
  await userEvent.type(field, text)
}

describe('a faction that is being edited', () => {
  test('may be shown to players and have lost its shop meanwhile', async () => {
    // `sunk` and `gone` stand for a place and a shop that the campaign doesn't have.
    await open({ hidden: true, controls: { locationIds: ['sunk'], shopIds: ['gone', 'shop'] } })
    await press('Edit: The Guild')
    const form = await screen.findByRole('form', { name: 'Edit The Guild' })
    await write(form, /^Name/, 'The League')
    // Writes to the faction while the form is still open, so the form was begun on an older
    // revision than the one it saves over.
    await press('Reveal to players')
    await screen.findByText('Revealed to players.')
    await press('Save faction')
    await screen.findByRole('heading', { name: 'The League' })
    // The reveal and the save are two writes, which makes revision 2. The save also drops the ids
    // that lead nowhere: of the two shops only `shop` is left.
    expect(await stored()).toMatchObject({ revision: 2, controls: { locationIds: [], shopIds: ['shop'] } })
  })

  test('isn’t written over what somebody else made of it, and the draft stays', async () => {
    await open()
    await press('Edit: The Guild')
    const form = await screen.findByRole('form', { name: 'Edit The Guild' })
    await write(form, /^Description/, 'Thieves')
    // A change from elsewhere: another description, under a revision that the open form hasn't
    // seen.
    const theirs = faction({ description: 'Bakers', revision: 1 })
    // Goes straight to storage, past the commands of the screen, as if it had arrived from another
    // device.
    await changeCampaign((table) => ({ ...table, journal: { ...table.journal, factions: [theirs] } }))
    await press('Save faction')
    await screen.findByText('This faction changed on another device. Refresh before saving; nothing was saved.')
    // Both sides have to survive the refusal: the text in the form, and theirs in storage.
    expect(within(form).getByLabelText(/^Description/)).toHaveProperty('value', 'Thieves')
    expect((await stored())?.description).toBe('Bakers')
  })
})

// If the form kept its id or its draft after the first addition, the second would overwrite the
// first or begin with its name.
test('two factions that are added in a row are two', async () => {
  await open()
  for (const name of ['Bakers', 'Brewers']) {
    await press('Add a faction')
    await write(await screen.findByRole('form', { name: 'Add a faction' }), /^Name/, name)
    await press('Add faction')
    await screen.findByRole('heading', { name })
    await screen.findByText('Faction added. It stays hidden from players until you reveal it.')
  }
  await press('Reveal to players')
  await screen.findByText('Revealed to players.')
  // The earlier message would now be untrue, so the new one has to replace it and not stand beside
  // it.
  expect(screen.queryByText(/It stays hidden/)).toBeNull()
  expect((await readCampaign()).journal.factions?.map(({ name }) => name)).toEqual(['The Guild', 'Bakers', 'Brewers'])
})

test('renown goes to the whole party, Favor only to whom the DM chooses', async () => {
  await open()
  await press('Change renown…')
  const form = screen.getByRole('form', { name: 'Change renown or Favor with The Guild' })
  await write(form, /^Reason/, 'A deed')
  await press('Change renown')
  await screen.findByText('Renown changed.')
  // The same amount counts again only with a new reason.
  await unhurried()
  await press('Change renown')
  await screen.findByText('Give a reason; it goes in the campaign history.')
  await userEvent.selectOptions(within(form).getByLabelText('Change'), 'Favor only')
  // With two characters nobody is preselected for Favor, so the field is invalid until the DM
  // picks one.
  expect(within(form).getByLabelText('Who')).toHaveProperty('validity.valid', false)
  await userEvent.selectOptions(within(form).getByLabelText('Who'), 'Ben')
  await write(form, /^Amount/, '2500')
  await write(form, /^Reason/, 'A debt')
  await press('Change Favor')
  await screen.findByText('Favor changed.')
  // Each pair is renown, then Favor. The first change gave both characters 10 and 10; the second
  // added 2500 to Ben's Favor alone, 10 + 2500 = 2510, and left his renown as it was.
  expect((await stored())?.standing).toEqual({ ana: [10, 10], ben: [10, 2510] })
})

describe('a favor', () => {
  test('that was asked for is decided, which is told once the request has left', async () => {
    // The request says `item` while the entry says `service`, so the reminder to hand something
    // over has to come from the request.
    await open({ favorMarket: [house], favorRequests: [{ ...asked, kind: 'item' }], standing: { ana: [5, 5] } })
    await press('Approve: Safe house')
    // The DM has to do the rest.
    await screen.findByText('Approved: Ana spent 5 Favor on Safe house. Hand the item over with Party › Add loot.')
    // Favor goes from 5 to 0; renown stays at 5, since spending doesn't lower it.
    expect((await stored())?.standing).toEqual({ ana: [5, 0] })
    // The region goes with its last request, so the message found above has to live outside it.
    expect(screen.queryByRole('region', { name: 'Waiting for you' })).toBeNull()
  })

  test('that nobody can pay any more is declined, also for a character who has left', async () => {
    // `gone` is neither Ana nor Ben and has no standing, which reads as 0 Favor against a cost of
    // 5. Approving is barred, yet declining must still work, or the request would wait forever.
    await open({ favorMarket: [house], favorRequests: [{ ...asked, characterId: 'gone' }] })
    await screen.findByText('5 Favor · A departed character has 0')
    expect(screen.getByRole('button', { name: 'Not enough Favor' })).toHaveProperty('disabled', true)
    await press('Decline: Safe house')
    await screen.findByText('Declined: Safe house.')
  })

  test('is asked for by whoever has earned it, as the character that the player chooses', async () => {
    // Set before `open`, so the screen renders for this player from the start, with both
    // characters to choose from.
    setSeat({ ...defaultSeat, role: 'player', purseIds: ['ana', 'ben'] })
    const closed = { ...house, id: 'papers', name: 'Papers', available: false }
    await open({ favorMarket: [house, closed], standing: { ben: [5, 5] } }, false)
    // The count takes in the entry that is closed to requests. The 0 Favor is Ana's: only Ben has
    // any.
    await press('Favor market 2 on offer · 0 Favor')
    expect(screen.getByRole('button', { name: 'Needs 5 Favor' })).toHaveProperty('disabled', true)
    // An entry that isn't available is listed, but without a form to ask for it.
    expect(screen.queryByRole('form', { name: 'Papers' })).toBeNull()
    await userEvent.selectOptions(screen.getByLabelText('Asking as'), 'Ben (5 Favor)')
    await press('Ask for this')
    // A player's own device can't hand it on.
    await screen.findByText("Favor requests go to the DM's device or a shared room. Ask the DM to record it.")
  })
})

test('the list tells of each faction what the DM has to know, and gets the focus back where it was left', async () => {
  await open({ favorMarket: [house], favorRequests: [asked], priceByTier: { neutral: 10 } })
  // The name puts the whole row into words: tier and renown, the 10 that `priceByTier` sets for
  // neutral as a surcharge, and the one pending request. The element is kept to compare the focus
  // with later.
  const row = screen.getByRole('button', { name: 'The Guild Neutral, 0 +10% at 1 shop 1 waiting' })
  expect(row.getAttribute('aria-current')).toBe('true')
  await press('Close The Guild')
  // Closing goes through the router, so the record leaves a little after the click.
  await waitFor(() => expect(screen.queryByRole('region', { name: 'The Guild' })).toBeNull())
  // Has to be the very same element, which fails if closing the record rebuilds the list.
  expect(document.activeElement).toBe(row)
  await userEvent.click(row)
  expect(document.activeElement).toBe(await screen.findByRole('region', { name: 'The Guild' }))
})

test('an answer half written is asked about before another faction is opened', async () => {
  await open({ favorMarket: [house], favorRequests: [asked] })
  await userEvent.type(screen.getByLabelText('Reply (optional)'), 'Ask for')
  await press('Add a faction')
  await waitFor(() => expect(getDialog()?.options.title).toBe('Discard unsaved changes?'))
  // Answers the question with no. The `?? 0` is only for the types, as the wait above has already
  // found a dialog.
  settleDialog(getDialog()?.id ?? 0, false)
  expect(screen.getByLabelText('Reply (optional)')).toHaveProperty('value', 'Ask for')
})

// The mark stands at (score + 1000) / 2000 of the width: 100 gives 1100 / 2000 = 55%, and 99 gives
// 54.95%. Those two rows also lie on either side of the border between Neutral and Liked. A tier
// without a score has no mark, and an unknown tier reads as Neutral.
test.each([
  [-1000, undefined, 'Vilified, -1000', '0%'],
  [100, undefined, 'Liked, 100', '55%'],
  [99, undefined, 'Neutral, 99', '54.95%'],
  [1000, undefined, 'Idolized, 1000', '100%'],
  [undefined, 'liked', 'Liked', undefined],
  [undefined, 'unheard-of', 'Neutral', undefined],
])('a renown of %s, or the tier %s, reads %s', (score, tierId, text, left) => {
  const { container } = render(<RenownMeter tiers={blankFaction().tiers} score={score} tierId={tierId} label="Ana" />)
  expect(screen.getByRole('meter', { name: 'Ana' }).getAttribute('aria-valuetext')).toBe(text)
  // `undefined` is what comes out when there is no mark at all; a mark without a position would
  // give an empty string.
  expect(container.querySelector<HTMLElement>('.faction-mark')?.style.left).toBe(left)
})
