/*
 * Draws the log of one character or of a whole campaign, with buttons to read it anew or further
 * back. `useRollLog` holds the pages and follows new rolls; the component picks heading and hint
 * by whose log it is, and hands each roll to `LoggedRoll` for its row. While a page is being read,
 * both buttons are disabled.
 */
import { RefreshCw } from 'lucide-react'
import type { ReactNode } from 'react'
import { useRoomLink } from '#ledger/use-ledger.ts'
import { signedNumber } from '#model/records/characters/abilities.ts'
import type { CharacterRoll } from '#model/records/characters/character-roll.ts'
import { formatMoment } from '#platform/format-moment.ts'
import { Button } from '#ui/controls/button.tsx'
import { IconButton } from '#ui/controls/icon-button.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { useKeptFocus } from '#ui/use-kept-focus.ts'
import { type LogOwner, useRollLog } from './use-roll-log.ts'
import './rolls.css'

/**
 * The owner has either an `id` or a `code`, never both. With a `code` the log counts as the
 * campaign's, and `keeper` changes neither title nor hint.
 */
type RollLogProps = LogOwner & {
  /** Where a character's rolls are kept, if not by the open campaign. */
  keeper?: 'account' | 'campaign' | undefined
  /** What is decided about the rolls. */
  children?: ReactNode
}

/** What a character, or everybody in a shared campaign, has rolled, the latest first. */
export function RollLog({ keeper, children, ...owner }: RollLogProps) {
  const { joined } = useRoomLink()
  // A failed reading brings a fault but no rolls, so rows read before stay, with the error below
  // them. "No rolls yet" therefore needs an empty log that is neither loading nor at fault.
  const { rolls, more, isLoading, fault, loadNewest, loadOlder } = useRollLog(owner)
  const keepFocus = useKeptFocus(isLoading)
  // Focus is noted before the reading starts, because the reading disables the very button that
  // was pressed.
  const load = (reading: () => unknown) => {
    keepFocus()
    reading()
  }
  const isCampaign = owner.code !== undefined
  const isPrivate = keeper === 'account'
  // A character's stands below the name on the sheet.
  const Heading = isCampaign ? 'h2' : 'h3'
  const title = isCampaign ? 'Campaign roll log' : isPrivate ? 'Private roll log' : 'Character roll log'
  return (
    <section className="roll-log" aria-label={title}>
      <div className="section-head">
        <Heading className="subheading">{title}</Heading>
        <IconButton label="Refresh roll log" disabled={isLoading} onClick={() => load(loadNewest)}>
          <RefreshCw className="ico" aria-hidden />
        </IconButton>
      </div>
      <p className="small hint">
        {isCampaign
          ? `Visible to current campaign members. ${retained}`
          : isPrivate
            ? `Visible only to your account. ${retained}`
            : joined || keeper
              ? `Saved with this character in the shared campaign. ${retained}`
              : 'Saved with this character on this device. When the session ends, its rolls go to its report, and a new log begins.'}
      </p>
      {children}
      {rolls.length > 0 && (
        <ol>
          {rolls.map((roll) => (
            <LoggedRoll key={roll.id} {...roll} />
          ))}
        </ol>
      )}
      <ErrorLine>{fault}</ErrorLine>
      {rolls.length === 0 && !isLoading && !fault && <p className="small hint py-3">No rolls yet.</p>}
      {more && (
        <Button variant="secondary" disabled={isLoading} onClick={() => load(loadOlder)}>
          Load older rolls
        </Button>
      )}
    </section>
  )
}

const retained = 'Results are retained; load older rolls to review earlier sessions.'
/**
 * Has a key for each `source` that a row names in words.
 */
const sources = { manual: 'MANUAL RESULT', device: 'DEVICE ROLL', server: 'SERVER ROLL' }

/**
 * Parts that are empty or false drop out of the small line, separators included. A manual result
 * with an empty formula and the mode "manual" reads "MANUAL RESULT · manual": its dice and
 * modifier aren't shown.
 */
export function LoggedRoll({
  character,
  label,
  source,
  dice,
  modifier,
  formula,
  mode,
  actor,
  at,
  total,
  typed,
  secret,
}: CharacterRoll) {
  // A total typed in by hand has its modifier in it already.
  const made = source !== 'manual' && `[${dice.join(', ')}] ${signedNumber(modifier)}`
  return (
    <li>
      <strong className="roll-log-total">{total}</strong>
      <div>
        <p className="font-semibold">
          <span className="hint">{character} · </span>
          {label}
        </p>
        <p className="small hint">
          {[sources[source], made, formula, mode, typed && 'from the dice tray', secret && 'only you see it']
            .filter(Boolean)
            .join(' · ')}
        </p>
      </div>
      <p className="small hint roll-log-when">
        {actor} · {formatMoment(at)}
      </p>
    </li>
  )
}
