import type { ReactNode } from 'react'
import { classNames } from './class-names.ts'

/** A framed piece of a screen. */
export function LootCard({ children, className }: { children: ReactNode; className?: string }) {
  return <section className={classNames('rounded-cut border border-line bg-raised p-4', className)}>{children}</section>
}
