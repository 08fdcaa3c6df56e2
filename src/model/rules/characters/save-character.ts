import { sameCanonical } from '../../base/canonical-json.ts'
import { derivedId } from '../../base/derived-id.ts'
import { coinsToCopper, maxCopper } from '../../base/money/coins.ts'
import { must, parseOrRefuse, refuse } from '../../base/refusal.ts'
import type { Actor } from '../../records/actor.ts'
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
import { characterSheetView, importedSheetOf, isCarried, sheetWithoutPossessions } from './character-sheet-view.ts'
import { mayEditSheetField } from './may-edit-sheet-field.ts'
import { checkPlayerSheetLocks, isOnlyUsed } from './sheet-locks.ts'

export interface CharacterSave {
  purseId: string
  /** The sheet as the client loaded it. */
  before: CharacterSheet
  sheet: CharacterSheet
  changeId: string
  at: number
}

/** The character's purse, if the actor may act for it. */
export function controlledCharacter(table: CampaignTable, actor: Actor, purseId: string): Purse {
  const purse = table.purses.find((candidate) => candidate.id === purseId)
  const controls = actor.role === 'dm' || actor.purseIds.includes(purseId)
  return purse?.kind === 'character' && controls ? purse : refuse('You do not control this character.')
}

/**
 * Saves a sheet. Its coins and goods are the purse's own, so changing them moves real money and items, with one line in
 * the ledger. Sheet, coins and goods are judged apart: a save of one doesn't undo what somebody else did to another.
 */
export function applyCharacterCommand(
  table: CampaignTable,
  draft: TableDraft,
  actor: Actor,
  save: CharacterSave,
): void {
  const purse = controlledCharacter(table, actor, save.purseId)
  const current = characterSheetView(purse, table.holdings, importedSheetOf(table, purse.id))
  const before = withAwards(save.before, save, current)
  const sheet = withAwards(save.sheet, save, current)
  checkPlayerSheetLocks(purse, actor, before, sheet)

  const sheetChanged = !sameCanonical(sheetWithoutPossessions(before), sheetWithoutPossessions(sheet))
  const coinsChanged = !sameCanonical(before.coins, sheet.coins)
  const goodsChanged = !sameCanonical(before.equipment, sheet.equipment)
  must(
    actor.role !== 'dm' || !purse.sheetReadOnlyForDm || !sheetChanged,
    'Only the profile owner can edit this character sheet. The DM can manage its funds and inventory.',
  )
  const onlyUsed = actor.role !== 'dm' && isOnlyUsed(before.equipment, sheet.equipment)
  const goodsWorth =
    goodsChanged && !onlyUsed && !sameCanonical(before.equipment.map(worthOf), sheet.equipment.map(worthOf))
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
  // What changed was changed from what is stored: a made-up baseline ends here.
  must(
    (!sheetChanged || sameCanonical(sheetWithoutPossessions(before), sheetWithoutPossessions(current))) &&
      (!coinsChanged || sameCanonical(before.coins, current.coins)) &&
      (!goodsChanged || sameCanonical(before.equipment, current.equipment)),
    'This character changed elsewhere. Export your draft, reload and retry.',
  )

  const saved =
    draft.purses.find((candidate) => candidate.id === purse.id) ?? refuse('You do not control this character.')
  if (sheetChanged || !purse.sheet) {
    const next = sheetChanged ? sheet : current
    saved.sheet = parseOrRefuse(characterSheetSchema, sheetWithoutPossessions(next))
    if (next.name !== current.name) saved.name = next.name
    if (next.portrait) saved.portrait = next.portrait
    else delete saved.portrait
  }
  if (coinsChanged) {
    const total = coinsToCopper(sheet.coins)
    must(Number.isSafeInteger(total) && total <= maxCopper, 'Coin total is too large.')
    saved.coins = sheet.coins
  }
  if (goodsChanged) {
    draft.holdings = saveEquipment(table, purse.id, sheet.equipment, actor, save.changeId)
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
}

/** A client that doesn't know of experience yet neither changes nor drops it. */
function withAwards(
  sheet: CharacterSheet,
  { before, sheet: sent }: CharacterSave,
  current: CharacterSheet,
): CharacterSheet {
  const kept = { ...sheet }
  for (const field of ['xp', 'milestoneLevel'] as const)
    if (before[field] === undefined && sent[field] === undefined && current[field] !== undefined)
      kept[field] = current[field]
  return kept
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

/** The campaign's goods with what the character carries as its sheet lists it; what lies elsewhere stays. */
function saveEquipment(
  { holdings }: CampaignTable,
  purseId: string,
  equipment: readonly SheetEquipmentLine[],
  actor: Actor,
  changeId: string,
): Holding[] {
  const isOwn = (holding: Holding) => holding.purseId === purseId && isCarried(holding)
  const carried = new Map(holdings.filter(isOwn).map((holding) => [holding.id, holding]))
  const used = new Set<string>()
  const saved = equipment.map((line, index): Holding => {
    const old =
      line.id === undefined ? undefined : (carried.get(line.id) ?? refuse('Unknown inventory item. Reload the sheet.'))
    const id = old?.id ?? derivedId(changeId, `-item-${index}`)
    must(!used.has(id), 'Duplicate inventory item.')
    used.add(id)
    return old?.unidentified ? applyCoverEdit(old, line) : savedLine(line, old, id, purseId, actor)
  })
  return [...holdings.filter((holding) => !isOwn(holding)), ...saved]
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
  const isOwned = ({ kind, quantity }: SheetEquipmentLine) => kind === 'property' && quantity > 0
  const kept = new Set(after.filter(isOwned).map((line) => line.id))
  for (const { id } of before.filter(isOwned)) {
    if (id === undefined || kept.has(id)) continue
    assertPropertyTransferable(table, id)
    removePropertyRecords(draft, id)
  }
}

function savedLine(
  line: SheetEquipmentLine,
  old: Holding | undefined,
  id: string,
  purseId: string,
  actor: Actor,
): Holding {
  const { kind = 'item', unitCopper = 0 } = line
  const isNewValue =
    !old || old.name !== line.name || old.kind !== kind || old.unitCopper !== unitCopper || line.quantity > old.quantity
  const { valueSource, ...rest } = { ...old, ...line, id, purseId, kind, unitCopper }
  const source = isNewValue ? (actor.role === 'dm' ? undefined : 'player') : valueSource
  return { ...rest, ...(source && { valueSource: source }) }
}
