/*
 * Drives the services section and the list of requests as the DM would, against a real stored
 * campaign. A test builds a campaign, opens it on the screen, then works the forms or runs ledger
 * commands directly, as if somebody else had acted meanwhile. Results are checked both on the
 * screen and in the storage, so a form that looks right but saves the wrong thing fails. Orders
 * and purchases follow one pattern: quote against the stored campaign, then hand the quote's
 * "before" to the command.
 */
import { createMemoryHistory, createRootRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { act, render, screen, waitFor, within } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, beforeEach, expect, onTestFinished, test } from 'vitest'
import { runCommand } from '#ledger/run.ts'
import { followCampaign } from '#ledger/snapshot.ts'
import { useLedgerValue } from '#ledger/use-ledger.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { readServices } from '#model/records/places/services-state.ts'
import { newServiceProvider } from '#model/rules/services/presets/apply-preset.ts'
import { quoteServiceOrder } from '#model/rules/services/quote-service-order.ts'
import { quoteRumourPurchase } from '#model/rules/services/rumours.ts'
import { campaign, holding, purse, shop } from '#model/testing/campaign.ts'
import { offersByKind, orderRequest, person, serviceProvider, serviceTown } from '#model/testing/services.ts'
import { getDialog } from '#platform/dialogs.ts'
import { answerQuestion } from '#platform/testing/answer-question.ts'
import { changeCampaign, readCampaign } from '#storage/db/change-table.ts'
import { defaultSeat, setSeat } from '#storage/device/seat.ts'
import { ensureDeviceCampaignReady } from '#storage/ops/seed-campaign.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { ReviewCardContext } from '#shell/review/review-cards.ts'
import { ServiceRequestList } from './service-request-list.tsx'
import { ServiceReviewCard } from './service-request-review.tsx'
import { ServiceProvidersSection } from './services-section.tsx'

// The campaign lives in device storage, which would otherwise carry over from one test to the
// next.
beforeEach(emptyDevice)
afterEach(() => setSeat(defaultSeat))

/**
 * The buyers are left out here, so that a test can spread this rumour and put its own list of
 * buyers beside it.
 */
const rumour = { id: 'r', teaser: 'Psst.', text: 'A ghost ship.', priceCopper: 5, once: 'party' } as const
const inn = serviceProvider('inn', { rumours: [{ ...rumour, buyers: [] }] })

function Screen() {
  // Undefined until the ledger has a shop to give, so the section appears a little after the first
  // render. That is why opening the screen ends with a wait for its heading.
  const shop = useLedgerValue(({ shops }) => shops[0])
  return (
    <ReviewCardContext value={ServiceReviewCard}>
      {shop && <ServiceProvidersSection shop={shop} payerId="ana" />}
      <ServiceRequestList />
    </ReviewCardContext>
  )
}

/**
 * Replaces the whole stored campaign with the given one, then starts following it and renders. The
 * device's own campaign is made ready first, so that the test's table is what remains. What
 * followCampaign returns is run when the test finishes, which ends the following. The router is
 * there for parts that need its context, with its history in memory.
 */
async function open(table: CampaignTable) {
  await ensureDeviceCampaignReady()
  await changeCampaign(() => table)
  onTestFinished(followCampaign())
  const routeTree = createRootRoute({ component: Screen })
  render(<RouterProvider router={createRouter({ routeTree, history: createMemoryHistory() }) as never} />)
  await screen.findByRole('heading', { name: 'Services' })
}

/**
 * Reads the storage again at each call, so it tells what was saved and not what the screen
 * believes.
 */
const stored = async () => readServices((await readCampaign()).journal.services)
const press = async (name: string | RegExp) => userEvent.click(await screen.findByRole('button', { name }))

test('a rumour that is bought while the DM writes takes nothing of it away', async () => {
  await open(serviceTown({ providers: [inn] }))
  await press('Configure Inn')
  const name = (await screen.findAllByLabelText('Name players see'))[0] as HTMLInputElement
  await userEvent.clear(name)
  await userEvent.type(name, 'The Gull')
  // The form is open with an unsaved name by now. The purchase goes past it, straight to the
  // ledger, so form and storage differ in two places: the name here, the buyers there.
  const { before } = quoteRumourPurchase(await readCampaign(), 'inn', 'r', 'ana')
  await runCommand({ kind: 'service-rumour', id: 'b', providerId: 'inn', rumourId: 'r', purseId: 'ana', before })
  // This wait shows that the purchase has reached the screen. Without it, the next check could
  // pass merely because nothing had been redrawn yet.
  await screen.findByText(/bought by 1/)
  expect(name.value).toBe('The Gull')
  await press('Save provider')
  await screen.findByText('Recorded.')
  // Both changes have to survive. A form that saved the provider as it was when opened would put
  // the empty list of buyers back.
  expect((await stored()).providers).toEqual([{ ...inn, name: 'The Gull', rumours: [{ ...rumour, buyers: ['ana'] }] }])
})

test('what was written for a service goes only when the DM is sure', async () => {
  await open(serviceTown({ providers: [inn] }))
  await press('Configure Inn')
  // The refusal comes first because it has to leave the provider there for the second round: one
  // provider is stored after "no", none after "yes".
  for (const isSure of [false, true]) {
    await press('Remove service provider')
    await waitFor(() => expect(getDialog()?.options.body).toContain('1 rumour'))
    await answerQuestion('Remove Inn?', isSure)
    await waitFor(async () => expect((await stored()).providers).toHaveLength(isSure ? 0 : 1))
  }
})

test('whoever is added can be asked for the service at once, and is found where the DM left them', async () => {
  // The shop names its keeper as plain text, and a person who answers to that name exists. The
  // form is expected to choose him without being told.
  const shops = [shop({ keeper: 'Tobin', locationId: 'docks' })]
  await open(serviceTown({ providers: [inn], people: [person('tobin')], shops }))
  await press(/^Add a service provider/)
  await userEvent.selectOptions(await screen.findByLabelText('Kind'), 'Workshop')
  // The keeper does it, unless the DM says otherwise.
  await press('Add service provider')
  await screen.findByRole('article', { name: 'Workshop · Scribe · Tobin' })
  const table = await readCampaign()
  // The inn was stored first, so the second entry is the workshop that was just added.
  const [, workshop] = readServices(table.journal.services).providers
  const order = orderRequest({ contributions: [] })
  // 5000 copper is 50 gp. A price for the new provider shows that it can be quoted without any
  // further setup.
  expect(quoteServiceOrder(table, workshop?.id ?? '', 'scroll-bless', 'ana', order).terms.priceCopper).toBe(5000)

  await press('Configure Inn')
  await press('Save provider')
  // Narrowed to what is inside an element labelled as the inn, so that the same word on another
  // card can't satisfy the wait.
  await screen.findByText('Recorded.', { selector: '[aria-label^="Inn"] *' })
  // Saving the inn again must not move it behind the workshop, neither in the storage nor among
  // the cards below.
  expect((await stored()).providers.map(({ id }) => id)).toEqual(['inn', workshop?.id])
  expect(screen.getAllByRole('article').map((card) => card.getAttribute('aria-label'))).toEqual([
    'Inn · Mira',
    'Workshop · Scribe · Tobin',
  ])
})

test('in a campaign without places and people, an inn takes its first guests after two forms', async () => {
  // The shop has only the names of a place and a keeper, with no location or person given for
  // either. The first form puts the shop on the map; the second then makes the provider.
  await open(campaign({ purses: [purse()], shops: [shop({ place: 'Wrenford', keeper: 'Tam' })] }))
  await press(/^Add a service provider/)
  await userEvent.type(await screen.findByLabelText('Region around it'), 'Coast')
  await press('Put the shop there')
  await userEvent.selectOptions(await screen.findByLabelText('Kind'), 'Inn')
  await press('Add service provider')
  await screen.findByRole('article', { name: 'Inn · Tam' })
  // Another press would leave the guests with two inns to choose from.
  await screen.findByText('Tam offers this here already. Change it under “Configure Inn”.')
  expect(screen.getByRole('button', { name: 'Add service provider' })).toHaveProperty('disabled', true)
  const table = await readCampaign()
  const [provider] = readServices(table.journal.services).providers
  const rooms = orderRequest({ beneficiaryPurseIds: ['ana'], inn: { tierKey: 'modest', meals: 0 } })
  // One guest in a modest room without meals comes to 50 copper, which is 5 sp.
  expect(quoteServiceOrder(table, provider?.id ?? '', 'stay', 'ana', rooms).terms.priceCopper).toBe(50)
})

test('a fence’s shop has all three terms before the DM hears of them', async () => {
  const fence = newServiceProvider({ id: 'fence', kind: 'fence', npcId: 'mira', shop: shop() })
  await open(serviceTown({ providers: [fence] }))
  await press('Configure Fence')
  await press('Apply to the shop')
  await screen.findByText('Fence preset applied to the shop.')
  expect((await readCampaign()).shops[0]).toMatchObject({ blackMarket: true, blackMarketPremium: 1.5, buyRate: 0.3 })
})

/** By key: two clicks that follow each other so closely count as one. */
async function decide(card: HTMLElement | undefined, key: 'a' | 'd') {
  // Earlier typing leaves the focus in a text field, where the key would be written as a letter
  // instead of deciding anything. The focus is moved within act so that React has dealt with it
  // before the key is pressed.
  act(() => card?.focus())
  await userEvent.keyboard(key)
}

test('the DM answers what was asked about an item, and denies only with a reason', async () => {
  // The item has a true name and the one shown while it is unidentified. The DM's card must tell
  // both.
  const ring = holding({ id: 'ring', name: 'Ring of doom', unidentified: { name: 'Odd ring' } })
  await open(serviceTown({ providers: [serviceProvider('sage')], holdings: [ring] }))
  const request = orderRequest({ itemHoldingId: 'ring' })
  for (const id of ['one', 'two']) {
    // Quoted anew in each round, since the first order has already changed the campaign when the
    // second is made.
    const { before } = quoteServiceOrder(await readCampaign(), 'sage', 'identify', 'ana', request)
    await runCommand({
      kind: 'service-order',
      id,
      providerId: 'sage',
      offerKey: 'identify',
      purseId: 'ana',
      request,
      before,
    })
  }
  const [first, second] = await screen.findAllByRole('article', { name: /^Service request: Ana/ })
  const one = within(first as HTMLElement)
  const two = within(second as HTMLElement)
  const answer = one.getByRole('button', { name: /^Answer/ })
  expect(answer).toHaveProperty('disabled', true)
  // Throws if the words aren't there, so this line is a check even without an expect.
  one.getByText('Only you know: Odd ring is Ring of doom (1 gp each).')
  await userEvent.type(one.getByLabelText(/^What Mira says/), 'It hums.')
  await userEvent.click(one.getByLabelText('Rename the item'))
  // Whoever leaves it as it stands doesn't lose the true one.
  expect(one.getByLabelText('New name')).toHaveProperty('value', 'Ring of doom')
  // What Mira says is written already, so the empty name alone is what disables the answer here.
  await userEvent.clear(one.getByLabelText('New name'))
  expect(answer).toHaveProperty('disabled', true)
  await userEvent.type(one.getByLabelText('New name'), 'Humming ring')
  await decide(first, 'a')
  await waitFor(async () => expect((await stored()).orders[0]?.status).toBe('completed'))
  expect((await readCampaign()).holdings[0]?.name).toBe('Humming ring')

  const deny = two.getByRole('button', { name: /^Deny/ })
  // Two spaces are no reason: the button has to stay disabled until there is something to read.
  await userEvent.type(two.getByLabelText(/^Note to the player/), '  ')
  expect(deny).toHaveProperty('disabled', true)
  await userEvent.type(two.getByLabelText(/^Note to the player/), 'Ask again tomorrow.')
  await decide(second, 'd')
  await waitFor(async () => expect((await stored()).orders[1]?.status).toBe('denied'))
})

// Three scrolls at 10 gp make the 30 gp that approving pays. Training is told as "up to" four days
// at a daily price, and approving it charges nothing yet.
test.each([
  ['workshop', 3, /3 × Scroll × 10 gp.*Approving pays The Full Sack 30 gp/],
  ['trainer', 4, /up to 4 training days at 10 gp a day.*Approving charges nothing yet/],
] as const)('before agreeing, the DM reads how much is asked of the %s', async (kind, units, told) => {
  // The preset offer is overridden to need the DM's review, so that the order waits as a request
  // and there is a card to read.
  const offer = { ...offersByKind[kind], review: 'dm' as const }
  await open(serviceTown({ providers: [serviceProvider(kind, { offers: [offer] })] }))
  const request = orderRequest({ units, ...(kind === 'trainer' && { beneficiaryPurseIds: ['ana'] }) })
  const { before } = quoteServiceOrder(await readCampaign(), kind, offer.key, 'ana', request)
  const order = { providerId: kind, offerKey: offer.key, purseId: 'ana', request, before }
  await runCommand({ kind: 'service-order', id: 'order', ...order })
  // The text of the whole card is compared, because the words are matched across whatever elements
  // they are split into.
  expect((await screen.findByRole('article', { name: /^Service request: Ana/ })).textContent).toMatch(told)
})
