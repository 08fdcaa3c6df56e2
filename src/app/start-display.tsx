import type { Root } from 'react-dom/client'
import { PlayerDisplayPage } from '#tabletop/display/player-display-page.tsx'

/** Draws the display at the table. */
export async function showApp(root: Root): Promise<void> {
  document.title = 'Player display · Coinreckoner'
  root.render(<PlayerDisplayPage />)
}
