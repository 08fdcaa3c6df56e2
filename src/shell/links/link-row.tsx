import { ChevronRight } from 'lucide-react'
import type { ReactNode } from 'react'
import { AppLink } from './app-link.tsx'
import './link-row.css'

interface LinkRowProps {
  href: string
  picture: ReactNode
  name: ReactNode
  /** A muted line below the name. */
  detail: ReactNode
  /** An amount at the end. */
  children?: ReactNode
}

/** A line of a list that leads on: the whole of it is the link. */
export function LinkRow({ href, picture, name, detail, children }: LinkRowProps) {
  return (
    <AppLink href={href} className="list-line link-row">
      {picture}
      <span>
        <span className="link-row-name">{name}</span> <span className="small hint one-line block">{detail}</span>
      </span>
      {children}
      <ChevronRight className="ico" aria-hidden />
    </AppLink>
  )
}
