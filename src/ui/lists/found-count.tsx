import { type ComponentPropsWithoutRef, useEffect, useRef } from 'react'

const seeking = 'input:is([type=search], [type=checkbox], [type=radio]), select'

/** How long it may take until what was found stands there. */
const patience = 2000

/**
 * How much a search or a filter leaves of a list. It is said to whoever seeks, and not whenever the list changes by itself,
 * as it does with each purchase of the others.
 */
export function FoundCount(props: ComponentPropsWithoutRef<'span'>) {
  const count = useRef<HTMLSpanElement>(null)
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined
    const listen = ({ target }: Event) => {
      if (!(target instanceof Element) || !target.matches(seeking)) return
      count.current?.setAttribute('aria-live', 'polite')
      clearTimeout(timer)
      timer = setTimeout(() => count.current?.setAttribute('aria-live', 'off'), patience)
    }
    document.addEventListener('input', listen, { capture: true })
    return () => {
      clearTimeout(timer)
      document.removeEventListener('input', listen, { capture: true })
    }
  }, [])
  return <span ref={count} role="status" aria-live="off" {...props} />
}
