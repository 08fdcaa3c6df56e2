import { useLocation } from '@tanstack/react-router'
import { useSeat } from '#ledger/use-ledger.ts'
import { offeredFeatures } from '../features/offered-features.ts'
import { AppLink } from '../links/app-link.tsx'
import { featureTitle } from '../links/feature-registry.ts'

/** The campaign's tools by name, below the places in the rail. */
export function ToolLinks() {
  const dm = useSeat().role === 'dm'
  const pathname = useLocation({ select: (location) => location.pathname })
  return (
    <nav className="tools" aria-label="Campaign tools">
      {offeredFeatures(dm).map((id) => (
        <AppLink key={id} href={`/features/${id}`} aria-current={pathname === `/features/${id}` ? 'page' : undefined}>
          {featureTitle(id, dm)}
        </AppLink>
      ))}
    </nav>
  )
}
