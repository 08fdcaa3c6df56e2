import { useReferenceAccess } from '#ledger/use-reference-access.ts'
import { useSeat } from '#ledger/use-ledger.ts'
import { useShellSlots } from '#shell/frame/shell-slots.ts'
import { AppLink } from '#shell/links/app-link.tsx'
import { FantasyIcon } from '#ui/icons/fantasy-icon.tsx'
import type { NavigationIcon } from '#ui/icons/navigation-icons.ts'

interface Tile {
  name: string
  icon: NavigationIcon
  href: string
  note: string
  /** Players reach it only while the DM lets them look things up. */
  isReference?: true
}

const handouts: Tile = { name: 'Handouts', icon: 'Handouts', href: '#handouts', note: 'Campaign references' }
const names: Tile = { name: 'Names', icon: 'Names', href: '/catalog?pane=names', note: 'Generator & lexicon' }

const dmTiles: readonly Tile[] = [
  { name: 'Catalog', icon: 'Catalog', href: '/catalog?pane=goods', note: 'Items & services' },
  { name: 'Books', icon: 'Books', href: '/books', note: 'Private PDF library' },
  { name: 'Resource packs', icon: 'Storage', href: '#resource-packs', note: 'Reviewed JSON imports' },
  handouts,
  names,
]

const playerTiles: readonly Tile[] = [handouts, { ...names, isReference: true }]

/** The ways on to what has a place of its own. */
export function LibraryTiles({ search }: { search: string }) {
  const isDm = useSeat().role === 'dm'
  const { access } = useReferenceAccess()
  const { hasScreen } = useShellSlots()
  const wanted = search.toLowerCase()
  const shown = (isDm ? dmTiles : playerTiles).filter(
    ({ name, note, href }) => hasScreen(href) && `${name} ${note}`.toLowerCase().includes(wanted),
  )
  if (shown.length === 0) return null
  return (
    <nav aria-label="Library destinations" className="library-tiles">
      {shown.map(({ name, icon, href, note, isReference }) => {
        const { allowed, reason } = isReference ? access() : { allowed: true, reason: '' }
        const face = (
          <>
            <FantasyIcon ui={icon} size={36} className="fantasy-icon--plain" />
            <strong>{name}</strong>
            <small>{reason || note}</small>
          </>
        )
        return allowed ? (
          <AppLink key={name} href={href} className="library-tile">
            {face}
          </AppLink>
        ) : (
          <span key={name} role="link" aria-disabled className="library-tile">
            {face}
          </span>
        )
      })}
    </nav>
  )
}
