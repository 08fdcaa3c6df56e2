import { derivedId } from '../../base/derived-id.ts'
import { coinsToCopper, maxCopper } from '../../base/money/coins.ts'
import { isShowable } from '../../base/picture-size.ts'
import { must, parseOrRefuse, refuse } from '../../base/refusal.ts'
import { sameParts } from '../../base/same-parts.ts'
import { settled } from '../../base/settled.ts'
import { type Actor, ownsPurse } from '../../records/actor.ts'
import type { CampaignTable, TableDraft } from '../../records/campaign-table.ts'
import {
  type CharacterSheet,
  characterSheetSchema,
  type SheetEquipmentLine,
} from '../../records/characters/character-sheet.ts'
import type { Purse } from '../../records/characters/purse.ts'
import type { Holding } from '../../records/items/holding.ts'
import type { LedgerLine } from '../../records/ledger/ledger-line.ts'
import { assertPropertyTransferable, removePropertyRecords } from '../estates/property-transfer.ts'
import { applyCoverEdit } from '../items/cover-edit.ts'
import { characterSheetView, importedSheetOf, sheetWithoutPossessions } from './character-sheet-view.ts'
import { mayEditSheetField } from './may-edit-sheet-field.ts'
import { mergeSheet } from './merge-sheet.ts'
import { assertSheetUnlocked, isDeed, isOnlyUsed, withoutLocked } from './sheet-locks.ts'

interface CharacterSave {
  purseId: string
  /** The sheet as the client loaded it. */
  before: CharacterSheet
  sheet: CharacterSheet
  changeId: string
  /** Whose counts where both changed the same; without it, that is refused. */
  prefer?: 'theirs' | undefined
  /** What the DM has locked meanwhile stays as it is; without it, that refuses all. */
  leavesLocked?: boolean | undefined
  at: number
}

/** The character's purse, if the actor may act for it. */
export function controlledCharacter(table: CampaignTable, actor: Actor, purseId: string): Purse {
  const purse = table.purses.find((candidate) => candidate.id === purseId)
  must(purse ?? actor.role !== 'dm', 'This character no longer exists.')
  const controls = ownsPurse(actor, purseId)
  return purse?.kind === 'character' && controls ? purse : refuse('You do not control this character.')
}

/**
 * Saves what a client changed in a sheet, on top of the sheet as it is now. Its coins and goods are the purse's own, so
 * changing them moves real money and items, with one line in the ledger. Gives the sheet as it was, and as it is now.
 */
export function applyCharacterCommand(
  table: CampaignTable,
  draft: TableDraft,
  actor: Actor,
  save: CharacterSave,
): [before: CharacterSheet, now: CharacterSheet] {
  const purse = controlledCharacter(table, actor, save.purseId)
  const before = characterSheetView(purse, table.holdings, importedSheetOf(table, purse.id))
  const sheetSent = save.leavesLocked ? withoutLocked(purse, actor, save.before, save.sheet) : save.sheet
  const merged = mergeSheet(before, { ...save, sheet: sheetSent }, save.prefer)
  // With the last of an item, the item is gone.
  const sheet = { ...merged, equipment: merged.equipment.filter(({ quantity }) => quantity > 0) }
  const known = new Set(picturesIn(before))
  must(
    picturesIn(sheet).every((picture) => known.has(picture) || isShowable(picture)),
    'This picture is too large.',
  )
  assertSheetUnlocked(purse, actor, before, sheet)

  const sheetChanged = !sameParts(sheetWithoutPossessions(before), sheetWithoutPossessions(sheet))
  const coinsChanged = !sameParts(before.coins, sheet.coins)
  const goodsChanged = !sameParts(before.equipment, sheet.equipment)
  must(
    actor.role !== 'dm' || !purse.sheetReadOnlyForDm || !sheetChanged,
    'Only the profile owner can edit this character sheet. The DM can manage its funds and inventory.',
  )
  const onlyUsed = actor.role !== 'dm' && isOnlyUsed(before.equipment, sheet.equipment)
  const goodsWorth =
    goodsChanged && !onlyUsed && !sameParts(before.equipment.map(worthOf), sheet.equipment.map(worthOf))
  if (actor.role !== 'dm') {
    must(
      (!coinsChanged || mayEditSheetField(purse, 'coins')) && (!goodsWorth || mayEditSheetField(purse, 'equipment')),
      'Only the DM can add or adjust funds and items. Use purchases, transfers or a DM-approved award.',
    )
    must(
      before.scores.cha === sheet.scores.cha || mayEditSheetField(purse, 'scores'),
      'Ask the DM to change Charisma used for campaign prices.',
    )
  }

  const saved =
    draft.purses.find((candidate) => candidate.id === purse.id) ?? refuse('You do not control this character.')
  if (sheetChanged || !purse.sheet) {
    if (sheet.name !== before.name) saved.name = sheet.name
    saved.sheet = checkedSheet(purse, before, sheet)
    if (sheet.portrait !== before.portrait) {
      if (sheet.portrait) saved.portrait = sheet.portrait
      else delete saved.portrait
    }
  }
  if (coinsChanged) {
    const total = coinsToCopper(sheet.coins)
    must(Number.isSafeInteger(total) && total <= maxCopper, 'Coin total is too large.')
    saved.coins = sheet.coins
  }
  if (goodsChanged) {
    saveEquipment(table, draft, purse, actor, [before.equipment, sheet.equipment])
    dropProperties(table, draft, before.equipment, sheet.equipment)
  }
  saved.sheetRevision = (purse.sheetRevision ?? 0) + 1
  if (coinsChanged || goodsWorth)
    draft.ledger.push(
      adjustment(purse, actor, save, coinsToCopper(sheet.coins) - coinsToCopper(before.coins), [
        coinsChanged && 'funds',
        goodsChanged && 'inventory',
      ]),
    )
  return [before, sheet]
}

const picturesIn = ({ portrait, equipment }: CharacterSheet) => [portrait, ...equipment.map(({ image = '' }) => image)]

/**
 * The sheet as it is stored; what didn't change are the same objects as before. A picture that stays isn't even read
 * again: it can be larger than all the rest.
 */
function checkedSheet({ sheet: stored }: Purse, before: CharacterSheet, sheet: CharacterSheet): CharacterSheet {
  const isSamePortrait = sheet.portrait === before.portrait
  const next = sheetWithoutPossessions(isSamePortrait ? { ...sheet, portrait: '' } : sheet)
  const read = {
    ...parseOrRefuse(characterSheetSchema, next),
    ...(isSamePortrait && { portrait: stored?.portrait ?? '' }),
  }
  const fields = Object.entries(read).map(([field, value]) => [
    field,
    settled<unknown>(value, stored?.[field as keyof CharacterSheet]),
  ])
  return Object.fromEntries(fields) as CharacterSheet
}

function worthOf({ id, name, kind = 'item', unitCopper = 0, quantity }: SheetEquipmentLine) {
  return { id, name, kind, unitCopper, quantity }
}

function adjustment(
  purse: Purse,
  actor: Actor,
  { changeId, at }: CharacterSave,
  copper: number,
  what: readonly (string | false)[],
): LedgerLine {
  const who = actor.role === 'dm' ? 'DM character-sheet adjustment' : 'DM-authorized player adjustment'
  return {
    id: derivedId(changeId, '-adjustment'),
    at,
    purseId: purse.id,
    shopId: null,
    summary: `${who}: ${what.filter(Boolean).join(' ')}`,
    copper,
    transactionType: 'adjustment',
  }
}

/** Writes only the lines that differ: any other write would count as a change of the item, and its purchase would stay. */
function saveEquipment(
  { holdings }: CampaignTable,
  draft: TableDraft,
  purse: Purse,
  actor: Actor,
  [before, after]: readonly [before: readonly SheetEquipmentLine[], after: readonly SheetEquipmentLine[]],
): void {
  const gone = new Map(before.map((line) => [line.id, line]))
  for (const line of after) {
    const old = gone.get(line.id)
    gone.delete(line.id)
    const index = old ? holdings.findIndex(({ id }) => id === line.id) : -1
    const holding = holdings[index]
    if (!old || !holding) draft.holdings.push(newHolding(line, purse.id, actor))
    else if (!sameParts(old, line)) draft.holdings[index] = changedHolding(holding, old, line, actor)
  }
  if (gone.size > 0) draft.holdings = draft.holdings.filter(({ id }) => !gone.has(id))
}

/**
 * A property leaves a sheet like any other way: with nothing depending on it, and with its records. One that was used
 * up or made into an item is as gone as one that was crossed out.
 */
function dropProperties(
  table: CampaignTable,
  draft: TableDraft,
  before: readonly SheetEquipmentLine[],
  after: readonly SheetEquipmentLine[],
): void {
  const kept = new Set(after.filter(isDeed).map((line) => line.id))
  for (const { id } of before.filter(isDeed)) {
    if (id === undefined || kept.has(id)) continue
    assertPropertyTransferable(table, id)
    removePropertyRecords(draft, id)
  }
}

/** Enters a value by hand: barter doesn't trust it before the DM has confirmed it. */
const valuedBy = ({ role }: Actor): Pick<Holding, 'valueSource'> => (role === 'player' ? { valueSource: 'player' } : {})

function newHolding(line: SheetEquipmentLine, purseId: string, actor: Actor): Holding {
  const { id = '', kind = 'item', unitCopper = 0 } = line
  return { ...line, id, purseId, kind, unitCopper, ...valuedBy(actor) }
}

/** The item with what changed in its line. What is taken off again is as it was before it was put on. */
function changedHolding(holding: Holding, old: SheetEquipmentLine, line: SheetEquipmentLine, actor: Actor): Holding {
  if (holding.unidentified) return applyCoverEdit(holding, line)
  const { kind = 'item', unitCopper = 0 } = line
  const changes = Object.entries({ ...line, kind, unitCopper }).filter(
    ([field, value]) => value !== old[field as keyof SheetEquipmentLine],
  )
  const { valueSource, equipped, ...rest } = { ...holding, ...Object.fromEntries(changes) }
  const isNewValue =
    old.name !== line.name || old.kind !== kind || old.unitCopper !== unitCopper || line.quantity > old.quantity
  return { ...rest, ...(equipped && { equipped }), ...(isNewValue ? valuedBy(actor) : valueSource && { valueSource }) }
}
