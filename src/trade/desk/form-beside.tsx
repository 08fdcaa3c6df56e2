import { clsx } from 'clsx'
import { type ReactNode, useEffect, useRef, useState } from 'react'
import { Button } from '#ui/controls/button.tsx'

interface FormBesideProps {
  /** What the form is for while nothing is loaded into it. */
  label: string
  /** The id of what was loaded into it from the list; empty for none. */
  loaded: string
  children: ReactNode
}

/** A form beside its list. Without room beside it, the form opens when it is wanted. */
export function FormBeside({ label, loaded, children }: FormBesideProps) {
  const box = useRef<HTMLDivElement>(null)
  const [isOpen, setOpen] = useState(false)
  if (loaded && !isOpen) setOpen(true)
  useEffect(() => {
    if (!loaded) return
    box.current?.scrollIntoView({ block: 'nearest' })
    box.current?.querySelector('input')?.focus({ preventScroll: true })
  }, [loaded])
  return (
    <div ref={box} className={clsx('finance-form', isOpen && 'is-open')}>
      <Button variant="secondary" className="finance-open" onClick={() => setOpen(true)}>
        {label}
      </Button>
      {children}
    </div>
  )
}
