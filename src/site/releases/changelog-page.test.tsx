import { act, screen, waitFor, within } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { beforeEach, expect, test, vi } from 'vitest'
import { madeUpEntry, madeUpNote } from '../testing/made-up-releases.ts'
import { renderPage } from '../testing/render-page.tsx'
import { inOneList } from './changelog.ts'
import { ChangelogPage } from './changelog-page.tsx'
import type { ReleaseChange } from './web-releases.ts'

const change = (title: string, audience: string): ReleaseChange => ({
  title,
  summary: `${title} in short`,
  audience,
  items: [`${title} item`],
})

const changes = [
  change('Loans', 'behind-the-scenes'),
  change('Fog', 'dm'),
  change('Dice', 'nobody'),
  change('Chat', 'players'),
]

/** 1.19.0 is the one that the settings of the tests name as published. */
const items = inOneList(
  [madeUpNote('1.19.0', '2026-11-02'), madeUpNote('1.18.0', '2026-11-01')],
  [
    madeUpEntry('many', '2026-11-05', { changes }),
    madeUpEntry('one', '2026-11-04', { changes: changes.slice(0, 1) }),
    madeUpEntry('old', '2026-10-01'),
  ],
)

const scrolledTo: string[] = []

beforeEach(() => {
  vi.stubGlobal('fetch', async () => new Response('', { status: 404 }))
  scrolledTo.length = 0
  Element.prototype.scrollIntoView = function scroll(this: Element) {
    scrolledTo.push(this.id)
  }
})

const open = (hash = '') => renderPage(() => <ChangelogPage items={items} />, `/updates${hash}`)
const shown = () => screen.getAllByRole('article').map(({ id }) => id)
const isFolded = (id: string) => document.getElementById(id)?.querySelector(':scope > details') !== null
const isOpen = (id: string) => document.getElementById(id)?.querySelector('details')?.open

test('the newest releases and the latest app are unfolded, and the filter leaves the address alone', async () => {
  const router = await open()
  screen.getByText('Showing 5 of 5 releases')
  expect(shown().filter((id) => !isFolded(id))).toEqual(['web-many', 'web-one', 'android-1.19.0'])
  screen.getByRole('link', { name: 'Get version 1.19.0' })

  await userEvent.click(screen.getByRole('button', { name: 'Android' }))
  screen.getByText('Showing 2 of 5 releases')
  expect(shown()).toEqual(['android-1.19.0', 'android-1.18.0'])
  expect(router.state.location.href).toBe('/updates')
})

test('a release shows what changed for whom, the first three changes at once', async () => {
  await open()
  const many = within(document.getElementById('web-many') ?? document.body)
  const groups = [...document.querySelectorAll('#web-many h4')].map(({ id, textContent }) => [id, textContent])
  expect(groups).toEqual([
    ['web-many-top-everyone', 'For everyone'],
    ['web-many-top-dm', 'For Dungeon Masters'],
    ['web-many-top-behind-the-scenes', 'Behind the scenes'],
    ['web-many-more-players', 'For players'],
  ])
  many.getByText('1 more change in this release')
  expect(many.getByRole('link', { name: '0123456789ab', hidden: true }).getAttribute('href')).toMatch(/\/commit\/0123/)
  expect(document.querySelector('#web-one')?.textContent).not.toContain('Loans in short')
})

test('an address shows its release open, among those of its kind', async () => {
  const router = await open('#web-old')
  expect(shown()).toEqual(['web-many', 'web-one', 'web-old'])
  expect(isOpen('web-old')).toBe(true)
  await waitFor(() => expect(scrolledTo).toContain('web-old'))

  await act(() => router.navigate({ to: '/updates', hash: 'android-1.18.0' } as never))
  expect(shown()).toEqual(['android-1.19.0', 'android-1.18.0'])
  await act(() => router.navigate({ to: '/updates', hash: 'web-backend' } as never))
  expect(shown()).toHaveLength(3)
})

test('before the first release, the page says so', async () => {
  await renderPage(() => <ChangelogPage items={[]} />, '/updates')
  screen.getByText(/^Nothing is published yet\./)
  expect(screen.queryByRole('navigation', { name: 'Jump to a release' })).toBe(null)
})
