import { clsx } from 'clsx'
import type { ComponentProps, ReactNode } from 'react'
import { AppLink } from './app-link.tsx'

type ArrowLinkProps = Omit<ComponentProps<typeof AppLink>, 'children' | 'className'> & {
  children: ReactNode
  className?: string
}

/** Leads from a text to another screen. */
export function ArrowLink({ children, className, ...rest }: ArrowLinkProps) {
  return (
    <AppLink {...rest} className={clsx('link', className)}>
      {children} <span className="arrow">→</span>
    </AppLink>
  )
}
