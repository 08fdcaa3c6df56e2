import { X } from 'lucide-react'
import { clsx } from 'clsx'
import { createContext, type KeyboardEvent, type ReactNode, useContext, useEffect, useId, useRef } from 'react'
import { IconButton } from '#ui/controls/icon-button.tsx'
import { useMapToolLayout } from './tool-layout.ts'
import './map-panels.css'

interface SidePanelProps {
  /** The tool that opens it names this in `controls`. */
  id?: string | undefined
  title: string
  closeLabel: string
  /** Closes it; the focus belongs to the map then. */
  onClose: () => void
  className?: string | undefined
  /** Before the title. */
  picture?: ReactNode
  /** Beside the way to close it. */
  actions?: ReactNode
  /** Stays in sight while the rest scrolls. */
  footer?: ReactNode
  /** A form that was asked for: its first field has the focus when it opens, and again when this changes. */
  asked?: unknown
  children: ReactNode
}

const fields = 'input:not([type="radio"]:not(:checked)), select, textarea, button'

/** A key of the map opened the panel: whoever pressed it goes on there. */
export const OpenedByKey = createContext(false)

/** Board that lies on the map and grows from the rail. On a phone it takes the lower half. */
export function SidePanel({
  id,
  title,
  closeLabel,
  onClose,
  className,
  picture,
  actions,
  footer,
  asked,
  children,
}: SidePanelProps) {
  const titleId = useId()
  const panel = useRef<HTMLElement>(null)
  const body = useRef<HTMLDivElement>(null)
  const isByKey = useContext(OpenedByKey)
  useEffect(() => {
    // From a tool or an icon, the keyboard would pass all tokens on its way here. The panel may also have taken the tool's
    // place; while it loads, the focus rests on the frame.
    const isAsked =
      isByKey ||
      document.activeElement?.matches('body, .map-frame, :is(.map-tool, .map-icon, .quest-pin):focus-visible')
    if (isAsked) panel.current?.focus({ preventScroll: true })
  }, [isByKey])
  const isPhone = useMapToolLayout() === 'phone'
  const lastAsked = useRef<unknown>(undefined)
  useEffect(() => {
    // A keyboard that opens may change the layout, and somebody types by then.
    if (asked === lastAsked.current) return
    lastAsked.current = asked
    // On a phone, the keyboard would cover what was just pointed at.
    if (asked !== undefined && !isPhone) body.current?.querySelector<HTMLElement>(fields)?.focus()
  }, [asked, isPhone])
  return (
    // oxlint-disable-next-line jsx-a11y/no-noninteractive-element-interactions -- Escape closes it from within
    <section
      ref={panel}
      id={id}
      tabIndex={-1}
      role="dialog"
      aria-modal="false"
      aria-labelledby={titleId}
      className={clsx('map-panel', className)}
      onKeyDown={closeOnEscape(onClose)}
    >
      <header>
        {picture}
        <h2 id={titleId} className="subheading">
          {title}
        </h2>
        {actions}
        <IconButton label={closeLabel} title={closeLabel} onClick={onClose}>
          <X className="ico" aria-hidden />
        </IconButton>
      </header>
      <div ref={body} className="map-panel-body">
        {children}
      </div>
      {footer && <footer>{footer}</footer>}
    </section>
  )
}

/** Escape closes what it was pressed in; a dialog or a list that was opened from there has taken it before. */
export const closeOnEscape = (close: () => void) => (event: KeyboardEvent) => {
  const isInside = event.target instanceof Node && event.currentTarget.contains(event.target)
  if (event.key !== 'Escape' || event.defaultPrevented || !isInside) return
  event.preventDefault()
  event.stopPropagation()
  close()
}
