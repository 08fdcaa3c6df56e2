import type { CSSProperties } from 'react'
import { clsx } from 'clsx'
import { iconFolder } from './navigation-icons.ts'

interface EmblemProps {
  /** The name of its file. */
  icon: string
  color?: string
  size: number
  className?: string | undefined
}

/** Its name stands beside it, so it says nothing aloud. */
export function Emblem({ icon, color, size, className }: EmblemProps) {
  const style = { '--icon-color': color, '--icon-size': `${size}px` } as CSSProperties
  const mask = `url("${iconFolder}${icon}")`
  return (
    <span aria-hidden className={clsx('fantasy-icon', className)} data-icon={icon} style={style}>
      <span className="fantasy-icon-glyph" style={{ maskImage: mask, WebkitMaskImage: mask }} />
    </span>
  )
}
