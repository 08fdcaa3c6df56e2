import { findById } from '#model/base/index-of-id.ts'
import { must, parseOrRefuse } from '#model/base/refusal.ts'
import { type CharacterSheet, characterSheetSchema } from '#model/records/characters/character-sheet.ts'
import { sameParts } from '#model/base/same-parts.ts'
import { canViewSheet } from '#model/rules/party/can-view-sheet.ts'
import { getSeat } from '#storage/device/seat.ts'
import { assertNotPreviewing } from '#storage/state/preview.ts'
import { runCommand } from '../run.ts'
import { getSnapshot } from '../snapshot.ts'
import type { SheetRequests } from './sheet-requests.ts'

type Operation = keyof SheetRequests
type Answers = {
  [Asked in Operation]: (
    purseId: string,
    request: SheetRequests[Asked]['request'],
    isOwn: boolean,
  ) => Promise<SheetRequests[Asked]['answer']>
}

const loadRolls = () => import('./campaign-roll-request.ts')

const answers: Answers = {
  'sheets/save': async (purseId, { id, sheet, before }, isOwn) => {
    must(isOwn, 'Only the DM can edit this NPC sheet.')
    const changed = withoutWeight(before, sheet)
    parseOrRefuse(characterSheetSchema, changed.sheet)
    const { status } = await runCommand({ kind: 'character', purseId, ...changed })
    return { id, status }
  },
  'sheets/roll': async (purseId, { id: _, ...request }, isOwn) => {
    must(isOwn, 'Only the DM can roll for this NPC.')
    return (await loadRolls()).rollForSheet(purseId, request)
  },
  'sheets/log': async (purseId, { before }, isOwn) =>
    isOwn ? (await loadRolls()).readSheetLog(purseId, before) : { rolls: [], more: false },
}

/**
 * Leaves out what is large and stays as it is: whatever is the same in both counts as left alone. With a portrait on
 * board, each hit point would be fifty times the size.
 */
function withoutWeight(before: CharacterSheet, sheet: CharacterSheet): Record<'before' | 'sheet', CharacterSheet> {
  const left = {
    ...(sameParts(before.portrait, sheet.portrait) && { portrait: '' }),
    ...(sameParts(before.equipment, sheet.equipment) && { equipment: [] }),
  }
  return { before: { ...before, ...left }, sheet: { ...sheet, ...left } }
}

/** The one door for all that is asked of a character's sheet, wherever the character is kept. */
export async function SheetRouter<Asked extends Operation>(
  operation: Asked,
  request: SheetRequests[Asked]['request'],
): Promise<SheetRequests[Asked]['answer']> {
  if (operation !== 'sheets/log') assertNotPreviewing()
  must(request.id.startsWith('party:'), 'Only characters of the open campaign can be used here.')
  const purseId = request.id.slice('party:'.length)
  const seat = getSeat()
  const { table } = getSnapshot()
  const purse = table && findById(table.purses, purseId)
  must(
    table && purse?.kind === 'character' && canViewSheet(table, purse, seat),
    'This character is not controlled by your campaign seat.',
  )
  return answers[operation](purseId, request, seat.role === 'dm' || seat.purseIds.includes(purseId))
}
