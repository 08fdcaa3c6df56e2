/*
 * Lists the features offered to the current role, grouped by section, as links that mark the one
 * now open.
 */
import { useLocation } from '@tanstack/react-router'
import { useSeat } from '#ledger/use-ledger.ts'
import { NavigationEmblem } from '#ui/icons/navigation-emblem.tsx'
import { featureGroups } from '../features/offered-features.ts'
import { AppLink } from '../links/app-link.tsx'
import { featureRegistry, featureTitle } from '../links/feature-registry.ts'

/** The campaign's tools by name, below the places in the rail. */
export function ToolLinks() {
  // The role decides both which features are listed and how each is titled.
  const dm = useSeat().role === 'dm'
  // Compared as a whole with each link's address, so a deeper path under a feature marks none.
  const pathname = useLocation({ select: (location) => location.pathname })
  // Each group borrows the emblem of its first feature, and an empty group goes without one.
  return (
    <nav className="tools" aria-label="Campaign tools">
      {featureGroups(dm).map(({ section, features }) => (
        <div key={section} role="group" aria-label={section}>
          {features[0] && <NavigationEmblem icon={featureRegistry[features[0].id].emblem} size={20} />}
          {features.map(({ id, unit }) => (
            <AppLink
              key={id}
              href={`/features/${id}`}
              aria-current={pathname === `/features/${id}` ? 'page' : undefined}
            >
              {featureTitle(id, dm)}
              {unit && <small aria-hidden>{unit}</small>}
            </AppLink>
          ))}
        </div>
      ))}
    </nav>
  )
}
