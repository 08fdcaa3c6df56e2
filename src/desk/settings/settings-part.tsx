import type { ReactNode } from 'react'
import { useAddressed } from '#ui/use-addressed.ts'
import './settings.css'

interface SettingsPartProps {
  title: string
  hint?: string
  /** An address that ends in it brings the part into view. */
  anchorId?: string
  children: ReactNode
}

/** What belongs together within a group of settings. */
export function SettingsPart({ title, hint, anchorId, children }: SettingsPartProps) {
  useAddressed(anchorId)
  return (
    <section id={anchorId} className="settings-part parts">
      <header>
        <h3 className="subheading">{title}</h3>
        {hint && <p className="small hint">{hint}</p>}
      </header>
      {children}
    </section>
  )
}
