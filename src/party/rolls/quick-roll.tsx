import { ChevronsDown, ChevronsUp, ChevronsUpDown } from 'lucide-react'
import { useState } from 'react'
import { clsx } from 'clsx'
import type { OpenSheet } from '#ledger/sheets/sheet-requests.ts'
import { signedNumber } from '#model/records/characters/abilities.ts'
import type { CharacterRoll, RollRequest } from '#model/records/characters/character-roll.ts'
import type { CharacterSheet } from '#model/records/characters/character-sheet.ts'
import { parseDiceFormula, type RollMode } from '#model/rules/dice/roll-formula.ts'
import { sheetRollFormula } from '#model/rules/dice/sheet-roll-formula.ts'
import { usePreferences } from '#platform/preferences/preferences-provider.tsx'
import { RollSlip } from '#shell/dice/roll-slip.tsx'
import { Button } from '#ui/controls/button.tsx'
import { Select } from '#ui/controls/select.tsx'
import { NumberText } from '#ui/controls/number-input.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { manualTotals, readManualTotal, useSheetRoll } from './sheet-rolls.tsx'
import './rolls.css'

interface QuickRollProps {
  open: OpenSheet
  /** All of what is rolled, such as "Roll Hand axe attack"; only the piece that its row doesn't say already shows. */
  label: string
  kind: RollRequest['kind']
  /** Which ability, skill or row of a list the kind means. */
  rollKey?: string
  /** A line of a list: the modifier stands in a column before the name, and the result at the right. */
  isLine?: boolean
  isDisabled: boolean
  onRoll: (text: string) => void
}

/** Rolls something of the sheet with one press, or takes the total of the player's own dice. */
export function QuickRoll({ open, label, kind, rollKey, isLine = false, isDisabled, onRoll }: QuickRollProps) {
  const isManual = usePreferences().prefs.rollMode === 'manual'
  const [mode, setMode] = useState<RollMode>('normal')
  const [typed, setTyped] = useState('')
  const total = isManual ? readManualTotal(typed) : undefined
  const hasModes = !isManual && isSingleD20(open.sheet, kind, rollKey)
  // Attacks and spells may change places, so the label is part of it.
  const place = `${kind} ${rollKey} ${label}`
  const { result, last, isRolling, fault, roll } = useSheetRoll(open, {
    place,
    ask: { kind, key: rollKey, mode: hasModes ? mode : 'normal', manual: isManual, total },
    onDone: (done) => {
      setTyped('')
      onRoll(`${label.replace(/ [-+−]\d+$/, '')} ${done.total}`)
    },
  })
  const isLast = last === place
  const isNext = kind === 'damage' && last === `attack ${rollKey} ${label.replace(/damage$/, 'attack')}`
  const isClosed = isManual && !open.manualAllowed
  const canRoll = !isDisabled && !isClosed && (!isManual || total !== undefined)
  const look = [isManual && 'manual', isLine && 'line'].filter(Boolean).join('-')

  return (
    <div className={clsx('quick-roll', look && `quick-roll--${look}`)}>
      {isManual && (
        <label className="contents">
          <span className="quick-roll-label">
            <RollName label={label} kind={kind} />
            <span className={isLine ? 'read-aloud' : undefined}> · final total</span>
          </span>
          <NumberText
            {...manualTotals}
            aria-label={`${label} manual total`}
            placeholder={isLine ? 'Total' : undefined}
            disabled={isDisabled || isClosed}
            value={typed}
            onChange={setTyped}
            onKeyDown={(event) => event.key === 'Enter' && canRoll && void roll()}
          />
        </label>
      )}
      <Button
        variant={isNext ? 'primary' : 'secondary'}
        disabled={!canRoll}
        // Still in focus while the answer is on its way, for whoever rolls again with the keyboard.
        aria-disabled={isRolling}
        onClick={() => void roll()}
      >
        {isManual ? (
          <span>
            Record<span className="read-aloud"> {label.replace(/^Roll /, '')}</span>
          </span>
        ) : (
          <>
            {!isLine && <D20 />}
            <span className="quick-roll-label">
              <RollName label={label} kind={kind} />
            </span>
          </>
        )}
      </Button>
      {isManual && open.isEditable && open.manualAllowed === false && (
        <p className="small hint">The DM has disabled manual rolls in this campaign.</p>
      )}
      {hasModes && (
        <span className="quick-roll-mode" data-mode={mode}>
          <Select
            aria-label={`${label} mode`}
            disabled={isDisabled || isRolling}
            options={['normal', 'advantage', 'disadvantage']}
            value={mode}
            onChange={setMode}
          />
          {modeIcons[mode]}
        </span>
      )}
      {/* The dice read it out. */}
      <output aria-live="off">
        {result &&
          (isLine ? (
            <LineResult roll={result} isLast={isLast} />
          ) : (
            <RollSlip total={result.total} isLast={isLast}>
              {madeOf(result)}
            </RollSlip>
          ))}
      </output>
      <ErrorLine>{fault}</ErrorLine>
    </div>
  )
}

const modeIcons = {
  normal: <ChevronsUpDown className="ico" aria-hidden />,
  advantage: <ChevronsUp className="ico" aria-hidden />,
  disadvantage: <ChevronsDown className="ico" aria-hidden />,
}

/** In a line, the total has a column and only it lies on paper; what made it stands under the name. */
function LineResult({ roll, isLast }: { roll: CharacterRoll; isLast: boolean }) {
  return (
    <>
      <strong className="quick-roll-total" data-tone={isLast ? 'paper' : undefined}>
        {roll.total}
      </strong>
      <span className="read-aloud"> · </span>
      <span className="quick-roll-made">{madeOf(roll)}</span>
    </>
  )
}

function madeOf({ source, dice, modifier, mode }: CharacterRoll): string {
  return source === 'manual' ? 'Manual result' : `${dice.join(', ')} ${signedNumber(modifier)} · ${mode}`
}

/** Only a single d20 has advantage. */
function isSingleD20(sheet: CharacterSheet, kind: string, key = ''): boolean {
  try {
    const { count, sides } = parseDiceFormula(sheetRollFormula(sheet, kind, key).formula)
    return count === 1 && sides === 20
  } catch {
    return false
  }
}

/**
 * The label, of which one unbroken piece shows: somebody who calls the button by what they see finds it. The modifier is
 * an element of its own, since lists have a column for it.
 */
function RollName({ label, kind }: Pick<QuickRollProps, 'label' | 'kind'>) {
  const [, name = label, modifier] = /^(.+) ([-+−]\d+)$/.exec(label) ?? []
  const shown = shownPieces[kind] ?? name.replace(/^Roll /, '')
  const start = kind === 'spell' ? 0 : name.lastIndexOf(shown)
  return (
    <>
      <span className="read-aloud">{name.slice(0, start)}</span>
      <span className="quick-roll-name">{name.slice(start, start + shown.length)}</span>
      <span className="read-aloud">{name.slice(start + shown.length)}</span>
      {modifier && (
        <>
          {' '}
          <strong className="figure">{modifier.replace('-', '−')}</strong>
        </>
      )}
    </>
  )
}

const shownPieces: Partial<Record<RollRequest['kind'], string>> = { attack: 'attack', damage: 'damage', spell: 'Roll' }

/** A die with twenty sides. */
function D20() {
  return (
    <svg className="ico" viewBox="0 0 24 24" aria-hidden>
      <path d="M12 2.5 20.5 7.25v9.5L12 21.5l-8.5-4.75v-9.5z" />
      <path
        d="M12 8 7.5 15.5h9zM12 2.5V8M3.5 7.25 12 8l8.5-.75M3.5 16.75l4-1.25M20.5 16.75l-4-1.25M12 21.5l-4.5-6M12 21.5l4.5-6"
        strokeWidth="1.4"
      />
    </svg>
  )
}
