import { clsx } from 'clsx'
import { type ComponentType, type FunctionComponent, lazy, Suspense, useEffect, useState } from 'react'
import { recordClientError } from '#platform/error-log.ts'
import { reloadWithResume } from '#platform/navigation-resume.ts'
import { whileServerAnswers } from '#platform/server-there.ts'
import { isBuildKept } from '#storage/device/kept-build.ts'
import { Button } from './controls/button.tsx'

type Load<Props> = () => Promise<ComponentType<Props>>

/**
 * A part of a screen that loads when it is first drawn. Where the line has broken by then, all else stays as it is, also what
 * is typed there: the part says so in its place, and comes by itself. React's `lazy` would take the whole screen away.
 * `meanwhile` are the words that are read while it loads, or none. A component stands there instead of all words until it has
 * come, such as `Nothing` for what nobody waits for. Without either, what is around the part waits as well, up to the next
 * `Suspense`.
 */
export function lazyPart<Props extends object>(
  load: Load<Props>,
  meanwhile?: string | ComponentType<Props>,
): FunctionComponent<Props> {
  const Meanwhile = typeof meanwhile === 'string' ? undefined : meanwhile
  const words = typeof meanwhile === 'string' && meanwhile && <p role="status">{meanwhile}</p>
  const Part = lazy(() => load().then(asModule, (fault) => asModule(latePart(fault, load, Meanwhile))))
  if (meanwhile === undefined) return Part
  return (props) => (
    <Suspense fallback={Meanwhile ? <Meanwhile {...props} /> : words}>
      <Part {...props} />
    </Suspense>
  )
}

const asModule = <Part,>(part: Part) => ({ default: part })

export const Nothing = () => null
/** Keeps the room of a button with an icon alone. */
export const ButtonPlace = () => <span className="btn btn--bare btn--square" />

/** Stands in for a part that couldn't be loaded, until it can. */
export function latePart<Props extends object>(
  { message, stack }: Error,
  load: Load<Props>,
  Meanwhile?: ComponentType<Props>,
): ComponentType<Props> {
  // Which part it was only helps whoever looks for the reason.
  recordClientError({ message, stack, source: 'error' })
  let loaded: ComponentType<Props> | undefined
  return function LatePart(props) {
    const [Part, setPart] = useState(() => loaded)
    const [isRefused, setRefused] = useState(false)
    const isMissing = Part === undefined
    useEffect(() => {
      if (!isMissing) return undefined
      const arrive = (part: ComponentType<Props>) => {
        loaded = part
        setPart(() => part)
      }
      void isBuildKept().then((isKept) => isKept && setRefused(true))
      return whileServerAnswers(() => void load().then(arrive, () => setRefused(true)))
    }, [isMissing])
    if (Part) return <Part {...props} />
    return Meanwhile ? <Meanwhile {...props} /> : <MissingPart {...props} isRefused={isRefused} />
  }
}

/** Above all else, such as the bar in which its button stands. Older browsers show it in its place. */
const rise = (over: HTMLElement | null) => over?.showPopover?.()

interface MissingPartProps {
  /**
   * The server answers, and the part still doesn't come: it has another build by now, or the browser asks only once. Or the
   * device has a build that needs no server.
   */
  isRefused: boolean
  /** What lies over the screen has a way to close it, and no place of its own in it. */
  onClose?: () => void
  close?: () => void
  onOpenChange?: (open: boolean) => void
  open?: unknown
}

function MissingPart({ isRefused, open, onOpenChange, ...props }: MissingPartProps) {
  const { close = onOpenChange && (() => onOpenChange(false)), onClose = close } = props
  // It waits for the next time.
  if (open === false) return null
  return (
    <div
      ref={onClose && rise}
      role="status"
      popover={onClose && 'manual'}
      className={clsx('banner', onClose && 'banner--over')}
    >
      <p>
        {isRefused
          ? 'This part couldn’t be loaded. It comes when the page is loaded again.'
          : 'This part can’t be loaded now. It comes by itself as soon as the server can be reached.'}
      </p>
      {isRefused && (
        <Button variant="secondary" onClick={reloadWithResume}>
          Load again
        </Button>
      )}
      {onClose && (
        <Button variant="secondary" onClick={onClose}>
          Close
        </Button>
      )}
    </div>
  )
}
