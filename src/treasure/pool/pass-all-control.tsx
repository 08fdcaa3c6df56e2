/*
 * Marks Pass in one go on the lots that still lack a claim. The open pairs of lot and character
 * are worked out from the table, and the button, the question and the loop all go by that one
 * list. After a yes the claims are sent one after the other; the first fault stops the run, and
 * those already sent aren't taken back.
 */
import type { CSSProperties } from 'react'
import { toast } from '#platform/toasts.ts'
import { subCommandId } from '#ledger/sub-command-id.ts'
import { useCommandId } from '#ledger/use-command-id.ts'
import { useLedgerActions } from '#ledger/ledger-actions.ts'
import { countOf } from '#model/base/text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import type { Holding } from '#model/records/items/holding.ts'
import { lotClaims } from '#model/rules/treasure/pool-lots.ts'
import { askConfirm } from '#platform/dialogs.ts'
import { useAction } from '#shell/use-action.ts'
import { Button } from '#ui/controls/button.tsx'
import { Select } from '#ui/controls/select.tsx'

interface PassAllControlProps {
  table: CampaignTable
  lots: readonly Holding[]
  /** Whose claims may be marked here: a player's characters all at once, for the DM one after the other. */
  options: readonly Purse[]
  chosen: Purse | undefined
  onChoose: (purseId: string) => void
  isDm: boolean
}

/** How much of the pool is marked; the texts beside it say so. */
export function Marked({ part }: { part: number }) {
  return (
    <div className="progress" aria-hidden>
      <i style={{ '--at': `${part * 100}%` } as CSSProperties} />
    </div>
  )
}

/** Passes on all that isn't marked yet. */
export function PassAllControl({ table, lots, options, chosen, onChoose, isDm }: PassAllControlProps) {
  const { isBusy, whileBusy } = useAction()
  const { lootClaim } = useLedgerActions()
  // The DM marks for the chosen character, a player for all of their own at once.
  const covered = isDm && chosen ? [chosen] : options
  // One entry for each lot and covered character without a claim, so a Need or Greed marked
  // earlier stays out of it.
  const open = lots.flatMap((lot) => {
    const marks = lotClaims(table, lot.id)
    return covered
      .filter(({ id }) => !marks.some(({ purseId }) => purseId === id))
      .map(({ id: purseId }) => ({ lot, purseId }))
  })
  const { commandId, renew } = useCommandId(JSON.stringify(open.map(({ lot, purseId }) => [lot.id, purseId])))
  // Lots, not claims: 3 lots open for 2 characters make 6 entries but count as 3.
  const count = new Set(open.map(({ lot }) => lot)).size
  // The DM keeps the control even with nothing open, to switch to another character. For a player
  // this also keeps an empty pool away from the division below.
  if (!isDm && count === 0) return null

  const passAll = async () => {
    const names = covered.map(({ name }) => name).join(' and ')
    const recorded = isDm ? ' Recorded as marked by the DM.' : ''
    const isSure = await askConfirm({
      title: `Pass on ${countOf(count, 'unmarked lot')}?`,
      body: `Marks Pass for ${names} on every lot not marked yet. Need and Greed already chosen stay.${recorded} Claims can change until the item is resolved.`,
      confirmLabel: 'Claim all as Pass',
    })
    if (!isSure) return
    await whileBusy(markAll)
  }
  const markAll = async () => {
    for (const [index, { lot, purseId }] of open.entries()) {
      // Null says that the lot had no claim from this character when the list was made.
      const claim = { holdingId: lot.id, purseId, choice: 'pass', before: null } as const
      // The index tells the claims of one run apart under their shared id.
      const fault = await lootClaim(claim, { commandId: subCommandId(commandId, String(index)) })
      if (fault !== null) return void toast.error(`${lot.name}: ${fault}`)
    }
    renew()
    toast.success(`Marked Pass on ${countOf(open.length, 'claim')}.`)
  }

  // A lot counts as marked in the player's bar once all covered characters have a claim on it: 3
  // open out of 12 give 1 - 3 / 12, so 75%.
  return (
    <div className="pool-pass-all">
      {!isDm && <Marked part={1 - count / lots.length} />}
      {isDm && options.length > 1 && (
        <Select aria-label="Pass for" options={options} value={chosen?.id} onChange={onChoose} />
      )}
      <Button variant="secondary" disabled={isBusy || count === 0} onClick={() => void passAll()}>
        {isBusy ? 'Marking Pass…' : `Claim all as Pass · ${count}`}
      </Button>
    </div>
  )
}
