import { ChevronDown } from 'lucide-react'
import { createContext, type ReactNode, type Ref, use, useImperativeHandle, useRef, useState } from 'react'
import { useChanged } from '#platform/use-changed.ts'
import { useAddressed } from '../use-addressed.ts'

/** While somebody searches all that is around it, what is folded away is on the page, too. */
export const SoughtContext = createContext(false)

/** For a button elsewhere on the screen that leads to the section. */
export interface FoldHandle {
  /** Opens it, and brings it into view with the focus. */
  show: () => void
}

interface FoldSectionProps {
  ref?: Ref<FoldHandle>
  title: ReactNode
  /** One line that tells what is inside while it is closed. */
  hint?: ReactNode
  children: ReactNode
  defaultOpen?: boolean
  /**
   * `line`: one of a record's subjects, with the hint in a column of its own. `plain`: what is read once a month, with the
   * hint below.
   */
  look?: 'section' | 'line' | 'plain'
  /** Something inside is being talked about: opens the section, and never closes it. */
  reveal?: boolean
  /** An address that ends in it opens the section and brings it into view. */
  anchorId?: string
  actions?: ReactNode
  /** Hears when the user opens or closes it. */
  onFold?: (isOpen: boolean) => void
}

export function FoldSection(props: FoldSectionProps) {
  const {
    title,
    hint,
    children,
    defaultOpen = false,
    reveal = false,
    anchorId,
    actions,
    onFold,
    look = 'section',
  } = props
  const [isOpen, setOpen] = useState(defaultOpen)
  const [wasOpen, setWasOpen] = useState(isOpen)
  const isSought = use(SoughtContext)
  if ((isOpen || isSought) && !wasOpen) setWasOpen(true)
  const summary = useRef<HTMLButtonElement>(null)
  useImperativeHandle(props.ref, () => ({
    show: () => {
      setOpen(true)
      summary.current?.focus({ preventScroll: true })
      requestAnimationFrame(() => summary.current?.closest('section')?.scrollIntoView({ block: 'start' }))
    },
  }))
  const wanted = useAddressed(anchorId) || reveal
  if (useChanged(wanted, false) && wanted) setOpen(true)
  return (
    <section id={anchorId} className={`disclosure disclosure-${look} scroll-mt-24`}>
      <div className="flex items-center gap-2">
        <button
          ref={summary}
          type="button"
          className="disclosure-summary"
          aria-expanded={isOpen}
          onClick={() => {
            setOpen(!isOpen)
            onFold?.(!isOpen)
          }}
        >
          <span className="disclosure-title">
            {title}
            {hint && !isOpen && <span className="disclosure-hint">{hint}</span>}
          </span>
          <ChevronDown className="ico disclosure-chevron" aria-hidden />
        </button>
        {actions}
      </div>
      {/* Once shown it stays on the page, and with it what was typed there. */}
      {wasOpen && (
        <div
          className="disclosure-body"
          hidden={!isOpen}
          // To a field that is folded away, a browser leads nobody, and says nothing: it looks right after this.
          onInvalidCapture={({ currentTarget }) => {
            currentTarget.hidden = false
            setOpen(true)
          }}
        >
          {children}
        </div>
      )}
    </section>
  )
}
