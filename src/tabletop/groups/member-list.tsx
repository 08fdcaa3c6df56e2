/*
 * Draws a checkbox row for each given character, with portrait, name and status. It keeps no
 * state: the ticks come in with the rows, and a change goes out through `tick`.
 */
import { clsx } from 'clsx'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { Person } from '#ui/icons/person.tsx'
import type { PartyMember } from './party-members.ts'
import './groups.css'

interface MemberListProps {
  label: string
  /**
   * `purseId` is also the key of the row, so it must not occur twice.
   */
  rows: readonly (PartyMember & { isTicked: boolean })[]
  tick: (purseId: string, on: boolean) => void
}

/** Who is set down on the map. */
export function MemberList({ label, rows, tick }: MemberListProps) {
  // Unticked characters stay in the list, marked by a class, so that they can be ticked again.
  return (
    <ul className="map-party" aria-label={label}>
      {rows.map(({ purseId, name, portrait, status, isTicked }) => (
        <li key={purseId} className={clsx(!isTicked && 'is-left')}>
          <CheckboxRow
            checked={isTicked}
            onChange={(on) => tick(purseId, on)}
            label={
              <span className="map-member">
                <Person name={name} portrait={portrait} />
                <span className="name">{name}</span> <small>{status}</small>
              </span>
            }
          />
        </li>
      ))}
    </ul>
  )
}
