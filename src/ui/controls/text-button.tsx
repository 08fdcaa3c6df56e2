import { clsx } from 'clsx'
import type { ComponentProps } from 'react'

/** A press that reads like a link, and acts where it stands. */
export function LinkButton({ className, ...rest }: ComponentProps<'button'>) {
  return <button type="button" className={clsx('link', className)} {...rest} />
}

/** The same within a sentence. Paper goes without it. */
export function TextButton({ className, ...rest }: ComponentProps<'button'>) {
  return <button type="button" className={clsx('text-button', className)} {...rest} />
}
