import { FileUp } from 'lucide-react'
import { useRef, useState } from 'react'
import { toast } from '#platform/toasts.ts'
import { reportFailure } from '#ledger/run.ts'
import { maySeatChange } from '#ledger/sheets/open-sheet.ts'
import { partySheetId } from '#ledger/sheets/sheet-requests.ts'
import { SheetRouter } from '#ledger/sheets/sheet-router.ts'
import { getSnapshot } from '#ledger/snapshot.ts'
import { useLedgerActions } from '#ledger/ledger-actions.ts'
import { useLedgerValue, useRoomLink, useSeat } from '#ledger/use-ledger.ts'
import { coinsToCopper } from '#model/base/money/coins.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { CharacterSheet } from '#model/records/characters/character-sheet.ts'
import { byAbility } from '#model/records/characters/abilities.ts'
import type { ImportedSheet } from '#model/records/characters/imported-sheet.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import { characterSheetView, importedSheetOf } from '#model/rules/characters/character-sheet-view.ts'
import { type BlankSheetField, blankSheetFields } from '#model/rules/sheet-import/blank-sheet-fields.ts'
import { getSeat } from '#storage/device/seat.ts'
import { characterSheetHref } from '#shell/links/anchors.ts'
import { AppLink } from '#shell/links/app-link.tsx'
import { buttonClass } from '#ui/controls/button.tsx'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { FormField } from '#ui/controls/form-field.tsx'
import { TextInput } from '#ui/controls/text-input.tsx'
import { mergeImportedSheet } from './merge-imported-sheet.ts'
import { ImportedSheetReadout } from './imported-sheet-readout.tsx'
import { readCharacterSheetFile, sheetFileTypes } from './read-character-sheet-file.ts'

interface CharacterSheetSummaryProps {
  purseId: string
  /** False where the readout stands on the page already. */
  face?: boolean
}

/** A character's way to its sheet, and the sheet that came as a file: what it says, and what it left blank. */
export function CharacterSheetSummary({ purseId, face = true }: CharacterSheetSummaryProps) {
  const table = useLedgerValue((campaign) => campaign)
  const seat = useSeat()
  const { joined } = useRoomLink()
  const purse = table?.purses.find(({ id }) => id === purseId)
  if (!table || !purse) return null
  const isDm = seat.role === 'dm'
  const isReadOnly = isDm ? purse.sheetReadOnlyForDm === true : !purse.editingAllowed
  const mayImport = !isReadOnly && (isDm || (!joined && seat.purseIds.includes(purseId)))
  const { imported, blanks } = importOf(table, purse)
  const shown = importedFace(table, purse)
  const href = characterSheetHref(purseId)
  return (
    <section className="import-brief" aria-label={`Character sheet of ${purse.name}`}>
      <AppLink href={href} className="link">
        Open character sheet
      </AppLink>
      {mayImport && <ImportFile purse={purse} />}
      {face && shown && (
        <FoldSection
          title="2014 character sheet"
          hint={[shown.classLevel, shown.race].filter(Boolean).join(' · ') || '2014'}
        >
          <ImportedSheetReadout sheet={shown} />
        </FoldSection>
      )}
      {imported && blanks.length > 0 && <BlankFields purseId={purseId} blanks={blanks} disabled={isReadOnly} />}
      {!imported && mayImport && (
        <p className="small hint">
          Import a filled PDF, scan, image or JSON export. Review extracted values against the original.
        </p>
      )}
    </section>
  )
}

function importOf(table: CampaignTable, purse: Purse) {
  const imported = importedSheetOf(table, purse.id)
  const sheet = characterSheetView(purse, table.holdings, imported)
  return { imported, sheet, blanks: imported ? blankSheetFields(imported, sheet) : [] }
}

/** What the sheet that came as a file says by now, if there is one. */
export function importedFace(table: CampaignTable, purse: Purse): ImportedSheet | undefined {
  const { imported, sheet, blanks } = importOf(table, purse)
  return imported && shownSheet(imported, sheet, blanks)
}

/** The imported sheet with what the campaign knows better; what nobody has filled in yet stays blank. */
function shownSheet(imported: ImportedSheet, sheet: CharacterSheet, blanks: readonly BlankSheetField[]): ImportedSheet {
  const live: ImportedSheet = {
    ...imported,
    name: sheet.name,
    race: sheet.species,
    classLevel: sheet.classes,
    hitPoints: `${sheet.hp} / ${sheet.maxHp}`,
    armorClass: String(sheet.ac),
    speed: sheet.speed,
    coins: sheet.coins,
    abilities: byAbility((ability) => ({ score: String(sheet.scores[ability]), modifier: '' })),
    equipment: sheet.equipment.map(({ name, quantity }) => `${name} × ${quantity}`).join('\n'),
  }
  return blanks.reduce((shown, { fill }) => fill(shown, ''), live)
}

/** Takes over a sheet that the application wrote itself. As with other files, money joins only where there is none yet. */
async function takeOwnExport(purseId: string, own: CharacterSheet): Promise<void> {
  const { table } = getSnapshot()
  const purse = table?.purses.find(({ id }) => id === purseId)
  if (!table || !purse) return
  const { sheet: before } = importOf(table, purse)
  const seat = getSeat()
  const mayChange = (field: keyof CharacterSheet) =>
    maySeatChange(seat, purse, field) && (field !== 'coins' || coinsToCopper(before.coins) === 0)
  const sheet = { ...before, ...mergeImportedSheet(before, own, undefined, mayChange) }
  await SheetRouter('sheets/save', { id: partySheetId(purseId), before, sheet })
  toast.success('Character sheet imported.')
}

function ImportFile({ purse }: { purse: Purse }) {
  const { importSheet } = useLedgerActions()
  const [isReading, setReading] = useState(false)
  const choose = async (input: HTMLInputElement) => {
    const file = input.files?.[0]
    // So that the same file can be chosen again.
    input.value = ''
    if (!file) return
    setReading(true)
    await reportFailure(async () => {
      const read = await readCharacterSheetFile(file)
      if ('sheet' in read) return takeOwnExport(purse.id, read.sheet)
      if (await importSheet(purse.id, read.reading)) for (const warning of read.warnings) toast.warning(warning)
    }, 'That character sheet could not be imported.')
    setReading(false)
  }
  return (
    <label className={buttonClass('secondary', 'import-file')}>
      <FileUp className="ico" aria-hidden />
      <span>{isReading ? 'Reading character sheet…' : 'Import a D&D 5e (2014) character sheet'}</span>
      <input
        type="file"
        className="sr-only"
        aria-label="Import a 2014 character sheet"
        accept={sheetFileTypes}
        disabled={isReading}
        onChange={({ currentTarget }) => void choose(currentTarget)}
      />
    </label>
  )
}

interface BlankFieldsProps {
  purseId: string
  blanks: readonly BlankSheetField[]
  disabled: boolean
}

function BlankFields({ purseId, blanks, disabled }: BlankFieldsProps) {
  const { updateSheet } = useLedgerActions()
  const saving = useRef(Promise.resolve())
  const save = async (label: string, text: string) => {
    // Read only now: the field before this one may just have been saved.
    const { table } = getSnapshot()
    const purse = table?.purses.find(({ id }) => id === purseId)
    if (!table || !purse) return
    const { imported, blanks: left } = importOf(table, purse)
    const blank = left.find((field) => field.label === label)
    if (imported && blank) await updateSheet(blank.fill(imported, text), blank.fill(imported, blank.now))
  }
  return (
    <>
      <p className="small">Still blank: {blanks.map(({ label }) => label).join(', ')}.</p>
      <div className="grid grid-cols-2 gap-4">
        {blanks.map(({ label }) => (
          <FormField key={label} label={label}>
            <TextInput
              disabled={disabled}
              onBlur={({ currentTarget }) => {
                const text = currentTarget.value.trim()
                // A refused text stays in its field; a saved one leaves with it.
                if (text) saving.current = saving.current.then(() => save(label, text))
              }}
            />
          </FormField>
        ))}
      </div>
    </>
  )
}
