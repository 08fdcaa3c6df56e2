/*
 * Checks the rules behind the split view without drawing any component. Paths are normalized for
 * the second pane, the beside parameter is carried through navigations, and remembered layouts are
 * read back for the same or another user. The last group runs the divider's arithmetic. The
 * storage and preview tests change shared state: stubbed storage areas, the noted guest, and a
 * preview that has to be stopped again.
 */
import { describe, expect, onTestFinished, test, vi } from 'vitest'
import { MemoryStorage } from '#platform/testing/memory-storage.ts'
import { noteGuest } from '#storage/device/whose.ts'
import { setGuestSession } from '#storage/state/guest-session.ts'
import { beginPreview, stopPlayerPreview } from '#storage/state/preview.ts'
import { keepBesideParam, withoutBeside } from './beside-param.ts'
import { normalizeBesideHref } from './pane-paths.ts'
import { clampPaneRatio, keyPaneRatio, snapPaneRatio } from './pane-ratio.ts'
import { defaultLayout, pickBesideDefault, readSplitLayout, rememberBeside, saveSplitLayout } from './split-layout.ts'
import { workspaceScreens } from './workspace-screens.ts'

describe('a path for the second pane', () => {
  // The DM's view, hence true below. A parameter that doesn't belong to the screen is dropped, as
  // are join and token, while the hash stays. Null means that the path can't stand in a pane.
  test.each([
    ['/share?tab=chat&join=abc&token=x', '/share?tab=chat'],
    ['/?view=home', '/?view=home'],
    ['/party?section=funds&beside=%2Fmaps#purse-a', '/party?section=funds#purse-a'],
    ['/encounters', '/encounters'],
    ['/features/time', '/features/time'],
    ['/account', null],
    ['/features/unheard', null],
    ['//evil.example', null],
    ['https://evil.example/party', null],
    [undefined, null],
  ])('%s becomes %s', (href, path) => expect(normalizeBesideHref(href, true)).toBe(path))

  test.each(['/encounters', '/features/time'])('%s isn’t for players', (href) =>
    expect(normalizeBesideHref(href, false)).toBeNull(),
  )
})

test('every screen that menus offer can stand in a pane', () => {
  for (const dm of [true, false])
    for (const { href } of workspaceScreens(dm)) expect(normalizeBesideHref(href, dm)).toBe(href)
  // Counts the tools for the DM first, then for players; the DM must be offered more.
  const [tools = 0, playerTools = 0] = [true, false].map(
    (dm) => workspaceScreens(dm).filter(({ group }) => group === 'tools').length,
  )
  expect(playerTools).toBeGreaterThan(0)
  expect(tools).toBeGreaterThan(playerTools)
})

test('the second pane stays through navigations that don’t name it', () => {
  const search = { beside: '/party' }
  expect(keepBesideParam({ search, next: () => ({ view: 'home' }) })).toEqual({ view: 'home', beside: '/party' })
  // An empty value that the navigation names itself counts as an answer, so '/party' isn't put
  // back.
  expect(keepBesideParam({ search, next: () => ({ beside: '' }) })).toEqual({ beside: '' })
  expect(withoutBeside('/party?section=funds&beside=%2F#purse-a')).toBe('/party?section=funds#purse-a')
})

test('the view splits with the latest screen that isn’t there already', () => {
  // Both party paths have the same pane key, so the second replaces the first in the list;
  // '/market' then goes on top and becomes beside.
  const layout = ['/party', '/party?section=funds', '/market'].reduce(rememberBeside, defaultLayout)
  expect(layout.recent).toEqual(['/market', '/party?section=funds'])
  expect(pickBesideDefault(layout, '/market', true)).toBe('/party?section=funds')
  // Nothing is remembered here, and the first fallback, '/market', is on the left already, so
  // '/party' follows.
  expect(pickBesideDefault(defaultLayout, '/market', true)).toBe('/party')
  beginPreview({ name: 'Ana', purseIds: ['ana'] })
  onTestFinished(stopPlayerPreview)
  // With '/maps' on the left, '/market' would do by its key; the preview's own check of routes
  // passes over it.
  expect(pickBesideDefault({ ...layout, beside: '/market' }, '/maps', false)).toBe('/party?section=funds')
})

test('whoever uses the device next finds it as wide, and none of the screens that somebody looked at in another campaign', () => {
  for (const area of ['localStorage', 'sessionStorage']) vi.stubGlobal(area, new MemoryStorage())
  noteGuest('ROOM/Ana')
  const layout = { ...rememberBeside(readSplitLayout(), '/library?q=poison'), ratio: 0.4 }
  saveSplitLayout(layout)
  // What another user finds: open and ratio are kept, while beside and recent are empty.
  const blank = { ...defaultLayout, open: true, ratio: 0.4 }
  noteGuest('ROOM/Ben')
  expect(readSplitLayout()).toEqual({ ...blank, by: 'ROOM/Ben velto' })
  noteGuest('ROOM/Ana')
  setGuestSession(true)
  // The same guest in a guest session has another owner string, so the screens are held back here
  // too. Reading doesn't write, which is why the whole layout is there again afterwards.
  expect(readSplitLayout()).toEqual({ ...blank, by: expect.stringMatching(/^ROOM\/Ana (?!velto)/) })
  setGuestSession(false)
  expect(readSplitLayout()).toEqual(layout)
})

describe('the divider', () => {
  // At 1000 px the least part is 380 / 1000 = 0.38, so 0.9 ends at 1 - 0.38 = 0.62. At 700 px 380
  // / 700 is over a half, so both get 0.5.
  test.each([
    [0.3, 1000, 0.38],
    [0.39, 1000, 0.4],
    [0.9, 1000, 0.62],
    [0.2, 700, 0.5],
    [0.1, 0, 0.25],
    [Number.NaN, 1000, 0.5],
  ])('dragged to %d of %d px stands at %d', (ratio, width, place) =>
    expect(clampPaneRatio(snapPaneRatio(ratio), width)).toBe(place),
  )

  test.each([
    ['ArrowRight', false, 0.55],
    ['ArrowRight', true, 0.51],
    ['ArrowLeft', false, 0.45],
    ['Home', false, 0.38],
    ['End', false, 0.62],
    ['Enter', false, 0.5],
    ['a', false, undefined],
  ])('%s (Shift: %s) moves it to %s', (key, shift, ratio) => expect(keyPaneRatio(0.5, key, shift, 1000)).toBe(ratio))
})
