/*
 * Shows the ways on from the library as tiles and, for players, one banner that says why some of
 * them are shut. Two fixed lists, one for each role, feed the tiles; the search text narrows the
 * list, and the reference access decides which player tiles are links. The banner reads the whole
 * player list whatever the search, and carries the id that shut tiles name as their description.
 * Both components therefore belong on the same page, or that description points at nothing.
 */
import { useReferenceAccess } from '#ledger/use-reference-access.ts'
import { useSeat } from '#ledger/use-ledger.ts'
import type { ReferenceSection } from '#model/rules/library/reference-access.ts'
import { AppLink } from '#shell/links/app-link.tsx'
import { FantasyIcon } from '#ui/icons/fantasy-icon.tsx'
import type { NavigationIcon } from '#ui/icons/navigation-icons.ts'
import { plainMatcher, plainText } from '#model/base/search.ts'

interface Tile {
  /**
   * Serves as the React key too, so no two tiles of one list may share it.
   */
  name: string
  icon: NavigationIcon
  href: string
  note: string
  /** What else people call it, separated by commas. */
  called?: string
  /** Players reach it only while the DM lets them look this up. */
  reference?: ReferenceSection | 'any'
}

const handouts: Tile = {
  name: 'Handouts',
  icon: 'Handouts',
  href: '#handouts',
  note: 'Campaign references',
  called: 'notes, letters',
}
const names: Tile = {
  name: 'Names',
  icon: 'Names',
  href: '/catalog?pane=names',
  note: 'Generator & lexicon',
  called: 'name generator, random name',
}
const creatures: Tile = {
  name: 'Creatures',
  icon: 'Creatures',
  href: '/catalog?pane=open5e&kind=creatures',
  note: 'Open5e index',
  called: 'monsters, beasts, animals, enemies',
  reference: 'creatures',
}
const spells: Tile = {
  name: 'Spells',
  icon: 'Spells',
  href: '/catalog?pane=open5e&kind=spells',
  note: 'Rules & references',
  called: 'magic, cantrips',
  reference: 'spells',
}

const dmTiles: readonly Tile[] = [
  {
    name: 'Catalog',
    icon: 'Catalog',
    href: '/catalog?pane=goods',
    note: 'Items & services',
    called: 'goods, equipment, prices, magic items',
  },
  creatures,
  spells,
  { name: 'Books', icon: 'Books', href: '/books', note: 'Private PDF library', called: 'rulebooks' },
  { name: 'Resource packs', icon: 'Storage', href: '#resource-packs', note: 'Reviewed JSON imports' },
  handouts,
  names,
]

/**
 * Creatures, spells and handouts are the very objects of the DM's list. Names is copied with a
 * reference of 'any', so for players it opens and shuts together with Catalog.
 */
const playerTiles: readonly Tile[] = [
  {
    name: 'Catalog',
    icon: 'Catalog',
    href: '/catalog?pane=open5e',
    note: 'Read-only reference indices',
    reference: 'any',
  },
  {
    name: 'Items',
    icon: 'Catalog',
    href: '/catalog?pane=open5e&kind=items',
    note: 'Equipment & magic items',
    reference: 'items',
  },
  creatures,
  spells,
  handouts,
  { ...names, reference: 'any' },
]

const whyShutId = 'why-doors-are-shut'

/** Said once for all of them, below: a door whose words change would move the others. */
export function WhyTilesAreShut() {
  const isDm = useSeat().role === 'dm'
  const { ready, access } = useReferenceAccess()
  // Tiles without a reference, such as Handouts, ask for nothing and add no reason.
  const asked = playerTiles.flatMap(({ reference }) => (reference ? [accessTo(reference, access).reason] : []))
  // The Set keeps a shared reason from being said twice: Catalog and Names both ask for 'any' and
  // get the same answer. Until access is ready the list is empty, so no reason flashes up too
  // early.
  const reasons = isDm || !ready ? [] : [...new Set(asked.filter(Boolean))]
  return (
    reasons.length > 0 && (
      <p id={whyShutId} className="banner mb-4">
        {reasons.join(' ')}
      </p>
    )
  )
}

function accessTo(reference: NonNullable<Tile['reference']>, access: ReturnType<typeof useReferenceAccess>['access']) {
  return access(reference === 'any' ? undefined : reference)
}

/** The ways on to what has a place of its own. */
export function LibraryTiles({ search }: { search: string }) {
  const isDm = useSeat().role === 'dm'
  const { ready, access } = useReferenceAccess()
  const match = plainMatcher(search)
  const shown = (isDm ? dmTiles : playerTiles).filter(({ name, note, called }) =>
    match(plainText(name), plainText(note), called),
  )
  if (shown.length === 0) return null
  return (
    <nav aria-label="Library destinations" className="library-tiles">
      {shown.map(({ name, icon, href, note, reference }) => {
        // The order matters: accessTo takes no missing reference, so tiles without one are let
        // through before it is called.
        const isOpen = isDm || !reference || accessTo(reference, access).allowed
        const face = (
          <>
            <FantasyIcon ui={icon} size={36} className="fantasy-icon--plain" />
            <strong>{name}</strong>
            <small>{note}</small>
          </>
        )
        // A shut tile is a span that still reads as a disabled link. Before access is ready it
        // keeps the ordinary look and names no description, because the banner is not there yet.
        return isOpen ? (
          <AppLink key={name} href={href} className="library-tile">
            {face}
          </AppLink>
        ) : (
          <span
            key={name}
            role="link"
            aria-disabled
            aria-describedby={ready ? whyShutId : undefined}
            className={ready ? 'library-tile library-tile--shut' : 'library-tile'}
          >
            {face}
          </span>
        )
      })}
    </nav>
  )
}
