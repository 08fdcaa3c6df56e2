import { createMemoryHistory, createRootRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { act, fireEvent, render, screen, waitFor, within } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { beforeEach, expect, onTestFinished, test } from 'vitest'
import { followCampaign, getSnapshot } from '#ledger/snapshot.ts'
import { ledgerActions } from '#ledger/use-ledger.ts'
import { emptyPropertyOperations } from '#model/records/estates/property-operations.ts'
import type { PropertyTemplate } from '#model/records/estates/property-template.ts'
import { campaign } from '#model/testing/campaign.ts'
import { PreferencesProvider } from '#platform/preferences/preferences-provider.tsx'
import { unhurried } from '#platform/testing/unhurried.ts'
import { changeCampaign } from '#storage/db/change-table.ts'
import { ensureDeviceCampaignReady } from '#storage/ops/seed-campaign.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { EstateWorkshop } from './estate-workshop.tsx'
import { presetTemplate } from './property-presets.ts'

beforeEach(emptyDevice)

const user = userEvent.setup()
const { recipes: _, ...sawmill } = presetTemplate('sawmill')
const mill: PropertyTemplate = { ...sawmill, key: 'mill', name: 'Mill' }
const barn: PropertyTemplate = { ...presetTemplate('granary'), key: 'barn', name: 'Barn' }

const saveElsewhere = (template: PropertyTemplate, before: PropertyTemplate | null = null) =>
  act(() => ledgerActions.command({ kind: 'estate-template', before, template, materials: [] }))

const storedTemplates = () => getSnapshot().table?.journal.propertyOperations?.templates

async function openWorkshop(...templates: PropertyTemplate[]) {
  await ensureDeviceCampaignReady()
  await changeCampaign(() => campaign({ journal: { propertyOperations: { ...emptyPropertyOperations(), templates } } }))
  onTestFinished(followCampaign())
  const routeTree = createRootRoute({ component: EstateWorkshop })
  render(<RouterProvider router={createRouter({ routeTree, history: createMemoryHistory() }) as never} />, {
    wrapper: PreferencesProvider,
  })
  return within(await screen.findByRole('form', { name: 'Save property template' }))
}

const choose = async (label: string, option: string) => {
  await user.click(screen.getByRole('combobox', { name: label }))
  await user.click(screen.getByRole('option', { name: option }))
}

test('a template being typed outlasts what other windows save, and takes over what they changed of it', async () => {
  const form = await openWorkshop(mill)
  await choose('Edit a property template', 'Mill')
  const name = form.getByLabelText<HTMLInputElement>('Template name')
  await user.type(name, ' on the weir')
  await saveElsewhere(barn)
  await saveElsewhere({ ...mill, capabilities: ['postal'] }, mill)
  expect(name.value).toBe('Mill on the weir')
  await user.click(form.getByRole('button', { name: 'Save' }))
  await waitFor(() =>
    expect(storedTemplates()).toMatchObject([
      { key: 'barn' },
      { key: 'mill', name: 'Mill on the weir', capabilities: ['postal'] },
    ]),
  )
})

test('JSON that doesn’t fit stays in its field; a field that is changed after it counts instead', async () => {
  const form = await openWorkshop()
  await user.click(form.getByRole('button', { name: /^Advanced template/ }))
  const json = form.getByLabelText<HTMLTextAreaElement>('Advanced property template JSON')
  const written = '{\n"key": "mill",\n"name": "Mill",\n}'
  fireEvent.change(json, { target: { value: written } })
  await user.click(form.getByRole('button', { name: 'Save' }))
  expect((await form.findByRole('alert')).textContent).toContain('Line 4, column 1')
  expect(json.value).toBe(written)
  await user.click(form.getByLabelText('postal'))
  await user.click(form.getByRole('button', { name: 'Bring it back' }))
  expect(json.value).toBe(written)
  await user.click(form.getByLabelText('trade'))
  await user.click(form.getByRole('button', { name: 'Save' }))
  await screen.findByText('“Warehouse or lockup” saved.')
  expect(storedTemplates()).toMatchObject([{ key: 'warehouse', capabilities: ['storage', 'postal', 'trade'] }])
})

test('from a preset to a mill where a barn can be built', async () => {
  const form = await openWorkshop(barn)
  await choose('Property / building preset', 'Logging camp or sawmill')
  await user.click(form.getByRole('button', { name: 'Save' }))
  await user.click(await screen.findByRole('button', { name: 'Add work to Logging camp or sawmill' }))
  const material = within(screen.getByRole('form', { name: 'Add a reviewed material definition' }))
  await user.click(material.getByRole('button', { name: 'Save' }))
  const recipe = within(screen.getByRole('form', { name: /^Add construction/ }))
  fireEvent.change(await recipe.findByLabelText('Required Building timber (bundle)'), { target: { value: '12' } })
  await choose('Completed building / upgrade template', 'Barn')
  await user.click(recipe.getByRole('button', { name: 'Save' }))
  await recipe.findByText(/recorded\.$/)
  await unhurried()
  await user.click(recipe.getByRole('button', { name: 'Save' }))
  await recipe.findByText(/^This recipe key already exists/)
  const built = { key: 'build-house', resultTemplateKey: 'barn', materials: [{ materialKey: 'timber', quantity: 12 }] }
  expect(storedTemplates()?.[1]?.recipes).toMatchObject([built])
})
