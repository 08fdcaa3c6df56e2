/*
 * Collects names as text, shows what adding them would do, and adds them only on a separate press.
 * The useNameImport hook holds the text, the target kind and parent, the review, the error and the
 * busy flag; the dialog draws these and passes each action back to the hook. The button that adds
 * entries is there only while a review exists, and it hands over the same review that the preview
 * is drawn from.
 */
import { findById } from '#model/base/index-of-id.ts'
import { countOf } from '#model/base/text.ts'
import { fitsInPlace } from '#model/records/places/market-location.ts'
import type { MarketState } from '#model/records/places/market-state.ts'
import type { NameImportRow } from '#model/records/places/name-import-row.ts'
import type { NameImportPlan } from '#model/rules/places/plan-name-import.ts'
import { DraftNotice } from '#shell/drafts/draft-notice.tsx'
import { locationOptions } from '#shell/location-options.tsx'
import { Button } from '#ui/controls/button.tsx'
import { Disclosure } from '#ui/controls/disclosure.tsx'
import { FileButton } from '#ui/controls/file-button.tsx'
import { SearchSelectField } from '#ui/controls/search-select.tsx'
import { SelectField } from '#ui/controls/select.tsx'
import { LongTextField } from '#ui/controls/text-field.tsx'
import { DialogFoot, ThemedDialog } from '#ui/dialogs/themed-dialog.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { longestNameImport, nameImportColumns } from './parse-name-import.ts'
import { placeKindLabels } from './place-kind-labels.ts'
import { NameImportPreview } from './name-import-preview.tsx'
import { useNameImport } from './use-name-import.ts'

/**
 * The caller owns whether the dialog is open; the dialog itself only asks for a change through
 * onOpenChange.
 */
interface NameImportDialogProps {
  market: MarketState
  open: boolean
  onOpenChange: (open: boolean) => void
}

/**
 * Labels for the empty choice in the location field. Region has no entry because that field is not
 * drawn for regions, so a lookup can be undefined and falls back to an empty label.
 */
const noParent: Partial<Record<NameImportRow['kind'], string>> = {
  shop: 'Campaignwide',
  area: 'Choose a city or town',
  city: 'Choose a region',
  town: 'Choose a region',
}

/**
 * Each row keeps the order of the header, so an unused column still needs its comma. In the last
 * row the empty city and area keep Reef under town and The Anchor under shop.
 */
const example = ['region,city,town,area,shop', 'The Coast,Harbour,,Docks,The Full Sack', 'The Coast,,Reef,,The Anchor']

/** Names are pasted or loaded, reviewed against what is there, and only then added. */
export function NameImportDialog({ market, open, onOpenChange }: NameImportDialogProps) {
  // What is left of the hook's result stays together as act: the actions to aim, load, write,
  // clear, plan and bring. The callback closes the dialog directly, without the busy check that
  // the window's own close has to pass.
  const { edit, names, target, review, error, isBusy, ...act } = useNameImport(market, () => onOpenChange(false))
  const { kind, parentId } = target
  // A shop may go into any location, so nothing is filtered out for it. For the other kinds
  // fitsInPlace decides by the kind of the candidate, which is looked up in the market by the
  // option's id.
  const parents = locationOptions(market).filter(
    ({ value }) => kind === 'shop' || fitsInPlace(kind, findById(market.locations, value)?.kind),
  )
  // While an import runs, the fields, the buttons at the foot and closing are all held, so that
  // text and target stay as they were when it began. The preview is keyed by the review's id: a
  // new review mounts it afresh, at its first page, instead of keeping a page number that a
  // shorter plan may not have. Text of spaces alone can be cleared but not reviewed, because only
  // the review button trims it first.
  return (
    <ThemedDialog
      open={open}
      onOpenChange={(next) => !isBusy && onOpenChange(next)}
      title="Import location and shop names"
    >
      <div className="grid gap-4">
        <p className="small">
          Paste one name per line, or upload TXT, CSV, TSV or JSON. Review up to 500 rows before adding them to this
          campaign.
        </p>
        <fieldset disabled={isBusy} className="grid gap-4">
          <div className="places-fields">
            <SelectField
              label="Name type for a simple list"
              options={nameImportColumns.map((column) => ({ value: column, label: placeKindLabels[column] }))}
              value={kind}
              onChange={(value) => act.aim(value)}
            />
            {kind !== 'region' && (
              <SearchSelectField
                label="Location for a simple list"
                hint={kind !== 'shop' && parents.length === 0 && 'There is none yet. Import its name first.'}
                value={parentId}
                options={[{ value: '', label: noParent[kind] ?? '' }, ...parents]}
                onChange={(chosen) => act.aim(kind, chosen)}
              />
            )}
          </div>
          <div className="flex flex-wrap items-center gap-x-4 gap-y-2">
            <FileButton
              label="Import names file"
              accept=".txt,.csv,.tsv,.json,text/plain,text/csv,text/tab-separated-values,application/json"
              disabled={isBusy}
              onChoose={(file) => void act.load(file)}
            >
              Load a file
            </FileButton>
            {names.fileName && (
              <p className="small hint">Loaded {names.fileName}. Editing below uses the same format.</p>
            )}
          </div>
          <LongTextField
            label="Names to import"
            rows={6}
            maxLength={longestNameImport}
            placeholder={'Harbour\nReef'}
            value={names.text}
            onChange={(text) => act.write({ text })}
          />
        </fieldset>
        <Disclosure variant="inline" summary="Import a complete hierarchy">
          <p className="small hint">
            CSV and TSV use region, city, town, area and shop column headers. Leave unused columns empty. A city or town
            needs a region; an area needs a city or town. Repeated parents are reused; where a row begins with empty
            columns, they are those of the row above. JSON accepts an array of names or objects with these same fields.
          </p>
          <pre className="small mt-2 overflow-x-auto">{example.join('\n')}</pre>
        </Disclosure>
        <p className="small hint">
          New shops start closed with empty stock, general goods, modest wealth and standard buy/sell rates. Open each
          shop to configure its stock, image, keeper, prices and schedule. Existing shops and location images stay as
          saved; the party does not move.
        </p>
        {review && <NameImportPreview key={review.id} plan={review.plan} />}
        <DialogFoot>
          <div className="basis-full empty:hidden">
            <DraftNotice of={edit} />
            <ErrorLine>{error}</ErrorLine>
          </div>
          <Button variant="ghost" disabled={isBusy || names.text === ''} onClick={act.clear}>
            Clear import
          </Button>
          <Button
            variant={review ? 'secondary' : 'primary'}
            disabled={isBusy || names.text.trim() === ''}
            onClick={act.plan}
          >
            Review import
          </Button>
          {review && (
            <Button disabled={isBusy || newEntries(review.plan) === 0} onClick={() => void act.bring(review)}>
              {isBusy ? 'Importing…' : `Import ${countOf(newEntries(review.plan), 'new entry', 'new entries')}`}
            </Button>
          )}
        </DialogFoot>
      </div>
    </ThemedDialog>
  )
}

/**
 * Counts what would be created and leaves reused names out. Three locations and two shops give 5
 * for the button's label; 0 disables the button, though the preview still shows the reused rows.
 */
function newEntries({ locations, shops }: NameImportPlan): number {
  return locations.length + shops.length
}
