/*
 * Leads from a character to its sheet, offers the import of a file, and shows what an imported
 * sheet says by now and which fields it left blank. All of this rests on importOf, which sets the
 * stored import beside the live sheet and lists the blanks. A file goes one of two ways: with a
 * reading it is stored as an import, without one it is merged into the live sheet. Blanks are
 * filled one at a time, each save starting from the newest snapshot.
 */
import { useRef, useState } from 'react'
import { toast } from '#platform/toasts.ts'
import { maySeatChange } from '#ledger/sheets/open-sheet.ts'
import { partySheetId } from '#ledger/sheets/sheet-requests.ts'
import { SheetRouter } from '#ledger/sheets/sheet-router.ts'
import { getSnapshot } from '#ledger/snapshot.ts'
import { useLedgerActions } from '#ledger/ledger-actions.ts'
import { useRoomLink, useSeat, useTable } from '#ledger/use-ledger.ts'
import { coinsToCopper } from '#model/base/money/coins.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { CharacterSheet } from '#model/records/characters/character-sheet.ts'
import { byAbility } from '#model/records/characters/abilities.ts'
import type { ImportedSheet } from '#model/records/characters/imported-sheet.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import { characterSheetView, importedSheetOf } from '#model/rules/characters/character-sheet-view.ts'
import { type BlankSheetField, blankSheetFields } from '#model/rules/sheet-import/blank-sheet-fields.ts'
import { characterSheetHref } from '#shell/links/anchors.ts'
import { TextLink } from '#shell/links/text-link.tsx'
import { CheckedInput } from '#ui/controls/checked-input.tsx'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { FormField } from '#ui/controls/form-field.tsx'
import { mergeImportedSheet } from './merge-imported-sheet.ts'
import { ImportedSheetReadout } from './imported-sheet-readout.tsx'
import { SheetImport } from './sheet-import.tsx'

interface CharacterSheetSummaryProps {
  purseId: string
  /** False where the readout stands on the page already. */
  face?: boolean
}

/** A character's way to its sheet, and the sheet that came as a file: what it says, and what it left blank. */
export function CharacterSheetSummary({ purseId, face = true }: CharacterSheetSummaryProps) {
  const table = useTable()
  const seat = useSeat()
  const { joined } = useRoomLink()
  const purse = table?.purses.find(({ id }) => id === purseId)
  if (!table || !purse) return null
  const isDm = seat.role === 'dm'
  // The two sides have opposite defaults: the DM may edit unless the purse says otherwise with an
  // explicit true, while any other seat needs editingAllowed.
  const isReadOnly = isDm ? purse.sheetReadOnlyForDm === true : !purse.editingAllowed
  // Besides an open sheet, a seat that is not the DM must hold this purse and must not have joined
  // through the room link.
  const mayImport = !isReadOnly && (isDm || (!joined && seat.purseIds.includes(purseId)))
  const { imported, blanks } = importOf(table, purse)
  const shown = importedFace(table, purse)
  const href = characterSheetHref(purseId)
  return (
    <section className="import-brief" aria-label={`Character sheet of ${purse.name}`}>
      <TextLink href={href}>Open character sheet</TextLink>
      {mayImport && <ImportFile table={table} purse={purse} />}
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

/**
 * The live sheet is built with or without an import, since a first import needs it to merge into.
 * Without one the blanks are simply empty.
 */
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
  // Live values replace those of the file in the file's own text form: 7 of 12 hit points become
  // '7 / 12', and two ropes become 'Rope × 2' on a line of their own. Fields not named here keep
  // what the file said.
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
  // This must come after the live values: the live sheet has some value even for a field nobody
  // filled in, and each blank is emptied again so that such a value does not pass for an entry.
  return blanks.reduce((shown, { fill }) => fill(shown, ''), live)
}

/** Money only comes where there is none yet. */
function ImportFile({ table, purse }: { table: CampaignTable; purse: Purse }) {
  const { importSheet } = useLedgerActions()
  const seat = useSeat()
  // Coins have a second condition: a purse that holds even one copper takes no money from a file.
  const mayChange = (field: keyof CharacterSheet) =>
    maySeatChange(seat, purse, field) && (field !== 'coins' || coinsToCopper(purse.coins) === 0)
  const takeOwnExport = async (own: CharacterSheet) => {
    const { sheet: before } = importOf(table, purse)
    // The merged fields are laid over the present sheet, so whatever the merge does not return
    // stays. The request carries both states, and the toast waits for it, so a failed save
    // announces nothing.
    const sheet = { ...before, ...mergeImportedSheet(before, own, undefined, mayChange) }
    await SheetRouter('sheets/save', { id: partySheetId(purse.id), before, sheet })
    toast.success('Character sheet imported.')
  }
  return (
    <SheetImport
      label="Import a 2014 character sheet"
      text="Import a D&D 5e (2014) character sheet"
      className="justify-start whitespace-normal"
      into={importOf(table, purse).sheet}
      purseId={purse.id}
      purse={{
        now: purse.coins,
        // A player's own file may bring money where the DM allows it; any other file only brings the DM's.
        after: ({ coins }, supplied) => (mayChange('coins') && (!supplied || seat.role === 'dm') ? coins : purse.coins),
      }}
      onImport={(sheet, _, reading) => (reading ? importSheet(purse.id, reading) : takeOwnExport(sheet))}
    />
  )
}

interface BlankFieldsProps {
  purseId: string
  blanks: readonly BlankSheetField[]
  disabled: boolean
}

function BlankFields({ purseId, blanks, disabled }: BlankFieldsProps) {
  const { updateSheet } = useLedgerActions()
  // Saves are chained in a ref, which outlasts renders. When two fields are left in quick
  // succession, the second save starts only after the first is done and so builds on a sheet that
  // already holds it.
  const saving = useRef(Promise.resolve())
  const save = async (label: string, text: string) => {
    // Read only now: the field before this one may just have been saved.
    const { table } = getSnapshot()
    const purse = table?.purses.find(({ id }) => id === purseId)
    if (!table || !purse) return
    const { imported, blanks: left } = importOf(table, purse)
    // The blank is sought again by its label in the fresh table; if it has been filled meanwhile,
    // it is not found and nothing is sent. Otherwise updateSheet gets two versions of the same
    // import, one with the typed text and one with the blank's present value.
    const blank = left.find((field) => field.label === label)
    if (imported && blank) await updateSheet(blank.fill(imported, text), blank.fill(imported, blank.now))
  }
  return (
    <>
      <p className="small">Still blank: {blanks.map(({ label }) => label).join(', ')}.</p>
      <div className="grid grid-cols-2 gap-4">
        {blanks.map((blank) => (
          <BlankField
            key={blank.label}
            blank={blank}
            disabled={disabled}
            onFill={(text) => {
              saving.current = saving.current.then(() => save(blank.label, text))
            }}
          />
        ))}
      </div>
    </>
  )
}

interface BlankFieldProps {
  blank: BlankSheetField
  disabled: boolean
  onFill: (text: string) => void
}

/** A refused text stays in its field; a saved one leaves with it. */
function BlankField({ blank: { label, takes }, disabled, onFill }: BlankFieldProps) {
  const [typed, setTyped] = useState('')
  const text = typed.trim()
  // The trimmed text is judged, so ' 12 ' counts as '12'. An empty field is neither a fault nor
  // saved, and text that takes refuses shows the fault and is not sent on blur.
  const isTaken = text !== '' && takes(text)
  return (
    <FormField label={label}>
      <CheckedInput
        disabled={disabled}
        autoCapitalize="words"
        fault={text !== '' && !isTaken && 'Enter a possible number, such as 12.'}
        value={typed}
        onChange={setTyped}
        onBlur={() => isTaken && onFill(text)}
      />
    </FormField>
  )
}
