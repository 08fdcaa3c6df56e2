/*
 * Checks who sees dollar estimates by changing the seat and the preferences beneath one mounted
 * component, which has to follow both without being rendered anew by the test.
 */
import { act, render, screen } from '@testing-library/react'
import { afterEach, test } from 'vitest'
import { PreferencesProvider } from '#platform/preferences/preferences-provider.tsx'
import { resetPrefs, setPrefs } from '#platform/preferences/preferences-store.ts'
import { defaultSeat, resetSeat, setSeat } from '#storage/device/seat.ts'
import { useShowDollars } from './use-dollar-estimate.ts'

// Both stores outlive a test, and what one sets would carry over into the next.
afterEach(() => {
  resetPrefs()
  resetSeat()
})

function Shown() {
  return useShowDollars() ? 'dollars' : 'coins only'
}

test('the DM sees modern prices, a player only after choosing to', () => {
  render(<Shown />, { wrapper: PreferencesProvider })
  screen.getByText('dollars')
  act(() => setSeat({ ...defaultSeat, role: 'player', purseIds: ['ana'] }))
  screen.getByText('coins only')
  // The seat is still a player's here: a choice outweighs the role.
  act(() => setPrefs({ showDollars: true }))
  screen.getByText('dollars')
})
