import { Children, type ComponentPropsWithRef, type MouseEvent, type ReactNode } from 'react'
import { clsx } from 'clsx'
import { Trash2 } from 'lucide-react'
import { toast } from '#platform/toasts.ts'
import type { Tone } from '../tone.ts'

export type ButtonVariant = 'primary' | 'secondary' | 'outline' | 'ghost' | 'danger' | 'remove'

const looks: Record<ButtonVariant, string> = {
  primary: 'btn--primary',
  secondary: 'btn--quiet',
  outline: 'btn--line',
  ghost: 'btn--bare',
  danger: 'btn--danger',
  // Muted, with a bin, which is all that a phone shows.
  remove: 'btn--bare btn--remove as-icon',
}

export interface ButtonProps extends ComponentPropsWithRef<'button'> {
  variant?: ButtonVariant
  tone?: Tone
  /** Why it does nothing now. A press tells it: no finger can rest on a button to read its title, and no keyboard. */
  offBecause?: string | undefined
}

/** The class names of a button, for links that look like one. */
export function buttonClass(variant: ButtonVariant = 'primary', className?: string): string {
  return clsx('btn', looks[variant], className)
}

/** With a name in it, a button may say more than a phone is wide: only then it takes two lines. */
const isLong = (children: ReactNode) =>
  Children.toArray(children)
    .filter((child) => typeof child === 'string')
    .join('').length > 32

/** Sends no form unless its type says so. */
export function Button({ variant, tone, type = 'button', className, offBecause, children, ...rest }: ButtonProps) {
  const off = offBecause !== undefined && {
    disabled: false,
    'aria-disabled': true,
    title: offBecause,
    onClick: (event: MouseEvent) => {
      event.preventDefault()
      toast(offBecause, { id: offBecause })
    },
  }
  return (
    <button
      type={type}
      data-tone={tone}
      className={buttonClass(variant, clsx(isLong(children) && 'btn--long', className))}
      {...rest}
      {...off}
    >
      {variant === 'remove' ? (
        <>
          <Trash2 className="ico" aria-hidden />
          <span>{children}</span>
        </>
      ) : (
        children
      )}
    </button>
  )
}
