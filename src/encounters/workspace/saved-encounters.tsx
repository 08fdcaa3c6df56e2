/*
 * Lists the saved encounters of one place, those waiting for review first, with a search field
 * once the list is long. It keeps only the search text itself: choosing a row, going to another
 * place and bringing one in are handed to the callbacks. Beside a wide screen's editor it stays
 * open, while on a narrow one it folds as soon as an encounter is in hand.
 */
import { clsx } from 'clsx'
import { useState } from 'react'
import type { EncounterSummary } from '#contract/encounters/encounter-requests.ts'
import { matcher } from '#model/base/search.ts'
import { formatDay } from '#platform/format-moment.ts'
import { useMediaQuery } from '#platform/use-media-query.ts'
import { TextLink } from '#shell/links/text-link.tsx'
import { Badge } from '#ui/controls/badge.tsx'
import { Button } from '#ui/controls/button.tsx'
import { Disclosure } from '#ui/controls/disclosure.tsx'
import { SearchField } from '#ui/controls/search-field.tsx'
import { LinkButton } from '#ui/controls/text-button.tsx'
import { sortEncountersForReview } from './encounter-list.ts'

interface SavedEncountersProps {
  /**
   * All of one place already, and without those that have since been brought into the room.
   */
  encounters: readonly EncounterSummary[]
  /** Those that were left on the device when its campaign was shared. */
  onDevice: readonly EncounterSummary[]
  /**
   * Takes the id that the encounter has on the device, not one of the room.
   */
  onBringIn: (id: string) => Promise<void>
  /** Where others are kept: a fight in the account, of which its DM finds nothing on the device. */
  another: { code: string; name: string } | undefined
  onGoTo: (code: string) => Promise<void>
  /**
   * Undefined while no encounter is in hand, which keeps the list open on a narrow screen.
   */
  shownId: string | undefined
  /** Where they are kept. */
  hint: string
  onChoose: (id: string) => Promise<void>
}

/** The encounters of one place, and those that a shared campaign left on the device. */
export function SavedEncounters({
  encounters,
  onDevice,
  onBringIn,
  another,
  onGoTo,
  shownId,
  hint,
  onChoose,
}: SavedEncountersProps) {
  const isWide = useMediaQuery('(width >= 64rem)')
  // Kept outside the fold, so the text survives when the fold is built anew under another key.
  const [query, setQuery] = useState('')
  // A few are read sooner than sought.
  const isLong = encounters.length > 10
  // With ten or fewer the field is gone, so what was typed before is ignored; otherwise it would
  // go on hiding rows with no way to clear it. The eleventh brings the field back, with its text.
  const match = matcher(isLong ? query : '')
  // A row is sought by its name, its stored status and its day as written in the list.
  const shown = sortEncountersForReview(encounters).filter(({ name, status, updated_at }) =>
    match(name, status, dayOf(updated_at)),
  )
  // On a narrow screen the key follows the chosen id, so each choice builds the fold anew with its
  // new open state. On a wide one the key stays the same, and choosing a row disturbs nothing.
  return (
    <Disclosure
      // Chosen, an encounter takes the place of the list where both have no room.
      key={isWide ? 'wide' : shownId}
      open={isWide || !shownId}
      variant="inline"
      className="encounters-saved encounter-fold"
      summary={<h2 className="caps">Saved encounters</h2>}
    >
      <p className="small hint">Private drafts, active battles and award receipts.</p>
      {encounters.length === 0 && (
        <p className="small">
          No encounters yet.{' '}
          {another && <LinkButton onClick={() => void onGoTo(another.code)}>Show those in {another.name}</LinkButton>}
        </p>
      )}
      {isLong && (
        <div className="py-2">
          <SearchField label="Search saved encounters" placeholder="Name or date" value={query} onChange={setQuery} />
        </div>
      )}
      {encounters.length > 0 && shown.length === 0 && (
        <p role="status" className="small hint">
          No encounters match.
        </p>
      )}
      <ul>
        {shown.map(({ id, name, status, updated_at }) => (
          <li key={id}>
            <button
              type="button"
              className={clsx('encounters-row', id === shownId && 'is-chosen')}
              aria-pressed={id === shownId}
              onClick={() => void onChoose(id)}
            >
              <span className="name">{name}</span> {status === 'review' && <Badge tone="strong">Loot review</Badge>}
              <span className="meta">
                {status === 'review' ? 'Ready for loot review' : status} · {dayOf(updated_at)}
              </span>
            </button>
          </li>
        ))}
      </ul>
      {onDevice.length > 0 && (
        <section className="encounters-left" aria-labelledby="encounters-left">
          <h3 id="encounters-left" className="caps">
            Still on this device
          </h3>
          <p className="small hint">Brought in, an encounter can be played and hand out its loot here.</p>
          <ul>
            {onDevice.map(({ id, name }) => (
              <li key={id}>
                <span className="name">{name}</span>
                <Button variant="secondary" aria-label={`Bring in ${name}`} onClick={() => void onBringIn(id)}>
                  Bring in
                </Button>
              </li>
            ))}
          </ul>
        </section>
      )}
      <p className="small hint mt-3">
        {hint} <TextLink href="/account">My account</TextLink>
      </p>
    </Disclosure>
  )
}

/**
 * Search and rows share this text, so a date can be typed just as it is read.
 */
const dayOf = (at: number) => formatDay(at)
