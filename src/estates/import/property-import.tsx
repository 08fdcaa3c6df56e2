/*
 * Turns pasted or loaded JSON into a reviewed import command. The text and the DM's choices live
 * in a draft; the parsed document is derived from the text, and the mapping part fits it to the
 * campaign and makes a preview on request. The commit form exists only while there is a preview,
 * so whatever changes the text or the choices has to drop it. The command also carries a
 * fingerprint of the campaign as it was at the review, which lets a later change be noticed.
 */
import { useDeferredValue, useMemo, useState } from 'react'
import { failureText } from '#platform/failure-text.ts'
import { useTable } from '#ledger/use-ledger.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import { attempt, must } from '#model/base/refusal.ts'
import { countOf, joinNames } from '#model/base/text.ts'
import { readWrittenJson } from '#model/base/written-json.ts'
import {
  type ImportedProperty,
  type PropertyImportDocument,
  propertyImportDocumentSchema,
} from '#model/records/estates/import/property-import-document.ts'
import { locationLabel } from '#model/records/places/location-chain.ts'
import { readMarket } from '#model/records/places/market-state.ts'
import { fitPropertyImport } from '#model/rules/estates/fit-property-import.ts'
import { planPropertyImport } from '#model/rules/estates/plan-property-import.ts'
import { propertyImportFingerprint } from '#model/rules/estates/property-import-fingerprint.ts'
import { pursesToChoose } from '#model/rules/party/party-funds.ts'
import { readShownText } from '#platform/read-text-file.ts'
import { DraftNotice } from '#shell/drafts/draft-notice.tsx'
import { useDraft } from '#shell/drafts/use-draft.ts'
import { Button } from '#ui/controls/button.tsx'
import { FileButton } from '#ui/controls/file-button.tsx'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { SearchSelectField } from '#ui/controls/search-select.tsx'
import { LongTextField } from '#ui/controls/text-field.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { PropertyCommandForm } from '../operations/property-command-form.tsx'
import { SmallFold } from '../operations/small-fold.tsx'

/**
 * In bytes, as a file's size is given, and compared before the content is read.
 */
const largestFile = 2_000_000
const commitTitle = 'Commit reviewed property import'

/** What the DM chose for the document's keys. */
type Choices = Record<'owners' | 'locations', Record<string, string>>

/** The campaign that an import was reviewed for, and what it would bring there. */
interface Preview extends Pick<ReturnType<typeof fitPropertyImport>, 'document' | 'locations'> {
  /**
   * The fingerprint of the campaign's state at the review, not the state itself.
   */
  before: string
  lines: string[]
}

/**
 * Safe to share between drafts as long as nobody writes into the two records; changes here build
 * new objects instead.
 */
const unmapped: Choices = { owners: {}, locations: {} }

/** Brings properties and their rules in from a file, once the DM has looked at what would come. */
export function PropertyImport() {
  // Text and choices are kept in one draft, so discarding it after a commit clears both at once.
  const edit = useDraft({
    form: 'property-import',
    subject: 'property import',
    blank: () => ({ text: '', ...unmapped }),
  })
  const { text, ...choices } = edit.draft
  const [preview, setPreview] = useState<Preview>()
  const [error, setError] = useState('')
  const [notice, setNotice] = useState('')
  // Reading a large file takes longer than a letter.
  const calmText = useDeferredValue(text)
  // Has three outcomes that the markup tells apart by type: undefined for blank text, a string
  // that says what is wrong, or the document. Blank text is therefore no error.
  const read = useMemo(
    () => (calmText.trim() ? attempt(() => readWrittenJson(propertyImportDocumentSchema, calmText)) : undefined),
    [calmText],
  )

  // Typing and loading a file both come through here. The preview goes because it describes the
  // former text; the choices aren't touched, so correcting a typo doesn't undo the mapping.
  const write = (next: string) => {
    edit.change({ text: next })
    setPreview(undefined)
    setError('')
    setNotice('')
  }
  // A file that is too large or can't be read ends in the error line before the draft is written,
  // so the text that was there remains.
  const load = async (file: File) => {
    try {
      must(file.size <= largestFile, 'Import files must be below 2 MB.')
      write(await readShownText(file, 'JSON documents'))
    } catch (fault) {
      setError(failureText(fault, 'Invalid property import.'))
    }
  }
  // A preview was planned with the former owners and places. Leaving it up would let the DM commit
  // a mapping that nobody reviewed.
  const choose = (next: Choices) => {
    edit.change(next)
    setPreview(undefined)
    setError('')
  }
  return (
    <FoldSection look="plain" title="Reviewed property import" hint="Templates, materials and postage from a file">
      <div className="work-body">
        <div className="work-records">
          <p>
            UTF-8 JSON creates inactive holding configurations and sale listings. It does not spend money, grant goods,
            hire staff or invent purchase deeds. Review every owner and location before committing.
          </p>
          <p>
            <a href="/download/property-operations.sample.json" download className="link">
              Download sample import
            </a>{' '}
            ·{' '}
            <a href="/download/property-operations.md" download className="link">
              Import format and property instructions
            </a>
          </p>
          <div>
            <FileButton
              label="Choose a property import JSON file"
              accept=".json,application/json"
              disabled={false}
              onChoose={(file) => void load(file)}
            >
              Choose a property import JSON file
            </FileButton>
          </div>
          <SmallFold title="Paste or inspect import JSON">
            <LongTextField
              label="Property import JSON"
              rows={10}
              spellCheck={false}
              className="font-mono text-sm"
              value={text}
              onChange={write}
            />
          </SmallFold>
          <DraftNotice of={edit} />
          <ErrorLine>{error || (typeof read === 'string' && read)}</ErrorLine>
          {notice && <p role="status">{notice}</p>}
          {typeof read === 'object' && (
            <ImportMapping
              document={read}
              choices={choices}
              onChoose={choose}
              onPreview={setPreview}
              onFault={setError}
            />
          )}
        </div>
        {preview && typeof read === 'object' && (
          <PropertyCommandForm
            title={commitTitle}
            label="Import reviewed configurations"
            edit={null}
            command={() => {
              // The document and places are the fitted ones from the review, not what the file
              // said. The owners can come from the draft, since choosing another one removes the
              // preview and this form with it.
              const { before, document, locations } = preview
              return { kind: 'estate-import', before, document, owners: choices.owners, locations }
            }}
            onAccepted={() => {
              // Runs only once the command is accepted. After a refusal the preview, text and
              // choices are still there for another review.
              setPreview(undefined)
              edit.discard()
              setNotice(`${commitTitle} recorded.`)
            }}
          >
            <ul className="lines">
              {preview.lines.map((line) => (
                <li key={line}>{line}</li>
              ))}
            </ul>
            <p className="small">Commit this preview after reviewing the mapping and material / template rules.</p>
          </PropertyCommandForm>
        )}
      </div>
    </FoldSection>
  )
}

interface ImportMappingProps {
  document: PropertyImportDocument
  choices: Choices
  onChoose: (choices: Choices) => void
  /**
   * Undefined takes an earlier preview away.
   */
  onPreview: (preview: Preview | undefined) => void
  onFault: (fault: string) => void
}

/** Whose the properties are, and which places the campaign has already. */
function ImportMapping({ document, choices, onChoose, onPreview, onFault }: ImportMappingProps) {
  const table = useTable()
  // Without a campaign there is nothing to map to, so the whole mapping stays out.
  if (!table) return null
  const market = readMarket(table.journal.market)
  const { properties, templates, materials, ownerBindings, locations, postalDefaults } = document
  // Fitted again on each render, so the place fields show the matches for the present campaign and
  // not just what the DM picked. The review below uses this same result.
  const fitted = fitPropertyImport(table, document, choices.locations)

  const map = (list: keyof Choices, key: string, id: string) => {
    // The old answer is taken out before a new one goes in. With owners a and b mapped, the blank
    // option for b leaves a alone, so b counts as not chosen; a blank place is kept as an answer
    // of its own.
    const { [key]: _, ...others } = choices[list]
    // A place may be made although the campaign has one of its name.
    const isSaid = id !== '' || list === 'locations'
    onChoose({ ...choices, [list]: isSaid ? { ...others, [key]: id } : others })
  }
  // Plans the import against the campaign without changing it. The plan serves to find refusals
  // and to count new places; what gets committed is the fitted document with its mapping.
  const review = () => {
    const mapped = { owners: choices.owners, locations: fitted.locations }
    const plan = attempt(() => planPropertyImport(table, fitted.document, mapped, 'preview'))
    if (typeof plan === 'string') {
      // An older preview must go before the fault is shown, or its commit form would stay usable
      // beside the message.
      onPreview(undefined)
      return onFault(plan)
    }
    onFault('')
    // The fingerprint is taken from the same table that was fitted and planned, so it stands for
    // exactly what these lines describe. Properties that the campaign has already are named in a
    // line of their own, and postage is mentioned only if the file sets it: 7 copper and 3 days
    // read "Postage becomes 7 cp, 3 days."
    onPreview({
      ...fitted,
      before: propertyImportFingerprint(table),
      lines: [
        ...fitted.document.properties.map(previewLine),
        ...(fitted.known.length > 0 ? [`There already: ${joinNames(fitted.known)}.`] : []),
        ...(postalDefaults
          ? [
              `Postage becomes ${formatCopper(postalDefaults.feeCopper)}, ${countOf(postalDefaults.deliveryDays, 'day')}.`,
            ]
          : []),
        `${countOf(plan.locations.length, 'new location')}; no existing holdings or rules replaced.`,
      ],
    })
  }
  return (
    <>
      <p className="font-semibold">
        {countOf(properties.length, 'property record')} · {countOf(templates.length, 'template')} ·{' '}
        {countOf(materials.length, 'material definition')}
      </p>
      <div className="template-choice">
        {ownerBindings.map(({ key, kind, label }) => (
          <SearchSelectField
            key={key}
            label={label}
            value={choices.owners[key] ?? ''}
            options={[
              { value: '', label: `Choose who takes the place of this ${kind}` },
              ...pursesToChoose(table).filter((purse) => purse.kind === kind),
            ]}
            onChange={(id) => map('owners', key, id)}
          />
        ))}
        {locations.map(({ key, kind, name }) => (
          <SearchSelectField
            key={key}
            label={`${name} (${kind})`}
            value={fitted.locations[key] ?? ''}
            options={[
              { value: '', label: 'Create this location' },
              ...market.locations
                .filter((location) => location.kind === kind)
                .map(({ id }) => ({ value: id, label: locationLabel(market, id) })),
            ]}
            onChange={(id) => map('locations', key, id)}
          />
        ))}
      </div>
      <Button variant="secondary" className="justify-self-start" onClick={review}>
        Review import preview
      </Button>
    </>
  )
}

/**
 * The parent appears by its key in the file, not by its name, as in "Barn: inactive owned holding;
 * attached to old-mill". A listing without a price reads as costing 0.
 */
function previewLine({ name, recordKind, priceCopper = 0, parentPropertyKey }: ImportedProperty): string {
  const record = recordKind === 'listing' ? `sale listing, ${formatCopper(priceCopper)}` : 'inactive owned holding'
  return `${name}: ${record}${parentPropertyKey ? `; attached to ${parentPropertyKey}` : ''}`
}
