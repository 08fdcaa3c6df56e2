import { CatchBoundary } from '@tanstack/react-router'
import { type ReactNode, useEffect, useRef, useState } from 'react'
import { Button } from '#ui/controls/button.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'

const nothing = () => null

/** A part of the page that fails alone, to load or to draw: its neighbours go on. */
export function PagePart({ children }: { children: ReactNode }) {
  const lastFocused = useRef<EventTarget>(null)
  const [fault, setFault] = useState<PartFaultProps>()
  useEffect(() => {
    // A control that was pressed is often disabled by the time its part fails, and has lost the focus before.
    const note = ({ target }: FocusEvent) => {
      lastFocused.current = target
    }
    document.addEventListener('focusin', note)
    return () => document.removeEventListener('focusin', note)
  }, [])
  const fail = () => {
    const { current } = lastFocused
    setFault({ hadFocus: current instanceof Element && !current.isConnected })
  }
  if (fault) return <PartFault {...fault} />
  return (
    <CatchBoundary getResetKey={() => 0} errorComponent={nothing} onCatch={fail}>
      {children}
    </CatchBoundary>
  )
}

interface PartFaultProps {
  /** What was focused last is gone: whoever uses the keyboard goes on from here, not from the top of the page. */
  hadFocus: boolean
}

function PartFault({ hadFocus }: PartFaultProps) {
  const banner = useRef<HTMLDivElement>(null)
  useEffect(() => {
    // Somebody may have led them back already, but only to the page around it.
    if (hadFocus && document.activeElement?.contains(banner.current)) banner.current?.focus({ preventScroll: true })
  }, [hadFocus])
  return (
    <div ref={banner} tabIndex={-1} className="banner banner--danger">
      <ErrorLine>This part of the page has failed. The others still work; nothing that was saved is lost.</ErrorLine>
      <Button variant="secondary" onClick={() => window.location.reload()}>
        Reload the page
      </Button>
    </div>
  )
}
