/*
 * Renders the features page and keeps its explorer in step with the address. The explorer owns the
 * audience and the open cards, while a hook derives the current area from the address hash and
 * gives back a function to change it. Tabs, arrow keys and search results all go through that
 * function, so they switch areas in the same way. A search result then also opens its card and
 * moves the focus there, once the panel has been rendered.
 */
import { useLocation, useRouter } from '@tanstack/react-router'
import { type KeyboardEvent, useEffect, useId, useMemo, useRef, useState } from 'react'
import { countOf } from '#model/base/text.ts'
import { SearchField } from '#ui/controls/search-field.tsx'
import { PageHero } from '../page-hero.tsx'
import { SiteFrame } from '../site-frame.tsx'
import { DmTag } from '../site-marks.tsx'
import { AreaPanel, cardKey } from './area-panel.tsx'
import { featureTourAreas } from './feature-areas.ts'
import {
  type Audience,
  audienceOptions,
  type FeatureSearchEntry,
  featureTotals,
  searchFeatures,
} from './feature-search.ts'
import library from '#shell/scenery/drawings/ancient-library.svg?no-inline'
import market from '#shell/scenery/drawings/market-street.svg?no-inline'
import './tour.css'

/** Everything that the application does, area by area. */
export function FeatureTour() {
  // The numbers in the text are counted from the lists, at present 65 major and 74 minor features
  // in 10 areas, so they follow when a card is added.
  return (
    <SiteFrame footer="ink">
      <PageHero kicker="The whole campaign" title="Features" scenes={[library, market]}>
        <p className="site-lead">
          It started with splitting loot. The same ledger now records shops, trade, property, ships, travel and
          downtime. Every feature is free.
        </p>
        <p className="small hint">
          {featureTotals.major} major features and {featureTotals.minor} smaller ones in {featureTourAreas.length}{' '}
          areas.{' '}
          <span className="tour-legend">
            <DmTag /> marks
          </span>{' '}
          tools for the Dungeon Master.
        </p>
      </PageHero>
      <FeatureExplorer />
    </SiteFrame>
  )
}

/**
 * An empty or unknown hash gives the first area, “money”. The list's type promises at least one
 * area, so the fallback can't be undefined.
 */
function areaFromHash(hash: string): string {
  return (featureTourAreas.find(({ id }) => id === hash) ?? featureTourAreas[0]).id
}

function FeatureExplorer() {
  const explorer = useRef<HTMLElement>(null)
  const { areaId, select } = useArea(explorer)
  const [audience, setAudience] = useState<Audience>('all')
  // Keyed by area and title and kept here above the panels, so cards stay as they were when the
  // reader changes the tab or the filter.
  const [openCards, setOpenCards] = useState<Readonly<Record<string, boolean>>>({})
  // Merges into the latest state, so keys that aren't named keep their value. One call can set a
  // single card or a whole panel's.
  const setCards = (keys: readonly string[], isOpen: boolean) =>
    setOpenCards((cards) => ({ ...cards, ...Object.fromEntries(keys.map((key) => [key, isOpen])) }))

  const show = ({ area, title, isMajor }: FeatureSearchEntry) => {
    select(area.id)
    if (isMajor) setCards([cardKey(area, title)], true)
    // Waits a frame so that React has shown the panel and opened the card; an element that is
    // still hidden can't be scrolled to or focused.
    requestAnimationFrame(() => {
      // Relies on the panel's id and on data-feature holding the exact title. CSS.escape keeps
      // quotes or other special characters in a title from breaking the selector.
      const feature = document.querySelector(`#${area.id}-panel [data-feature="${CSS.escape(title)}"]`)
      feature?.scrollIntoView({ block: 'center' })
      // A major card is focused on its summary, a minor one on its strong title. preventScroll
      // keeps the centered position from the line above.
      feature?.querySelector<HTMLElement>('summary, strong')?.focus({ preventScroll: true })
    })
  }
  return (
    <section ref={explorer} className="tour" aria-label="Feature explorer">
      <div className="tour-tools">
        <FeatureFinder audience={audience} onChoose={show} />
        <AudienceFilter value={audience} onChange={setAudience} />
      </div>
      <AreaTabs current={areaId} onSelect={select} />
      {featureTourAreas.map((area) => (
        <AreaPanel
          key={area.id}
          area={area}
          audience={audience}
          isShown={area.id === areaId}
          openCards={openCards}
          onCards={setCards}
        />
      ))}
    </section>
  )
}

/** The address names the area, without a step in the history for each. */
function useArea(explorer: { current: HTMLElement | null }) {
  const hash = useLocation({ select: (location) => location.hash })
  const router = useRouter()
  const [shown, setShown] = useState({ hash, areaId: areaFromHash(hash) })
  // Follows changes of the address from outside, such as an edited hash. The hash is stored even
  // if it names no area, so the comparison holds on the next pass and the render doesn't loop.
  if (shown.hash !== hash) setShown({ hash, areaId: areaFromHash(hash) })
  useEffect(() => {
    // Reads the hash from the router and leaves it out of the dependencies, so the page scrolls on
    // arrival but not on each change of tab.
    if (!router.latestLocation.hash) return undefined
    let isHere = true
    const scroll = () => isHere && explorer.current?.scrollIntoView({ block: 'start' })
    scroll()
    // The words above it take another height with their own fonts.
    void document.fonts?.ready.then(scroll)
    // The fonts may be ready only after the page is left; the flag then stops the late scroll.
    return () => {
      isHere = false
    }
  }, [explorer, router])
  const select = (areaId: string) => {
    // Shows the area at once, without waiting for the navigation. The old hash is kept beside it,
    // so the check above doesn't undo the choice; when the new hash arrives, it leads to the same
    // area.
    setShown({ hash, areaId })
    // Replacing keeps the Back button from stepping through tabs, and the two scroll options stop
    // the router from moving the page itself.
    void router.navigate({ to: '.', hash: areaId, replace: true, resetScroll: false, hashScrollIntoView: false })
  }
  return { areaId: shown.areaId, select }
}

interface AreaTabsProps {
  current: string
  onSelect: (areaId: string) => void
}

function AreaTabs({ current, onSelect }: AreaTabsProps) {
  const bar = useRef<HTMLElement>(null)
  // Holds the area of the previous run, so the first render counts as no change and doesn't scroll
  // the panel.
  const last = useRef(current)
  useEffect(() => {
    // On a phone the tabs slide: the chosen one must be in sight.
    const tab = document.getElementById(`${current}-tab`)
    // Centers the tab in the bar. A tab 100 wide at 500 in a bar 320 wide gives 500 - 160 + 50 =
    // 390, which puts its middle, 550, at 160. The browser limits values beyond either end.
    if (bar.current && tab) bar.current.scrollLeft = tab.offsetLeft - bar.current.clientWidth / 2 + tab.offsetWidth / 2
    if (last.current === current) return
    last.current = current
    // Whoever had read far down begins the next area at its top.
    const panel = document.getElementById(`${current}-panel`)
    if (panel && panel.getBoundingClientRect().top < 0) panel.scrollIntoView({ block: 'start' })
  }, [current])
  const walk = (event: KeyboardEvent, index: number) => {
    const next = {
      ArrowRight: index + 1,
      ArrowDown: index + 1,
      ArrowLeft: index - 1,
      ArrowUp: index - 1,
      Home: 0,
      End: -1,
    }[event.key]
    // The remainder wraps both ways. With ten areas, 10 % 10 = 0 goes from the last to the first,
    // and -1 stays -1, which at() reads as the last. Home gives 0, so the test must be for
    // undefined and not for a falsy value.
    const area = next === undefined ? undefined : featureTourAreas.at(next % featureTourAreas.length)
    // Other keys leave here before preventDefault, so Tab and Enter keep their usual effect.
    if (!area) return
    event.preventDefault()
    onSelect(area.id)
    // The button is already in the page, and a tabIndex of -1 still allows focus from code, so
    // there is no need to wait for the render.
    document.getElementById(`${area.id}-tab`)?.focus()
  }
  return (
    <nav ref={bar} className="tour-areas" aria-label="Feature areas">
      <div className="tabs" role="tablist" aria-label="Feature areas">
        {featureTourAreas.map(({ id, chip }, index) => (
          <button
            key={id}
            type="button"
            role="tab"
            className="tab"
            id={`${id}-tab`}
            data-href={`#${id}`}
            aria-controls={`${id}-panel`}
            aria-selected={id === current}
            tabIndex={id === current ? 0 : -1}
            onClick={() => onSelect(id)}
            onKeyDown={(event) => walk(event, index)}
          >
            {chip}
          </button>
        ))}
      </div>
    </nav>
  )
}

interface AudienceFilterProps {
  value: Audience
  onChange: (audience: Audience) => void
}

function AudienceFilter({ value, onChange }: AudienceFilterProps) {
  // Radio buttons with the same name form one group, so a generated name keeps this group apart
  // from others on the page.
  const name = useId()
  return (
    <div className="seg tour-audience" role="radiogroup" aria-label="Show features for">
      {audienceOptions.map((option) => (
        <label key={option.value}>
          <input
            type="radio"
            name={name}
            className="read-aloud"
            checked={option.value === value}
            onChange={() => onChange(option.value)}
          />
          {option.label}
        </label>
      ))}
    </div>
  )
}

interface FeatureFinderProps {
  audience: Audience
  onChoose: (entry: FeatureSearchEntry) => void
}

function FeatureFinder({ audience, onChoose }: FeatureFinderProps) {
  const [typed, setTyped] = useState('')
  const resultsId = useId()
  // Changing the audience searches again with the same words. Undefined shows neither a count nor
  // a list, while an empty list shows the advice to try a shorter word.
  const results = useMemo(() => searchFeatures(typed, audience), [typed, audience])
  return (
    <div className="tour-finder">
      <SearchField
        label="Find a feature"
        placeholder="Try “fog”, “loans” or “barter”"
        maxLength={60}
        aria-controls={resultsId}
        value={typed}
        onChange={setTyped}
      />
      <div id={resultsId} className="tour-found" aria-live="polite">
        {results && (
          <p className="small hint">
            {results.length === 0
              ? 'No features match. Try a shorter word.'
              : countOf(results.length, 'match', 'matches')}
          </p>
        )}
        {results?.map((entry) => (
          <button
            key={cardKey(entry.area, entry.title)}
            type="button"
            onClick={() => {
              // Emptying the field takes the results away; the entry is still held by this handler
              // and can be passed on.
              setTyped('')
              onChoose(entry)
            }}
          >
            <strong>{entry.title}</strong> in {entry.area.title}
            {entry.dm && <DmTag />}
            <small>{entry.text}</small>
          </button>
        ))}
      </div>
    </div>
  )
}
