import type { ReactNode } from 'react'
import { clsx } from 'clsx'
import town from '#shell/scenery/drawings/village-square.svg?no-inline'
import gate from './drawings/gate.svg?no-inline'
import '#shell/scenery/scene-tones.css'
import './gate.css'

interface GatePageProps {
  title?: string
  text: string
  /** The portcullis is down. */
  isShut?: boolean
  /** What is done next; it lies in the middle of the road. */
  children?: ReactNode
}

/** The road of the opening ends at a town's gate. */
export function GatePage({ title, text, isShut = false, children }: GatePageProps) {
  return (
    <main className="gate scene-tones" aria-label={title}>
      <div className="gate-words">
        {title && <h1 className="gate-title">{title}</h1>}
        <p role={isShut ? 'status' : undefined}>{text}</p>
      </div>
      <svg className={clsx('gate-scene', isShut && 'gate-scene--shut')} viewBox="0 0 1440 340" aria-hidden>
        <use href={`${gate}#scene`} />
      </svg>
      <div className="gate-road">{children}</div>
    </main>
  )
}

/** The head of a page for those who are inside already. */
export function TownHead({ title, text }: { title: string; text: string }) {
  return (
    <header className="gate-words">
      <h1 className="gate-title">{title}</h1>
      <p>{text}</p>
      <svg className="gate-town scene-tones" viewBox="0 0 1200 200" preserveAspectRatio="xMaxYMax slice" aria-hidden>
        <use href={`${town}#scene`} />
      </svg>
    </header>
  )
}
