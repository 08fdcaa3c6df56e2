import { clsx } from 'clsx'
import type { KeyboardEventHandler, ReactNode } from 'react'
import './foot-bar.css'

interface FootBarProps {
  /** Says aloud what the bar is for. */
  label: string
  children: ReactNode
  className?: string
  role?: 'group' | 'region'
  'data-tone'?: 'paper'
  onKeyDown?: KeyboardEventHandler
}

/** The next step, always in reach. It ends the part of the screen that it belongs to, and stays while that is in sight. */
export function FootBar({ className, label, role = 'group', ...rest }: FootBarProps) {
  return <div role={role} aria-label={label} className={clsx('reach', className)} {...rest} />
}
