/*
 * Drives the whole workshop through its screen, against a real device campaign and the followed
 * ledger. `openWorkshop` prepares the stored templates and renders; after that the tests act by
 * role and label and check both what is shown and what is stored. They cover merging with saves
 * from elsewhere, JSON that can't be read, and the way from a preset to recorded work.
 */
import { createMemoryHistory, createRootRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { act, fireEvent, render, screen, waitFor, within } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { beforeEach, expect, onTestFinished, test } from 'vitest'
import { followCampaign, getSnapshot } from '#ledger/snapshot.ts'
import { ledgerActions } from '#ledger/ledger-actions.ts'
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

// The tests write to device storage, so without this the templates of one would turn up in the
// next.
beforeEach(emptyDevice)

const user = userEvent.setup()
/**
 * Leaves out the preset's recipes, so that a template made of this begins without work.
 */
const { recipes: _, ...sawmill } = presetTemplate('sawmill')
const mill: PropertyTemplate = { ...sawmill, key: 'mill', name: 'Mill' }
/**
 * Keeps all that its preset brings; only the key and name are replaced.
 */
const barn: PropertyTemplate = { ...presetTemplate('granary'), key: 'barn', name: 'Barn' }

/**
 * Saves by command, past the open form, as another window would. A `before` of null stands for a
 * template that is new. `act` lets React take in the change before the test goes on.
 */
const saveElsewhere = (template: PropertyTemplate, before: PropertyTemplate | null = null) =>
  act(() => ledgerActions.command({ kind: 'estate-template', before, template, materials: [] }))

const storedTemplates = () => getSnapshot().table?.journal.propertyOperations?.templates

/**
 * The order matters: the campaign must exist before it is changed, and it holds the given
 * templates before anything follows or renders it.
 */
async function openWorkshop(...templates: PropertyTemplate[]) {
  await ensureDeviceCampaignReady()
  await changeCampaign(() => campaign({ journal: { propertyOperations: { ...emptyPropertyOperations(), templates } } }))
  // Following gives back its own end, which runs even when the test fails.
  onTestFinished(followCampaign())
  const routeTree = createRootRoute({ component: EstateWorkshop })
  render(<RouterProvider router={createRouter({ routeTree, history: createMemoryHistory() }) as never} />, {
    wrapper: PreferencesProvider,
  })
  // The tools render nothing until the property state is there, so this button shows that the
  // ledger has been read.
  await screen.findByRole('button', { name: /^Docks/ })
}

const templateForm = async () => within(await screen.findByRole('form', { name: 'Save property template' }))

/**
 * The options are looked up without waiting, so a missing one fails at once.
 */
const choose = async (label: string, option: string) => {
  await user.click(screen.getByRole('combobox', { name: label }))
  await user.click(screen.getByRole('option', { name: option }))
}

test('a template being typed outlasts what other windows save, and takes over what they changed of it', async () => {
  await openWorkshop(mill)
  await user.click(screen.getByRole('button', { name: /^Mill/ }))
  const form = await templateForm()
  const name = form.getByLabelText<HTMLInputElement>('Template name')
  // Typing goes on at the end of the present value, which makes “Mill on the weir”.
  await user.type(name, ' on the weir')
  await saveElsewhere(barn)
  // Changes only the capabilities, while the form holds only a changed name, so both can be kept.
  await saveElsewhere({ ...mill, capabilities: ['postal'] }, mill)
  expect(name.value).toBe('Mill on the weir')
  await user.click(form.getByRole('button', { name: 'Save' }))
  // The array has to match in length and order too, so a second mill beside the first would fail.
  await waitFor(() =>
    expect(storedTemplates()).toMatchObject([
      { key: 'barn' },
      { key: 'mill', name: 'Mill on the weir', capabilities: ['postal'] },
    ]),
  )
})

test('JSON that doesn’t fit stays in its field; a field that is changed after it counts instead', async () => {
  await openWorkshop()
  await choose('Property / building preset', 'Warehouse or lockup')
  const form = await templateForm()
  await user.click(form.getByRole('button', { name: /^Advanced template/ }))
  const json = form.getByLabelText<HTMLTextAreaElement>('Advanced property template JSON')
  const written = '{\n"key": "mill",\n"name": "Mill",\n}'
  // Sets the text in one go; `user.type` would read the opening brace as the start of a key name.
  fireEvent.change(json, { target: { value: written } })
  await user.click(form.getByRole('button', { name: 'Save' }))
  expect((await form.findByRole('alert')).textContent).toContain('Line 4, column 1')
  expect(json.value).toBe(written)
  // A changed field sets the written text aside, which is what makes “Bring it back” available.
  await user.click(form.getByLabelText('postal'))
  await user.click(form.getByRole('button', { name: 'Bring it back' }))
  expect(json.value).toBe(written)
  // The second change sets the text aside again, so this time the fields are saved.
  await user.click(form.getByLabelText('trade'))
  await user.click(form.getByRole('button', { name: 'Save' }))
  await screen.findByText('“Warehouse or lockup” saved.')
  // The key is the preset's and not the “mill” of the JSON, and both ticked fields count,
  // including the one from before the text came back.
  expect(storedTemplates()).toMatchObject([{ key: 'warehouse', capabilities: ['storage', 'postal', 'trade'] }])
})

test('from a preset to a mill where a barn can be built', async () => {
  // The old sawmill holds the preset's own key, so the new template has to take another:
  // `sawmill-2`.
  await openWorkshop(barn, { ...sawmill, name: 'Old sawmill' })
  await user.click(screen.getByRole('button', { name: 'New template' }))
  const form = await templateForm()
  await choose('Property / building preset', 'Logging camp or sawmill')
  form.getByText('“sawmill” is taken.')
  await user.click(form.getByRole('button', { name: 'Save' }))
  await form.findByText('“Logging camp or sawmill” saved.')
  await user.click(await screen.findByRole('button', { name: 'Add material' }))
  const material = within(screen.getByRole('form', { name: 'Add a reviewed material definition' }))
  await user.click(material.getByRole('button', { name: 'Save' }))
  await material.findByText('“Building timber” added.')
  // After adding, the form is empty and ready for another material.
  expect(material.getByLabelText<HTMLInputElement>('Material key').value).toBe('')

  await user.click(screen.getByRole('button', { name: 'Add work' }))
  const recipe = within(screen.getByRole('form', { name: /^Add construction/ }))
  fireEvent.change(recipe.getByLabelText('Required Building timber (bundle)'), { target: { value: '12' } })
  await choose('Completed building / upgrade template', 'Barn')
  await user.click(recipe.getByRole('button', { name: 'Save' }))
  await screen.findByText('30 days · 12 Building timber')
  screen.getByText('builds Barn')
  await unhurried()
  await user.click(screen.getByRole('button', { name: 'Add work' }))
  const next = within(screen.getByRole('form', { name: /^Add construction/ }))
  const key = next.getByLabelText<HTMLInputElement>('Recipe key')
  // The first recipe took `build-house`, so the suggestion moves on to a free key. Typing the
  // taken one over it brings about the refusal.
  expect(key.value).toBe('build-house-2')
  await user.clear(key)
  await user.type(key, 'build-house')
  await user.click(next.getByRole('button', { name: 'Save' }))
  await next.findByText(/^This recipe key already exists/)
  const built = { key: 'build-house', resultTemplateKey: 'barn', materials: [{ materialKey: 'timber', quantity: 12 }] }
  // One expected entry means that the refused recipe was not stored, and the first keeps its barn
  // and its 12 timber.
  expect(storedTemplates()?.find(({ key: each }) => each === 'sawmill-2')?.recipes).toMatchObject([built])
})
