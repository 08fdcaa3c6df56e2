/*
 * Lets a player, or the DM on a character's behalf, mark a wish for a lot and change it later. A
 * click goes from the buttons to mark, which shows the choice at once, sends it to the ledger
 * together with the claim it replaces, and passes a fault on to the parent. The saved claim comes
 * in through the props, so no copy of it is kept here.
 */
import { type KeyboardEvent, useState } from 'react'
import { subCommandId } from '#ledger/sub-command-id.ts'
import { useCommandId } from '#ledger/use-command-id.ts'
import { useLedgerActions } from '#ledger/ledger-actions.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import type { Holding } from '#model/records/items/holding.ts'
import { lootChoices, type PoolClaim } from '#model/records/treasure/loot-claims.ts'
import { lootClaimLabels } from '#model/rules/treasure/pool-lots.ts'
import { formatMoment } from '#platform/format-moment.ts'
import { Select } from '#ui/controls/select.tsx'

type Choice = PoolClaim['choice']

const hints = { need: "I'll use it", greed: "I'd take it", pass: 'Not for me' } as const

interface ClaimControlsProps {
  lot: Holding
  options: readonly Purse[]
  chosen: Purse
  onChoose: (purseId: string) => void
  claim: PoolClaim | undefined
  isDm: boolean
  /** Told what went wrong, and an empty text when a claim is marked. */
  onFault: (text: string) => void
}

/** Marks what a character thinks of a lot. */
export function ClaimControls({ lot, options, chosen, onChoose, claim, isDm, onFault }: ClaimControlsProps) {
  const [saving, setSaving] = useState<Choice>()
  const { lootClaim } = useLedgerActions()
  const before = claim?.choice ?? null
  // The id is asked for by lot, character and earlier choice, so a change in one of them makes it
  // a different command.
  const { commandId, renew } = useCommandId(JSON.stringify([lot.id, chosen.id, before]))
  const mark = async (choice: Choice) => {
    // Choosing what is already marked sends nothing, and a second choice is ignored while one is
    // being saved.
    if (choice === before || saving) return
    setSaving(choice)
    onFault('')
    // The earlier choice goes along, null for a first claim, so the ledger is told what this one
    // is meant to replace.
    const wish = { holdingId: lot.id, purseId: chosen.id, choice, before }
    // Each choice gets its own id under the shared one, so Greed, tried after a fault with Need,
    // isn't taken for the same command.
    const fault = await lootClaim(wish, { commandId: subCommandId(commandId, choice) })
    setSaving(undefined)
    // The id is renewed only once a claim went through; after a fault it is left alone for another
    // try.
    if (fault === null) renew()
    else onFault(fault)
  }
  const who = <Select aria-label="Claim for" options={options} value={chosen.id} onChange={onChoose} />
  const hasChoice = options.length > 1
  // The line before it tells a player with one character whose claim it is, and whether there is one.
  const isSaid = !isDm && !hasChoice
  return (
    <div className="pool-mark">
      {!isDm && (
        <p>
          {claim ? (
            <>
              Your claim: <strong>{lootClaimLabels[claim.choice]}</strong>
            </>
          ) : (
            <strong className="text-leading">
              <span aria-hidden>●</span> You haven't chosen yet
            </strong>
          )}
        </p>
      )}
      <p className="flex flex-wrap items-center gap-x-2">
        {isDm && (
          <span className="pool-mark-once">
            {hasChoice ? 'Recording a claim for the table:' : `Recording a claim for ${chosen.name}`}
          </span>
        )}
        {!isDm && (
          <span className={isSaid ? 'read-aloud' : 'hint'}>{hasChoice ? 'Claim for' : `${chosen.name}'s claim`}</span>
        )}
        {hasChoice && who}
        <span className={isSaid && !claim ? 'read-aloud' : 'hint'}>
          {!hasChoice && '· '}
          {claim ? `Changed ${formatMoment(claim.at)}` : 'Not marked yet'}
        </span>
      </p>
      <ClaimChoice
        label={`${chosen.name}'s claim on ${lot.name}`}
        value={saving ?? claim?.choice}
        isSaving={saving !== undefined}
        onChange={(choice) => void mark(choice)}
      />
      {saving && (
        <p role="status" className="hint">
          Saving your claim… (the choice stays selected; nothing else changes)
        </p>
      )}
      {isDm && (
        <p className="hint pool-mark-once">
          Recorded as “marked by the DM for {chosen.name}”, for a table that shares one device.
        </p>
      )}
    </div>
  )
}

interface ClaimChoiceProps {
  label: string
  value: Choice | undefined
  isSaving: boolean
  onChange: (choice: Choice) => void
}

/** Three buttons as one question. Arrow keys walk along without marking anything: a claim is seen by everybody. */
function ClaimChoice({ label, value, isSaving, onChange }: ClaimChoiceProps) {
  const walk = (event: KeyboardEvent<HTMLElement>, index: number) => {
    // Keys other than the four arrows find no step, so Tab, Enter and Space keep what the browser
    // does with them.
    const step = { ArrowRight: 1, ArrowDown: 1, ArrowLeft: -1, ArrowUp: -1 }[event.key]
    if (!step) return
    event.preventDefault()
    // The buttons are siblings in the order of lootChoices, so an index finds its neighbour.
    // Adding the length keeps it from going negative: left from the first of three is (0 - 1 + 3)
    // % 3 = 2, the last one.
    const next = event.currentTarget.parentElement?.children[(index + step + lootChoices.length) % lootChoices.length]
    if (next instanceof HTMLElement) next.focus()
  }
  // One button is in the tab order: the marked one, or the first where nothing is marked. While
  // saving they are aria-disabled rather than disabled, so they can keep the focus, and the click
  // handler does the refusing.
  return (
    <div className="pool-choice" role="radiogroup" aria-label={label}>
      {lootChoices.map((choice, index) => (
        <button
          key={choice}
          type="button"
          role="radio"
          aria-checked={choice === value}
          aria-disabled={isSaving}
          tabIndex={choice === (value ?? lootChoices[0]) ? 0 : -1}
          onClick={() => !isSaving && onChange(choice)}
          onKeyDown={(event) => walk(event, index)}
        >
          {lootClaimLabels[choice]}
          <small>{hints[choice]}</small>
        </button>
      ))}
    </div>
  )
}
