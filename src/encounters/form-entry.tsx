import type { ReactNode } from 'react'
import { clsx } from 'clsx'
import './form-entry.css'

interface FormEntryProps {
  label: ReactNode
  /** How much of its line it takes: of four places, one unless told otherwise. */
  width?: 'half' | 'all'
  className?: string
  children: ReactNode
}

/** A field of a dense form: its name stands in it, above what is written. */
export function FormEntry({ label, width, className, children }: FormEntryProps) {
  return (
    <label className={clsx('form-entry', width && `form-entry--${width}`, className)}>
      <span>{label}</span>
      {children}
    </label>
  )
}
