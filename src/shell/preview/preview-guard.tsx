/*
 * Shows the wrapped screen unless a preview runs and the path is not one that a preview may show;
 * then a notice with a link to Home takes its place. The address stays as it is, so the screen
 * returns once the preview ends.
 */
import { useLocation } from '@tanstack/react-router'
import type { ReactNode } from 'react'
import { isPreviewRoute } from '#storage/state/preview.ts'
import { AppShell } from '../frame/app-shell.tsx'
import { TextLink } from '../links/text-link.tsx'
import { homePath } from '../links/app-paths.ts'
import { usePlayerPreview } from './use-player-preview.ts'

/** Keeps a preview to the screens that players have. */
export function PreviewGuard({ children }: { children: ReactNode }) {
  const preview = usePlayerPreview()
  // Selecting the path alone spares a new render when only the search or hash changes.
  const pathname = useLocation({ select: (location) => location.pathname })
  if (!preview || isPreviewRoute(pathname)) return <>{children}</>
  return (
    <AppShell>
      <section aria-labelledby="no-preview" className="content grid max-w-3xl gap-4">
        <h1 id="no-preview" className="title">
          Not available in preview
        </h1>
        <p>
          This screen is not part of the player preview. Players' main screens are Home, Party & inventory, Character
          sheet, Journal, Quests, Maps and Campaign chat.
        </p>
        <TextLink href={homePath}>Open the player's Home</TextLink>
      </section>
    </AppShell>
  )
}
