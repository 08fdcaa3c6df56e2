/*
 * Plays one month of a party's life as a chain of commands and checks that quotes, ledger,
 * balances and news agree. A shared town is built once; each step feeds the table it yields into
 * the next, with player orders quoted from Ana's own view of the table. First come purchases paid
 * at once, then a thirty-day plan, then its application. The same figures are then expected in the
 * campaign and in the player's copy.
 */
import { expect, test } from 'vitest'
import { applyCommand } from '../../engine/apply-command.ts'
import type { CommandInput } from '../../engine/vocabulary.ts'
import type { Actor } from '../../records/actor.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { emptyPropertyOperations } from '../../records/estates/property-operations.ts'
import type { PropertyTemplate } from '../../records/estates/property-template.ts'
import type { ServiceOrderRequest } from '../../records/places/service-order-request.ts'
import { daysNews } from '../../rules/answers/days-news.ts'
import { toldAnswers } from '../../rules/answers/told-answers.ts'
import { newPropertySite } from '../../rules/estates/setup-purchased-property.ts'
import { loanRequestNote } from '../../rules/services/bank-loans.ts'
import { newServiceProvider } from '../../rules/services/presets/apply-preset.ts'
import { quoteServiceOrder } from '../../rules/services/quote-service-order.ts'
import { defaultSmithProfile } from '../../rules/smithing/default-forge.ts'
import { quoteSmithCommission } from '../../rules/smithing/quote-commission.ts'
import { dm, holding, money, player, shop } from '../../testing/campaign.ts'
import { offersByKind, orderRequest, person, serviceProvider, serviceTown } from '../../testing/services.ts'
import { playerView } from '../../view/player-view.ts'

const ana = player('ana')
const gull = shop({ locationId: 'docks' })
const bank = newServiceProvider({ id: 'bank', kind: 'bank', shop: gull, npcId: 'mira' })
const house: PropertyTemplate = { key: 'house', name: 'House', propertyType: 'residence', capabilities: ['rental'] }

/** Everything that a town has for a party, and Ana's house in it. */
const town = serviceTown({
  providers: [
    serviceProvider('inn'),
    serviceProvider('temple'),
    serviceProvider('courier', { destinations: [{ locationId: 'mill', deciMiles: 125, days: 4 }] }),
    bank,
  ],
  shops: [gull],
  holdings: [holding({ id: 'cottage', name: 'Cottage', kind: 'property', locationId: 'docks' })],
  people: [person('hild', { blacksmithServices: true }), person('elm', { locationId: 'mill' })],
  world: { conversations: [{ id: 'elm:ana', npcId: 'elm', purseId: 'ana', messages: [] }] },
  journal: { propertyOperations: { ...emptyPropertyOperations(), templates: [house] } },
})

/**
 * A step is either a finished command or a function that builds one from Ana's copy, for orders
 * whose quote depends on the steps before it.
 */
type Step = readonly [Actor, CommandInput | ((table: CampaignTable) => CommandInput)]

const run = (table: CampaignTable, steps: readonly Step[]) =>
  steps.reduce((now, [actor, command]) => {
    // The view is taken from the table as it stands at this step, and the command then runs on the
    // full table. An order quoted from the player's copy must therefore also hold for the campaign
    // itself.
    return applyCommand(now, actor, typeof command === 'function' ? command(playerView(now, ana)) : command)
  }, table)

/** Ana orders what her player's own copy of the campaign offers. */
const orders = (kind: 'inn' | 'temple' | 'courier', fields: Partial<ServiceOrderRequest>): Step => [
  ana,
  (copy) => {
    const [offerKey, request] = [offersByKind[kind].key, orderRequest(fields)]
    // The quote's `before` travels with the order, so the command carries what Ana was shown for
    // exactly this offer, purse and request.
    const { before } = quoteServiceOrder(copy, kind, offerKey, 'ana', request)
    return { id: kind, kind: 'service-order', providerId: kind, offerKey, purseId: 'ana', request, before }
  },
]

/**
 * Five parts are all plain, with wood for the handle and steel for the rest. A null `holdingId`
 * means that no part names a holding of Ana's.
 */
const design = {
  itemKey: 'sword',
  name: 'Dawn',
  engraving: '',
  enchantmentKey: null,
  parts: ['blade', 'handle', 'pommel', 'hilt', 'crossguard'].map((partKey) => ({
    partKey,
    optionKey: 'plain',
    materialKey: partKey === 'handle' ? 'wood' : 'steel',
    holdingId: null,
  })),
}

const site = newPropertySite('cottage', house, [])
const tenancy = { tenant: 'The Fenns', occupied: true, active: true, periodDays: 30, notes: '' }
const rental = { ...tenancy, propertyId: 'cottage', incomeCopper: 500, upkeepCopper: 50 }
/**
 * With 500 basis points for 30 days and no compounding, a principal of 3000 copper runs up 3000 ×
 * 500 / 10,000 = 150 in one period.
 */
const debt = { name: 'A horse.', purseId: 'ana', lenderId: '', rateBps: 500, periodDays: 30, compound: false }

/** Ana's movements of money, in the campaign or in a player's copy of it. */
const moved = ({ ledger }: CampaignTable) =>
  Object.fromEntries(
    ledger
      .filter(({ purseId, copper }) => purseId === 'ana' && copper !== 0)
      .map(({ summary, copper }) => [summary.replace('Finance: ', ''), copper]),
  )

test('a month in town costs and brings what was shown before, as the ledger has it and both sides hear', () => {
  const note = `${loanRequestNote(bank, 'Mira')}A horse`
  // The order matters: the forge and the property site are set up before they are used, and the
  // loan is asked for, then approved, before its terms are set under the id `debt-loan`. Ana's
  // orders come last, each quoted from what the earlier steps left.
  const busy = run(town, [
    [
      dm,
      { id: 'f', kind: 'smith-profile', shopId: 'shop', before: null, profile: defaultSmithProfile('shop', 'hild') },
    ],
    [dm, { id: 's', kind: 'estate-site', before: null, site }],
    [dm, { id: 'r', kind: 'estate-rent', before: null, rental }],
    [ana, { id: 'loan', kind: 'loan', purseId: 'ana', copper: 3000, note }],
    [dm, { id: 'y', kind: 'decision', loanId: 'loan', status: 'approved' }],
    [dm, { id: 't', kind: 'finance-terms', loanId: 'debt-loan', terms: { ...debt, payment: 1000 } }],
    orders('inn', { beneficiaryPurseIds: ['ana'], units: 2, inn: { tierKey: 'modest', meals: 0 } }),
    orders('temple', { beneficiaryPurseIds: ['ana'] }),
    orders('courier', { letter: { recipientNpcId: 'elm', text: 'Come home.' } }),
    [
      ana,
      (copy) => {
        // Quoted inside the step because the forge `shop` only gets its smith profile in the first
        // step of this run.
        const { before } = quoteSmithCommission(copy, 'shop', 'ana', design)
        return { id: 'sword', kind: 'smith-order', shopId: 'shop', purseId: 'ana', design, before }
      },
    ],
  ])
  const paidAtOnce = {
    'Loan approved': 3000,
    'Rooms · The Full Sack': -100,
    'Cure Wounds on Ana · The Full Sack': -1000,
    'Letter to Elm · The Full Sack': -25,
    'Commission Dawn from Hild': -1925,
  }
  // These five movements add up to −50, so a purse that began with 10,000 copper holds 9950. Lines
  // are keyed by their summary without the finance prefix, so the order of the ledger doesn't
  // matter here.
  expect(moved(busy)).toEqual(paidAtOnce)

  // Planning moves no coins yet; it only stores a quote, which the next checks read from the
  // latest downtime entry.
  const planned = run(busy, [[dm, { id: 'd', kind: 'downtime-plan', name: 'June', days: 30 }]])
  const quote = planned.journal.finance?.downtime.at(-1)?.quote
  // Each row is name, amount paid and interest. The payment of 1000 on the horse covers the 150
  // interest first, so only 850 comes off the principal.
  expect(quote?.lines.map(({ name, paid, interest }) => [name, paid, interest])).toEqual([
    ['Cottage: rent', 500, 0],
    ['A horse.', 1000, 150],
    ['Cottage: upkeep', 50, 0],
  ])
  // 9950 + 500 rent − 1000 loan payment − 50 upkeep = 9400.
  expect(quote?.balances[0]).toEqual({ purseId: 'ana', before: 9950, after: 9400 })

  const after = run(planned, [[dm, { id: 'ok', kind: 'downtime-apply', downtimeId: 'd', endSession: false }]])
  const copy = playerView(after, ana)
  const lines = { ...paidAtOnce, 'June: Cottage: rent': 500, 'June: A horse.': -1000, 'June: Cottage: upkeep': -50 }
  // The player's copy must show the same movements as the campaign, those paid at once as well as
  // those of the month, which carry the plan's name in front.
  expect([moved(after), moved(copy)]).toEqual([lines, lines])
  expect([money(after, 'ana'), money(copy, 'ana')]).toEqual([9400, 9400])

  // 3000 + 150 − 1000 leaves 2150 copper, told as 21 gp, 5 sp. The sword takes 3 days and the
  // letter 4, so days 15 and 16 both count from day 12.
  const happened = [
    'A horse: 1 gp, 5 sp interest; 21 gp, 5 sp owed.',
    'Dawn: 3/3 days; ready; completed campaign day 15.',
    'Courier · Letter to Elm: Delivered campaign day 16. In your thread with Elm.',
  ]
  expect(after.journal.events.map(({ summary }) => summary)).toEqual(expect.arrayContaining(happened))
  expect(toldAnswers(copy, ['ana'])).toContainEqual(
    expect.objectContaining({ text: 'Ready to collect at The Full Sack: Dawn', href: '/shop/shop#forge', stays: true }),
  )
  const [news] = daysNews(copy)
  // Both lists are sorted because only the content of the news matters, not its order. It joins
  // what happened with the month's money: 500, 1000 and 50 copper read as 5 gp, 10 gp and 5 sp.
  expect(news?.lines.toSorted()).toEqual(
    [...happened, 'Cottage: rent: +5 gp', 'A horse: −10 gp', 'Cottage: upkeep: −5 sp'].toSorted(),
  )
})
