/*
 * Puts one part of the estates screen on show in a test, fed by a stored campaign that holds a
 * single mill. The campaign is written first, then the seat is set and the campaign followed, and
 * only then is the part rendered. A small page reads the holding and the operations from the
 * ledger, so what a test changes there reaches the part again, while the site is handed over as
 * the constant below.
 */
import type { ReactNode } from 'react'
import { createMemoryHistory, createRootRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { render } from '@testing-library/react'
import { onTestFinished } from 'vitest'
import { followCampaign } from '#ledger/snapshot.ts'
import { useLedgerValue } from '#ledger/use-ledger.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { EstateStaff } from '#model/records/estates/estate-staff.ts'
import { type PropertyOperationsState, readPropertyOperations } from '#model/records/estates/property-operations.ts'
import type { PropertySite } from '#model/records/estates/property-site.ts'
import type { Holding } from '#model/records/items/holding.ts'
import { campaign, holding, purse, shop, stockLine } from '#model/testing/campaign.ts'
import { changeCampaign } from '#storage/db/change-table.ts'
import { defaultSeat, setSeat } from '#storage/device/seat.ts'
import { ensureDeviceCampaignReady } from '#storage/ops/seed-campaign.ts'
import { ThemedPromptHost } from '#ui/dialogs/themed-prompt-host.tsx'

/**
 * Spread into the site and the manager; the holding in the campaign has the same id, and that ties
 * the three together.
 */
const mill = { propertyId: 'mill' }
const site: PropertySite = {
  ...mill,
  templateKey: 'mill',
  enabled: true,
  access: 'owner',
  accessPurseIds: [],
  capacityWeight: null,
  completedTemplates: [],
  notes: '',
}
/**
 * The key has to match the site's templateKey, or the mill would have no template to take its
 * storage and rental from.
 */
const templates: PropertyOperationsState['templates'] = [
  {
    key: 'mill',
    name: 'Mill',
    propertyType: 'workshop',
    capabilities: ['storage', 'rental'],
    rental: { incomeCopper: 850, upkeepCopper: 120, periodDays: 14 },
    recipes: [],
  },
]

/** The manager of the mill. */
export const tamsin: EstateStaff = {
  ...mill,
  id: 'tamsin',
  name: 'Tamsin',
  role: 'manager',
  wageCopper: 0,
  periodDays: 7,
  status: 'active',
  manager: true,
  duties: [],
  budgetCopper: 0,
  budgetPeriodDays: 7,
  budgetStartDay: 0,
  budgetSpentCopper: 0,
  notes: '',
}

interface Shown {
  holding: Holding
  site: PropertySite
  state: PropertyOperationsState
}

/** Ana's mill on day 12, as the DM or the player with these purses sees a part of it. */
export async function openMill(
  Part: (shown: Shown) => ReactNode,
  operations: Partial<PropertyOperationsState>,
  purseIds?: string[],
  /** What else is otherwise in its campaign. */
  change: (table: CampaignTable) => CampaignTable = (table) => table,
): Promise<void> {
  const vale = { id: 'vale', kind: 'region', parentId: null, name: 'The Lower Vale', description: '' } as const
  await ensureDeviceCampaignReady()
  // The callback ignores the table it could build on, so a test starts from this campaign whatever
  // was stored before. The caller's change runs last, over the finished table, and can replace any
  // of it.
  await changeCampaign(() =>
    change(
      campaign({
        purses: [purse(), purse({ id: 'ben', name: 'Ben' })],
        holdings: [holding({ id: 'mill', name: 'Mill', kind: 'property', locationId: 'vale' })],
        shops: [shop({ locationId: 'vale' })],
        stock: [stockLine({ id: 'beam', name: 'Beam' }), stockLine({ id: 'slate', name: 'Slate' })],
        journal: {
          market: { locations: [vale], currentLocationId: 'vale' },
          finance: { day: 12, loans: [], downtime: [], rules: [] },
          propertyOperations: readPropertyOperations({ templates, sites: [site], ...operations }),
        },
      }),
    ),
  )
  // Without purses the seat stays as it is. An empty list still makes a player, one who holds no
  // purse.
  if (purseIds) setSeat({ ...defaultSeat, role: 'player', purseIds })
  // Registered even when no purses were given, so a seat that the test sets itself doesn't leak
  // into the next one.
  onTestFinished(() => setSeat(defaultSeat))
  onTestFinished(followCampaign())
  const Page = () => {
    const shown = useLedgerValue(({ holdings, journal }) => ({
      holding: holdings.find(({ id }) => id === 'mill'),
      state: readPropertyOperations(journal.propertyOperations),
    }))
    // Draws nothing until the ledger has the mill, so a test has to wait for the part to appear.
    return shown?.holding ? <Part holding={shown.holding} site={site} state={shown.state} /> : null
  }
  // A single root route is enough for parts that use the router. The prompt host stands beside the
  // page so that a question asked by the part has somewhere to appear.
  const routeTree = createRootRoute({
    component: () => (
      <>
        <Page />
        <ThemedPromptHost />
      </>
    ),
  })
  render(<RouterProvider router={createRouter({ routeTree, history: createMemoryHistory() }) as never} />)
}
