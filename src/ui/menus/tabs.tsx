import type { KeyboardEvent, ReactNode } from 'react'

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
  /** Lists behind one title are named over a line; their counts are no figures that wait. */
  look?: 'tray' | 'heads'
}

/** The parts of a screen, standing in a tray; arrow keys walk along. */
export function Tabs<Id extends string>({ label, tabs, current, onChange, prefix, look = 'tray' }: TabsProps<Id>) {
  const isTray = look === 'tray'
  const walk = (event: KeyboardEvent, index: number) => {
    const next = { ArrowRight: index + 1, ArrowLeft: index - 1, Home: 0, End: tabs.length - 1 }[event.key]
    const tab = next === undefined ? undefined : tabs.at(next % tabs.length)
    if (!tab) return
    event.preventDefault()
    onChange(tab.id)
    document.getElementById(`${prefix}-tab-${tab.id}`)?.focus()
  }
  return (
    <div className={isTray ? 'tabs' : 'heads'} role="tablist" aria-label={label}>
      {tabs.map(({ id, label: text, name, count = 0 }, index) => (
        <button
          key={id}
          type="button"
          role="tab"
          aria-label={name}
          className={isTray ? 'tab' : 'head'}
          ref={id === current && !isTray ? showInLine : undefined}
          id={`${prefix}-tab-${id}`}
          aria-selected={id === current}
          aria-controls={id === current ? `${prefix}-panel-${id}` : undefined}
          tabIndex={id === current ? 0 : -1}
          onClick={() => onChange(id)}
          onKeyDown={(event) => walk(event, index)}
        >
          {text}
          {isTray ? count > 0 && <span className="count">{count}</span> : <span className="figure"> {count}</span>}
        </button>
      ))}
    </div>
  )
}

/** On a phone the names slide sideways: the chosen one comes into sight, and the page stays where it is. */
function showInLine(tab: HTMLElement | null): void {
  const line = tab?.parentElement
  if (tab && line) line.scrollLeft = tab.offsetLeft - (line.clientWidth - tab.offsetWidth) / 2
}

export function tabPanel(prefix: string, id: string) {
  return { role: 'tabpanel', id: `${prefix}-panel-${id}`, 'aria-labelledby': `${prefix}-tab-${id}` } as const
}
