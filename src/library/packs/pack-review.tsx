/*
 * Walks a parsed pack through two steps that share one command form. Reviewing compares the pack
 * with the stored library and keeps the resulting plan together with the seat it was made in;
 * applying sends that plan as an import command and hands the pack to the parent through `onEnd`.
 * Cancelling calls `onEnd` without a pack, which is how the parent tells the two endings apart.
 */
import { useState } from 'react'
import { useLedgerValue } from '#ledger/use-ledger.ts'
import { countOf } from '#model/base/text.ts'
import type { ResourcePack } from '#model/records/library/resource-pack.ts'
import { previewResourcePack, type ResourcePackPreview } from '#model/rules/resource-packs/preview-resource-pack.ts'
import type { CommandForm } from '#shell/use-command-form.ts'
import { assertSeatContext, captureSeatContext, type SeatContext } from '#storage/device/room/seat-context.ts'
import { Button } from '#ui/controls/button.tsx'
import { Disclosure } from '#ui/controls/disclosure.tsx'
import { PackEntries } from './pack-entries.tsx'

/**
 * The order here is the order of the counts on screen. A kind without entries still gets its count
 * of 0, so the line has the same parts for each pack.
 */
const kinds = ['creature', 'item', 'npc', 'location', 'shop', 'reference'] as const

interface PackReviewProps {
  pack: ResourcePack
  form: CommandForm
  /** Hears of the pack when it was imported. */
  onEnd: (imported?: ResourcePack) => void
}

/** A pack that was read from a file and isn't the campaign's yet. */
export function PackReview({ pack, form, onEnd }: PackReviewProps) {
  const library = useLedgerValue((table) => table.journal.resourceLibrary)
  const [preview, setPreview] = useState<{ plan: ResourcePackPreview; context: SeatContext }>()
  const counts = kinds.map((kind) =>
    countOf(pack.entries.filter((entry) => entry.kind === kind).length, `${kind} reference`),
  )

  const review = () =>
    form.run(async () => {
      // Takes the old plan away first: if previewing throws, no Apply button is left for a plan
      // that may be out of date.
      setPreview(undefined)
      setPreview({ plan: previewResourcePack(library, pack), context: captureSeatContext() })
      // Nothing was written to the campaign; the form just needs a result for a step that went
      // through.
      return { status: 'committed' }
    })
  const apply = ({ plan, context }: NonNullable<typeof preview>) =>
    form.send(
      () => {
        // Runs when the form builds the command, not when the button is drawn, so the seat of the
        // review is compared with the one at sending. If it throws, there is no command to send.
        assertSeatContext(context)
        // `before` comes from the plan, so the command speaks of the library as it was reviewed,
        // even if `library` has changed since.
        return { kind: 'resource-pack-import', before: plan.before, pack: plan.pack }
      },
      () => onEnd(pack),
      plan.status === 'Reuse'
        ? 'This pack is already imported; no duplicate references were added.'
        : 'Resource pack imported. Its references are ready to use.',
    )
  return (
    <>
      <section aria-label="Resource pack review" className="sheet packs-review" data-tone="paper">
        <h3 className="subheading">
          {pack.title} · {pack.revision}
        </h3>
        {pack.description && <p className="say">{pack.description}</p>}
        <p className="small">{counts.join(' · ')}</p>
        <p className="small hint">{pack.attribution}</p>
        {preview && (
          <section aria-label="Resource import preview">
            <p role="status" className="font-semibold">
              {preview.plan.status}: {countOf(pack.entries.length, 'reference')} ·{' '}
              {countOf(preview.plan.warnings.length, 'warning')}
            </p>
            {preview.plan.warnings.length > 0 && (
              <Disclosure variant="inline" summary="Review warnings">
                <ul className="small">
                  {preview.plan.warnings.map(({ name, message }, index) => (
                    <li key={index}>
                      {name}: {message}
                    </li>
                  ))}
                </ul>
              </Disclosure>
            )}
          </section>
        )}
        <div className="actions">
          <Button variant="ghost" disabled={form.isBusy} onClick={() => onEnd()}>
            Cancel import
          </Button>
          <Button variant={preview ? 'outline' : 'primary'} disabled={form.isBusy} onClick={() => void review()}>
            Review resource pack
          </Button>
          {preview && (
            <Button disabled={form.isBusy} onClick={() => void apply(preview)}>
              Apply resource pack
            </Button>
          )}
        </div>
      </section>
      <PackEntries pack={pack} />
    </>
  )
}
