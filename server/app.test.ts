/*
 * Asks a server on SQLite, set up with a human check and a list of allowed origins, and checks the
 * status and the words of its refusals. The tests share this server and its counts, so those that
 * send many requests or sign up name a remote address for each. The tests at the end do without
 * the server and read what `reportFault` writes to the console.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { serverFunctionPath } from '#contract/call-server.ts'
import { assertHuman } from './accounts/human-check.ts'
import { startApp } from './app.ts'
import { reportFault } from './report-fault.ts'
import { readSettings } from './settings.ts'
import { startTestServer, type TestServer } from './testing/test-server.ts'

let server: TestServer
beforeAll(async () => {
  // With these keys set, a sign-up without a solved check is refused, which the cases below count
  // on.
  server = await startTestServer('sqlite', {
    ALLOWED_ORIGINS: 'https://campaigns.example, capacitor://localhost',
    TURNSTILE_SECRET: 'a secret',
    TURNSTILE_SITE_KEY: 'a site',
  })
})
afterAll(() => server.close())

/**
 * Valid as it stands, so a case that changes one field is refused for that field.
 */
const body = { email: 'ann@example.org', password: 'correct horse battery', name: 'Ann' }

// Neither sign-up sends a solved check, yet the short password gets its own sentence: the password
// is looked at before the check. Cases without a text are asked with GET.
test.each([
  ['nothing/here', undefined, 404, 'There is nothing at this address.'],
  ['library', undefined, 401, 'Sign in to your account first.'],
  ['recover', '{', 400, 'This request is unreadable.'],
  ['recover', ' '.repeat(1_000_001), 413, 'That is too much to send at once.'],
  ['auth/sign-up/email', JSON.stringify(body), 400, 'Complete the human check, then try again.'],
  [
    'auth/sign-up/email',
    JSON.stringify({ ...body, password: 'short' }),
    400,
    'Use a password of at least 12 characters.',
  ],
  // The sign-in library's own operations stay inside.
  ['auth/list-sessions', undefined, 404, 'There is nothing at this address.'],
])('%s is refused in JSON', async (operation, text, status, error) => {
  const method = text === undefined ? 'GET' : 'POST'
  const answer = await server.app.request(`/api/account/${operation}`, { method, body: text })
  expect([answer.status, await answer.json()]).toEqual([status, { error }])
})

// `JSON.parse` keeps `__proto__` as an ordinary name, so it has to be refused after parsing; 5000
// brackets go far beyond the allowed depth of 64. The last body isn't JSON at all and still gets
// 401, because whoever asks is checked before the body is read.
test.each([
  ['lookupCloudRoom', '{"data":{"__proto__":{"role":"owner"}}}', 400, 'This request is unreadable.'],
  ['lookupCloudRoom', `{"data":${'['.repeat(5000)}${']'.repeat(5000)}}`, 400, 'This request is unreadable.'],
  // Nobody's campaign is even looked at.
  ['createCloudRoom', 'unreadable', 401, 'Sign in to your account first.'],
])('%s refuses %.40s', async (name, body, status, message) => {
  const answer = await server.app.request(serverFunctionPath(name), { method: 'POST', body })
  expect([answer.status, await answer.json()]).toEqual([status, { message }])
})

// Checks only that some of the 2100 requests were refused, not from which one on. The second
// address differs in its last number alone, so even close neighbours are counted apart.
test('a flood of questions to the account service is at the cost of its own network', async () => {
  const statusFor = async (from: string) => {
    const network = { incoming: { socket: { remoteAddress: from } } }
    return (await server.app.request('/api/account/human-check', {}, network)).status
  }
  const flood = await Promise.all(Array.from({ length: 2100 }, () => statusFor('203.0.113.5')))
  expect(flood).toContain(429)
  expect(await statusFor('203.0.113.6')).toBe(200)
})

test('a server with another secret than its database leaves it alone', async () => {
  const { DATA_DIR = '' } = server.settings
  // Points at the file of the server that is already running, so that the secret is what differs.
  const other = { DATABASE_URL: `file:${DATA_DIR}/coinreckoner.db`, SERVER_SECRET: 'x'.repeat(32) }
  await expect(startApp(readSettings(other))).rejects.toThrow('This database belongs to servers with another secret.')
})

test('only our own other origins may ask', async () => {
  const allowed = async (origin: string) => {
    const answer = await server.app.request('/api/account/auth/get-session', { headers: { origin } })
    // Without the first header a browser keeps the answer from the page that asked; without the
    // second it does so for requests sent with cookies.
    return [answer.headers.get('access-control-allow-origin'), answer.headers.get('access-control-allow-credentials')]
  }
  expect(await allowed('capacitor://localhost')).toEqual(['capacitor://localhost', null])
  expect(await allowed('https://elsewhere.example')).toEqual([null, null])
})

test('the human check believes only its service', async () => {
  const asked = await server.app.request('/api/account/human-check')
  expect(await asked.json()).toEqual({ required: true, siteKey: 'a site' })
  const service = (success: boolean) => vi.fn(() => Promise.resolve(Response.json({ success })))
  // Has no expectation around it: it passes by not throwing.
  await assertHuman('secret', 'token', service(true))
  await expect(assertHuman('secret', 'token', service(false))).rejects.toThrow('The human check has expired.')
})

test('nobody else waits while the human check’s service is slow', async () => {
  const slow = Promise.withResolvers<boolean>()
  // The token `solved` is answered at once, while any other token waits until `slow` is settled.
  vi.stubGlobal('fetch', async (_: string, init: { body: URLSearchParams }) =>
    Response.json({ success: init.body.get('response') === 'solved' || (await slow.promise) }),
  )
  const signUp = async (name: string, token: string) => {
    const request = { method: 'POST', body: JSON.stringify({ ...body, email: `${name}@example.org` }) }
    // The length of the name gives each sign-up its own address: `a` ends in 1, `bo` in 2, `cat`
    // in 3 and `quick` in 5.
    const network = { incoming: { socket: { remoteAddress: `198.51.100.${name.length}` } } }
    const headers = { 'x-captcha-response': token }
    return (await server.app.request('/api/account/auth/sign-up/email', { ...request, headers }, network)).status
  }
  const waiting = Promise.all(['a', 'bo', 'cat'].map((name) => signUp(name, 'slow')))
  // If the quick sign-up were held up by the others, they are let go after 20 seconds, so that the
  // race still ends.
  const patience = setTimeout(() => slow.resolve(false), 20_000)
  const first = await Promise.race([waiting, signUp('quick', 'solved')])
  clearTimeout(patience)
  // Only now are the three waiting checks answered, with a failure, which gives each a 400.
  slow.resolve(false)
  expect([first, await waiting]).toEqual([200, [400, 400, 400]])
})

test('a fault is logged without the people in it', () => {
  const log = vi.spyOn(console, 'error').mockReturnValue()
  // The address stands both in the message and in `detail`, where PostgreSQL names the row in
  // conflict, so both ways into the log are tried.
  const error = Object.assign(new TypeError('No row for ann@example.org'), { detail: 'Key (email)=(ann@example.org)' })
  reportFault('Saving failed', error)
  const line = String(log.mock.calls[0]?.[0])
  // Restored before the expectations, so that a failing one doesn't leave the console silent for
  // later tests.
  log.mockRestore()
  expect(line).toContain('Saving failed. TypeError: No row for [email removed]\n')
  expect(line).toContain('app.test.ts')
  expect(line).not.toContain('ann@')
})

test('while the database is away, the log says so once, and what to do', () => {
  const log = vi.spyOn(console, 'error').mockReturnValue()
  // Three faults with the same code have to leave a single line, as the list below has just one
  // entry.
  for (let question = 0; question < 3; question += 1)
    reportFault('Reading failed', Object.assign(new Error('connect ECONNREFUSED'), { code: 'ECONNREFUSED' }))
  const lines = log.mock.calls.flat()
  log.mockRestore()
  expect(lines).toEqual([
    'Reading failed. Error: connect ECONNREFUSED. See that the database runs, and that DATABASE_URL is right.',
  ])
})
