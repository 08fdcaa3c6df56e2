/*
 * Lets the DM turn a pack's locations and shops into the campaign's own, in two steps. Reviewing
 * compares the pack's rows with the current market and shops and keeps the resulting plan as a
 * preview; applying sends that plan, portion by portion, as commands. Nothing in the campaign
 * changes before the second step.
 */
import { useState } from 'react'
import { randomId } from '#contract/cryptography.ts'
import { runCommand } from '#ledger/run.ts'
import { useTable } from '#ledger/use-ledger.ts'
import { countOf } from '#model/base/text.ts'
import type { ResourcePack } from '#model/records/library/resource-pack.ts'
import { readMarket } from '#model/records/places/market-state.ts'
import type { CommandOutcome } from '#rooms/command-outcome.ts'
import type { CommandForm } from '#shell/use-command-form.ts'
import { assertSeatContext, captureSeatContext, type SeatContext } from '#storage/device/room/seat-context.ts'
import { Button } from '#ui/controls/button.tsx'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { packPlaceRows } from './pack-place-rows.ts'
import { type PackPlacesPlan, planPackPlaces } from './plan-pack-places.ts'

const hasPlaces = ({ entries }: ResourcePack) => entries.some(({ kind }) => kind === 'location' || kind === 'shop')

/** Makes the campaign's own places and shops out of those that a pack tells of. */
export function PackPlaces({ pack, form }: { pack: ResourcePack; form: CommandForm }) {
  const table = useTable()
  // The plan is kept with the seat it was made under, so that it is not applied after the seat has
  // changed. The hook stands before the early return because hooks must run in the same order on
  // every render.
  const [preview, setPreview] = useState<{ plan: PackPlacesPlan; context: SeatContext }>()
  if (!table || !hasPlaces(pack)) return null

  const review = () =>
    form.run(async () => {
      // The old preview goes first: if planning is refused, for instance over an invalid parent,
      // no outdated plan is left to apply.
      setPreview(undefined)
      const places = { market: readMarket(table.journal.market), shops: table.shops }
      setPreview({ plan: planPackPlaces(places, packPlaceRows(pack), randomId), context: captureSeatContext() })
      return { status: 'committed' }
    })
  const apply = ({ plan, context }: NonNullable<typeof preview>) =>
    form.run(
      async () => {
        // Stands as the result when the plan has no portions, as when every place exists already.
        let outcome: CommandOutcome = { status: 'committed' }
        // Sent strictly one after another, each awaited before the next.
        for (const portion of plan.portions) {
          // Checked before each portion, since the seat can change while the one before is
          // awaited. An error here ends the loop, but portions already sent are not taken back; a
          // new review plans against what they left.
          assertSeatContext(context)
          outcome = await runCommand({ kind: 'market-name-import', ...portion })
        }
        return outcome
      },
      () => setPreview(undefined),
      'Campaign locations and shops imported.',
    )
  return (
    <>
      <Button variant="outline" disabled={form.isBusy} onClick={() => void review()}>
        Review campaign locations and shops
      </Button>
      {preview && (
        <section aria-label="Resource location preview" className="sheet packs-review" data-tone="paper">
          <p role="status" className="font-semibold">
            {countOf(preview.plan.locations, 'new location')} · {countOf(preview.plan.shops, 'new closed, empty shop')}.
            Existing names and parents are reused.
          </p>
          {preview.plan.locations > 0 && !table.journal.market?.currentLocationId && (
            <p className="small hint">Players can look up all locations until “Party location” is set in the Market.</p>
          )}
          <FoldSection title="Review location hierarchy">
            <ul className="small">
              {preview.plan.review.map(({ status, kind, name, path }) => (
                <li key={`${kind} ${path} ${name}`}>
                  {status}: <strong>{name}</strong> · {kind} · {path}
                </li>
              ))}
            </ul>
          </FoldSection>
          <div className="actions">
            <Button variant="ghost" disabled={form.isBusy} onClick={() => setPreview(undefined)}>
              Cancel
            </Button>
            <Button disabled={form.isBusy} onClick={() => void apply(preview)}>
              Apply campaign locations and shops
            </Button>
          </div>
        </section>
      )}
    </>
  )
}
