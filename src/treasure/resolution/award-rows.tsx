/*
 * Lets the DM hand out one lot by hand, purse by purse. The counts live in the resolution passed
 * in, keyed by purse id, and every control writes back through its change function, after which
 * the rows, limits and totals here are worked out anew. Purses that marked Need or Greed get their
 * own rows; one further purse can be added through the second select.
 */
import { countOf } from '#model/base/text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import { lotNames } from '#model/rules/items/lot-names.ts'
import { toldHolding } from '#model/rules/items/told-holding.ts'
import { isNpcCharacter } from '#model/rules/party/character-placement.ts'
import { eligibleSplitRecipients } from '#model/rules/splits/plan-coin-split.ts'
import { lotClaims } from '#model/rules/treasure/pool-lots.ts'
import { Select } from '#ui/controls/select.tsx'
import { Stepper } from '#ui/controls/stepper.tsx'
import { useAddressed } from '#ui/use-addressed.ts'
import { ClaimPill } from '../pool/claim-pill.tsx'
import { purseNameOr } from '../pool/pool-texts.ts'
import type { Resolution } from './use-resolution.ts'

/** Who gets how many of one lot, by the DM's choice. */
export function AwardRows({ table, resolution }: { table: CampaignTable; resolution: Resolution }) {
  const { choices, change, lots, manualLot } = resolution
  const anchorId = manualLot && `loot-${manualLot.id}`
  // Called before the early return because React needs the same hooks in the same order on each
  // render. The anchor has the form that the pool's “Resolve this item” link points to.
  useAddressed(anchorId)
  if (!manualLot) return null
  const { id, quantity } = manualLot
  const { counts } = choices
  const give = (next: Resolution['choices']['counts']) => change({ lotId: id, counts: next })
  const claims = lotClaims(table, id)
  const claimantsOf = (choice: 'need' | 'greed' | 'pass') =>
    claims.filter((claim) => claim.choice === choice).map(({ purseId }) => purseId)
  // Pass is left out on purpose: a purse that passed gets no row of its own but can still be
  // picked as someone else.
  const claimed = new Set([...claimantsOf('need'), ...claimantsOf('greed')])
  // What counts is whether a key is present, not its number, so stepping this purse down to 0
  // keeps its row and its place in the select.
  const someoneElse = Object.keys(counts).find((purseId) => !claimed.has(purseId))
  const assigned = Object.values(counts).reduce((sum, count) => sum + count, 0)
  const passed = claimantsOf('pass')
  const told = lots.map(toldHolding)
  const nameOf = lotNames(told)

  // The limit of each stepper is the purse's own count plus what is still unassigned. With 5
  // units, 2 for one purse and 1 for another, 3 are assigned, so the first can go up to 2 + 5 - 3
  // = 4 and the second to 3.
  const rowsOf = (purseIds: readonly string[]) =>
    purseIds.map((purseId) => {
      const name = purseNameOr(table, purseId)
      const count = counts[purseId] ?? 0
      return (
        <p key={purseId} className="resolve-award">
          {name}
          <Stepper
            value={count}
            max={count + quantity - assigned}
            label={`How many for ${name}`}
            less={`One fewer for ${name}`}
            more={`One more for ${name}`}
            onChange={(next) => give({ ...counts, [purseId]: next })}
          />
        </p>
      )
    })
  // The companion test comes first, as NPCs don't claim and would otherwise be listed as not
  // marked.
  const noteOf = (purse: Purse) => {
    if (isNpcCharacter(table, purse)) return ' (companion NPC, DM-only)'
    return passed.includes(purse.id) ? ' (passed)' : ' (not marked)'
  }
  // Choosing another item empties the counts, since they were meant for the lot shown before.
  return (
    <fieldset id={anchorId} className="resolve-awards scroll-mt-24">
      <legend className="caps">Item</legend>
      <Select
        aria-label="Item to resolve"
        options={told.map((lot) => ({ value: lot.id, label: `${nameOf(lot)} × ${lot.quantity}` }))}
        value={id}
        onChange={(lotId) => change({ lotId, counts: {} })}
      />
      {(['need', 'greed'] as const).map(
        (tier) =>
          claimantsOf(tier).length > 0 && (
            <div key={tier}>
              <ClaimPill choice={tier} />
              {rowsOf(claimantsOf(tier))}
            </div>
          ),
      )}
      {passed.length > 0 && (
        <p>
          <ClaimPill choice="pass" /> {passed.map((purseId) => purseNameOr(table, purseId)).join(', ')}
        </p>
      )}
      <label className="resolve-award">
        Someone else (DM's choice)
        <Select
          none="Nobody"
          options={eligibleSplitRecipients(table, 'dm')
            .filter((purse) => !claimed.has(purse.id))
            .map((purse) => ({ value: purse.id, label: `${purse.name}${noteOf(purse)}` }))}
          value={someoneElse}
          onChange={(value) => {
            // Keeps only the counts of Need and Greed purses, which drops an earlier pick. That
            // way at most one purse outside the claims has a count, and choosing nobody leaves
            // just the claimants.
            const others = Object.fromEntries(Object.entries(counts).filter(([purseId]) => claimed.has(purseId)))
            give(value ? { ...others, [value]: 1 } : others)
          }}
        />
      </label>
      {someoneElse && rowsOf([someoneElse])}
      <p className="small hint">
        {assigned} of {quantity} assigned · {countOf(quantity - assigned, 'stays', 'stay')} in the pool.
      </p>
    </fieldset>
  )
}
