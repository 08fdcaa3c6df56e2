/*
 * These tests run the account's sheet hooks against one test server, through a `fetch` that can
 * break before or after the server has heard a change. Each test starts with an emptied device and
 * a newly signed-up person, so the shared server carries nothing over. Most open a sheet with
 * `openMira`, act on `shown.current.open`, wait for `finished`, and then compare the screen with
 * what `sheets/detail` gives. Reading `shown.current` anew each time matters, as every render
 * replaces it.
 */
import { act, renderHook, waitFor } from '@testing-library/react'
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { blankCharacterSheet } from '#model/records/characters/blank-sheet.ts'
import { campaign, purse } from '#model/testing/campaign.ts'
import { economyFingerprint } from '#model/rules/finance/economy-fingerprint.ts'
import { forgetAccountCopies } from '#storage/device/account-copies.ts'
import { keepVerifiedAccount } from '#storage/device/whose.ts'
import { emptyDevice } from '#storage/testing/empty-device.ts'
import { accountTokenKey } from '#rooms/account-service/account-markers.ts'
import { accountRequest, humanCheckedAccountRequest } from '#rooms/account-service/account-request.ts'
import { host, join, read, send } from '../../../server/testing/play.ts'
import { startTestServer, type TestServer } from '../../../server/testing/test-server.ts'
import { useAccountSheet } from './account-sheet.ts'
import { SheetRouter } from './sheet-router.ts'
import { useAccountSheets } from './use-account-sheets.ts'

let server: TestServer
beforeAll(async () => {
  server = await startTestServer()
})
afterAll(() => server.close())

/** What happens to the next requests that send something: the line breaks before or after the server heard them. */
let breaks: ('before' | 'after' | undefined)[] = []
/**
 * Never reset: the server outlives each test, so a repeated number would sign up with an email
 * that is already taken.
 */
let people = 0

beforeEach(async () => {
  await emptyDevice()
  localStorage.clear()
  breaks = []
  // Has to be in place before the sign-up below, which reaches the test server through it as well.
  vi.stubGlobal('fetch', async (address: string, init: RequestInit) => {
    // Only saves and rolls take an entry from `breaks`. Readings that run in between use none up,
    // so a test can tell which change meets which outage. With the queue empty, everything gets
    // through.
    const isChange = /sheets\/(?:save|roll)/.test(address)
    const broken = isChange ? breaks.shift() : undefined
    if (broken === 'before') throw new TypeError('Failed to fetch')
    const response = await server.app.request(address, init)
    // The server has done its work by now and only the answer is lost. To the page this looks the
    // same as a request that never arrived.
    if (broken === 'after') throw new TypeError('Failed to fetch')
    return response
  })
  people += 1
  const person = { email: `kim-${people}@example.org`, password: 'correct horse battery', name: 'Kim' }
  await humanCheckedAccountRequest('auth/sign-up/email', person)
})
afterEach(() => vi.unstubAllGlobals())

/**
 * The hit points in the tests below count from 50, and a full rest brings them to 60.
 */
const sheet = { ...blankCharacterSheet(), name: 'Mira', hp: 50, maxHp: 60 }

/**
 * With a known id nothing is saved first: the hook is mounted anew on a sheet that exists, as when
 * the user comes back to it.
 */
async function openMira(known?: string) {
  const id = known ?? (await SheetRouter('sheets/save', { sheet })).id
  const { result, unmount } = renderHook(() => useAccountSheet(id))
  await waitFor(() => expect(result.current.open).toBeDefined())
  // Tells only that no save is under way. That holds after a failed one too, so the tests look at
  // `error` or at the server for the outcome.
  const finished = () => waitFor(() => expect(result.current.open?.isSaving).toBe(false))
  return { id, shown: result, finished, unmount }
}

test('with a line that breaks again and again, every press counts once', async () => {
  const { id, shown, finished } = await openMira()
  const outages = [undefined, 'before', 'after', 'after', undefined, 'before', 'after', undefined] as const
  for (const outage of outages) {
    // Queued twice, so that a second request for the same press meets the same outage. Assigning a
    // new array also drops what an earlier press left over.
    breaks = [outage, outage]
    act(() => shown.current.open?.changeHitPoints(-1))
    await finished()
  }
  // Eight presses of one point each: 50 - 8 = 42. A save that was heard without an answer must not
  // be subtracted again when it is repeated.
  expect(shown.current.open?.sheet.hp).toBe(42)
  breaks = []
  await act(async () => shown.current.open?.save())
  await finished()
  expect(shown.current.open).toMatchObject({ error: '', isDirty: false, sheet: { hp: 42 } })
  expect((await accountRequest('sheets/detail', { id })).body.hp).toBe(42)
})

test('what a broken line kept back is saved as soon as there is a connection again', async () => {
  const { id, shown, finished } = await openMira()
  // The server hears this hit and the page doesn't learn of it. Sending it again must still end at
  // 49, not 48.
  breaks = ['after']
  act(() => shown.current.open?.changeHitPoints(-1))
  await finished()
  expect(shown.current.open?.error).toContain('can’t be reached')
  // What the user writes meanwhile waits until they save it.
  act(() => shown.current.open?.change({ notes: 'Owes' }))
  act(() => void window.dispatchEvent(new Event('online')))
  await waitFor(() => expect(shown.current.open).toMatchObject({ error: '', isSaving: false }))
  // Still dirty, because the reconnection settles the hit alone. The notes stay on the screen, and
  // the server has none of them.
  expect(shown.current.open).toMatchObject({ isDirty: true, sheet: { hp: 49, notes: 'Owes' } })
  expect((await accountRequest('sheets/detail', { id })).body).toMatchObject({ hp: 49, notes: '' })
})

test.each(['before', 'after'] as const)(
  'hits of a page that ended with the line broken %s they arrived count once',
  async (outage) => {
    const { id, shown, finished, unmount } = await openMira()
    const { user } = await accountRequest('auth/get-session')
    act(() => keepVerifiedAccount(user?.id ?? ''))
    const closeDraft = shown.current.open?.openDraft()
    // The first save breaks in the way under test, and the next one never arrives. With `after`,
    // the server already stands at 47 when the page ends.
    breaks = [outage, 'before']
    for (const by of [-3, -4]) {
      act(() => shown.current.open?.changeHitPoints(by))
      await finished()
    }
    closeDraft?.()
    unmount()
    const next = await openMira(id)
    // Nothing is pressed on this page: the hits left by the old one must reach the server by
    // themselves. 50 - 3 - 4 = 43, while counting the first hit twice would give 40.
    act(() => void next.shown.current.open?.openDraft())
    await waitFor(async () => expect((await accountRequest('sheets/detail', { id })).body.hp).toBe(43))
    await waitFor(() => expect(next.shown.current.open).toMatchObject({ isDirty: false, sheet: { hp: 43 } }))
  },
)

test('however often its answer is lost, a roll stands once in the log', async () => {
  const { id } = await openMira()
  const rolls = ['first-press-of-it', 'second-press-of-it', 'third-press-of-it']
  for (const requestKey of rolls) {
    // Three asks fail and the fourth gets through. The server hears the first, third and fourth,
    // all with the same `requestKey`, and may log only one roll.
    breaks = ['after', 'before', 'after']
    const ask = () => SheetRouter('sheets/roll', { id, requestKey, revision: 0, kind: 'initiative' })
    for (let time = 0; time < 3; time += 1) await expect(ask()).rejects.toThrow('can’t be reached')
    await ask()
  }
  const log = await SheetRouter('sheets/log', { id })
  // The log has the newest roll first, and each roll's id is the key it was asked with.
  expect(log.rolls.map((roll) => roll.id)).toEqual(rolls.toReversed())
})

test('what another device changed meanwhile is never written over', async () => {
  const { id, shown, finished } = await openMira()
  act(() => shown.current.open?.change({ ac: 17, notes: 'Owes Ben' }))
  // Goes straight through `SheetRouter`, so the open hook isn't told and still builds on revision
  // 0. Both sides have now changed `ac` and `notes`.
  await SheetRouter('sheets/save', { id, revision: 0, sheet: { ...sheet, ac: 12, notes: 'Owes nobody' } })
  await act(async () => shown.current.open?.save())
  await finished()
  // The refused save keeps the user's own 17 on the screen, while the server keeps the other
  // device's 12.
  expect(shown.current.open).toMatchObject({ isDirty: true, sheet: { ac: 17 } })
  expect(shown.current.open?.error).toContain('changed elsewhere')
  const stored = async () => (await accountRequest('sheets/detail', { id })).body
  expect(await stored()).toMatchObject({ ac: 12, notes: 'Owes nobody' })
  // Whatever only one of them changed can be saved.
  act(() => shown.current.open?.discard())
  // The refused save has already read the sheet again, so discarding leaves the other device's
  // values. A change of speed alone then goes on top of them without a conflict.
  act(() => shown.current.open?.change({ speed: '25 ft' }))
  await act(async () => shown.current.open?.save())
  await finished()
  expect(await stored()).toMatchObject({ ac: 12, notes: 'Owes nobody', speed: '25 ft' })
})

test('a character that plays in a campaign rests there, whatever waits to be saved here', async () => {
  const slots = [{ level: 1, max: 3, used: 0 }]
  const table = campaign({ purses: [purse({ sheet: { ...sheet, slots } })] })
  const sessions = [{ id: 's', name: 'An evening', startedAt: 1 }]
  const dm = await host(server, { ...table, journal: { ...table.journal, sessions } })
  // Ana's seat is taken with the account's token, which is what lets the account open her sheet
  // under its `campaign:` id.
  await join(server, dm, 'ana', {}, localStorage.getItem(accountTokenKey) ?? '')
  const { result: shown } = renderHook(() => useAccountSheet(`campaign:${dm.code}:ana`))
  await waitFor(() => expect(shown.current.open).toBeDefined())
  // Never saved: two used slots and a condition wait on the screen while the campaign rests.
  act(() => shown.current.open?.change({ slots: [{ level: 1, max: 3, used: 2 }], conditions: 'Wet' }))

  // Taken from the room as it stands after the join, since the command says which state it was
  // made for.
  const before = economyFingerprint((await read(server, dm)).table as typeof table)
  const time = { hours: 8, rest: 'long', purseIds: ['ana'], allowDowntime: false, note: '' }
  await send(server, dm, [{ kind: 'session-time', before, ...time }])
  act(() => void window.dispatchEvent(new Event('focus')))
  // The rest wins where it has a say: hit points go from 50 to 60, and the slots to none used in
  // spite of the waiting 2. The condition, which it doesn't touch, stays.
  await waitFor(() => expect(shown.current.open?.sheet).toMatchObject({ hp: 60, slots, conditions: 'Wet' }))
})

test('the account’s list has the new name as soon as that is saved', async () => {
  const { shown } = await openMira()
  const { user } = await accountRequest('auth/get-session')
  act(() => keepVerifiedAccount(user?.id ?? ''))
  const { result } = renderHook(useAccountSheets)
  const names = () => result.current.list?.characters.map(({ body }) => body.name)
  await waitFor(() => expect(names()).toEqual(['Mira']))
  act(() => shown.current.open?.change({ name: 'Mira the Bold' }))
  // Two separate hooks are mounted here. The sheet's save announces the change, and the list has
  // to take the new name without being asked to reload.
  await act(async () => shown.current.open?.save())
  await waitFor(() => expect(names()).toEqual(['Mira the Bold']))
})

test('without a connection, a new page has the account’s characters as they were, for that account alone', async () => {
  const { user } = await accountRequest('auth/get-session')
  const account = user?.id ?? ''
  // Comes before the first readings, because the copies they leave behind belong to the account
  // that is known then.
  keepVerifiedAccount(account)
  const { id, unmount } = await openMira()
  const list = renderHook(() => useAccountSheets())
  await waitFor(() => expect(list.result.current.list?.characters).toHaveLength(1))
  list.unmount()
  unmount()
  // Mounts both hooks afresh, so whatever they show comes from the device. `cut` fails at once,
  // while `silent` never answers.
  const open = async (line: 'cut' | 'silent') => {
    vi.stubGlobal('fetch', () =>
      line === 'cut' ? Promise.reject(new TypeError('Failed to fetch')) : new Promise(() => {}),
    )
    const sheets = renderHook(() => ({ all: useAccountSheets(), one: useAccountSheet(id) }))
    await waitFor(() => {
      const { all, one } = sheets.result.current
      // A silent line never brings an error, so there the data is waited for. On a cut line both
      // errors are, as the copy may show before the failure does.
      expect(line === 'cut' ? all.error && one.fault : all.list && one.open).toBeTruthy()
    })
    const { all, one } = sheets.result.current
    sheets.unmount()
    return [all.list?.characters.map(({ body }) => body.name), one.open?.sheet.hp, all.error]
  }
  const asTheyWere = expect.stringContaining('here as this device last had them')
  expect(await open('cut')).toEqual([['Mira'], 50, asTheyWere])
  expect(await open('silent')).toEqual([['Mira'], 50, ''])
  const gone = [undefined, undefined, expect.stringContaining('can’t be reached')]
  keepVerifiedAccount('somebody-else')
  expect(await open('cut')).toEqual(gone)
  // Back to the right account first, so that the emptiness below comes from the forgotten copies
  // and not from the wrong account.
  keepVerifiedAccount(account)
  await forgetAccountCopies()
  expect(await open('cut')).toEqual(gone)
})
