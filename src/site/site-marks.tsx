import type { ReactNode } from 'react'

interface SmallCapsProps {
  children: ReactNode
  /** Flanked by the site's ornament. */
  ornament?: boolean
  as?: 'p' | 'h2' | 'h3' | 'span'
  id?: string
}

export function SmallCaps({ children, ornament = false, as: Element = 'p', id }: SmallCapsProps) {
  return (
    <Element id={id} className={ornament ? 'cr-sc cr-ornament' : 'cr-sc'}>
      {children}
    </Element>
  )
}

/** Stands beside what only the Dungeon Master has. */
export function DmTag() {
  return (
    <span className="badge cr-dm" title="Dungeon Master tool">
      DM
    </span>
  )
}
