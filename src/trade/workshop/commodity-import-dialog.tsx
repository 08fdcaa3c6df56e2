/*
 * Shows goods for review and adds them once the user confirms, for both the built-in catalogue and
 * a file or pasted text. All lasting state sits in the `goods` object from `useCommodityImport`;
 * only the preview's page is kept here. In file mode the text is entered first and then reviewed,
 * while built-in goods arrive with the review as their first step. The preview and the adding
 * button depend on `review`, so nothing can be added before a plan exists.
 */
import { useState } from 'react'
import { formatCopper } from '#model/base/money/money-text.ts'
import { countOf } from '#model/base/text.ts'
import { optionLabel, shopCategoryOptions } from '#model/records/option-lists.ts'
import type { Commodity } from '#model/records/trade/commodity.ts'
import type { CommodityImportPlan } from '#model/rules/trade/commodity-import.ts'
import { DraftNotice } from '#shell/drafts/draft-notice.tsx'
import { Button } from '#ui/controls/button.tsx'
import { Disclosure } from '#ui/controls/disclosure.tsx'
import { FileButton } from '#ui/controls/file-button.tsx'
import { LongTextField, TextField } from '#ui/controls/text-field.tsx'
import { DialogFoot, ThemedDialog } from '#ui/dialogs/themed-dialog.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { GoodsPager } from './goods-pager.tsx'
import type { useCommodityImport } from './use-commodity-import.ts'

/**
 * Derived from the hook, whose result the dialog and its source part both take whole.
 */
type CommodityImport = ReturnType<typeof useCommodityImport>

/** Goods are reviewed against those of the campaign, and only then added. */
export function CommodityImportDialog({ goods }: { goods: CommodityImport }) {
  // The mode is `file` or `builtin` and decides whether the source fields and their review button
  // appear. Adding needs at least one addition and a reason that isn't blank, so a plan made up of
  // goods already present can be read but not confirmed.
  const { isOpen, mode, selection, review, reason, error, isBusy } = goods
  return (
    <ThemedDialog
      open={isOpen}
      onOpenChange={goods.close}
      // Without picked goods, the button that opened it can't have the focus.
      {...(mode === 'builtin' && selection.length === 0 && { returnFocus: '.goods input[type=search]' })}
      title={mode === 'builtin' ? 'Review built-in commodities' : 'Import commodities'}
    >
      <div className="grid gap-4">
        {mode === 'file' && <ImportSource goods={goods} />}
        {review && (
          <>
            <ImportPreview plan={review.plan} />
            <p className="small hint">
              Only commodity definitions are added. Configure actual stock, prices and treasury in the exchange
              workshop. Material links must match an existing reviewed material and its exact unit.
            </p>
            <TextField
              label="Reason for commodity import"
              maxLength={2000}
              disabled={isBusy}
              value={reason}
              onChange={goods.setReason}
            />
          </>
        )}
        <DialogFoot>
          <DraftNotice of={goods.edit} />
          <ErrorLine>{error}</ErrorLine>
          {mode === 'file' && (
            <Button
              variant={review ? 'secondary' : 'primary'}
              disabled={isBusy || goods.source.text.trim() === ''}
              onClick={goods.reviewText}
            >
              Review commodity import
            </Button>
          )}
          {review && (
            <Button
              disabled={isBusy || review.plan.additions.length === 0 || reason.trim() === ''}
              onClick={() => goods.add(review)}
            >
              {isBusy ? 'Saving…' : 'Add reviewed commodities'}
            </Button>
          )}
        </DialogFoot>
      </div>
    </ThemedDialog>
  )
}

/**
 * Loading a file and typing both end up in `source.text`, the one text that gets reviewed, so a
 * loaded file can still be edited before the review. While a command is busy, the file button and
 * the text are both disabled.
 */
function ImportSource({ goods: { source, isBusy, write, load } }: { goods: CommodityImport }) {
  return (
    <>
      <p className="small">
        Upload or paste JSON, CSV or TSV. Review up to 500 commodity definitions before adding them. Existing goods are
        preserved; conflicting keys must be renamed or edited separately.
      </p>
      <div className="flex flex-wrap items-center gap-x-4 gap-y-2">
        <FileButton
          label="Commodity import file"
          accept=".json,.csv,.tsv,application/json,text/csv,text/tab-separated-values"
          disabled={isBusy}
          onChoose={(file) => void load(file)}
        >
          Load a file
        </FileButton>
        {source.fileName && <p className="small hint">{source.fileName}</p>}
      </div>
      <LongTextField
        label="Commodity data"
        hint="Required fields: id, name, unit, category, baseCopper (whole copper), weight (lb), active (JSON true/false). CSV/TSV defaults active to true. Optional description and reviewed materialKey. JSON accepts an array or a version 1 commodity pack."
        rows={8}
        disabled={isBusy}
        value={source.text}
        onChange={write}
      />
    </>
  )
}

const pageSize = 20

/**
 * The plan has already split the goods into new ones and those the campaign has; here they are
 * only marked and shown.
 */
function ImportPreview({ plan: { additions, skipped } }: { plan: CommodityImportPlan }) {
  const [page, setPage] = useState(0)
  // New goods come first, so what will be added is read before what is passed over. With 25
  // additions and 5 skipped, the second page of 20 holds the last 5 additions and then the 5
  // skipped ones.
  const rows = [
    ...additions.map((commodity) => ({ commodity, mark: 'Add' })),
    ...skipped.map((commodity) => ({ commodity, mark: 'Already present' })),
  ]
  // `showAtOnce` is passed as a ref by its own name. React calls a ref again when its identity
  // changes, so an inline function here would scroll back to the top on each render, for example
  // on turning a page.
  return (
    <section ref={showAtOnce} aria-label="Commodity import preview" className="sheet" data-tone="paper">
      <p role="status" className="font-semibold">
        {countOf(additions.length, 'new commodity', 'new commodities')} · {skipped.length} already present
      </p>
      <ul className="mt-2">
        {rows.slice(page * pageSize, (page + 1) * pageSize).map(({ commodity, mark }) => (
          <li key={commodity.id} className="border-t border-(--line) py-1.5">
            <strong>{commodity.name}</strong> · {mark}
            <Definition commodity={commodity} />
          </li>
        ))}
      </ul>
      <GoodsPager name="import" page={page} pages={Math.ceil(rows.length / pageSize)} onChange={setPage} />
    </section>
  )
}

/**
 * Lists the id and the active state as well, which the catalogue's rows leave out: an imported
 * file sets both, and the id decides whether a good is new.
 */
function Definition({ commodity }: { commodity: Commodity }) {
  const { id, unit, weight, baseCopper, category, active, description, materialKey } = commodity
  // The price is formatted from copper, and the weight is given per unit in pounds. The
  // description and the material link are folded away below to keep the rows short.
  const facts = [
    id,
    unit,
    `${weight} lb`,
    formatCopper(baseCopper),
    optionLabel(shopCategoryOptions, category),
    active ? 'Active' : 'Inactive',
  ]
  // An empty description falls back to the sentence because of `||`; the material key uses `??`,
  // so only a missing key reads as not linked.
  return (
    <>
      <p className="small hint">{facts.join(' · ')}</p>
      <Disclosure variant="inline" summary="Definition details" className="small">
        <p>{description || 'No description.'}</p>
        <p>Property material: {materialKey ?? 'Not linked'}</p>
      </Disclosure>
    </>
  )
}

/** On a phone it would begin below what is in sight. */
function showAtOnce(preview: HTMLElement | null): void {
  // React passes `null` when the preview goes away, and then there is nothing to scroll to.
  preview?.scrollIntoView({ block: 'start' })
}
