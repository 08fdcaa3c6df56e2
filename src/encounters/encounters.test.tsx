/*
 * Drives the whole encounter workspace as a DM would, by buttons, fields and keys, and then checks
 * the screen or what was kept. `open` prepares a campaign and its encounters on the device and
 * renders the workspace at one of them; `encounterRequest` and `readCampaign` read back what was
 * saved. Shared campaigns are played by a stubbed `fetch`, whose lists some tests change midway to
 * act as another device. Accounts, room links and room states are shared by the whole module, so
 * tests that set them register their undoing with `onTestFinished`. Where presses in quick
 * succession matter, `inHaste` and `unhurried` set the pace.
 */
import { createMemoryHistory, createRootRoute, createRouter, RouterProvider, useSearch } from '@tanstack/react-router'
import { act, fireEvent, render, renderHook, screen, waitFor, within } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { encounterIdIn } from '#contract/encounters/encounter-id.ts'
import { createEncounter } from '#ledger/encounters/create-encounter.ts'
import { encounterDetailPoller, encounterRequest } from '#ledger/encounters/encounter-request.ts'
import { followCampaign, publishTable } from '#ledger/snapshot.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { newCustomEnemy } from '#model/records/encounters/combatant.ts'
import { type Encounter, newEncounter } from '#model/records/encounters/encounter.ts'
import { emptyCoins } from '#model/base/money/coins.ts'
import { newLootRow } from '#model/records/encounters/encounter-loot.ts'
import type { EncounterStatus } from '#model/records/encounters/kept-encounter.ts'
import { blankCharacterSheet } from '#model/records/characters/blank-sheet.ts'
import { combatPresentationSchema } from '#model/records/world/combat-presentation.ts'
import { emptyWorld, readWorld } from '#model/records/world/world-state.ts'
import { campaign, mapRecord, position, purse } from '#model/testing/campaign.ts'
import { toast } from '#platform/toasts.ts'
import { answerQuestion } from '#platform/testing/answer-question.ts'
import { inHaste, unhurried } from '#platform/testing/unhurried.ts'
import { PreferencesProvider } from '#platform/preferences/preferences-provider.tsx'
import { publishNoRoom, publishRoomState } from '#rooms/room-state-store.ts'
import { draftSubjects } from '#shell/drafts/open-drafts.ts'
import { changeCampaign, readCampaign } from '#storage/db/change-table.ts'
import { ensureDeviceCampaignReady } from '#storage/ops/seed-campaign.ts'
import { setRoomLink } from '#storage/state/room-link.ts'
import { keepVerifiedAccount } from '#storage/device/whose.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { EncounterWorkspace } from './workspace/encounter-workspace.tsx'
import { type EncountersAddress, useShownEncounter } from './workspace/use-shown-encounter.ts'

beforeEach(emptyDevice)

/**
 * The ids are goblin-0, goblin-1 and so on. Each begins with 10 of 10 hit points, on which the
 * numbers of later tests rest.
 */
const goblins = (count: number) => Array.from({ length: count }, (_, index) => newCustomEnemy(`goblin-${index}`))
/**
 * Asks for the kept list, so that a test can tell what was saved from what the screen shows.
 */
const list = () => encounterRequest('encounters', { code: 'device' })
/**
 * Waits for the button and fails if several share the name. Tests with more than one open card
 * pick theirs from a list instead.
 */
const press = async (name: string | RegExp) => userEvent.click(await screen.findByRole('button', { name }))
const goTo = async (name: string) => userEvent.click(await screen.findByRole('tab', { name }))

/**
 * Takes the address from the router, so a choice made in the workspace comes back to it as it does
 * in the app.
 */
const Workspace = ({ soughtId }: { soughtId?: string | undefined }) => (
  <EncounterWorkspace allowsDevice address={useSearch({ strict: false })} soughtId={soughtId} />
)

/** The workspace with these encounters, the last one open: by its address, or because it is fought. */
async function open(encounters: Partial<Encounter>[], table = campaign({}), soughtId?: string, isFought = false) {
  // The order counts: the device needs its campaign before the table can be replaced, and the
  // table must stand before the workspace shows it.
  await ensureDeviceCampaignReady()
  await changeCampaign(() => table)
  onTestFinished(followCampaign())
  let id = ''
  // One after the other, so that `id` ends up as the last encounter's. With an empty list it stays
  // empty, and the address names nobody.
  for (const encounter of encounters) id = await createEncounter('device', { ...newEncounter(), ...encounter })
  // Revision 0 is that of an encounter that was just created.
  if (isFought) await encounterRequest('encounters/start', { id, revision: 0 })
  // A fought encounter isn't named in the address, so it must open by its status alone.
  const history = createMemoryHistory({ initialEntries: [isFought ? '/' : `/?encounter=${id}`] })
  const component = () => <Workspace soughtId={soughtId} />
  render(<RouterProvider router={createRouter({ routeTree: createRootRoute({ component }), history }) as never} />, {
    wrapper: PreferencesProvider,
  })
}

// An encounter is kept on the device first, so that its absence proves something. Without a
// signed-in account there is also no place where a new one could go.
test('whoever is no DM here finds only the own account’s drafts', async () => {
  await createEncounter('device', { ...newEncounter(), name: 'Secret ambush' })
  const Own = () => <EncounterWorkspace allowsDevice={false} address={{ storage: 'personal' }} />
  const router = createRouter({ routeTree: createRootRoute({ component: Own }), history: createMemoryHistory() })
  render(<RouterProvider router={router as never} />, { wrapper: PreferencesProvider })
  await screen.findByText(/Sign in to load your account drafts/)
  expect(screen.queryByText('Secret ambush')).toBeNull()
  expect(screen.getByRole<HTMLButtonElement>('button', { name: /New encounter/ }).disabled).toBe(true)
})

/**
 * Ids that aren't listed here, such as "duel", count as drafts.
 */
const statuses: Record<string, EncounterStatus> = { old: 'awarded', plan: 'draft', fight: 'active', loot: 'review' }
// The fourth value holds the ids with unsaved changes. One changed encounter opens by itself, two
// leave the choice to the DM, and an active fight goes before a changed draft. A fight beside loot
// that waits for review opens neither, unless the address asks for one of them. An awarded one
// isn't opened by `review`, while `resume` falls back on a draft.
test.each<[EncountersAddress, string[], string | undefined, changedIds?: string[]]>([
  [{}, ['plan', 'duel'], 'duel', ['duel']],
  [{}, ['duel', 'fight'], 'fight', ['duel']],
  [{}, ['plan', 'duel'], undefined, ['plan', 'duel']],
  [{}, ['plan', 'fight'], 'fight'],
  [{}, ['fight', 'loot'], undefined],
  [{ encounter: 'plan' }, ['fight', 'plan'], 'plan'],
  [{ review: '1' }, ['fight', 'loot'], 'loot'],
  [{ resume: '1' }, ['loot', 'fight'], 'fight'],
  [{ resume: '1' }, ['old', 'plan'], 'plan'],
  [{ review: '1' }, ['old'], undefined],
])('the address %o opens, of %o, %s', (address, ids, expected, changedIds) => {
  // All have the same time, so no case is decided by which encounter is the newest.
  const rows = ids.map((id) => ({ id, code: 'device', name: id, status: statuses[id] ?? 'draft', updated_at: 0 }))
  const { result, rerender } = renderHook((now) => useShownEncounter(now, 'device', address, changedIds), {
    initialProps: rows,
  })
  expect(result.current).toBe(expected)
  // It stays open when the fight is over.
  rerender(rows.map((row) => ({ ...row, status: 'awarded' })))
  // The statuses have all become "awarded", from which most of these cases wouldn't have been
  // chosen afresh: the first choice must be remembered.
  expect(result.current).toBe(expected)
})

// Goes through the places one by one: the device, a closed campaign, an open one, and at last the
// same campaign while its room is linked to this device.
test('encounters of a shared campaign stand in its own place, where new ones go, too', async () => {
  keepVerifiedAccount('ann')
  onTestFinished(() => keepVerifiedAccount(null))
  const row = { id: 'ford', code: 'ABCD', name: 'The ford', status: 'draft', updated_at: 0 }
  // The stub below reads this array at each request, so a later `push` appears in the next answer.
  const rows = [row]
  const campaigns = [
    { code: 'personal', name: 'My account' },
    { code: 'ABCD', name: 'Saltmarsh' },
    { code: 'OLD', name: 'Old', closed: true },
  ]
  // Gathers the bodies of the requests that create something, in their order; the test looks at
  // the first and the second.
  const sent: unknown[] = []
  vi.stubGlobal('fetch', async (address: string, { body }: RequestInit) => {
    if (address.endsWith('/encounters/create')) sent.push(JSON.parse(body as string))
    return Response.json(address.endsWith('/encounters') ? { campaigns, encounters: rows } : { id: 'ford' })
  })
  await open([{ name: 'Mill' }])
  const place = await screen.findByRole('combobox', { name: 'Save in' })
  await screen.findByRole('option', { name: 'Old · closed · OLD' })
  // The device's own list is shown at first, and the shared encounter isn't mixed into it.
  expect(screen.queryByRole('button', { name: /^The ford/ })).toBeNull()
  await userEvent.selectOptions(place, 'OLD')
  // The closed campaign can still be looked at, but nothing new may be put there.
  await waitFor(() => expect(screen.getByRole('button', { name: 'New encounter' })).toHaveProperty('disabled', true))
  await userEvent.selectOptions(place, 'ABCD')
  await screen.findByRole('button', { name: /^The ford/ })
  // Another device adds one, and then its DM looks here again.
  rows.push({ ...row, id: 'cave', name: 'New encounter' })
  // Coming back to the page is what makes the list load again; the stub alone tells nobody of its
  // new row.
  document.dispatchEvent(new Event('visibilitychange'))
  await screen.findByRole('button', { name: /^New encounter draft/ })
  await press('New encounter')
  // The other device has taken "New encounter" meanwhile, so this one becomes "New encounter 2".
  // The name can be right only if the reloaded list was used.
  await waitFor(() => expect(sent).toMatchObject([{ code: 'ABCD', encounter: { name: 'New encounter 2' } }]))

  // What was prepared before the campaign was shared is brought in, under one id however often.
  act(() => setRoomLink({ joined: true, code: 'ABCD', mine: true, live: true, who: '' }))
  onTestFinished(() => setRoomLink())
  await press('Bring in Mill')
  const [mill] = (await list()).encounters
  // The prefix belongs to the device's list, and the id is sent to the campaign without it.
  const id = mill?.id.replace('local-', '')
  await waitFor(() => expect(sent[1]).toMatchObject({ code: 'ABCD', id, encounter: { name: 'Mill' } }))
  screen.getByText('Still on this device')
  // The campaign's id is derived from the device's, so the workspace can tell that both are the
  // same encounter. Once the row is in the list, the note about the device must go.
  rows.push({ ...row, id: await encounterIdIn('ABCD', id ?? ''), name: 'Mill' })
  document.dispatchEvent(new Event('visibilitychange'))
  await waitFor(() => expect(screen.queryByText('Still on this device')).toBeNull())
})

test.each([
  ['personal', 'Saved to your profile'],
  ['ABCD', 'Saved to Saltmarsh'],
])('an encounter kept in %s is found where the device has none, and says where it is saved', async (code, expected) => {
  keepVerifiedAccount('ann')
  onTestFinished(() => keepVerifiedAccount(null))
  const row = { id: 'ford', code, name: 'The ford', status: 'draft', updated_at: 0 }
  const detail = { ...row, revision: 0, body: { ...newEncounter(), name: row.name }, purses: [], rolls: [] }
  vi.stubGlobal('fetch', async (address: string) =>
    Response.json(
      address.endsWith('/encounters') ? { campaigns: [{ code, name: 'Saltmarsh' }], encounters: [row] } : detail,
    ),
  )
  // With no encounter on the device, the workspace has to point to the place that has some.
  await open([])
  await press('Show those in Saltmarsh')
  await press(/^The ford/)
  await screen.findByText(expected)
})

// Planning and handing out loot have different rules: the party may be looked at while a player
// has the turn, but loot changes the table and needs the turn first.
test('on a player’s turn, a DM prepares for the party all the same, and can take the turn to hand out loot', async () => {
  keepVerifiedAccount('ann')
  onTestFinished(() => keepVerifiedAccount(null))
  const row = { id: 'ford', code: 'ABCD', name: 'The ford', status: 'review', updated_at: 0 }
  const detail = { ...row, revision: 0, body: { ...newEncounter(), name: row.name }, purses: [], rolls: [] }
  const campaigns = [{ code: 'ABCD', name: 'Saltmarsh' }]
  vi.stubGlobal('fetch', async (address: string) =>
    Response.json(address.endsWith('/encounters') ? { campaigns, encounters: [row] } : detail),
  )
  // Jo has the turn: the room isn't `mine`, and the state isn't `live` here.
  const turn = { live: false, mine: false, who: 'Jo', lastSync: 1 }
  await open([])
  await userEvent.selectOptions(await screen.findByRole('combobox', { name: 'Save in' }), 'ABCD')
  await press(/^The ford/)
  await goTo('Builder & generator')
  // Before the room is joined, the encounter's campaign isn't the open one, so the party can't be
  // offered.
  screen.getByText(/^Resume this encounter’s campaign/)
  // Joining as DM makes ABCD the open campaign, which removes the hint although somebody else has
  // the turn.
  act(() => publishRoomState({ joined: true, role: 'dm', code: 'ABCD', ...turn }))
  onTestFinished(publishNoRoom)
  expect(screen.queryByText(/^Resume this encounter’s campaign/)).toBeNull()
  await goTo('Loot & rewards')
  await screen.findByRole('button', { name: 'Take the turn' })
})

// The encounter exists twice here, on the device and in the campaign, under ids of which one
// follows from the other. When the room ends, the workspace must move from the shared one to the
// device's without closing it.
test('the fight that is open when its room ends here goes on as the device’s own', async () => {
  keepVerifiedAccount('ann')
  onTestFinished(() => keepVerifiedAccount(null))
  // Empty at first, as the campaign's id can be worked out only after the device's encounter has
  // been created.
  const rows: object[] = []
  const body = { ...newEncounter(), name: 'Mill' }
  vi.stubGlobal('fetch', async (address: string) =>
    Response.json(
      address.endsWith('/encounters')
        ? { campaigns: [{ code: 'ABCD', name: 'Saltmarsh' }], encounters: rows }
        : { ...rows[0], revision: 0, body, purses: [], rolls: [] },
    ),
  )
  // Linked before the workspace opens, so that the room is there from the first render.
  act(() => setRoomLink({ joined: true, code: 'ABCD', mine: true, live: true, who: '' }))
  onTestFinished(() => setRoomLink())
  await open([{ name: 'Mill' }, { name: 'Tollgate' }])
  const mill = (await list()).encounters.find(({ name }) => name === 'Mill')?.id.replace('local-', '') ?? ''
  // From now on the campaign has "Mill" as well, and the next load of the list brings it.
  rows.push({ id: await encounterIdIn('ABCD', mill), code: 'ABCD', name: 'Mill', status: 'draft', updated_at: 0 })
  document.dispatchEvent(new Event('visibilitychange'))
  await userEvent.selectOptions(await screen.findByRole('combobox', { name: 'Save in' }), 'ABCD')
  await press(/^Mill/)
  await screen.findByText('Saved to the campaign')
  // The room ends while its encounter is open. The heading stays the same, but the place where it
  // is saved changes.
  act(() => setRoomLink())
  await screen.findByText('Saved on this device')
  screen.getByRole('article', { name: 'Mill' })
})

// The fight was opened by its status and not by the address, so nothing in the address would close
// it when another place is chosen.
test('a fight closes with the list of its place', async () => {
  keepVerifiedAccount('ann')
  onTestFinished(() => keepVerifiedAccount(null))
  const campaigns = [{ code: 'personal', name: 'My account' }]
  vi.stubGlobal('fetch', async () => Response.json({ campaigns, encounters: [] }))
  await open([{ name: 'Mill' }], undefined, undefined, true)
  await screen.findByRole('article', { name: 'Mill' })
  await screen.findByRole('option', { name: 'My account' })
  await userEvent.selectOptions(screen.getByRole('combobox', { name: 'Save in' }), 'personal')
  await screen.findByText('Set the scene')
})

// Tollgate is the one open, being the last created. Both the kept list and the screen are waited
// for, as they change at different moments.
test('an encounter is deleted after a yes', async () => {
  await open([{ name: 'Mill' }, { name: 'Tollgate' }])
  await press('Delete')
  await answerQuestion('Delete “Tollgate”?', true)
  await waitFor(async () => expect((await list()).encounters.map(({ name }) => name)).toEqual(['Mill']))
  await waitFor(() => expect(screen.queryByRole('heading', { name: 'Tollgate' })).toBeNull())
})

// The encounter goes while there are unsaved changes to it. These must survive, and the save
// button must disappear, because there is nothing left to save to.
test('what another window deletes isn’t called saved any more, and can be put back with what was changed here', async () => {
  await open([{ name: 'The mill', combatants: goblins(1) }])
  await press('Damage')
  await screen.findByText('Unsaved changes')
  const id = (await list()).encounters[0]?.id ?? ''
  await encounterRequest('encounters/remove', { id })
  // Removing goes past the open workspace, so its poller is told to look again.
  encounterDetailPoller.refresh(id)
  await screen.findByText(/^The mill isn’t here any more/)
  expect(screen.queryByRole('button', { name: 'Save encounter' })).toBeNull()
  await press('Put it back')
  await screen.findByText('Saved on this device')
  const [copy] = (await list()).encounters
  const { body } = await encounterRequest('encounters/detail', { id: copy?.id ?? '' })
  // The one damage pressed before the removal has come along: 10 less 1 is 9.
  expect(body.combatants).toMatchObject([{ hp: 9 }])
})

// Changes are kept per encounter, so moving between two of them loses nothing and needs no
// question. The empty list of draft subjects shows that they aren't counted among the drafts one
// is asked about.
test('unsaved changes wait in their encounter while another one is in hand, and nobody is asked about them', async () => {
  await open([{ name: 'Mill' }, { name: 'Tollgate' }])
  await press('Add combatant')
  await screen.findByText('Unsaved changes')
  expect(draftSubjects()).toEqual([])
  await press(/^Mill/)
  await screen.findByRole('heading', { name: 'Mill' })
  // Mill must not take over the unsaved state of the encounter that was left.
  await screen.findByText('Saved on this device')
  await press(/^Tollgate/)
  await screen.findByText('Unsaved changes')
  expect(screen.getByRole('heading', { name: 'Custom enemy' })).toBeTruthy()
})

// The pasted lines become combatants in the place of the one whose name was being edited. The
// guard's side and initiative of 12 pass to all of them, while a statblock brings its own hit
// points and a plain name gets 10.
test.each([
  ['a list', 'Mia\nBen', ['Mia, ally, 12, 10', 'Ben, ally, 12, 10', 'Ogre, enemy, 5, 10']],
  [
    'statblocks',
    'Wight\nAC 14\nHP 45\nSpeed 30 ft.\n\nWight\nAC 14\nHP 45',
    ['Wight, ally, 12, 45', 'Wight, ally, 12, 45', 'Ogre, enemy, 5, 10'],
  ],
])('%s pasted as the name of a combatant: everybody joins in its place, on its side', async (_, text, people) => {
  const guard = { ...newCustomEnemy('guard'), name: 'Guard', side: 'ally' as const, initiative: 12 }
  await open([{ name: 'Mill', combatants: [guard, { ...newCustomEnemy('ogre'), name: 'Ogre', initiative: 5 }] }])
  const name = await screen.findByDisplayValue<HTMLInputElement>('Guard')
  await userEvent.click(name)
  // The whole name is selected, as a paste would otherwise land inside "Guard".
  name.select()
  await userEvent.paste(text)
  await press('Save encounter')
  await screen.findByText('Saved on this device')
  const [mill] = (await list()).encounters
  const { body } = await encounterRequest('encounters/detail', { id: mill?.id ?? '' })
  // One line for each, in their order, so the test also shows that the ogre still comes last.
  const told = body.combatants.map((one) => `${one.name}, ${one.side}, ${one.initiative}, ${one.maxHp}`)
  expect(told).toEqual(people)
})

/**
 * 11 hit points of a maximum of 10, which reads well as JSON and breaks a rule of the combatant.
 */
const wounded = { ...newEncounter(), combatants: [{ ...newCustomEnemy('goblin'), hp: 11 }] }
// One case for each stage of an import: the size before reading, then the JSON, then the rules.
// 500,001 characters are just over the limit.
test.each([
  ['too large', ' '.repeat(500_001), 'Encounter imports must be under 500 KB.'],
  ['no JSON', '{', 'This file is no encounter.'],
  ['impossible', JSON.stringify({ body: wounded }), 'HP cannot exceed maximum HP.'],
])('a file that is %s gives its sentence, and nothing is created', async (_, text, sentence) => {
  await open([{ name: 'Mill' }])
  await userEvent.upload(await screen.findByLabelText('Import encounter JSON'), new File([text], 'file.json'))
  await screen.findByText(sentence)
  expect((await list()).encounters).toHaveLength(1)
})

// Mill exists already, so the import becomes "Mill 2" instead of replacing it or standing beside
// it under the same name.
test('a later version of an encounter that comes as a file has a name of its own', async () => {
  await open([{ name: 'Mill' }])
  const text = JSON.stringify({ body: { ...newEncounter(), name: 'Mill' } })
  await userEvent.upload(await screen.findByLabelText('Import encounter JSON'), new File([text], 'file.json'))
  await screen.findByRole('heading', { name: 'Mill 2' })
})

// One long run over the same goblin, in which each number follows from the one before: 10, 8, 6,
// 0, 7, 10 and 3.
test('a number field keeps what is being typed, and blows stay within what somebody has', async () => {
  await open([{ combatants: goblins(1) }])
  const [hp, step, initiative] = ['HP', 'HP adjustment', 'Initiative'].map((name) =>
    screen.findByRole('textbox', { name }),
  ) as [Promise<HTMLInputElement>, Promise<HTMLInputElement>, Promise<HTMLInputElement>]
  // One by one, each press counts.
  const damage = await screen.findByRole('button', { name: 'Damage' })
  // Two quick blows of 1 both count: 10 becomes 8.
  await inHaste(() => userEvent.dblClick(damage))
  expect((await hp).value).toBe('8')
  await userEvent.clear(await hp)
  // An emptied field stays empty while somebody types, instead of jumping to 0.
  expect((await hp).value).toBe('')
  await userEvent.type(await hp, '6')
  await userEvent.clear(await step)
  await userEvent.type(await step, '7')
  // A blow of 7 on 6 hit points stops at 0 and doesn't go below.
  await press('Damage')
  await screen.findByText('Defeated')
  // A double click on an amount of 7 heals once, unlike the blows of 1 above: 0 becomes 7 and not
  // 10.
  await inHaste(() => userEvent.dblClick(screen.getByRole('button', { name: 'Heal' })))
  expect((await hp).value).toBe('7')
  // After a pause the same button counts again. 7 and 7 would be 14, and the maximum makes it 10.
  await unhurried()
  await press('Heal')
  expect((await hp).value).toBe('10')
  await press('Damage')
  // The figures aren't where the button is: a screen reader tells them.
  await screen.findByText(/: 3 of 10 hit points$/)
  await userEvent.type(await initiative, '12')
  // Typing a number and clearing it must leave no initiative at all: null is saved, and not 0 or
  // 12.
  await userEvent.clear(await initiative)
  await userEvent.keyboard('{Control>}s{/Control}')
  await screen.findByText('Encounter saved.')
  const [row] = (await list()).encounters
  const { body } = await encounterRequest('encounters/detail', { id: row?.id ?? '' })
  expect(body.combatants[0]).toMatchObject({ hp: 3, initiative: null })
})

// Typing 72 passes through 7. Whoever has 10 of 10 must come out at 72 of 72, and whoever has 7 of
// 10 must not be taken for unhurt at the moment when the maximum is 7 as well.
test.each([
  ['whoever is unhurt has them', 10, '72'],
  ['whoever is hurt stays so, also while the typing passes what they have', 7, '7'],
])('when an enemy gets more hit points, %s', async (_, hp, left) => {
  await open([{ combatants: [{ ...newCustomEnemy('troll'), hp }] }])
  const most = await screen.findByRole('textbox', { name: 'Max HP' })
  await userEvent.clear(most)
  await userEvent.type(most, '72')
  expect(screen.getByRole<HTMLInputElement>('textbox', { name: 'HP' }).value).toBe(left)
})

// While the field still has the focus, its number is taken for a correction; once it is left, what
// it says is settled.
test('hit points that are typed first are the maximum as well, but for whoever is hurt', async () => {
  await open([{ combatants: goblins(1) }])
  const most = await screen.findByRole<HTMLInputElement>('textbox', { name: 'Max HP' })
  const write = async (text: string) => {
    const hp = screen.getByRole('textbox', { name: 'HP' })
    await userEvent.clear(hp)
    await userEvent.type(hp, text)
    return most.value
  }
  // The goblin was unhurt, so the maximum follows up to 59. The smaller number afterwards brings
  // back the maximum of 10 and counts as hit points lost.
  expect(await write('59')).toBe('59')
  // It was a slip, or a blow.
  expect(await write('7')).toBe('10')
  // Leaving the field settles 7 of 10. From then on the goblin is hurt, and 59 is refused with a
  // sentence instead of raising the maximum.
  await userEvent.tab()
  expect(await write('59')).toBe('10')
  screen.getByText('Enter at most 10.')
})

// With 71 typed first, the maximum follows to 71, and the goblin looks unhurt. Typing 97 into the
// maximum afterwards must still leave 71, since the number was written by hand.
test('a fight that was begun on paper has wounded foes: what they have left is typed before their maximum', async () => {
  await open([{ combatants: goblins(1) }])
  const [hp, most] = await Promise.all(
    ['HP', 'Max HP'].map((name) => screen.findByRole<HTMLInputElement>('textbox', { name })),
  )
  const write = async (field: HTMLInputElement | undefined, text: string) => {
    await userEvent.clear(field as HTMLInputElement)
    await userEvent.type(field as HTMLInputElement, text)
  }
  await write(hp, '71')
  await write(most, '97')
  expect(hp?.value).toBe('71')
  // Now 97 of 97 is full health, so a maximum of 120 takes the hit points along.
  await write(hp, '97')
  await write(most, '120')
  expect(hp?.value).toBe('120')
})

// The focus is in the name when a combatant is added. Four tabs lead from there to the button for
// the next one, so a new field in between would break this row of keys.
test('one foe after the other is written down by a few keys each', async () => {
  await open([{ combatants: goblins(3) }])
  await press('Add combatant')
  for (const name of ['Osk', 'Ruk', 'Tib']) {
    await userEvent.keyboard(`${name}{Tab}{Tab}{Tab}{Tab}`)
    expect(document.activeElement?.textContent).toBe('Add another combatant')
    // Without the pause, Enter could pass for a second press in haste.
    await unhurried()
    await userEvent.keyboard('{Enter}')
    await screen.findByRole('heading', { name })
  }
})

// The name field takes the focus when somebody is added, and mustn't take it again when that card
// opens for its turn.
test('who joins is named first, and leaves the focus alone when a turn comes', async () => {
  await open([{ combatants: goblins(1) }])
  await press('Add combatant')
  await userEvent.keyboard('Osk')
  await screen.findByRole('heading', { name: 'Osk' })
  // Three turns among two combatants bring Osk's turn at least once, and the focus is checked
  // after each.
  for (let turn = 0; turn < 3; turn += 1) {
    await press(/^Next turn/)
    expect(document.activeElement?.textContent).toContain('Next turn')
  }
})

// The DM aims at Ana's turn, and another device has just passed it. The press must not end Bo's
// turn, which nobody at this screen has seen yet.
test('a turn that another device passes just before the press isn’t passed on', async () => {
  const combatants = ['Ana', 'Bo', 'Cy'].map((name) => ({ ...newCustomEnemy(name), name }))
  await open([{ combatants, activeId: 'Ana' }])
  const acting = () => screen.getByLabelText('Turn order').querySelector('strong')?.textContent
  await waitFor(() => expect(acting()).toBe('Ana'))
  const id = (await list()).encounters[0]?.id ?? ''
  const { body, revision } = await encounterRequest('encounters/detail', { id })
  // Saves behind the workspace's back, as another device does, with the revision it read and the
  // state before its change.
  await encounterRequest('encounters/save', { id, revision, encounter: { ...body, activeId: 'Bo' }, before: body })
  const next = screen.getByRole('button', { name: /^Next turn/ })
  // The check and the press share one callback, so the click follows within the same moment in
  // which Bo appears. While it is still Ana's turn, the check throws before the click, which
  // therefore happens once.
  await waitFor(() => {
    expect(acting()).toBe('Bo')
    fireEvent.click(next)
  })
  // Enough time for a wrongly accepted press to show itself, and for the next one to count.
  await unhurried()
  await unhurried()
  expect(acting()).toBe('Bo')
  fireEvent.click(next)
  await waitFor(() => expect(acting()).toBe('Cy'))
})

// The turn stays with the person while others are sorted around them, but moves on when they put
// themselves behind the next one.
test('whoever delays in their own turn hands it on, and who joins takes nobody’s', async () => {
  const scores = { Ana: 18, Bo: 15, Cy: 10, Wolf: 20 }
  const combatants = Object.entries(scores).map(([name, initiative]) => ({ ...newCustomEnemy(name), name, initiative }))
  await open([{ combatants, activeId: 'Ana' }])
  const acting = () => screen.getByLabelText('Turn order').querySelector('strong')?.textContent
  await press('Sort initiative')
  // The wolf's 20 puts it first, above Ana's 18. It joined during her turn and must not take it.
  expect(acting()).toBe('Ana')
  const initiative = screen.getByRole('textbox', { name: 'Initiative' })
  await userEvent.clear(initiative)
  await userEvent.type(initiative, '12')
  await press('Sort initiative')
  // With 12, Ana falls behind Bo's 15 and stays before Cy's 10. Bo is next in line and acts, and
  // one turn later it is Ana's again.
  expect(acting()).toBe('Bo')
  await press(/^Next turn/)
  expect(acting()).toBe('Ana')
})

// Both have 14 and it is Bo's turn, so Ana has acted. With 14.5, Bo would move before her in the
// middle of the round, and the DM is told to wait.
test('who breaks a tie too late in the round is told', async () => {
  const combatants = ['Ana', 'Bo'].map((name) => ({ ...newCustomEnemy(name), name, initiative: 14 }))
  await open([{ combatants, activeId: 'Bo' }])
  const initiative = await screen.findByRole('textbox', { name: 'Initiative' })
  await userEvent.clear(initiative)
  await userEvent.type(initiative, '14.5')
  const title = 'Ana has acted already. Break the tie once Bo’s turn is over.'
  await waitFor(() => expect(toast.getToasts()).toContainEqual(expect.objectContaining({ title })))
})

// The arrows move between the lines of the turn order and its button, and skip the fields of the
// cards that are open there.
test('arrow keys lead along the fighters and to the next turn, past the open cards', async () => {
  const combatants = ['Osk', 'Ulf'].map((name) => ({ ...newCustomEnemy(name), name }))
  await open([{ combatants }])
  await press('Start encounter')
  await waitFor(() => expect(document.activeElement).toBe(screen.getByRole('group', { name: 'Turn order' })))
  // From the group itself, up leads to the last fighter. Another two steps lead past the first one
  // to the button, and down leads back to the first.
  for (const [key, stop] of [
    ['{ArrowUp}', 'Ulf'],
    ['{ArrowUp}', 'Osk'],
    ['{ArrowUp}', 'Next turn'],
    ['{ArrowDown}', 'Osk'],
  ] as const) {
    await userEvent.keyboard(key)
    expect(document.activeElement?.textContent).toContain(stop)
  }
  // A link to the fight leads to the line of whoever acts.
  const line = document.activeElement?.closest('li')
  // A list item takes no focus by itself, so the test lets it, as a link to that line would. The
  // keys must work from the line, and not just from the button inside it.
  line?.setAttribute('tabindex', '-1')
  line?.focus()
  await userEvent.keyboard('{ArrowDown}')
  expect(document.activeElement?.textContent).toContain('Ulf')
})

// The warning hangs on the token's label and not just on the token: the spy is shown as "A
// stranger", so the real name is still a secret.
test('a DM who renames somebody whom players see on a map hears that they read it', async () => {
  const world = emptyWorld()
  const field = { id: 'field', name: 'Field', image: '/art/field.webp', locationId: null, anchors: [], markers: [] }
  // `visibility` is "party", and the map below is visible, so both tokens are in the players'
  // view.
  const token = { kind: 'creature', encounterId: 'any', column: 1, row: 1, visibility: 'party' } as const
  const [duke, stranger] = [
    { ...newCustomEnemy('duke'), name: 'Duke' },
    { ...newCustomEnemy('spy'), name: 'Spy' },
  ]
  const tokens = [
    { ...token, id: 'a', combatantId: duke.id, label: 'Duke' },
    { ...token, id: 'b', combatantId: stranger.id, label: 'A stranger' },
  ]
  const maps = [{ ...field, visible: true, tokens }]
  await open([{ combatants: [duke, stranger] }], campaign({ journal: { world: { ...world, maps } } }))
  const warning = () => screen.queryAllByText(/players read this name/).length
  // The spy goes first and must bring no warning; the duke then brings exactly one.
  for (const [name, told] of [
    ['Spy', 0],
    ['Duke', 1],
  ] as const) {
    await userEvent.type(await screen.findByDisplayValue(name), ' of Oriel')
    expect(warning()).toBe(told)
  }
})

// Two cards are open at first, Osk's for the turn and Tor's because `soughtId` names him. Leaving
// the tracker for another tab ends the search, and Tor's card doesn't open again.
test('whose token led to the fight has an open card beside whoever acts, until the DM looks elsewhere', async () => {
  const combatants = ['Osk', 'Ulf', 'Tor'].map((name) => ({ ...newCustomEnemy(name), name }))
  await open([{ combatants, activeId: 'Osk' }], undefined, 'Tor')
  await screen.findByRole('heading', { name: 'Tor' })
  // The names in the open cards are headings of the fourth level, so this list tells which cards
  // are open and in what order.
  const cards = () => screen.getAllByRole('heading', { level: 4 }).map(({ textContent }) => textContent.trim())
  expect(cards()).toEqual(['Osk', 'Tor'])
  await goTo('Roll history')
  await goTo('Battle tracker')
  expect(cards()).toEqual(['Osk'])
})

// A button that vanishes with its own press would drop the focus to the page's body. It must land
// on the turn order after the start, and on the new encounter after duplicating.
test('whoever uses the keyboard stays in the encounter when a button goes with what it did', async () => {
  await open([{ name: 'Mill', combatants: goblins(1) }])
  const focusOn = async (role: string, name: string) =>
    waitFor(() => expect(document.activeElement).toBe(screen.getByRole(role, { name })))
  await press('Start encounter')
  await screen.findByText('active')
  await focusOn('group', 'Turn order')
  await press('Duplicate')
  await screen.findByRole('heading', { name: 'Mill (copy)' })
  await focusOn('article', 'Mill (copy)')
})

// Whether the details are unfolded is kept for the tracker and not for one creature: opened at
// Osk, they are open at Ulf, and closed there, they stay closed on the way back.
test('a DM who reads what one creature can do reads it of the next one, too', async () => {
  const combatants = ['Osk', 'Ulf'].map((name) => ({ ...newCustomEnemy(name), name, notes: `${name} bites.` }))
  await open([{ combatants, activeId: 'Osk' }])
  const fold = async () => userEvent.click(await screen.findByText('Stats, notes & source'))
  await fold()
  await screen.findByDisplayValue('Osk bites.')
  await press(/^Next turn/)
  await screen.findByDisplayValue('Ulf bites.')
  await fold()
  await press(/^Prev/)
  await screen.findByRole('heading', { name: 'Osk' })
  expect(screen.queryByLabelText('Actions & notes')).toBeNull()
})

// Osk and Ulf have the same notes, so these are printed once under both names, and Ida's stand
// apart.
test('a printer gets what each creature can do, once for all who can do the same, and what they leave behind', async () => {
  const foe = (name: string, notes: string) => ({ ...newCustomEnemy(name), name, notes })
  const loot = [{ ...newLootRow('bell'), name: 'Bell', quantity: 2, unitCopper: 500, notes: 'Cracked' }]
  const combatants = [foe('Osk', 'Bites.'), foe('Ulf', 'Bites.'), foe('Ida', 'Sings.')]
  await open([{ name: 'Mill', combatants, loot, coins: { ...emptyCoins(), gp: 30 } }])
  await screen.findByRole('heading', { name: 'Osk' })
  // The sheet for the printer is made when the browser announces printing, so the event has to
  // come before the text is looked for.
  act(() => void window.dispatchEvent(new Event('beforeprint')))
  const { textContent } = screen.getByRole('heading', { name: 'Mill', level: 1 }).parentElement ?? document.body
  // 500 copper are 5 gp for each bell. The text content runs together because the elements are
  // read without the space between them.
  expect(textContent).toContain('Osk, UlfBites.IdaSings.Loot30 gpBell × 2 · 5 gp each · Cracked')
})

// While the fight is shown to players, a turn passed here is saved at once. A round typed by hand
// isn't, and the DM is told that the map still shows the old state.
test('players who see the fight on a map hear of each turn that passes, and the DM where they don’t', async () => {
  const combatants = ['Osk', 'Ulf'].map((name) => ({ ...newCustomEnemy(name), name }))
  await open([{ combatants, activeId: 'Osk' }])
  await press('Start encounter')
  const [row] = (await list()).encounters
  // Run through the schema, so the test's combat keeps the rules of a real one. `showPlayers` and
  // the id of this encounter tie it to the fight.
  const combat = combatPresentationSchema.parse({
    id: 'shown',
    encounterId: row?.id,
    encounterRevision: 0,
    mapId: 'cave',
    mode: 'theatre',
    phase: 'active',
    scaleConfirmed: false,
    showPlayers: true,
    returnMapId: 'cave',
    returnCamera: { x: 0.5, y: 0.5, zoom: 1 },
  })
  const { journal } = campaign({ journal: { world: { ...emptyWorld(), combat } } })
  // Keeping the table and publishing it are two steps: without the second, the open workspace
  // wouldn't hear of the combat.
  await act(async () => publishTable(await changeCampaign((table) => ({ ...table, journal }))))
  // Reads the kept encounter and not the screen, as that is what the map goes by.
  const savedTurn = async () => {
    const { body } = await encounterRequest('encounters/detail', { id: row?.id ?? '' })
    return [body.activeId, body.round]
  }
  await press(/^Next turn/)
  await waitFor(async () => expect(await savedTurn()).toEqual(['Ulf', 1]))
  expect(screen.queryByText(/^On the map/)).toBeNull()
  await press('Damage')
  await press('Damage')
  // The two blows are saved without a press, too. They fall on Ulf, whose turn it is, and leave 8.
  await waitFor(async () => {
    const { body } = await encounterRequest('encounters/detail', { id: row?.id ?? '' })
    expect(body.combatants.map(({ hp }) => hp)).toEqual([10, 8])
  })
  await userEvent.type(screen.getByLabelText('Round'), '2')
  await screen.findByText('On the map it’s still Ulf’s turn.')
  await press('Save the turn')
  await waitFor(() => expect(screen.queryByText(/^On the map/)).toBeNull())
  // The button goes with what it did, so the focus moves to the one beside it that is needed next.
  expect(document.activeElement?.textContent).toContain('Next turn')
  expect(await savedTurn()).toEqual(['Ulf', 2])
})

// A combatant and a character belong together by the same id, here "ana". The fight still has 10
// of 10 from before the sheet was filled in, and taking the sheet's 13 must raise the maximum as
// well, or 13 would be over it.
test('whose sheet was filled in during the fight gets all its hit points there, and the DM reads what it notes', async () => {
  const sheet = { ...blankCharacterSheet(), hp: 13, maxHp: 13, conditions: 'Concentrating on Haste' }
  await open([{ combatants: [newCustomEnemy('ana')] }], campaign({ purses: [purse({ sheet })] }))
  await screen.findByText('On the sheet: Concentrating on Haste')
  await press('Take this number')
  expect(screen.getByRole<HTMLInputElement>('textbox', { name: 'HP' }).value).toBe('13')
})

// The amount of 45 is more than fits either way. What is told and taken back is what really
// changed: 20 hit points lost, or 58 less 20, which is 38, healed.
test('an amount typed in haste is taken back as far as it counted, until somebody types what is left', async () => {
  const sheet = { ...blankCharacterSheet(), hp: 20, maxHp: 58, tempHp: 8 }
  const ana = { ...newCustomEnemy('ana'), hp: 20, maxHp: 58 }
  await open([{ combatants: [ana] }], campaign({ purses: [purse({ sheet })] }))
  const hp = await screen.findByRole<HTMLInputElement>('textbox', { name: 'HP' })
  screen.getByText('8 temporary HP on the sheet go first.')
  const amount = screen.getByRole('textbox', { name: 'HP adjustment' })
  // The selection covers what the field had, so that 45 replaces it instead of being added to it.
  // The same is done in the tests below.
  await userEvent.type(amount, '45', { initialSelectionStart: 0, initialSelectionEnd: 9 })
  // Presses twice on purpose: the second press changes nothing and must not push the first one out
  // of what can be taken back.
  const isTakenBack = async (name: string, told: string, left: string) => {
    await press(name)
    // What was down already takes no more, and the first hit can still be taken back.
    await press(name)
    screen.getByText(told)
    expect(hp.value).toBe(left)
    await press('Take back')
    expect([hp.value, screen.queryByText(told)]).toEqual(['20', null])
  }
  await isTakenBack('Damage', '20 HP lost.', '0')
  await isTakenBack('Heal', '38 HP healed.', '58')
  // The offer must outlast a visit to another tab, where the tracker isn't shown.
  await press('Damage')
  // Who was hit in truth may come out while the DM looks elsewhere.
  for (const name of ['Loot & rewards', 'Battle tracker']) await userEvent.click(screen.getByRole('tab', { name }))
  screen.getByText('20 HP lost.')
  const left = screen.getByRole('textbox', { name: 'HP' })
  // A number typed by hand makes the earlier amount meaningless, as taking it back would overwrite
  // what the DM has just written.
  await userEvent.type(left, '7', { initialSelectionStart: 0, initialSelectionEnd: 9 })
  expect(screen.queryByRole('button', { name: 'Take back' })).toBeNull()
})

// Two trackers look at the same encounter. Taking the hit back in one must remove the offer in
// both, or 4 hit points would be given back twice.
test('a hit that was taken back in one of two trackers can’t be taken back in the other', async () => {
  await open([{ combatants: [{ ...newCustomEnemy('orc'), hp: 10, maxHp: 20 }] }])
  const amount = await screen.findByRole('textbox', { name: 'HP adjustment' })
  await userEvent.type(amount, '4', { initialSelectionStart: 0, initialSelectionEnd: 9 })
  await press('Damage')
  const [orcs] = (await list()).encounters
  const history = createMemoryHistory({ initialEntries: [`/?encounter=${orcs?.id}`] })
  const router = createRouter({ routeTree: createRootRoute({ component: Workspace }), history })
  // Rendered beside the first workspace, without unmounting it, so every label is now on the
  // screen twice.
  render(<RouterProvider router={router as never} />, { wrapper: PreferencesProvider })
  await waitFor(() => expect(screen.getAllByText('4 HP lost.')).toHaveLength(2))
  await unhurried()
  // The second button belongs to the workspace rendered last, while the hit was dealt in the
  // first.
  await userEvent.click(screen.getAllByRole('button', { name: 'Take back' })[1] ?? document.body)
  expect(screen.queryByText('4 HP lost.')).toBeNull()
})

// Temporary hit points live on the sheet and the others in the fight, so one hit may have to
// change both places, and its undoing as well.
test('a hit is taken from the temporary hit points on the sheet, and the rest of it in the fight', async () => {
  const sheet = { ...blankCharacterSheet(), hp: 13, maxHp: 13, tempHp: 8 }
  await open(
    [{ combatants: [{ ...newCustomEnemy('ana'), hp: 13, maxHp: 13 }] }],
    campaign({ purses: [purse({ sheet })] }),
  )
  const amount = await screen.findByRole('textbox', { name: 'HP adjustment' })
  await userEvent.type(amount, '5', { initialSelectionStart: 0, initialSelectionEnd: 9 })
  await press('Take 5 of them')
  await screen.findByText('3 temporary HP on the sheet go first.')
  // 8 less 5 leaves 3 temporary ones. The sheet's own hit points are as they were.
  expect((await readCampaign()).purses[0]?.sheet).toMatchObject({ hp: 13, tempHp: 3 })
  await unhurried()
  // The amount is still 5. The last 3 temporary ones go first, and the remaining 2 bring the fight
  // from 13 to 11.
  await press('Take 3 of them and 2 HP')
  await waitFor(() => expect(screen.getByRole('textbox', { name: 'HP' })).toHaveProperty('value', '11'))
  expect((await readCampaign()).purses[0]?.sheet).toMatchObject({ hp: 13, tempHp: 0 })
  const title = 'Custom enemy lost 3 temporary HP and 2 HP'
  await waitFor(() => expect(toast.getToasts().at(-1)).toHaveProperty('title', title))
  // The button of a toast isn't drawn here, so the test takes the action out of the newest one and
  // calls it.
  const { action } = toast.getToasts().at(-1) as unknown as { action: { onClick: () => void } }
  act(() => action.onClick())
  await screen.findByText('3 temporary HP on the sheet go first.')
  expect(screen.getByRole('textbox', { name: 'HP' })).toHaveProperty('value', '13')
})

// The other way round from taking the sheet's number: the sheet says 13, the fight says 10, and
// after the press both agree and the sentence about them goes.
test('wounds that the DM counts in the fight stand on the sheet after a press', async () => {
  const sheet = { ...blankCharacterSheet(), hp: 13, maxHp: 13 }
  await open([{ combatants: [newCustomEnemy('ana')] }], campaign({ purses: [purse({ sheet })] }))
  await press('write 10 there')
  await waitFor(() => expect(screen.queryByText(/^The sheet says/)).toBeNull())
  expect((await readCampaign()).purses[0]?.sheet?.hp).toBe(10)
})

// Ana and the risen one have 10 left against a `sheetHp` of 13, so the fight changed them. Bo and
// Cy have 10 against 10: nothing happened to them in the fight, and the 4 and 0 on their sheets
// are somebody's own count.
test('the wounds that no sheet knows of are written there once the fight is over, and nobody’s own count is', async () => {
  const purses = Object.entries({ ana: 13, bo: 4, cy: 0, risen: 0 }).map(([id, hp]) =>
    purse({ id, name: id, sheet: { ...blankCharacterSheet(), hp, maxHp: 13, tempHp: id === 'ana' ? 5 : 0 } }),
  )
  const combatants = purses.map(({ id, name }) => ({
    ...newCustomEnemy(id),
    name,
    side: 'ally' as const,
    maxHp: 13,
    sheetHp: id === 'ana' || id === 'risen' ? 13 : 10,
  }))
  // Its player's profile has this one: the DM can't write on it, and still writes on the others.
  const own = purse({ id: 'a', sheet: { ...blankCharacterSheet(), hp: 13, maxHp: 13 }, sheetReadOnlyForDm: true })
  // The read-only one comes first in the list, so stopping at it would leave the others unwritten.
  const all = [{ ...newCustomEnemy('a'), name: 'Own', side: 'ally' as const }, ...combatants]
  await open([{ combatants: all }], campaign({ purses: [own, ...purses] }))
  await press('Conclude & review loot')
  await answerQuestion('Conclude the encounter?', true)
  // Whoever hands out the loot first still finds them.
  await press('Finish without loot')
  await answerQuestion('Finish without loot?', true)
  await screen.findByText('Confirmed award receipt')
  await screen.findByText(/ana 10 HP \(sheet: 13 \+5 temp\), risen 10 HP \(sheet: 0\)\.$/)
  await press('Write them on the sheets')
  await waitFor(() => expect(screen.queryByRole('heading', { name: 'Wounds' })).toBeNull())
  // In order: the read-only 13, Ana's 10, Bo's 4 and Cy's 0 as they were, and the risen one's 10.
  expect((await readCampaign()).purses.map(({ sheet }) => sheet?.hp)).toEqual([13, 10, 4, 0, 10])
})

// Cleared are the tokens of this encounter's enemies without hit points. The table holds one near
// miss of each sort: a living orc, a fallen ally and an orc of another fight.
test('the dead of a fight leave the maps after a press, and nobody else does', async () => {
  const combatants = ['Orc 1', 'Orc 2', 'Orc 3'].map((id) => ({
    ...newCustomEnemy(id),
    xp: 50,
    hp: id === 'Orc 3' ? 4 : 0,
  }))
  const ally = { ...newCustomEnemy('ana'), side: 'ally' as const, hp: 0 }
  await open([{ combatants: [...combatants, ally] }])
  const [made] = (await list()).encounters
  const orc = { kind: 'creature', encounterId: made?.id, row: 0, visibility: 'party' } as const
  const token = (id: string, column: number) => ({ ...orc, id, label: id, combatantId: id, column })
  const grid = { columns: 9, rows: 2 }
  // The same combatant id in an earlier encounter. If the encounter's id weren't compared, this
  // token would go as well.
  const earlier = { ...token('Orc', 5), encounterId: 'earlier', combatantId: 'Orc 1' }
  const decks = [
    mapRecord('Deck', {
      grid,
      tokens: [
        token('Orc 1', 0),
        token('Orc 3', 2),
        { ...token('ana', 3), kind: 'character', entityId: 'ana' },
        earlier,
      ],
    }),
    mapRecord('Hold', { grid, tokens: [token('Orc 1', 0), token('Orc 2', 1)] }),
  ]
  const table = campaign({ journal: { world: { ...emptyWorld(), maps: decks } } })
  await act(async () => publishTable(await changeCampaign(() => table)))
  const standing = async () =>
    readWorld((await readCampaign()).journal.world).maps.map(({ tokens = [] }) => tokens.map(({ id }) => id))
  await press('Conclude & review loot')
  await answerQuestion('Conclude the encounter?', true)
  await screen.findByText('Orc 1 and Orc 2 still lie on Deck and Hold.')
  await press('Clear away')
  await waitFor(() => expect(screen.queryByRole('heading', { name: 'The fallen' })).toBeNull())
  // Orc 1 stood on both maps and leaves both, so the second one ends up empty.
  expect(await standing()).toEqual([['Orc 3', 'ana', 'Orc'], []])
})

// Ana is removed, comes back and is removed again. Her wounds must survive each step, and the
// review must still list them although she is no longer among the combatants.
test('a character who leaves the fight keeps their wounds, whether they come back to it or not', async () => {
  const sheet = { ...blankCharacterSheet(), hp: 13, maxHp: 13 }
  const ana = { ...newCustomEnemy('ana'), name: 'Ana', side: 'ally' as const, hp: 10, maxHp: 13, initiative: 15 }
  await open([{ combatants: [ana, ...goblins(1)] }], campaign({ purses: [purse({ sheet })] }))
  const flee = async () => {
    await userEvent.click(screen.getAllByText('Stats, notes & source')[0] ?? document.body)
    await press('Remove combatant')
  }
  await userEvent.click((await screen.findAllByRole('button', { name: 'Damage' }))[0] ?? document.body)
  await flee()
  await press('Add character')
  await userEvent.click(await screen.findByRole('menuitem', { name: 'Ana' }))
  // 10 less the blow of 1 is 9. Her initiative of 15 has come back with her, too.
  await screen.findByRole('button', { name: /15.*Ana.*9 \/ 13/ })
  await userEvent.click(screen.getAllByText('Stats, notes & source')[1] ?? document.body)
  await press('Remove combatant')
  await press('Save encounter')
  await screen.findByText('Encounter saved.')
  await press('Conclude & review loot')
  await answerQuestion('Conclude the encounter?', true)
  await screen.findByText(/ Ana 9 HP \(sheet: 13\)\.$/)
  // A night's sleep heals them.
  const played = {
    id: 'night',
    sessionId: 'evening',
    fromDay: 0,
    fromMinute: 0,
    hours: 8,
    allowDowntime: false,
    note: '',
  }
  // One millisecond ahead of the present, so that the rest counts as later than the fight. It is a
  // long one and names Ana, so her old wounds have nothing more to say about her sheet.
  const night = { ...played, rest: 'long' as const, purseIds: ['ana'], at: Date.now() + 1 }
  const slept = (table: CampaignTable) => ({
    ...table,
    journal: { ...table.journal, world: { ...emptyWorld(), timeHistory: [night] } },
  })
  await act(async () => publishTable(await changeCampaign(slept)))
  await waitFor(() => expect(screen.queryByRole('heading', { name: 'Wounds' })).toBeNull())
})

// Wren has a maximum of 34 in the fight against 91 on the sheet, which marks another form, so the
// 14 left of it say nothing about Wren's own body. Sable's maximum is the same in both places, and
// the 60 can be written without asking.
test('whoever fought in another form keeps the hit points of the sheet, unless the DM writes those of the fight there', async () => {
  const sheet = { ...blankCharacterSheet(), hp: 90, maxHp: 91 }
  const [wren, sable] = [purse({ id: 'wren', name: 'Wren', sheet }), purse({ id: 'sable', name: 'Sable', sheet })]
  const joined = { side: 'ally' as const, sheetHp: 90, sheetMaxHp: 91 }
  const bear = { ...newCustomEnemy('wren'), ...joined, name: 'Wren', hp: 14, maxHp: 34 }
  const hurt = { ...newCustomEnemy('sable'), ...joined, name: 'Sable', hp: 60, maxHp: 91 }
  await open([{ combatants: [bear, hurt] }], campaign({ purses: [wren, sable] }))
  const sheets = async () => (await readCampaign()).purses.map(({ sheet }) => sheet?.hp)
  await press('Conclude & review loot')
  await answerQuestion('Conclude the encounter?', true)
  await press('Write them on the sheets')
  // Sable's number stands first and Wren's second, although Wren was handed in first.
  await waitFor(async () => expect(await sheets()).toEqual([60, 90]))
  await screen.findByText(/^Wren had 14 of 34 HP in the fight, and the sheet says 90 of 91\./)
  // The press for all leaves Wren out; this one is the DM's decision about Wren alone.
  await press('write 14 there')
  await waitFor(async () => expect(await sheets()).toEqual([60, 14]))
})

// The form is spent at 0 of 34. Taking just the 16 would leave a maximum that belongs to the other
// form, so both numbers come from the sheet.
test('whoever takes the sheet’s number after another form has its maximum, too', async () => {
  const sheet = { ...blankCharacterSheet(), hp: 16, maxHp: 17 }
  const bear = { ...newCustomEnemy('ana'), hp: 0, maxHp: 34, sheetHp: 16, sheetMaxHp: 17 }
  await open([{ combatants: [bear] }], campaign({ purses: [purse({ sheet })] }))
  await press('Take this number')
  const field = (name: string) => screen.getByRole<HTMLInputElement>('textbox', { name }).value
  expect([field('HP'), field('Max HP')]).toEqual(['16', '17'])
})

// Passing a turn is enough to count as begun, even if nobody has pressed the start. The link is
// read anew each time, as its target changes with the encounter.
test('once a fight has begun, started or not, its maps open where it goes on there', async () => {
  await open([{ combatants: [newCustomEnemy('goblin')] }])
  const way = async () => (await screen.findByRole('link', { name: /^Open combat maps/ })).getAttribute('href')
  expect(await way()).not.toContain('plan=fight')
  await press(/^Next turn/)
  expect(await way()).toContain('plan=fight')
})

// Ben's purse says that he isn't in the party. The owl has no purse and isn't played by anybody,
// so its absence from the party means nothing, and the wolf is an enemy.
test('who is missing tonight leaves a fight that was prepared with them after a press', async () => {
  const prepared = ['Ana', 'Ben', 'Owl'].map((name) => ({
    ...newCustomEnemy(name),
    name,
    side: 'ally' as const,
    isPlayed: name !== 'Owl',
  }))
  const purses = [purse({ id: 'Ana', name: 'Ana' }), purse({ id: 'Ben', name: 'Ben', nonParty: true })]
  await open([{ combatants: [...prepared, newCustomEnemy('wolf')] }], campaign({ purses }))
  await screen.findByText(/^Not with the party: Ben\./)
  await press('Leave them out')
  await waitFor(() => expect(screen.queryByText(/^Not with the party/)).toBeNull())
  const names = screen.getAllByRole('heading', { level: 4 }).map(({ textContent }) => textContent?.trim())
  expect(names).toEqual(['Ana', 'Owl', 'Custom enemy'])
})

// The sheet could hold at most 13, and 18 would break that. Taking the sheet's number into the
// fight is still possible, so that button is waited for before the other one is found missing.
test('hit points beyond a sheet’s maximum, as a spell gives, are not offered to it', async () => {
  const sheet = { ...blankCharacterSheet(), hp: 13, maxHp: 13 }
  const aided = { ...newCustomEnemy('ana'), hp: 18, maxHp: 18 }
  await open([{ combatants: [aided] }], campaign({ purses: [purse({ sheet })] }))
  await screen.findByRole('button', { name: 'Take this number' })
  expect(screen.queryByRole('button', { name: /^write/ })).toBeNull()
})

// Undoing must restore the place, the typed name and, in the second half, the turn.
test('who was removed by mistake comes back to the same place, as they were', async () => {
  await open([{ combatants: goblins(3) }])
  const names = () => screen.getAllByRole('heading', { level: 4 }).map(({ textContent }) => textContent?.trim())
  // The second of the three is renamed, so that the order of the names shows a wrong place.
  const [, second = document.body] = await screen.findAllByLabelText('Name')
  await userEvent.clear(second)
  await userEvent.type(second, 'Chief')
  const before = names()
  await userEvent.click(screen.getAllByText('Stats, notes & source')[1] ?? document.body)
  await press('Remove combatant')
  expect(names()).toHaveLength(2)
  // Takes the newest toast each time it is called, as each removal brings one of its own.
  const undo = () => {
    const { action } = toast.getToasts().at(-1) as unknown as { action: { onClick: () => void } }
    act(() => action.onClick())
  }
  undo()
  expect(names()).toEqual(before)

  // With the turn that they had.
  await press(/^Next turn/)
  const turns = within(screen.getByRole('group', { name: 'Turn order' }))
  // Found once and not twice, this tells that the turn is a goblin's and not the chief's. Its
  // removal hands the turn to the chief, and undoing hands it back.
  turns.getByText('Custom enemy')
  await userEvent.click(screen.getAllByText('Stats, notes & source')[0] ?? document.body)
  await press('Remove combatant')
  turns.getByText('Chief')
  undo()
  turns.getByText('Custom enemy')
})

// Dexterity 14 gives +2, and the sheet's own initiative adds 1, which makes 3. The initiative
// itself stays null, as nobody has rolled yet.
test('the party joins the fight as its sheets tell, each once', async () => {
  const { scores, ...blank } = blankCharacterSheet()
  const sheet = { ...blank, scores: { ...scores, dex: 14 }, hp: 7, maxHp: 12, ac: 16, initiative: 1 }
  await open([{ combatants: goblins(1) }], campaign({ purses: [purse({ sheet }), purse({ id: 'bo', name: 'Bo' })] }))
  await press('Add character')
  await userEvent.click(await screen.findByRole('menuitem', { name: 'All 2' }))
  // Once everybody is in the fight, the button has nobody left to offer, so no one can join twice.
  await waitFor(() => expect(screen.queryByRole('button', { name: 'Add character' })).toBeNull())
  await press('Save encounter')
  await screen.findByText('Encounter saved.')
  const { body } = await encounterRequest('encounters/detail', { id: (await list()).encounters[0]?.id ?? '' })
  expect(body.combatants.slice(1)).toMatchObject([
    { id: 'ana', name: 'Ana', side: 'ally', hp: 7, maxHp: 12, ac: 16, initiativeBonus: 3, initiative: null },
    { id: 'bo', name: 'Bo', side: 'ally' },
  ])
})

// The party is at the port. Yun and Zed are there and come first, by name, and Abe on the hill
// comes last although his name would lead.
test('people of the world join the fight together, whoever is near first', async () => {
  const away = (id: string, locationId: string) => position({ purseId: id, inParty: false, locationId })
  const town = { kind: 'region', parentId: null, description: '' } as const
  const table = campaign({
    purses: [purse(), ...['Abe', 'Zed', 'Yun'].map((name) => purse({ id: name, name }))],
    journal: {
      market: {
        currentLocationId: 'port',
        locations: [
          { ...town, id: 'port', name: 'Port' },
          { ...town, id: 'hill', name: 'Hill' },
        ],
      },
      world: { ...emptyWorld(), characterPositions: [away('Abe', 'hill'), away('Zed', 'port'), away('Yun', 'port')] },
    },
  })
  await open([{}], table)
  await press('Add character')
  await userEvent.click(await screen.findByRole('menuitem', { name: 'People & NPCs…' }))
  const people = screen.getAllByRole('checkbox')
  expect(people.map((box) => box.closest('label')?.textContent)).toEqual([
    'YunPort · Nearby',
    'ZedPort · Nearby',
    'AbeHill',
  ])
  await userEvent.click(screen.getByRole('checkbox', { name: /^Zed/ }))
  // Whoever was chosen stays so while others are looked for.
  await userEvent.type(screen.getByLabelText('Find somebody'), 'hill')
  // The search leaves one box, so this finds Abe's without a name. Zed's isn't shown at this
  // moment, and "Add 2" proves that he is still chosen.
  await userEvent.click(screen.getByRole('checkbox'))
  await press('Add 2')
  await press('Save encounter')
  await screen.findByText('Encounter saved.')
  const { body } = await encounterRequest('encounters/detail', { id: (await list()).encounters[0]?.id ?? '' })
  // In the order in which they were ticked, and as enemies, unlike the party's characters.
  expect(body.combatants.map(({ id, side }) => [id, side])).toEqual([
    ['Zed', 'enemy'],
    ['Abe', 'enemy'],
  ])
})

// Two characters of level 3 and one without a sheet have no common level, so the encounter's own 5
// is proposed.
test('the party is planned for once the DM has looked at it', async () => {
  const sheet = (level: number) => ({ ...blankCharacterSheet(), level })
  const party = [
    purse({ sheet: sheet(3) }),
    purse({ id: 'bo', name: 'Bo', sheet: sheet(3) }),
    purse({ id: 'cy', name: 'Cy' }),
  ]
  await open([{ level: 5 }], campaign({ purses: party }))
  await goTo('Builder & generator')
  await press('Use current party')
  await screen.findByText('3 selected · common planning level 5')
  await screen.findByText(/^Some current levels are unavailable/)
  await userEvent.click(screen.getByLabelText(/^Cy/))
  await press('Cancel party review')
  // Cancelling changes nothing: the field still has the 4 that it had before.
  expect(screen.getByLabelText<HTMLInputElement>('Party size').value).toBe('4')
  await press('Use current party')
  // A new review ticks everybody again, so Cy has to be taken out a second time.
  await userEvent.click(screen.getByLabelText(/^Cy/))
  await press('Use reviewed party size & level')
  expect(screen.getByLabelText<HTMLInputElement>('Party size').value).toBe('2')
})

// There is room for one more beside 99 goblins. The generated group doesn't fit and is refused as
// a whole, while a single eel still brings the encounter to 100.
test('creatures out of imported books join as copies, as far as there is room and the book tells enough', async () => {
  // Without hit points a creature can't fight, so the toad is listed but can't be added.
  const creature = (id: string, hp: number | null) => ({
    id,
    name: id,
    kind: 'creature',
    text: 'It bites.',
    sources: [{ book: 'Beasts', pdfPage: 7, printedPage: null }],
    warnings: [],
    tags: ['swamp'],
    stats: { ac: 12, hp, cr: 1, xp: 200, initiativeBonus: 0 },
  })
  const pack = {
    format: 'coinreckon.resource-pack',
    version: 1,
    id: 'beasts',
    revision: '1',
    title: 'Beasts',
    description: '',
    attribution: '',
    entries: [creature('Eel', 9), creature('Toad', null)],
  }
  const library = { resourceLibrary: { packs: [pack] } } as never
  await open([{ combatants: goblins(99), difficulty: 'deadly' }], campaign({ journal: library }))
  await goTo('Builder & generator')
  const section = within(await screen.findByRole('region', { name: 'Imported creatures' }))
  expect(section.getByRole('button', { name: 'Add imported Toad' })).toHaveProperty('disabled', true)
  await userEvent.click(section.getByRole('button', { name: 'Generate from imported creatures' }))
  await section.findByText('An encounter can contain up to 100 combatants.')
  await userEvent.click(section.getByRole('button', { name: 'Add imported Eel' }))
  await section.findByText(/^Added 1 imported enemy/)
  await press('Save encounter')
  // Saving shows that an encounter with just 100 combatants is within the rules.
  await waitFor(() => screen.getByText('Encounter saved.'))
})

/**
 * 250 copper are 2 gp and 5 sp, from which the tests below start.
 */
const loot = { ...newLootRow('gem'), name: 'Gem', unitCopper: 250 }

// The first paste has a header and columns. Its lines replace the gem: an empty quantity becomes
// 1, "3 crowns" is no known price and becomes 0, and the attunement is found in the notes.
test('a pasted list becomes a line of loot each, with what its notes ask for', async () => {
  await open([{ loot: [loot] }])
  await goTo('Loot & rewards')
  await userEvent.click(await screen.findByLabelText('Item name'))
  await userEvent.paste('Item\tQty\tPrice\tNotes\nPearl\t12\t2 gp\t\nBell\t\t3 crowns\tRequires attunement by a bard')
  const values = (label: string) => screen.getAllByLabelText<HTMLInputElement>(label).map(({ value }) => value)
  expect([values('Item name'), values('Quantity'), values('Value each (gp)')]).toEqual([
    ['Pearl', 'Bell'],
    ['12', '1'],
    ['2', '0'],
  ])
  screen.getByText('· has notes · requires attunement')
  await userEvent.click(screen.getAllByLabelText('Item name')[0] ?? expect.fail())
  // Pasted over the pearl, so the bell moves to the third line and is left out of the checks
  // below. "Ana:" before an item names who gets it, and a price behind it is split from the name.
  await userEvent.paste('Ana: potion of healing\nRuby 50 gp')
  const recipients = [1, 2].map(
    (place) => screen.getByLabelText<HTMLSelectElement>(`Recipient for item ${place}`).value,
  )
  expect(recipients).toEqual(['ana', ''])
  // The rules say what a potion is worth.
  await waitFor(() => expect(values('Value each (gp)').slice(0, 2)).toEqual(['50', '50']))
})

// The steps build on each other: a refused text stays in its field, and the worth beside it
// remains that of the last accepted one.
test('a refused value stays to be mended, and the loot is worth what it was', async () => {
  await open([{ loot: [loot] }])
  await goTo('Loot & rewards')
  const value = await screen.findByLabelText<HTMLInputElement>('Value each (gp)')
  await userEvent.click(screen.getByText('Details'))
  const exact = await screen.findByLabelText<HTMLInputElement>('Value each (cp)')
  // 10001 is refused and leaves 2 gp, 5 sp. A comma is read as a decimal point, and 12.5 is
  // written out as 12.50. "1.250" could mean two different amounts, so it is refused and 12 gp, 5
  // sp stay.
  for (const [typed, shown, worth] of [
    ['10001', '10001', '2 gp, 5 sp'],
    ['2,75', '2.75', '2 gp, 7 sp, 5 cp'],
    ['12.5', '12.50', '12 gp, 5 sp'],
    ['1.250', '1.250', '12 gp, 5 sp'],
  ] as const) {
    await userEvent.clear(value)
    await userEvent.type(value, typed)
    await userEvent.tab()
    expect([value.value, exact.value]).toEqual([shown, worth])
  }
})

// Goes from the end of a fight to the receipt. On the way it checks that each obstacle leads to
// its field, and that neither saving nor giving goes ahead while a value is refused.
test('each missing step of a transfer leads to its field, and experience chosen once outlasts other tabs and fights', async () => {
  await open(
    [{ name: 'Duel' }, { name: 'Ambush', loot: [loot], combatants: [{ ...newCustomEnemy('goblin'), xp: 100 }] }],
    campaign({ purses: [purse()] }),
  )
  await press('Conclude & review loot')
  await answerQuestion('Conclude the encounter?', true)
  // What no field can mend is told first.
  const bar = await screen.findByRole('group', { name: 'Loot transfer' })
  // A linked room makes the device's encounter one that must be imported first. That comes before
  // the missing recipient, and goes again with the room.
  act(() => setRoomLink({ joined: true, code: 'ABCD', mine: true, live: true, who: '' }))
  within(bar).getByText(/^Import this encounter into the saved DM campaign/)
  act(() => setRoomLink())
  const [step] = await screen.findAllByRole('button', { name: 'Choose an existing recipient for item 1: Gem.' })
  if (step) await userEvent.click(step)
  const recipient = screen.getByLabelText('Recipient for item 1')
  // The step doesn't just name what is missing: it moves the focus to the field.
  expect(document.activeElement).toBe(recipient)
  await userEvent.selectOptions(recipient, 'ana')
  // Chosen before leaving for Duel and never repeated, so the award at the end shows whether the
  // choice was remembered.
  await press('No XP')
  await goTo('Battle tracker')
  await press(/^Duel/)
  await screen.findByRole('heading', { name: 'Duel' })
  await press(/^Ambush/)
  await screen.findByRole('heading', { name: 'Ambush' })
  // The value from before the typing holds, which nobody may have wanted to save or to give.
  const value = screen.getByLabelText('Value each (gp)')
  await userEvent.clear(value)
  await userEvent.type(value, '1.250')
  // Pressed while "1.250" stands in the field. The encounter stays unsaved, although an accepted
  // value from before is still there.
  await press('Save review')
  expect(screen.getByText('Unsaved changes')).toBeDefined()
  await userEvent.clear(value)
  await userEvent.type(value, '2.5')
  await press('Save review')
  await waitFor(() =>
    expect(screen.getByRole('button', { name: 'Transfer loot once' })).toHaveProperty('disabled', false),
  )
  await userEvent.clear(value)
  await userEvent.type(value, '1.250')
  // The transfer was possible a moment ago. With the refused value it must not even get as far as
  // its question.
  await press('Transfer loot once')
  expect(screen.queryByText('Transfer the reviewed loot?')).toBeNull()
  await userEvent.clear(value)
  await userEvent.type(value, '2.5')
  await press('Transfer loot once')
  await answerQuestion('Transfer the reviewed loot?', true)
  await screen.findByRole('heading', { name: 'Confirmed award receipt' })
  const [row] = (await list()).encounters
  const { award } = await encounterRequest('encounters/detail', { id: row?.id ?? '' })
  // There is an award, and it gives no experience: leaving the number out is what "No XP" comes
  // to.
  expect([award !== null, award?.xp]).toEqual([true, undefined])
})
