/*
 * Draws the page of credits in two sections. The list of credits is split once, as the module
 * loads, into what the product contains or reads and what served as a reference. Both parts then
 * go through `CreditList`, which makes a card for each entry. The references stand inside a fold,
 * whose summary gives their number.
 */
import { ChevronDown } from 'lucide-react'
import { countOf } from '#model/base/text.ts'
import library from '#shell/scenery/drawings/ancient-library.svg?no-inline'
import study from '#shell/scenery/drawings/mage-tower-study.svg?no-inline'
import { PageHero } from '../page-hero.tsx'
import { SiteFrame } from '../site-frame.tsx'
import { type CreditEntry, resourceCredits } from './resource-credits.ts'
import '../notices.css'
import './resources.css'

/**
 * An entry counts as a credit as long as it names no kind. If a second kind joined “reference”,
 * its entries would be in neither list until the page got a place for them.
 */
const credits = resourceCredits.filter(({ kind }) => !kind)
const references = resourceCredits.filter(({ kind }) => kind === 'reference')

/** Names everybody whose work the product contains or reads. */
export function ResourcesPage() {
  // The ids “credits” and “technical” give the sections their names through `aria-labelledby`, so
  // a heading's id and its section have to change together.
  return (
    <SiteFrame>
      <PageHero kicker="The sources behind the adventure" title="Resources & credits" scenes={[library, study]}>
        <p className="site-lead">
          Thank you to the projects and creators that help make Coinreckoner possible. This list grows as new resources
          join the app.
        </p>
      </PageHero>
      <section className="notice" aria-labelledby="credits">
        <div className="notice-head">
          <h2 id="credits">Credits</h2>
          <p className="site-lead">
            Content, data, libraries and typefaces that ship with Coinreckoner or that it reads, with their creators and
            licenses.
          </p>
        </div>
        <CreditList entries={credits} />
      </section>
      <section className="notice" aria-labelledby="technical">
        <details className="notice-fold">
          <summary className="disclosure-summary">
            <span>
              <h2 id="technical">Technical references</h2>
              <span className="hint">
                Platform documentation, APIs and design references used while building Coinreckoner. Nothing from these
                is bundled. {countOf(references.length, 'entry', 'entries')}.
              </span>
            </span>
            <ChevronDown className="ico disclosure-chevron" aria-hidden />
          </summary>
          <CreditList entries={references} />
        </details>
      </section>
    </SiteFrame>
  )
}

/**
 * Keeps the order of the entries. Their names are the keys, so they have to differ.
 */
function CreditList({ entries }: { entries: readonly CreditEntry[] }) {
  return (
    <div className="notice-columns">
      {entries.map((resource) => (
        <CreditCard key={resource.name} resource={resource} />
      ))}
    </div>
  )
}

function CreditCard({ resource }: { resource: CreditEntry }) {
  // Without a license its line is left out; `kind` and `packages` do not appear on the card.
  const { name, description, license, links } = resource
  return (
    <article className="resources-credit">
      <h3 className="subheading">{name}</h3>
      <p>{description}</p>
      {license && <p className="small hint">{license}</p>}
      <ul>
        {links.map(({ label, url }) => (
          <li key={url}>
            <a href={url} className="link">
              {label} <span className="arrow arrow--out">↗</span>
            </a>
          </li>
        ))}
      </ul>
    </article>
  )
}
