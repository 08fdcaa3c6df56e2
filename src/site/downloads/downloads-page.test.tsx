/*
 * Opens the downloads page at a given address and checks it with a published Android app, without
 * one, and inside the phone app. Settings and notes are read when modules load, so a test first
 * replaces what it needs and then calls open, which imports the page afresh. The cleanup after
 * each test drops those modules again.
 */
import { screen, waitFor, within } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { beforeEach, expect, test, vi } from 'vitest'
import { madeUpNote } from '../testing/made-up-releases.ts'

const commit = '0123456789abcdef0123456789abcdef01234567'

beforeEach(() => {
  // Whatever is requested gets this answer. It names no run, which is why the first test expects
  // no link to a build.
  vi.stubGlobal('fetch', async () => new Response(JSON.stringify({ commit })))
  Element.prototype.scrollIntoView = () => {}
  // Vitest runs the returned function after each test. Resetting the modules doesn't lift the
  // mocks, so both are needed for the next import to start from the real settings and notes.
  return () => {
    vi.doUnmock('../site-settings.ts')
    vi.doUnmock('../releases/release-notes.ts')
    vi.resetModules()
  }
})

/**
 * The imports have to happen in here: doMock isn't hoisted and affects only what is imported after
 * it.
 */
async function open(address: string) {
  const { DownloadsPage } = await import('./downloads-page.tsx')
  const { renderPage } = await import('../testing/render-page.tsx')
  await renderPage(DownloadsPage, address)
}

const details = () => document.querySelector<HTMLDetailsElement>('#release-details > details')

test('the published app comes with its note and all that it takes to check the file', async () => {
  // The newer note comes first on purpose: the page has to find the one that belongs to the
  // published 1.19.0, not take the top one.
  vi.doMock('../releases/release-notes.ts', () => ({
    releaseNotes: [madeUpNote('1.20.0', '2026-12-01'), madeUpNote('1.19.0', '2026-11-10')],
    androidVersionCaveats: { '1.19.0': 'No shop lists yet.' },
  }))
  await open('/downloads#release-details')
  const card = within(screen.getByRole('heading', { name: 'Version 1.19.0' }).closest('article') ?? document.body)
  card.getByText('All about 1.19.0')
  card.getByText('No shop lists yet.')
  expect(card.getByText('November 10, 2026').getAttribute('datetime')).toBe('2026-11-10')
  expect(card.getByRole('link', { name: 'Download for Android' }).getAttribute('href')).toBe('/download/android')
  const earlier = card.getByRole('link', { name: 'Earlier Android release on Google Drive' })
  expect(earlier.getAttribute('href')).toMatch(/^https:\/\/drive\.google\.com\//)
  // Seven capabilities and the heading row of the comparison.
  expect(screen.getAllByRole('row')).toHaveLength(8)

  expect(details()?.open).toBe(true)
  screen.getByText('5f'.repeat(32))
  screen.getByText('Coinreckon-1.19.0.apk')
  screen.getByText('Browser · Client release label 1.20.0')
  const source = await screen.findByRole('link', { name: commit })
  expect(source.getAttribute('href')).toMatch(new RegExp(`/commit/${commit}$`))
  expect(screen.queryByText('Build verification')).toBe(null)
})

test('the link to the details opens them again, though the address leads there already', async () => {
  await open('/downloads#release-details')
  const fold = details()
  if (fold) fold.open = false
  // Sent by hand so that onToggle brings the component's state to closed; otherwise the state
  // could still say open, and the link would have nothing to change.
  fold?.dispatchEvent(new Event('toggle'))
  await userEvent.click(screen.getByRole('link', { name: 'Release details and verification' }))
  await waitFor(() => expect(fold?.open).toBe(true))
})

test('the phone app says which version is installed, and leads to the website', async () => {
  vi.stubGlobal('Capacitor', {
    isNativePlatform: () => true,
    getPlatform: () => 'android',
    Plugins: { App: { getInfo: async () => ({ version: ' 1.18.0 ' }) } },
  })
  await open('/downloads#release-details')
  // Has to wait, because the first render still shows the declared version until getInfo has
  // answered.
  await screen.findByText('Android app · Installed app version 1.18.0')
  screen.getByRole('link', { name: 'Open the website' })
})

test('an app that isn’t out is neither offered nor described', async () => {
  // Takes the place of the whole module. The earlier release is left out, which works because
  // AndroidCard, which reads it, isn't rendered here.
  vi.doMock('../site-settings.ts', () => ({
    androidRelease: undefined,
    sourceRepository: undefined,
    socialPage: undefined,
    supportAddress: undefined,
  }))
  await open('/downloads')
  screen.getByText(/^The Android app isn’t out yet\./)
  expect(details()?.open).toBe(false)
  // The text includes what lies in the closed fold, so the wording there has to do without the
  // Android terms too.
  const text = document.querySelector('main')?.textContent
  for (const word of ['APK', 'checksum', 'GitHub']) expect(text).not.toContain(word)
  expect(document.querySelector('[href="/download/android"]')).toBe(null)
})
