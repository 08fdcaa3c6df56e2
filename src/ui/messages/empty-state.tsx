/*
 * Fills the place of an empty list with a title and, where given, an icon hidden from screen
 * readers, a text and an action below.
 */
import type { ReactNode } from 'react'
import { clsx } from 'clsx'

interface EmptyStateProps {
  title: string
  body?: ReactNode
  action?: ReactNode
  icon?: ReactNode
  className?: string
}

/** Stands where a list will be. */
export function EmptyState({ title, body, action, icon, className }: EmptyStateProps) {
  return (
    <div className={clsx('empty', className)}>
      {icon && <span aria-hidden>{icon}</span>}
      <h2 className="subheading">{title}</h2>
      {body && <p>{body}</p>}
      {action}
    </div>
  )
}
