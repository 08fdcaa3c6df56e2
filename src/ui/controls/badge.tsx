/*
 * Draws a short label in one of five looks; paper has no class of its own but sets data-tone,
 * which is left out for the other tones.
 */
import type { ReactNode } from 'react'
import { clsx } from 'clsx'

const looks = { neutral: '', strong: 'badge--strong', danger: 'badge--danger', role: 'badge--role', paper: '' } as const

interface BadgeProps {
  tone?: keyof typeof looks
  /** Says more, to a mouse that rests on it. */
  title?: string
  children: ReactNode
}

export function Badge({ tone = 'neutral', title, children }: BadgeProps) {
  return (
    <span className={clsx('badge', looks[tone])} data-tone={tone === 'paper' ? 'paper' : undefined} title={title}>
      {children}
    </span>
  )
}
