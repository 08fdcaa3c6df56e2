/*
 * Lets a player take goods out of a store that belongs to the party, once at a desk and once on a
 * phone. The campaign is loaded with goods already at the mill, so the test begins at the
 * withdrawal itself: the player requests, the DM approves, the player collects, and both pages
 * have to show the same rest. Both sides use the same kind of device, and reach the store through
 * openStore.
 */
import type { Page } from 'playwright-core'
import { inject, test } from 'vitest'
import { readPropertyOperations } from '#model/records/estates/property-operations.ts'
import { campaign, holding, purse } from '#model/testing/campaign.ts'
import { createDmAccount } from './dm-account.ts'
import { expectUsable } from './expect-usable.ts'
import { joinRoom, readLink, startRoom } from './host-campaign.ts'
import { openCampaign } from './open-campaign.ts'
import { phone, travel, wide } from './travel.ts'

/**
 * Puts a holding into the mill's store; the id has to be that of the mill among the holdings
 * below.
 */
const custody = { kind: 'property', propertyId: 'mill' } as const
/**
 * Ties the mill to its template by templateKey. Withdrawals need approval here, and the planks
 * weigh 6 × 12.5 = 75 of the 100 that fit.
 */
const site = {
  propertyId: 'mill',
  templateKey: 'mill',
  enabled: true,
  access: 'party-members',
  accessPurseIds: [],
  withdrawalApproval: true,
  capacityWeight: 100,
  completedTemplates: [],
  notes: '',
} as const
const table = campaign({
  purses: [purse(), purse({ id: 'fund', name: 'Party fund', kind: 'party' })],
  holdings: [
    holding({ id: 'mill', name: 'Old mill', kind: 'property', purseId: 'fund', locationId: 'vale' }),
    holding({ id: 'planks', name: 'Planks', purseId: 'fund', quantity: 6, weight: 12.5, custody }),
    holding({ id: 'blade', name: 'Wrapped blade', custody }),
  ],
  journal: {
    market: {
      locations: [{ id: 'vale', kind: 'region', parentId: null, name: 'The vale', description: '' }],
      currentLocationId: 'vale',
    },
    propertyOperations: readPropertyOperations({
      templates: [
        { key: 'mill', name: 'Mill', propertyType: 'workshop', capabilities: ['storage', 'rental'], recipes: [] },
      ],
      sites: [site],
    }),
  },
})

// The first entry goes into the test's name, the second opens both pages. Each device gets an
// account and a campaign of its own, so neither finds the other's withdrawal.
test.each([
  ['at a desk', { viewport: wide }],
  ['on a phone', { viewport: phone, hasTouch: true, isMobile: true }],
])('a player takes from the party’s store what the DM allows, %s', async (_, device) => {
  const account = await createDmAccount(inject('site'), `mill-${Date.now()}-${Math.random()}@example.org`)
  const { page: dm } = await travel('/settings', { asDm: true, account, ...device })
  await openCampaign(dm, table)
  await dm.goto('/share')
  await startRoom(dm)
  const player = await joinRoom(await readLink(dm), 'Ana', device)

  // Whoever presses the planks in the picture stands before the form that takes them out.
  await openStore(player)
  // The planks have to be the first thing in the picture: the form isn't told what to take, and
  // the DM is later asked for 4 × Planks.
  await player.locator('.store > button').first().click()
  const slip = (page: Page) => page.getByRole('form', { name: 'Move stored goods' })
  await slip(player).getByLabel('Item quantity').fill('4')
  await slip(player).getByRole('button', { name: 'Request withdrawal' }).click()
  await slip(player).getByText('Move stored goods recorded.').waitFor()
  await expectUsable(player)

  await openStore(dm)
  await dm.getByRole('button', { name: 'Approve withdrawal' }).click()
  // The DM's own page has to show the approval before the player collects.
  await dm.getByRole('heading', { name: /Withdrawal: 4 × Planks · approved/ }).waitFor()
  await slip(player).getByRole('button', { name: 'Collect approved withdrawal' }).click()
  // 6 less 4, first for the one who took them and then for the DM, whose page hears of it through
  // the room.
  await player.getByText('2 × Planks').waitFor()
  await dm.getByText('2 × Planks').waitFor()

  const closed = dm.locator('.operations .disclosure-summary[aria-expanded=false]')
  // A section that opens no longer matches, so the first match is the next closed one, and those
  // that appear inside an opened section get their turn too. It ends only if each press opens
  // something.
  while ((await closed.count()) > 0) await closed.first().click()
  await expectUsable(dm)
})

async function openStore(page: Page) {
  await page.goto('/features/properties')
  await page.getByRole('button', { name: /^Storage & material staging/ }).click()
}
