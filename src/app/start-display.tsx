import type { ReactNode } from 'react'
import { PlayerDisplayPage } from '#tabletop/display/player-display-page.tsx'

/** Draws the display at the table. */
export async function showApp(draw: (page: ReactNode) => void): Promise<void> {
  document.title = 'Player display · Coinreckoner'
  draw(<PlayerDisplayPage />)
}
