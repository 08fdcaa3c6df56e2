import type { ReactNode } from 'react'
import { clsx } from 'clsx'

const looks = { neutral: '', strong: 'badge--strong', danger: 'badge--danger', role: 'badge--role', paper: '' } as const

export function Badge({ tone = 'neutral', children }: { tone?: keyof typeof looks; children: ReactNode }) {
  return (
    <span className={clsx('badge', looks[tone])} data-tone={tone === 'paper' ? 'paper' : undefined}>
      {children}
    </span>
  )
}
