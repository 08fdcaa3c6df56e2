import { type ReactNode, useEffect, useId, useRef, useState } from 'react'
import { clsx } from 'clsx'
import { useChanged } from '#platform/use-changed.ts'
import { FantasyIcon } from '#ui/icons/fantasy-icon.tsx'
import type { NavigationIcon } from '#ui/icons/navigation-icons.ts'
import { tabPanel, Tabs } from '#ui/menus/tabs.tsx'
import { useAddressed } from '#ui/use-addressed.ts'
import './operations.css'

/** One side of running a property. */
export interface PropertyPart {
  id: string
  icon: NavigationIcon
  name: string
  /** The words of its name that stand in its cell. */
  short: string
  /** How it is, in two or three words. */
  state: string
  /** The same as it is read aloud, where that takes other words, or none. */
  told?: string
  tone?: 'lead' | 'loss' | undefined
  /** Begins another row of cells. */
  isFirst?: boolean
  /** An address that ends in it opens the part. */
  anchorId?: string
  /** Records lie in a `work-records` at the left, and the next step beside them is a slip. */
  content: ReactNode
}

/** All that can be done at a property, each in a cell that tells how it stands; one is open below. */
export function PropertyParts({ label, parts }: { label: string; parts: readonly PropertyPart[] }) {
  const prefix = useId()
  // Whoever reads that something is owed or stuck there comes for that.
  const [chosen, choose] = useState((parts.find(({ tone }) => tone === 'loss') ?? parts[0])?.id)
  const panel = useRef<HTMLElement>(null)
  const isPressed = useRef(false)
  const [seen, setSeen] = useState<ReadonlySet<string>>(new Set())
  const addressed = parts.find(({ anchorId }) => anchorId !== undefined)
  const wanted = useAddressed(addressed?.anchorId)
  if (useChanged(wanted, false) && wanted) choose(addressed?.id)
  // The cells fill a phone's window: nothing would seem to happen.
  useEffect(() => {
    if (isPressed.current && panel.current && panel.current.getBoundingClientRect().top > window.innerHeight * 0.7)
      panel.current.scrollIntoView({ block: 'nearest' })
    isPressed.current = false
  }, [chosen])
  // What is done with, such as the first setup, leaves its place to the next.
  const open = parts.find(({ id }) => id === chosen) ?? parts[0]
  if (open && !seen.has(open.id)) setSeen(new Set([...seen, open.id]))
  if (!open) return null
  return (
    <>
      <Tabs
        label={label}
        look="parts"
        prefix={prefix}
        current={open.id}
        onChange={(id) => {
          isPressed.current = true
          choose(id)
        }}
        tabs={parts.map((part) => ({ id: part.id, label: <PartCell {...part} /> }))}
      />
      {/* Once shown it stays on the page, and with it what was typed there. */}
      {parts
        .filter(({ id }) => seen.has(id))
        .map(({ id, name, anchorId, content }) => (
          <section
            key={id}
            className="work-part"
            data-part={id}
            hidden={id !== open.id}
            {...(id === open.id && { ref: panel, ...tabPanel(prefix, id) })}
          >
            <h4 id={anchorId} className="subheading scroll-mt-24">
              {name}
            </h4>
            <div className="work-body">{content}</div>
          </section>
        ))}
    </>
  )
}

function PartCell({ icon, name, short, state, told = state, tone, isFirst }: PropertyPart) {
  const at = name.indexOf(short)
  return (
    <>
      <FantasyIcon ui={icon} size={28} className={clsx('fantasy-icon--plain', isFirst && 'tab-first')} />
      <span className="tab-name">
        <span className="read-aloud">{name.slice(0, at)}</span>
        <span className="work-word">{short}</span>
        <span className="read-aloud">{name.slice(at + short.length)}</span>
      </span>
      <span className={clsx('tab-state', tone)} aria-hidden={told !== state}>
        {state}
      </span>
      {told !== state && <span className="read-aloud">{told}</span>}
    </>
  )
}
