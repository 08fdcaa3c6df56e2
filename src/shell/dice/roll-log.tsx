import { RefreshCw } from 'lucide-react'
import { useRoomLink } from '#ledger/use-ledger.ts'
import { signedNumber } from '#model/records/characters/abilities.ts'
import type { CharacterRoll } from '#model/records/characters/character-roll.ts'
import { Button } from '#ui/controls/button.tsx'
import { IconButton } from '#ui/controls/icon-button.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { useRollLog } from './use-roll-log.ts'
import './rolls.css'

interface RollLogProps {
  /** The character's sheet. */
  id: string
  /** Any other number reads the log again. */
  refresh?: number
}

/** What a character has rolled, the latest first. */
export function RollLog({ id, refresh = 0 }: RollLogProps) {
  const { joined } = useRoomLink()
  const { rolls, more, isLoading, fault, loadNewest, loadOlder } = useRollLog(id, refresh)
  return (
    <section className="roll-log" aria-label="Character roll log">
      <div className="section-head">
        <h3 className="subheading">Character roll log</h3>
        <IconButton label="Refresh roll log" disabled={isLoading} onClick={loadNewest}>
          <RefreshCw className="ico" aria-hidden />
        </IconButton>
      </div>
      <p className="small hint">
        {joined
          ? 'Saved with this character in the shared campaign. Results are retained; load older rolls to review earlier sessions.'
          : 'Saved with this character on this device. When the session ends, a new log begins.'}
      </p>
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
        <Button variant="secondary" disabled={isLoading} onClick={() => void loadOlder()}>
          Load older rolls
        </Button>
      )}
    </section>
  )
}

const sources = { manual: 'MANUAL RESULT', device: 'DEVICE ROLL', server: 'SERVER ROLL' }
const rollTime: Intl.DateTimeFormatOptions = { dateStyle: 'medium', timeStyle: 'short' }

function LoggedRoll({ character, label, source, dice, modifier, formula, mode, actor, at, total }: CharacterRoll) {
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
        <p className="small hint">{[sources[source], made, formula, mode].filter(Boolean).join(' · ')}</p>
      </div>
      <p className="small hint roll-log-when">
        {actor} · {new Date(at).toLocaleString(undefined, rollTime)}
      </p>
    </li>
  )
}
