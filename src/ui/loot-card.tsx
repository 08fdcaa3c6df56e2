import type { ReactNode } from 'react'
import { clsx } from 'clsx'

/** A framed piece of a screen. */
export function LootCard({ children, className }: { children: ReactNode; className?: string }) {
  return <section className={clsx('rounded-cut border border-line bg-raised p-4', className)}>{children}</section>
}
