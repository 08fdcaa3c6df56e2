import { ChevronRight } from 'lucide-react'
import { type ReactNode, useLayoutEffect, useRef, useState } from 'react'
import { clsx } from 'clsx'
import { AppLink } from '#shell/links/app-link.tsx'
import { FoldButton } from '#ui/controls/fold-button.tsx'
import { NavigationEmblem } from '#ui/icons/navigation-emblem.tsx'
import { useAddressed } from '#ui/use-addressed.ts'
import type { ManagementGroup, Way } from './management-groups.tsx'
import './management-group.css'

interface GroupProps {
  group: Pick<ManagementGroup, 'name' | 'icon'>
  /** One line that tells what is inside. */
  hint?: string
  isOpen: boolean
  onFold: () => void
  /** An address that ends in it brings the group into view. */
  anchorId?: string
  heading: 'h2' | 'h3'
  children: ReactNode
}

/** A group's name, and under it or beside it all that it holds. */
export function Group({ group, hint, isOpen, onFold, anchorId, heading: Heading, children }: GroupProps) {
  const section = useRef<HTMLElement>(null)
  const [wasOpen, setWasOpen] = useState(isOpen)
  if (isOpen && !wasOpen) setWasOpen(true)
  useAddressed(anchorId)
  useLayoutEffect(() => {
    // An address has brought it into view already.
    if (!isOpen || anchorId) return
    // The group that closed may have stood above it: both its name and as much of it as there is room for stay in sight.
    section.current?.scrollIntoView({ block: 'nearest' })
    section.current?.firstElementChild?.scrollIntoView({ block: 'nearest' })
  }, [isOpen, anchorId])
  return (
    <section ref={section} className={clsx('management-group', isOpen && 'is-open')}>
      <Heading>
        <FoldButton className="management-name" isOpen={isOpen} onFold={onFold}>
          <NavigationEmblem icon={group.icon} size={28} />
          <span>
            {group.name}
            {hint && <span className="block text-hint text-sm font-normal">{hint}</span>}
          </span>
        </FoldButton>
      </Heading>
      {/* Once shown it stays on the page, and with it what was typed there. */}
      {wasOpen && (
        <section id={anchorId} aria-label={group.name} className="management-content parts" hidden={!isOpen}>
          {children}
        </section>
      )}
    </section>
  )
}

interface WaysProps {
  ways: readonly Way[]
  /** Hears when somebody follows one. */
  onLeave?: () => void
}

/** The ways on, after all that can be set where they stand. */
export function Ways({ ways, onLeave }: WaysProps) {
  if (ways.length === 0) return null
  return (
    <ul className="management-ways">
      {ways.map(([text, to]) => {
        const name = (
          <>
            {text} <ChevronRight className="ico hint" aria-hidden />
          </>
        )
        return (
          <li key={text}>
            {typeof to === 'string' ? (
              <AppLink href={to} className="management-way" onClick={onLeave}>
                {name}
              </AppLink>
            ) : (
              <button
                type="button"
                className="management-way"
                onClick={() => {
                  onLeave?.()
                  to()
                }}
              >
                {name}
              </button>
            )}
          </li>
        )
      })}
    </ul>
  )
}
