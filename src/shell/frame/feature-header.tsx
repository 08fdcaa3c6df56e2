import type { ReactNode, Ref } from 'react'
import { clsx } from 'clsx'
import { ButtonPlace, lazyPart } from '#ui/lazy-part.tsx'
import { SceneDrawing } from '../scenery/scene-drawing.tsx'
import './feature-header.css'
import type { OverflowAction } from './overflow-menu.tsx'

/** The Desk has none, and is ready sooner without what menus need. */
const OverflowMenu = lazyPart(async () => (await import('./overflow-menu.tsx')).OverflowMenu, ButtonPlace)

interface FeatureHeaderProps {
  ref?: Ref<HTMLElement>
  eyebrow?: ReactNode
  /** Stands before the title: what one thing looks like. */
  picture?: ReactNode
  title: string
  subtitle?: ReactNode
  /** The actions that stay in sight. */
  primary?: ReactNode
  /** The others; empty entries are left out. */
  overflow?: readonly (OverflowAction | false | null | undefined)[]
  overflowLabel?: string
  className?: string
  /** Stands on the line under the title: tabs and links. */
  children?: ReactNode
}

/** The head of a screen. */
export function FeatureHeader(props: FeatureHeaderProps) {
  const { eyebrow, picture, title, subtitle, primary, overflow = [], overflowLabel = 'More actions', className } = props
  const items = overflow.filter((item) => item !== false && item !== null && item !== undefined)
  return (
    <header ref={props.ref} className={clsx('place feature-header', className)}>
      <SceneDrawing />
      <div className="place-head">
        <div className={clsx('place-title', picture && 'pictured')}>
          {picture}
          <div>
            {eyebrow && <p className="caps hint">{eyebrow}</p>}
            <h1 className="title">{title}</h1>
            {subtitle && <div className="small hint">{subtitle}</div>}
          </div>
        </div>
        {(primary || items.length > 0) && (
          <div className="actions">
            {primary}
            {items.length > 0 && <OverflowMenu label={overflowLabel} items={items} />}
          </div>
        )}
      </div>
      {props.children && <div className="ground">{props.children}</div>}
    </header>
  )
}
