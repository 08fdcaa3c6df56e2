/*
 * Shows one area of the feature tour: its words, its pictures, its major features as cards that
 * fold open, and the minor ones as a list. The audience filter is applied here, but which cards
 * are open belongs to the parent: it comes in as a record and changes go back through a callback.
 * The gallery alone keeps state of its own, the picture that was chosen.
 */
import { useState } from 'react'
import { AppLink } from '#shell/links/app-link.tsx'
import { ArrowLink } from '#shell/links/arrow-link.tsx'
import { buttonClass } from '#ui/controls/button.tsx'
import { LinkButton } from '#ui/controls/text-button.tsx'
import { ProductShot } from '../product-shot.tsx'
import { productShotAlts, productShotSize } from '../product-shots.ts'
import { DmTag, SmallCaps } from '../site-marks.tsx'
import { androidRelease } from '../site-settings.ts'
import type { FeatureArea, MajorFeature } from './feature-area.ts'
import { type Audience, matchesAudience } from './feature-search.ts'

/** Names a feature among all of them: titles repeat in other areas. */
export const cardKey = (area: FeatureArea, title: string) => `${area.id}/${title}`

interface AreaPanelProps {
  area: FeatureArea
  audience: Audience
  /**
   * A panel that isn't shown is only hidden: it stays mounted, and its gallery keeps the chosen
   * picture.
   */
  isShown: boolean
  /** By `cardKey`; the others are closed. */
  openCards: Readonly<Record<string, boolean>>
  /**
   * Takes a list, so that one card and the button for all cards report in the same way.
   */
  onCards: (keys: readonly string[], isOpen: boolean) => void
}

export function AreaPanel({ area, audience, isShown, openCards, onCards }: AreaPanelProps) {
  const major = area.major.filter(({ dm }) => matchesAudience(audience, dm))
  const minor = area.minor.filter(({ dm }) => matchesAudience(audience, dm))
  // Only cards that pass the filter are counted and switched together. With two of three open,
  // allOpen is false and the button opens all three; with three open, it closes them. An empty
  // list would count as all open, but then the section with the button isn't drawn.
  const keys = major.map(({ title }) => cardKey(area, title))
  const allOpen = keys.every((key) => openCards[key])
  return (
    <div
      id={`${area.id}-panel`}
      className="tour-panel"
      role="tabpanel"
      aria-labelledby={`${area.id}-tab`}
      hidden={!isShown}
    >
      <div className="tour-words">
        <SmallCaps>
          {area.major.length} major · {area.minor.length} more
        </SmallCaps>
        <h2 id={area.id}>{area.title}</h2>
        <p className="site-lead">{area.lead}</p>
        {area.id === 'platforms' && androidRelease && (
          <AppLink href="/downloads" className={buttonClass('secondary', 'justify-self-start')}>
            Compare Browser and Android
          </AppLink>
        )}
      </div>
      <FeatureGallery area={area} />
      {major.length > 0 && (
        <section className="tour-major">
          <header className="tour-head">
            <h3 className="heading">Major features</h3>
            <LinkButton onClick={() => onCards(keys, !allOpen)}>{allOpen ? 'Collapse all' : 'Expand all'}</LinkButton>
          </header>
          {major.map((feature) => {
            const key = cardKey(area, feature.title)
            // A card that was never touched may have no entry in the record, and counts as closed.
            const isOpen = openCards[key] ?? false
            return <FeatureCard key={key} feature={feature} isOpen={isOpen} onToggle={(next) => onCards([key], next)} />
          })}
        </section>
      )}
      {minor.length > 0 && (
        <section className="tour-minor">
          <header className="tour-head">
            <h3 className="heading">Also included</h3>
          </header>
          <ul>
            {minor.map(({ title, text, dm, help }) => (
              <li key={title} data-feature={title} className="list-line">
                <span>
                  <strong tabIndex={-1}>{title}</strong>
                  {dm && <DmTag />}
                </span>
                <p>{text}</p>
                {help && <HowItWorksLink title={title} topic={help} />}
              </li>
            ))}
          </ul>
        </section>
      )}
      {major.length + minor.length === 0 && <p>Nothing in this area matches that filter.</p>}
    </div>
  )
}

interface FeatureCardProps {
  feature: MajorFeature
  isOpen: boolean
  onToggle: (isOpen: boolean) => void
}

/**
 * The browser opens or closes the card by itself and then fires the toggle event, which also comes
 * when isOpen changes from outside. Only a difference is reported: a click on a closed card finds
 * open true against isOpen false and calls onToggle(true), while "Expand all" finds both equal and
 * calls nothing.
 */
function FeatureCard({ feature: { title, summary, details, dm, help }, isOpen, onToggle }: FeatureCardProps) {
  return (
    <details
      className="tour-card"
      data-feature={title}
      open={isOpen}
      onToggle={({ currentTarget }) => currentTarget.open !== isOpen && onToggle(currentTarget.open)}
    >
      <summary>
        <span>
          <strong>{title}</strong>
          {dm && <DmTag />}
          <small>{summary}</small>
        </span>
      </summary>
      <ul className="site-dashes">
        {details.map((line) => (
          <li key={line}>{line}</li>
        ))}
      </ul>
      {help && <HowItWorksLink title={title} topic={help} />}
    </details>
  )
}

/**
 * The visible words are the same at every feature, so the label adds the title to tell the links
 * apart.
 */
function HowItWorksLink({ title, topic }: { title: string; topic: string }) {
  return (
    <ArrowLink href={`/help#${topic}`} aria-label={`How it works: ${title}`}>
      How it works
    </ArrowLink>
  )
}

/**
 * The choice is a position in shots, starting at 0, while the labels count from 1. An area without
 * shots gives undefined here and shows no picture, and a single shot gets no thumbnails.
 */
function FeatureGallery({ area: { title, shots } }: { area: FeatureArea }) {
  const [chosen, setChosen] = useState(0)
  const shown = shots[chosen]
  return (
    <div className="tour-shots">
      {shown && <ProductShot name={shown} />}
      {shots.length > 1 && (
        <div className="tour-thumbs" role="group" aria-label={`${title} screenshots`}>
          {shots.map((shot, index) => (
            <button
              key={shot}
              type="button"
              aria-pressed={index === chosen}
              aria-label={`Show screenshot ${index + 1} of ${shots.length}: ${productShotAlts[shot]}`}
              onClick={() => setChosen(index)}
            >
              <img src={`/product/${shot}.webp`} alt="" {...productShotSize(shot)} loading="lazy" decoding="async" />
            </button>
          ))}
        </div>
      )}
    </div>
  )
}
