// @vitest-environment happy-dom
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest'
import { forgetModules } from '#platform/testing/forget-modules.ts'
import { keepVerifiedAccount, verifiedAccountId } from '#storage/device/whose.ts'
import { startTestServer, type TestServer } from '../../../server/testing/test-server.ts'
import { accountTokenKey, activeAccountKey, tokenInstallKey } from './account-markers.ts'
import {
  accountChangedEvent,
  accountRequest,
  clearAccountSessionCache,
  humanCheckedAccountRequest,
  verifiedAccountRequest,
} from './account-request.ts'
import { hostingLimitText } from './hosting-limit.ts'
import { connectAccountService } from './service-ports.ts'

/**
 * No request leaves the test: each test decides what this gives back, and its call count shows
 * what was shared or never asked.
 */
const network = vi.fn<typeof fetch>()
const disconnectOwnerWidget = vi.fn((_token: string) => Promise.resolve())

beforeEach(() => {
  vi.stubGlobal('fetch', network)
  connectAccountService({ disconnectOwnerWidget })
})
// The request module keeps a session answer for 2500 ms, longer than most tests take. Without the
// clearing, a test could be told who was signed in during the one before, and a token left in
// storage would go out with its requests.
afterEach(() => {
  vi.unstubAllGlobals()
  vi.resetAllMocks()
  connectAccountService({ apiOrigin: '', disconnectOwnerWidget: () => Promise.resolve() })
  clearAccountSessionCache()
  localStorage.clear()
  sessionStorage.clear()
})

describe('with our own server', () => {
  let server: TestServer
  beforeAll(async () => {
    server = await startTestServer()
  })
  afterAll(() => server.close())

  test('a person signs up, is known, and signs out', async () => {
    // Requests go straight into the server's app, in this process and without a port.
    network.mockImplementation((address, init) => Promise.resolve(server.app.request(address, init)))
    const changed = vi.fn()
    window.addEventListener(accountChangedEvent, changed)
    const person = { email: 'ann@example.org', password: 'correct horse battery', name: 'Ann' }
    expect(await accountRequest('auth/get-session')).toEqual({})
    // The first answer, that nobody is signed in, is still cached here. Signing up drops it before
    // sending and again afterwards, and keeps the token from the answer's header; cookies are
    // omitted, so that token alone makes the next questions known.
    await humanCheckedAccountRequest('auth/sign-up/email', person)
    // The answer from before is forgotten.
    const { user } = await accountRequest('auth/get-session')
    expect((await accountRequest('library')).user).toMatchObject({ id: user?.id, name: 'Ann' })
    expect(localStorage.getItem(activeAccountKey)).toBe('yes')

    // Signing up has just reset the verified account to null. One has to be set again, or the null
    // expected after signing out would prove nothing.
    keepVerifiedAccount(user?.id ?? null)
    await accountRequest('auth/sign-out', {})
    expect([localStorage.length, verifiedAccountId()]).toEqual([1, null]) // the change of character sheets stays
    expect(await accountRequest('auth/get-session')).toEqual({})
    // Once for signing up and once for signing out; the session query and the library only read.
    expect(changed).toHaveBeenCalledTimes(2)
    window.removeEventListener(accountChangedEvent, changed)
  })
})

/**
 * Requests take these in the order given. Each needs its own, since the body of a response can be
 * read only once.
 */
const answers = (...responses: Response[]) => {
  for (const response of responses) network.mockResolvedValueOnce(response)
}

test('callers share one answer of the session query, unless it fails or one brings a signal', async () => {
  answers(new Response('{}', { status: 500 }), Response.json({ user: { id: 'a' } }), Response.json({}))
  // The second call finds the entry that the first one stored before any answer came, so both fail
  // with a single fetch. The failure then empties the cache, and the next call asks anew.
  const [first, second] = await Promise.allSettled([
    accountRequest('auth/get-session'),
    accountRequest('auth/get-session'),
  ])
  expect([first.status, second.status, network.mock.calls.length]).toEqual(['rejected', 'rejected', 1])
  expect(await accountRequest('auth/get-session')).toEqual({ user: { id: 'a' } })
  // A signal goes past the cache in both directions: this takes the third response, yet the call
  // after it still gets the user cached before.
  expect(await accountRequest('auth/get-session', undefined, new AbortController().signal)).toEqual({})
  expect(await accountRequest('auth/get-session')).toEqual({ user: { id: 'a' } })
})

const unreadable = /^The account service returned an unreadable response\./
// The first three rows are the places where a sentence is looked for, the fourth has none. Text
// that doesn't parse becomes a 502 whatever its status, and so does a body that would parse but
// calls itself HTML. The 413 ends in a plain refusal without a status, so none is compared.
test.each([
  [Response.json({ error: { message: 'Full.' } }, { status: 409 }), 'Full.', 409],
  [Response.json({ error: 'Full.' }, { status: 409 }), 'Full.', 409],
  [Response.json({ message: 'Full.' }, { status: 400 }), 'Full.', 400],
  [Response.json({}, { status: 502 }), 'The account service is unavailable. Try again when online.', 502],
  [new Response('<p>Sign in</p>', { status: 403 }), unreadable, 502],
  [new Response('{}', { headers: { 'content-type': 'text/html' } }), unreadable, 502],
  [new Response('<h1>Too large</h1>', { status: 413 }), /what the proxy .* lets through/, undefined],
])('a failure speaks in the sentence it brought (%#)', async (response, message, status) => {
  answers(response)
  await expect(accountRequest('library')).rejects.toMatchObject({
    message: typeof message === 'string' ? message : expect.stringMatching(message),
    ...(status && { status }),
  })
})

test('a lost session takes the owner’s widget and the activity marker with it', async () => {
  localStorage.setItem(accountTokenKey, 'a token')
  localStorage.setItem(activeAccountKey, 'yes')
  answers(
    Response.json({ error: 'Sign in.' }, { status: 401 }),
    Response.json({ user: { role: 'owner' } }),
    Response.json({ user: { role: 'member' } }),
    Response.json({}),
  )
  // The token stays stored after the 401, so the later requests still carry it and can release the
  // widget again. The sentence arrives because nobody here prevents the default of the session's
  // end event.
  await expect(accountRequest('activity')).rejects.toThrow('Sign in.')
  expect(disconnectOwnerWidget.mock.calls).toEqual([['a token']])
  expect(localStorage.getItem(activeAccountKey)).toBeNull()
  // The query is cut off before the name is compared, so this counts as the library: an owner
  // keeps the widget, a member or a missing user releases it.
  await accountRequest('library?brief=1')
  expect(disconnectOwnerWidget).toHaveBeenCalledTimes(1)
  expect(localStorage.getItem(activeAccountKey)).toBe('yes')
  await accountRequest('library?brief=1')
  expect(disconnectOwnerWidget).toHaveBeenCalledTimes(2)
  await accountRequest('auth/get-session')
  expect(disconnectOwnerWidget).toHaveBeenCalledTimes(3)
})

test('a question on a line that died unnoticed ends, sooner if its caller gives it up', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  // Never answers; it only fails once its signal is aborted, with the reason given there.
  network.mockImplementation(
    (_, init) => new Promise((_done, fail) => init?.signal?.addEventListener('abort', () => fail(init.signal?.reason))),
  )
  const caller = new AbortController()
  const fates = Promise.allSettled([
    accountRequest('profile', { name: 'Ann', introduction: '', portrait: '' } as never),
    accountRequest('library', undefined, caller.signal),
  ])
  await vi.advanceTimersByTimeAsync(1000)
  caller.abort('left')
  // Both are small requests, which get 30 seconds; one for a whole campaign would still be
  // waiting.
  await vi.advanceTimersByTimeAsync(30_000)
  expect(await fates).toMatchObject([{ reason: { name: 'TimeoutError' } }, { reason: 'left' }])
})

test('nothing is asked for an account that this window hasn’t verified', async () => {
  await expect(verifiedAccountRequest('library')).rejects.toMatchObject({
    message: 'Sign in to your account first.',
    status: 401,
  })
  expect(network).not.toHaveBeenCalled()
})

test.each([
  ['', 'phone-1', 'a token'],
  ['phone-1', null, 'a token'],
  ['phone-1', 'phone-1', 'a token'],
  ['phone-2', 'phone-1', null],
])('installation "%s" after %s finds %s', async (installId, known, token) => {
  // The check runs once per loaded module and remembers that it did, so each row needs a fresh
  // copy. The ports are imported again after that, since the fresh check reads those and not the
  // ones imported above.
  forgetModules()
  const { ensureInstallCheck } = await import('./install-check.ts')
  const ports = await import('./service-ports.ts')
  ports.connectAccountService({ readInstallId: () => Promise.resolve(installId) })
  localStorage.setItem(accountTokenKey, 'a token')
  if (known) localStorage.setItem(tokenInstallKey, known)
  await ensureInstallCheck()
  // An empty id settles nothing and leaves both values alone. Only a known id that differs from
  // the new one costs the token; a first id is merely noted.
  expect([localStorage.getItem(accountTokenKey), localStorage.getItem(tokenInstallKey)]).toEqual([
    token,
    installId || known,
  ])
})

test.each([
  [{ hosted: 2, limit: 1, exempt: false }, '2 of 1 online campaign'],
  [{ hosted: 1, limit: 2, exempt: false }, '1 of 2 online campaigns'],
  [{ hosted: 1, limit: 2, exempt: true }, '1 online campaign (site owner: not limited)'],
])('%o reads "%s"', (count, text) => expect(hostingLimitText(count)).toBe(text))
