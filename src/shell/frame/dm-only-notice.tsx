/*
 * Shows a whole screen, with its own shell, header and a link home, that tells a player the place
 * belongs to the dungeon master.
 */
import { TextLink } from '../links/text-link.tsx'
import { AppShell } from './app-shell.tsx'
import { FeatureHeader } from './feature-header.tsx'

/** What players find where only the DM has a screen. */
export function DmOnlyNotice() {
  // It brings the shell along, so placing it inside another one would draw the frame twice.
  return (
    <AppShell>
      <FeatureHeader title="Dungeon master only" />
      <div className="content grid max-w-3xl justify-items-start gap-4">
        <p>
          Players can buy and sell for their assigned characters. Only the dungeon master can change prices, the
          catalog, PDFs, and price settings.
        </p>
        <TextLink href="/">Return to Home</TextLink>
      </div>
    </AppShell>
  )
}
