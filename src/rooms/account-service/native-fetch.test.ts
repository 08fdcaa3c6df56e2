/*
 * Runs the installed wrapper around a fetch that only records its calls, and compares what reaches
 * that mock with what the page asked for. Each test builds its own window, storage and API origin
 * through `install`, sends requests with `ask`, and reads `sent` afterwards. The globals are
 * undone after each test.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { forgetModules } from '#platform/testing/forget-modules.ts'
import { MemoryStorage } from '#platform/testing/memory-storage.ts'
import { accountTokenKey } from './account-markers.ts'

const page = 'https://play.example'
const api = 'https://api.example'

async function install(token?: string) {
  forgetModules()
  vi.stubEnv('VITE_API_ORIGIN', api)
  vi.stubGlobal('localStorage', new MemoryStorage())
  if (token) localStorage.setItem(accountTokenKey, token)
  const sent = vi.fn<typeof fetch>(async () => new Response())
  // Has to stand before the install, which takes hold of `window.fetch` at that moment and marks
  // this very window object.
  vi.stubGlobal('window', { fetch: sent, location: new URL(page) })
  const { installNativeFetch } = await import('./native-fetch.ts')
  installNativeFetch()
  // The second call finds the mark on the window and returns, so `sent` is wrapped only once.
  installNativeFetch()
  return { sent, ask: (...given: Parameters<typeof fetch>) => window.fetch(...given) }
}

beforeEach(() => {
  return () => {
    vi.unstubAllEnvs()
    vi.unstubAllGlobals()
  }
})

test('server functions and shared pictures go to the API, for whoever is signed in', async () => {
  const { sent, ask } = await install('secret')
  await ask('/_serverFn/a1', { method: 'POST', headers: { 'content-type': 'application/json' }, body: '{}' })
  // A Request carries its full address: the page's origin is cut off, and the remaining path gets
  // the API's origin in front.
  await ask(new Request(`${page}/api/room-image/b2`, { headers: { 'x-coinreckon-seat': 's' } }))
  const [posted, pictured] = sent.mock.calls
  expect(posted?.[0]).toBe(`${api}/_serverFn/a1`)
  expect(posted?.[1]).toMatchObject({ method: 'POST', body: '{}' })
  expect(Object.fromEntries(new Headers(posted?.[1]?.headers))).toEqual({
    'content-type': 'application/json',
    authorization: 'Bearer secret',
  })
  // A Request goes on as a new Request, a plain address as a string, hence the different checks.
  expect(pictured?.[0]).toHaveProperty('url', `${api}/api/room-image/b2`)
  expect(new Headers(pictured?.[1]?.headers).get('x-coinreckon-seat')).toBe('s')
})

test('every other request stays as it is, and without a token nobody is named', async () => {
  const { sent, ask } = await install()
  await ask('/api/account/library')
  // Another origin isn't cut off, so the pattern, which must match from the first slash, fails.
  await ask('https://elsewhere.example/_serverFn/a1')
  await ask('/_serverFn/a1')
  expect(sent.mock.calls.map(([url]) => url)).toEqual([
    '/api/account/library',
    'https://elsewhere.example/_serverFn/a1',
    `${api}/_serverFn/a1`,
  ])
  expect(new Headers(sent.mock.calls[2]?.[1]?.headers).has('authorization')).toBe(false)
})
