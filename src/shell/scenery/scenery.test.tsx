/*
 * Opens one path after another and checks whether scenery is drawn, and how large. `openWindow`
 * gives back a function that goes to a path and reads scene and size from the data attributes of
 * the element. What was seen is kept in local storage, so two windows within a test share it.
 */
import { render } from '@testing-library/react'
import { afterEach, expect, test } from 'vitest'
import { PreferencesProvider } from '#platform/preferences/preferences-provider.tsx'
import { resetPrefs, setPrefs } from '#platform/preferences/preferences-store.ts'
import { fantasyThemes } from '#platform/preferences/theme-presets.ts'
import { type PaneSide, PaneSideContext } from '../panes/pane-side.ts'
import { SubmenuScenery } from './submenu-scenery.tsx'

// Otherwise, looks and places seen in one test would carry over into the next.
afterEach(() => {
  resetPrefs()
  localStorage.clear()
})

/** A window in which one screen after the other is open; tells the scene and how much of it is shown. */
function openWindow(side?: PaneSide) {
  const at = (pathname: string) => (
    <PreferencesProvider>
      <PaneSideContext value={side}>
        <SubmenuScenery pathname={pathname}>The screen</SubmenuScenery>
      </PaneSideContext>
    </PreferencesProvider>
  )
  const { container, rerender } = render(at('/'))
  return (pathname: string) => {
    // Drawing anew in the same container keeps the state of the components, as going elsewhere in
    // one window does.
    rerender(at(pathname))
    const { submenuScene, banner } = container.querySelector<HTMLElement>('.submenu-workspace')?.dataset ?? {}
    return submenuScene && `${submenuScene}, ${banner}`
  }
}

test('a place is shown large once, for as long as the user stays there', () => {
  const goTo = openWindow()
  // The slash in `/party/` hides the scenery but doesn't end the stay: the next `/party` is still
  // full. Shops a and b count as one place, so b is full too. Only coming back from elsewhere
  // makes the tavern compact.
  expect(
    ['/party', '/party/', '/party', '/shop/a', '/shop/b', '/book/a', '/party', '/maps', '/party'].map(goTo),
  ).toEqual([
    'tavern, full',
    undefined,
    'tavern, full',
    'market-street, full',
    'market-street, full',
    'ancient-library, full',
    'tavern, compact',
    undefined,
    'tavern, compact',
  ])
  const goToLater = openWindow()
  // The market has the scene of the shops but is a place of its own, not yet seen, and so is full.
  expect(['/shop/c', '/book/b', '/market'].map(goToLater)).toEqual([
    'market-street, compact',
    'ancient-library, compact',
    'market-street, full',
  ])
})

test.each(['primary', 'secondary'] as const)('there is no room for a large scene in the %s pane', (side) => {
  expect(openWindow(side)('/settings')).toBe('mage-tower-study, compact')
})

test('only the two looks that are made for it have scenery, and only while it is wanted', () => {
  const goTo = openWindow()
  const seenWith = (change: Parameters<typeof setPrefs>[0]) => {
    // Each change starts from the defaults, so that none builds on the one before.
    resetPrefs()
    setPrefs(change)
    return goTo('/catalog')
  }
  const { accent, ground } = fantasyThemes.light
  expect(seenWith({ fantasyBackgrounds: false })).toBeUndefined()
  expect(seenWith({ appearance: 'light', accent: '#7c3225', ground })).toBeUndefined()
  // Until now there was nothing to see.
  expect(seenWith({ appearance: 'light', accent, ground })).toBe('blacksmith, full')
})
