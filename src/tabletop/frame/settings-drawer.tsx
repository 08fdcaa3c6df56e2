/*
 * Shows the groups of map settings in one scrolling drawer, with a search field and an index of
 * tabs above them. Searching hides the groups whose rendered text does not match, scrolling moves
 * the mark in the index, and a tab or a new `jump` clears the search before it scrolls. These
 * paths meet in the DOM ids made by `sectionId`. The drawer stays mounted while closed and is
 * merely hidden, so its query outlasts closing.
 */
import { X } from 'lucide-react'
import { type ReactNode, useEffect, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { countOf } from '#model/base/text.ts'
import { useChanged } from '#platform/use-changed.ts'
import { SoughtContext } from '#ui/controls/fold-section.tsx'
import { IconButton } from '#ui/controls/icon-button.tsx'
import { SearchField } from '#ui/controls/search-field.tsx'
import { matcher } from '#model/base/search.ts'
import { closeOnEscape } from './side-panel.tsx'

export interface MapSettingsGroup {
  id: string
  title: string
  content: ReactNode
}

export interface SettingsDrawerProps {
  open: boolean
  groups: readonly MapSettingsGroup[]
  /** Closes it; the focus belongs to the map then. */
  onClose: () => void
  /** A new object brings the group into sight. */
  jump?: { group: string } | undefined
}

/**
 * Rendering, scrolling, searching and the index share this form, so `combat` becomes
 * `map-settings-combat` in each; `found` holds these long ids, `current` the short ones.
 */
const sectionId = (group: string) => `map-settings-${group}`

/** In the next frame: until then, it may still be hidden. */
function scrollToGroup(group: string): void {
  requestAnimationFrame(() => document.getElementById(sectionId(group))?.scrollIntoView({ block: 'start' }))
}

/** All settings of a map, one group below the other. */
export function SettingsDrawer({ open, groups, onClose, jump }: SettingsDrawerProps) {
  const drawer = useRef<HTMLElement>(null)
  const body = useRef<HTMLDivElement>(null)
  const [query, setQuery] = useState('')
  // Undefined means that nobody searches; an empty list means that a search matched nothing, which
  // hides every group.
  const [found, setFound] = useState<readonly string[]>()
  const [current, setCurrent] = useState(groups[0]?.id)

  // Direct children only: a section nested in a group's content must not count as a group.
  const sections = () => Array.from(body.current?.querySelectorAll<HTMLElement>(':scope > section') ?? [])
  // What a group says is known to the page alone.
  const search = (next: string) => {
    const match = matcher(next)
    // The first letter brings what is folded onto the page.
    flushSync(() => setQuery(next))
    // Reads the page after the flush above, so unfolded text is included. Hidden groups keep their
    // `textContent`, so a shorter query can bring them back. Spaces alone count as no search.
    setFound(
      next.trim() === '' ? undefined : sections().flatMap((section) => (match(section.textContent) ? section.id : [])),
    )
  }
  // The search may have hidden where it leads.
  if (useChanged(jump)) {
    // Cleared during rendering, so the group is already visible when the effect below scrolls to
    // it.
    setQuery('')
    setFound(undefined)
  }
  // Runs on opening and on each new `jump` object, even one naming the same group. Focus must not
  // scroll, or it would compete with the jump.
  useEffect(() => {
    if (!open) return
    drawer.current?.focus({ preventScroll: true })
    if (jump) scrollToGroup(jump.group)
  }, [open, jump])
  const follow = () => {
    const top = body.current?.getBoundingClientRect().top ?? 0
    // The last visible group starting no more than 48 pixels below the top edge is current. With
    // the edge at 100 and groups at -300, 140 and 600, the limit is 148 and the second wins.
    const section = sections().findLast((one) => !one.hidden && one.getBoundingClientRect().top <= top + 48)
    const group = groups.find(({ id }) => sectionId(id) === section?.id)
    if (group) setCurrent(group.id)
  }

  return (
    // oxlint-disable-next-line jsx-a11y/no-noninteractive-element-interactions -- Escape closes it from within
    <section
      ref={drawer}
      className="map-panel map-drawer"
      aria-label="Map settings"
      tabIndex={-1}
      hidden={!open}
      onKeyDown={closeOnEscape(onClose)}
    >
      <header>
        <h2 className="heading">All map settings</h2>
        <SearchField label="Search settings" placeholder="Search settings" value={query} onChange={search} />
        <IconButton label="Close settings" title="Close settings" onClick={onClose}>
          <X className="ico" aria-hidden />
        </IconButton>
      </header>
      <nav className="map-drawer-index" aria-label="Settings groups">
        {groups.map(({ id, title }) => (
          <button
            key={id}
            type="button"
            className="tab"
            aria-current={(id === current && !found) || undefined}
            onClick={() => {
              // The search goes first: a group it had hidden could not be scrolled to in the next
              // frame.
              search('')
              scrollToGroup(id)
            }}
          >
            {title}
          </button>
        ))}
      </nav>
      <div ref={body} className="map-panel-body" onScroll={follow}>
        {found && (
          <p role="status" className="small hint">
            {foundText(found.length)}
          </p>
        )}
        <SoughtContext value={query !== ''}>
          {groups.map(({ id, title, content }) => (
            <section
              key={id}
              id={sectionId(id)}
              aria-labelledby={`${sectionId(id)}-title`}
              hidden={found && !found.includes(sectionId(id))}
            >
              <h3 id={`${sectionId(id)}-title`} className="subheading">
                {title}
              </h3>
              {content}
            </section>
          ))}
        </SoughtContext>
      </div>
    </section>
  )
}

function foundText(count: number): string {
  if (count === 0) return 'No settings match. Try another word.'
  return countOf(count, 'group matches.', 'groups match.')
}
