/*
 * Tests the yard's forms on a rendered page, from what is typed to what the campaign holds
 * afterwards. `show` puts a campaign on the device and renders `Yard`; `open` does so with the
 * harbour and hands back the settings form and a way to save it. Saving is asynchronous, so the
 * tests wait for a message or a changed value before they read the campaign through `table()`.
 * Some send a damage command in between, to check that typed input and events are merged.
 */
import { createMemoryHistory, createRootRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { act, fireEvent, render, screen, waitFor, within } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { beforeEach, expect, onTestFinished, test } from 'vitest'
import { followCampaign, getSnapshot } from '#ledger/snapshot.ts'
import { ledgerActions } from '#ledger/ledger-actions.ts'
import { useLedgerValue } from '#ledger/use-ledger.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Vessel } from '#model/records/fleet/vessel.ts'
import { shipFingerprint } from '#model/rules/fleet/ship-fingerprint.ts'
import { campaign } from '#model/testing/campaign.ts'
import { fleetOf, gull, gullOf, harbour } from '#model/testing/ship.ts'
import { changeCampaign } from '#storage/db/change-table.ts'
import { ensureDeviceCampaignReady } from '#storage/ops/seed-campaign.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { DocksAndShipyardsPanel } from './docks-and-shipyards-panel.tsx'
import { ShipSettingsForm } from './ship-settings-form.tsx'
import { ShipWorkForm } from './ship-work-form.tsx'

// Nothing that one test stored may be found by the next.
beforeEach(emptyDevice)

const user = userEvent.setup()
/**
 * Takes a new snapshot at each call, so it shows the campaign after the latest save. Without a
 * campaign the test fails here and not at some later undefined.
 */
const table = (): CampaignTable => getSnapshot().table ?? expect.fail('There is no campaign.')

/** What the DM is shown for a property of the campaign: a ship, or the mill. */
function Yard({ id }: { id: string }) {
  // Read from the live ledger: once the mill is saved as a ship, `vessel` appears, and with it the
  // work form and the HP fields.
  const shown = useLedgerValue(({ holdings, journal }) => ({
    holding: holdings.find((holding) => holding.id === id),
    vessel: journal.fleet?.vessels.find(({ propertyId }) => propertyId === id),
  }))
  if (!shown?.holding) return null
  const { holding, vessel } = shown
  return (
    <>
      {vessel && <ShipWorkForm holding={holding} vessel={vessel} />}
      <ShipSettingsForm holding={holding} before={vessel} />
      <DocksAndShipyardsPanel />
    </>
  )
}

/**
 * The steps depend on their order: the device needs a campaign before that can be replaced by
 * `shown`, and the page is rendered only when the ledger follows it. What `followCampaign` returns
 * runs as clean-up when the test is over.
 */
async function show(id: string, shown: CampaignTable) {
  await ensureDeviceCampaignReady()
  await changeCampaign(() => shown)
  onTestFinished(followCampaign())
  // The page stands inside a router because the yard can show links. The history is kept in
  // memory, apart from the address of the test's window.
  const routeTree = createRootRoute({ component: () => <Yard id={id} /> })
  render(<RouterProvider router={createRouter({ routeTree, history: createMemoryHistory() }) as never} />)
}

async function open(id: string, vessel: Partial<Vessel> = {}) {
  await show(id, harbour({ vessel }))
  const form = await screen.findByRole('form', { name: 'Review ship settings' })
  // The button is looked up within the settings form, since the work form on the same page has a
  // "Save" of its own, and anew at each click.
  return { form: within(form), save: () => user.click(within(form).getByRole('button', { name: 'Save' })) }
}

/**
 * Sets the whole value in one event. `user.type` would read the braces and brackets of JSON as
 * special keys.
 */
const fill = (field: HTMLElement, value: string) => fireEvent.change(field, { target: { value } })

test('where there is no port yet, the way to one stands in place of a form that nobody could save', async () => {
  const { holdings, purses } = harbour()
  // Only the mill and the purses are taken over from the harbour, so its port is missing here.
  await show('mill', campaign({ holdings: holdings.filter(({ id }) => id === 'mill'), purses }))
  await screen.findByRole('link', { name: /^town or area/ })
  // Checked only after the link was found. Before the page is drawn, the form would be missing
  // anyway.
  expect(screen.queryByRole('form', { name: 'Review ship settings' })).toBeNull()
})

test('the mill becomes a ship with costs of its own, and nobody writes JSON', async () => {
  const { form, save } = await open('mill')
  // The blank at the end is expected to be gone from the stored name.
  fill(form.getByLabelText('Vessel type'), 'Mill boat ')
  fill(form.getByLabelText('Daily sailing maintenance/provisions (cp)'), '120')
  await save()
  await form.findByText('Review ship settings recorded.')
  // Index 1, because the harbour already has the gull.
  expect(fleetOf(table()).vessels[1]).toMatchObject({
    propertyId: 'mill',
    stats: { vesselType: 'Mill boat' },
    sailingCopper: 120,
  })
  // The second save goes through the same form, but the mill is a ship by now, so the command has
  // to start from the stored vessel and no longer from null.
  fill(form.getByLabelText('Size'), 'Large')
  await save()
  // Waits for the value itself, as the message of the first save may still be on the page.
  await waitFor(() => expect(fleetOf(table()).vessels[1]?.stats.size).toBe('Large'))
})

test('JSON that doesn’t read stays in its field, and outlasts a storm', async () => {
  const { form, save } = await open('gull')
  await user.click(form.getByRole('button', { name: /^Advanced components/ }))
  const json = form.getByLabelText<HTMLTextAreaElement>('Components (JSON)')
  const renamed = json.value.replace('"Sails"', '"Silk sails"')
  const broken = renamed.replace('"kind": "hull",', '"kind": "hull"')
  fill(json, broken)
  await save()
  expect((await screen.findByRole('alert')).textContent).toContain('Components: Line 6, column 5')
  expect(json.value).toBe(broken)

  const damage = { kind: 'ship-damage', propertyId: 'gull', componentId: 'helm', damage: 20, reason: '' } as const
  // Damages the helm while the broken text still stands in its field. The command needs the
  // fingerprint of the ship as it is at this moment.
  await act(() => ledgerActions.command({ ...damage, before: shipFingerprint(table(), 'gull') }))
  fill(json, renamed)
  await save()
  await screen.findByText('Review ship settings recorded.')
  // The helm's 30 HP come from the damage and the new name from the text, though that text was
  // made before the damage.
  expect(gullOf(table()).stats.components).toMatchObject([{ hp: 200 }, { hp: 30 }, { name: 'Silk sails' }])
})

test('what is mended at sea is written down as hit points, whatever hits the ship meanwhile', async () => {
  const components = gull.stats.components.map((part) => (part.kind === 'hull' ? { ...part, hp: 0 } : part))
  const { form, save } = await open('gull', { stats: { ...gull.stats, components } })
  fill(form.getByLabelText('Hull HP (of 200)'), '135')
  const damage = { kind: 'ship-damage', propertyId: 'gull', componentId: 'helm', damage: 20, reason: '' } as const
  await act(() => ledgerActions.command({ ...damage, before: shipFingerprint(table(), 'gull') }))
  await save()
  await form.findByText('Review ship settings recorded.')
  // 135 was typed, 30 is left by the damage, and 100 was touched by nobody. Saving the parts just
  // as they were when the typing began would have mended the helm.
  expect(gullOf(table()).stats.components.map(({ hp }) => hp)).toEqual([135, 30, 100])
})

test('a repair is quoted in the yard, up to what is broken', async () => {
  const [hull, ...others] = gull.stats.components
  // The hull has 155 of its 200 HP, so 45 is the most that can be repaired. The cast gives the
  // spread object the type of a part again.
  const components = [{ ...hull, hp: 155 } as (typeof others)[0], ...others]
  await open('gull', { mode: 'shipyard', facilityId: 'yard', stats: { ...gull.stats, components } })
  const work = within(screen.getByRole('form', { name: 'Propose ship work' }))
  const hp = work.getByLabelText<HTMLInputElement>('HP to repair')
  fill(hp, '46')
  expect(hp.validationMessage).toBe('Enter at most 45.')
  fill(hp, '45')
  // 45 HP come to 450 cp, and the time is rounded up to full days.
  expect(work.getByText(/^Quote/).textContent).toMatch(/^Quote: 4 gp, 5 sp full contractor cost · 3 worker days/)
  await user.click(work.getByRole('button', { name: 'Save' }))
  await work.findByText('Propose ship work recorded.')
  expect(fleetOf(table()).work).toMatchObject([{ effect: { kind: 'repair', componentId: 'hull', hp: 45 } }])
})

test('a dock that gets an owner closes to the public and moves there', async () => {
  await open('gull')
  await user.click(screen.getByRole('button', { name: /^Docks & shipyards/ }))
  await user.click(screen.getByRole('button', { name: 'Add dock / shipyard' }))
  const form = within(screen.getByRole('form', { name: 'Review dock / shipyard' }))
  await user.click(form.getByRole('combobox', { name: 'Shipyard property' }))
  await user.click(screen.getByRole('option', { name: 'Old mill' }))
  await user.click(form.getByRole('button', { name: 'Save' }))
  await form.findByText('Review dock / shipyard recorded.')
  // Only the owner was chosen in the form; that the dock is closed and lies at the port follows
  // from this choice.
  expect(fleetOf(table()).facilities[1]).toMatchObject({ propertyId: 'mill', public: false, locationId: 'port' })
  // The next one is another.
  const owner = form.getByRole<HTMLInputElement>('combobox', { name: 'Shipyard property' })
  expect(owner.value).toBe('Commercial service · no owned parcel')
})
