/*
 * Wraps content in a native `details` element, so the browser does the opening and closing and no
 * React state is kept here. The variant sets a class and the side of the title on which the
 * chevron stands: before it for `inline`, after it for `section`.
 */
import { ChevronDown } from 'lucide-react'
import type { ComponentPropsWithRef, ReactNode } from 'react'
import { clsx } from 'clsx'

interface DisclosureProps extends ComponentPropsWithRef<'details'> {
  summary: ReactNode
  variant?: 'section' | 'inline'
  bodyClassName?: string
}

/** Folds its body away; the body stays on the page, so what was typed in it stays too. */
export function Disclosure(props: DisclosureProps) {
  // `className` must not stay in `rest`, which is spread after the merged classes and would
  // replace them.
  const { summary, variant = 'section', className, bodyClassName, children, ...rest } = props
  const title = <span className="disclosure-title">{summary}</span>
  const chevron = <ChevronDown className="ico disclosure-chevron" aria-hidden />
  return (
    <details className={clsx('disclosure', `disclosure-${variant}`, className)} {...rest}>
      <summary className="disclosure-summary">
        {variant === 'inline' && chevron}
        {title}
        {variant === 'section' && chevron}
      </summary>
      <div className={clsx('disclosure-body', bodyClassName)}>{children}</div>
    </details>
  )
}
