/*
 * Shows the campaign's areas as a row of linked cards that scrolls sideways, with two buttons that
 * move it by one card. The cards come from a constant list. The scrolling element itself holds the
 * position: the buttons scroll it, its scroll events lead to a new measurement, and that decides
 * which button is disabled. Dragging, arrow keys and buttons thus end in the same state.
 */
import { ChevronRight } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { AppLink } from '#shell/links/app-link.tsx'
import { buttonClass } from '#ui/controls/button.tsx'
import { IconButton } from '#ui/controls/icon-button.tsx'
import { ProductShot } from '../product-shot.tsx'
import type { ProductShotName } from '../product-shots.ts'

interface WelcomeArea {
  shot: ProductShotName
  /** Its place in the tour. */
  anchor: string
  title: string
  blurb: string
}

/**
 * Order here is the order of the cards. The titles serve as React keys and must differ. The
 * region's aria-label says “eight” in words, so adding or removing an entry means changing it as
 * well.
 */
const welcomeAreas: readonly WelcomeArea[] = [
  {
    shot: 'character',
    anchor: 'characters',
    title: 'Characters & party',
    blurb: 'Full sheets, dice, imports from PDF or scans, shared purses.',
  },
  {
    shot: 'market',
    anchor: 'markets',
    title: 'Shops, trade & barter',
    blurb: 'Merchants with stock, commodity exchanges, player trades.',
  },
  {
    shot: 'maps',
    anchor: 'maps',
    title: 'Maps & tabletop',
    blurb: 'Linked scenes, tokens, fog of war, pings and a player display.',
  },
  {
    shot: 'encounter',
    anchor: 'encounters',
    title: 'Encounters',
    blurb: 'SRD creatures, generator, initiative tracker, loot tables.',
  },
  {
    shot: 'properties',
    anchor: 'world',
    title: 'NPCs, property & ships',
    blurb: 'Locations, NPC inventories, deeds, staff, cargo and voyages.',
  },
  {
    shot: 'downtime',
    anchor: 'downtime',
    title: 'Downtime & finances',
    blurb: 'Banks and loans, training, recurring income, DM approval.',
  },
  {
    shot: 'room',
    anchor: 'together',
    title: 'Play together',
    blurb: 'Live and Turn-based rooms, invitations, guests, party chat.',
  },
  {
    shot: 'journal',
    anchor: 'library',
    title: 'Journal & library',
    blurb: 'Session reports, SRD lookups, your private PDF books.',
  },
]

/** The parts of a campaign side by side, and what leads on from them. */
export function AreasCarousel() {
  const track = useRef<HTMLDivElement>(null)
  // Until the first measurement, the row is taken to stand at its start with more to the right.
  const [{ atStart, atEnd }, setEdges] = useState({ atStart: true, atEnd: false })
  useEffect(() => {
    const element = track.current
    if (!element) return undefined
    const measure = () => {
      const { scrollLeft, clientWidth, scrollWidth } = element
      // The two pixels allow for fractional scroll positions. With 900 visible of 2,400 pixels,
      // the end counts as reached from 1,498 on, not just at 1,500. If all cards fit, both flags
      // are true and both buttons are disabled.
      setEdges({ atStart: scrollLeft <= 2, atEnd: scrollLeft + clientWidth >= scrollWidth - 2 })
    }
    element.addEventListener('scroll', measure, { passive: true })
    // Begins when the track is drawn: measured before, it would hold up the top of the page.
    const sizes = new ResizeObserver(measure)
    // Observing also delivers a first size, so measure runs once without any scrolling, and again
    // when the track changes width.
    sizes.observe(element)
    return () => {
      element.removeEventListener('scroll', measure)
      sizes.disconnect()
    }
  }, [])

  // Relies on the nesting track, list, card: a wrapper in between would make it measure the wrong
  // element.
  const step = (direction: 1 | -1) => {
    const element = track.current
    const list = element?.firstElementChild
    const card = list?.firstElementChild
    if (!card) return
    // An unset gap computes to “normal”, which parses to NaN and so becomes 0. A 300 pixel card
    // with a gap of 24 gives a step of 324, or -324 backwards.
    const gap = Number.parseFloat(getComputedStyle(list).columnGap) || 0
    // Asked at each press, so a changed motion setting counts from the next one.
    const isStill = window.matchMedia?.('(prefers-reduced-motion: reduce)').matches
    element?.scrollBy({
      left: direction * (card.getBoundingClientRect().width + gap),
      behavior: isStill ? 'auto' : 'smooth',
    })
  }

  return (
    <>
      <div
        ref={track}
        className="landing-areas"
        role="region"
        // oxlint-disable-next-line jsx-a11y/no-noninteractive-tabindex -- arrow keys scroll it
        tabIndex={0}
        aria-label="Coinreckoner's eight areas; scroll sideways to see them all"
      >
        <ul>
          {welcomeAreas.map(({ shot, anchor, title, blurb }) => (
            <li key={title}>
              <AppLink href={`/features#${anchor}`}>
                <h3 className="subheading">{title}</h3>
                <ProductShot name={shot} tone="ink" size="inset" />
                <p>{blurb}</p>
              </AppLink>
            </li>
          ))}
        </ul>
      </div>
      <div className="landing-areas-foot">
        <AppLink href="/features" className={buttonClass('secondary')}>
          See every feature
        </AppLink>
        <IconButton label="Previous areas" variant="secondary" disabled={atStart} onClick={() => step(-1)}>
          <ChevronRight className="ico rotate-180" aria-hidden />
        </IconButton>
        <IconButton label="Next areas" variant="secondary" disabled={atEnd} onClick={() => step(1)}>
          <ChevronRight className="ico" aria-hidden />
        </IconButton>
      </div>
    </>
  )
}
