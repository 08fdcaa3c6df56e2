/*
 * Stores a small campaign on an empty device, takes a seat and renders the links to features in a
 * router, then reads them as the DM and as a player would. The same table serves all tests, so
 * differences in the figures come from the role and the purses of the seat.
 */
import { createMemoryHistory, createRootRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, onTestFinished, test } from 'vitest'
import { followCampaign } from '#ledger/snapshot.ts'
import { campaign, holding, purse, quest } from '#model/testing/campaign.ts'
import { changeCampaign } from '#storage/db/change-table.ts'
import { defaultSeat, setSeat } from '#storage/device/seat.ts'
import { ensureDeviceCampaignReady } from '#storage/ops/seed-campaign.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { CampaignToolLinks } from './campaign-tool-links.tsx'
import { FeatureLink } from './feature-link.tsx'

beforeEach(emptyDevice)
// `open` sets a seat only for players; the DM's tests rely on the default one, which has to be
// back by then.
afterEach(() => setSeat(defaultSeat))

const house = (id: string, purseId: string, quantity = 1) =>
  holding({ id, purseId, quantity, kind: 'property', name: 'House' })

/**
 * The counts below rest on this: the house with quantity 0 counts for nobody, which leaves two for
 * the DM and one for a seat with the purse 'ana'. The archived quest isn't counted, which leaves
 * one active.
 */
const table = campaign({
  purses: [purse(), purse({ id: 'ben', name: 'Ben' })],
  holdings: [house('a', 'ana'), house('b', 'ben'), house('sold', 'ana', 0)],
  journal: {
    quests: {
      quests: [
        quest({ audience: { kind: 'party' } }),
        quest({ id: 'old', archived: true, audience: { kind: 'party' } }),
      ],
    },
  },
})

/**
 * The device's campaign has to be ready before its table is replaced. The last step waits for a
 * region, so a component given here must render a labelled section.
 */
async function open(role: 'dm' | 'player', component = () => <CampaignToolLinks />) {
  await ensureDeviceCampaignReady()
  await changeCampaign(() => table)
  if (role === 'player') setSeat({ ...defaultSeat, role, purseIds: ['ana'] })
  onTestFinished(followCampaign())
  const routeTree = createRootRoute({ component })
  render(<RouterProvider router={createRouter({ routeTree, history: createMemoryHistory() }) as never} />)
  await screen.findByRole('region')
}

test('the DM has the tools in two groups, which tell their figures while they are closed', async () => {
  await open('dm')
  // Figures follow the order of the group, with features that have none skipped. The pattern is
  // open at its end, so what follows the day isn't checked.
  await screen.findByRole('button', {
    name: /^Sessions & records ?0 visible entries · 1 active quest · Campaign day 0/,
  })
  await screen.findByRole('button', {
    name: /^Economy & properties ?0 pending financial requests · 2 owned properties/,
  })
})

test('a player has a row for each feature that is open to players, about what is their own', async () => {
  await open('player')
  await screen.findByText('1 owned property')
  // Cuts off the five characters of "Open ", which stand in the name for screen readers.
  const names = screen.getAllByRole('link').map((link) => link.querySelector('.link-row-name')?.textContent.slice(5))
  // These are titles as the DM has them; players see quests as 'Quest log', so 'Quests' among the
  // names would mean the wrong wording.
  const isDms = (name = '') => ['Quests', 'Review Inbox', 'Financial Settings'].includes(name)
  expect(names).toEqual(expect.arrayContaining(['Trade Exchanges', 'My Finances', 'Quest log', 'Factions']))
  expect(names.filter(isDms)).toEqual([])
  // The `from` in the address is what the feature's screen reads for its way back.
  expect(screen.getByRole('link', { name: /^Open Quest log/ }).getAttribute('href')).toContain('from=')
})

test.each([
  ['dm', ['Full ledger →', 'Open Quests →']],
  ['player', ['Open Quest log →']],
] as const)('links to features lead the %s only where there is something for them', async (role, expected) => {
  await open(role, () => (
    <section aria-label="Links">
      <FeatureLink feature="reports">Full ledger</FeatureLink>
      <FeatureLink feature="quests" />
    </section>
  ))
  // Comparing the whole list also proves the absence: reports give a player no link, even with a
  // text of their own.
  expect(screen.getAllByRole('link').map(({ textContent }) => textContent)).toEqual(expected)
})
