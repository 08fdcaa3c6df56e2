import { useRouter } from '@tanstack/react-router'
import { type KeyboardEvent, type ReactNode, useEffect, useRef, useState } from 'react'

export interface TabItem<Id extends string> {
  id: Id
  label: ReactNode
  /** What is read aloud, where that says more than the label. */
  name?: string
  /** A figure that waits behind the tab. */
  count?: number
}

interface TabsProps<Id extends string> {
  label: string
  tabs: readonly TabItem<Id>[]
  current: Id
  onChange: (id: Id) => void
  /** Begins the ids of tabs and panels: give the panel `tabPanel(prefix, id)`. */
  prefix: string
  /**
   * `heads`: lists behind one title, named in large letters. `parts`: all sides of a chosen record, each in a cell with its
   * emblem, a `tab-name` and a `tab-state`.
   */
  look?: 'tray' | 'heads' | 'parts'
}

/** The parts of a screen, standing in a tray; arrow keys walk along. */
export function Tabs<Id extends string>(props: TabsProps<Id>) {
  const { label, tabs, current, onChange, prefix, look = 'tray' } = props
  const walk = (event: KeyboardEvent, index: number) => {
    const next = { ArrowRight: index + 1, ArrowLeft: index - 1, Home: 0, End: tabs.length - 1 }[event.key]
    const tab = next === undefined ? undefined : tabs.at(next % tabs.length)
    if (!tab) return
    event.preventDefault()
    onChange(tab.id)
    document.getElementById(`${prefix}-tab-${tab.id}`)?.focus()
  }
  const tray = useRef<HTMLDivElement>(null)
  const router = useRouter({ warn: false }) as ReturnType<typeof useRouter> | undefined
  useEffect(() => {
    const show = () => showChosen(tray.current)
    show()
    // After a link, the router slides everything back to where it was.
    return router?.subscribe('onRendered', show)
  }, [current, router])
  return (
    <div ref={tray} className={look === 'tray' ? 'tabs' : `tabs tabs--${look}`} role="tablist" aria-label={label}>
      {tabs.map(({ id, label: text, name, count = 0 }, index) => (
        <button
          key={id}
          type="button"
          role="tab"
          aria-label={name}
          className="tab"
          id={`${prefix}-tab-${id}`}
          aria-selected={id === current}
          aria-controls={id === current ? `${prefix}-panel-${id}` : undefined}
          tabIndex={id === current ? 0 : -1}
          onClick={() => onChange(id)}
          onKeyDown={(event) => walk(event, index)}
        >
          {text}
          {count > 0 && (name ? <span className="count" data-count={count} /> : <span className="count">{count}</span>)}
        </button>
      ))}
    </div>
  )
}

/** On a phone the tabs slide, or the line that they stand in: the chosen one must be in sight. */
function showChosen(tray: HTMLElement | null): void {
  const tab = tray?.querySelector('[aria-selected="true"]')
  let line = tray
  while (line && line.scrollWidth <= line.clientWidth) line = line.parentElement
  if (!tab || !line) return
  const [all, own] = [line.getBoundingClientRect(), tab.getBoundingClientRect()]
  line.scrollLeft += own.left + own.width / 2 - all.left - all.width / 2
}

interface TabPanelsProps<Id extends string> {
  prefix: string
  current: Id
  panels: readonly { id: Id; content: ReactNode }[]
}

/** What the tabs open. Once shown, a panel stays on the page, and with it what was typed there. */
export function TabPanels<Id extends string>({ prefix, current, panels }: TabPanelsProps<Id>) {
  const [seen, setSeen] = useState<readonly Id[]>([])
  if (!seen.includes(current)) setSeen([...seen, current])
  return panels
    .filter(({ id }) => seen.includes(id))
    .map(({ id, content }) => (
      <div key={id} hidden={id !== current} className="min-w-0" {...(id === current && tabPanel(prefix, id))}>
        {content}
      </div>
    ))
}

export function tabPanel(prefix: string, id: string) {
  return { role: 'tabpanel', id: `${prefix}-panel-${id}`, 'aria-labelledby': `${prefix}-tab-${id}` } as const
}
