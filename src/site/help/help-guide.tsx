import { ChevronDown } from 'lucide-react'
import { type MouseEventHandler, type ReactNode, useEffect, useId, useState } from 'react'
import { countOf } from '#model/base/text.ts'
import { AppLink } from '#shell/links/app-link.tsx'
import { SearchField } from '#ui/controls/search-field.tsx'
import { SegmentedControl } from '#ui/controls/segmented-control.tsx'
import { goOnFrom } from '#ui/use-addressed.ts'
import { type GuideKey, helpGuides, searchHelp } from './help-guides.ts'
import type { HelpTopic } from './help-topic.ts'
import './help.css'

const audiences = [
  { value: 'player', label: 'Players' },
  { value: 'dm', label: 'Dungeon Masters' },
] as const

interface HelpGuideProps {
  guide: GuideKey
  onGuide: (guide: GuideKey) => void
  /** Stands before every anchor, where the page around the guide has anchors of its own. */
  prefix?: string
  /** The group or topic that the address names. */
  addressed?: string
  /** Hears of every link that is followed into the application. */
  onNavigate?: MouseEventHandler
}

/** What both audiences can look up, with the ways to the screens that it tells of. */
export function HelpGuide({ guide, onGuide, prefix = '', addressed, onNavigate }: HelpGuideProps) {
  const [query, setQuery] = useState('')
  const searchId = useId()
  const groups = helpGuides[guide]
  const found = searchHelp(groups, query)
  const count = found.reduce((sum, { topics }) => sum + topics.length, 0)
  const isSearching = query !== ''
  useEffect(() => {
    const target = addressed && document.getElementById(prefix + addressed)
    if (!target) return
    // It may have been closed since the address last named it.
    target.closest('details')?.setAttribute('open', '')
    goOnFrom(target.id)
  }, [addressed, prefix, guide])
  const goTo = (group: string) => {
    setQuery('')
    requestAnimationFrame(() => {
      const heading = document.getElementById(prefix + group)
      // Whoever uses a keyboard reads on from there.
      heading?.focus({ preventScroll: true })
      heading?.scrollIntoView({ block: 'start' })
    })
  }
  return (
    <div className="help-view">
      <div className="help-guide">
        <div className="help-for">
          <span aria-hidden>Guide for:</span>
          <SegmentedControl
            label="Guide for"
            options={audiences}
            value={guide}
            onChange={(next) => next !== guide && onGuide(next)}
          />
        </div>
        <h2 className="subheading help-title">{guide === 'dm' ? 'Dungeon Master guide' : 'Player guide'}</h2>
        <div className="help-find">
          <label htmlFor={searchId}>Find a rule, menu or task</label>
          <SearchField
            id={searchId}
            label="Find a rule, menu or task"
            placeholder="Try downtime, coins, import, backups…"
            value={query}
            onChange={setQuery}
          />
        </div>
        <nav className="help-groups" aria-label="Help topics">
          {groups.map(({ id, title }) => (
            <button key={id} type="button" onClick={() => goTo(id)}>
              {title}
            </button>
          ))}
        </nav>
        {/* Another guide is another text: what was open in this one says nothing about it. */}
        <div key={guide} className="help-topics">
          <p className="small hint" role="status">
            {isSearching
              ? countOf(count, 'matching topic')
              : 'Choose a topic, or search. Menu links open the current campaign; your permissions still apply.'}
          </p>
          {found.map(({ id, title, topics }) => (
            <section key={id} className="help-group">
              <h3 className="heading" id={prefix + id} tabIndex={-1}>
                {title}
              </h3>
              {topics.map((topic) => (
                <Topic
                  key={topic.id}
                  topic={topic}
                  id={prefix + topic.id}
                  isOpen={isSearching || topic.id === addressed}
                  onNavigate={onNavigate}
                />
              ))}
            </section>
          ))}
          {count === 0 && <p className="help-none">No matching topics. Try “loan”, “room”, “sheet” or “backup”.</p>}
        </div>
      </div>
    </div>
  )
}

interface TopicProps {
  topic: HelpTopic
  id: string
  /** Sets it open or closed when it changes; in between, whoever reads does. */
  isOpen: boolean
  onNavigate: MouseEventHandler | undefined
}

function Topic({ topic: { title, audience, paragraphs, links, email }, id, isOpen, onNavigate }: TopicProps) {
  return (
    <details className="help-topic" id={id} open={isOpen}>
      <summary>
        <span>
          <strong>{title}</strong>
          {audience && <small> {audience}</small>}
        </span>
        <ChevronDown className="ico" aria-hidden />
      </summary>
      <div className="help-text">
        <div>
          {paragraphs.map((text) => (
            <p key={text}>{withArrows(text)}</p>
          ))}
        </div>
        <nav aria-label={`${title} menus`} data-tone="paper">
          {links.map(([label, href]) =>
            href.startsWith('/download/') ? (
              // A file is no screen.
              <a key={href} href={href}>
                {label} <Arrow />
              </a>
            ) : (
              <AppLink key={href} href={href} onClick={onNavigate}>
                {label} <Arrow />
              </AppLink>
            ),
          )}
          {email && (
            <a href={`mailto:${email}`}>
              Email {email} <Arrow />
            </a>
          )}
        </nav>
      </div>
    </details>
  )
}

/** The fonts have no arrows: those between the steps of a way are drawn. */
function withArrows(text: string): ReactNode {
  const [first, ...steps] = text.split('→')
  return [first, ...steps.flatMap((step, place) => [<Step key={place} />, step])]
}

function Step() {
  return <span className="arrow">→</span>
}

function Arrow() {
  return (
    <span className="arrow" aria-hidden>
      →
    </span>
  )
}
