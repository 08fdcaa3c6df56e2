import { clsx } from 'clsx'
import type { ComponentProps } from 'react'
import { AppLink } from './app-link.tsx'

type TextLinkProps = Omit<ComponentProps<typeof AppLink>, 'className'> & { className?: string }

/** The link to another screen as it stands in a text. */
export function TextLink({ className, ...rest }: TextLinkProps) {
  return <AppLink {...rest} className={clsx('link', className)} />
}
