import type { ComponentProps, ReactNode } from 'react'
import { TextLink } from './text-link.tsx'

/** Leads from a text to another screen. */
export function ArrowLink({ children, ...rest }: ComponentProps<typeof TextLink> & { children: ReactNode }) {
  return (
    <TextLink {...rest}>
      {children} <span className="arrow">→</span>
    </TextLink>
  )
}
