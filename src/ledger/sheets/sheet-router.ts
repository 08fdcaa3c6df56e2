import { findById } from '#model/base/index-of-id.ts'
import { must, parseOrRefuse, refuse } from '#model/base/refusal.ts'
import { type CharacterSheet, characterSheetSchema } from '#model/records/characters/character-sheet.ts'
import { sameParts } from '#model/base/same-parts.ts'
import { canViewSheet } from '#model/rules/party/can-view-sheet.ts'
import type { SentTo } from '#contract/accounts/account-operations.ts'
import { accountRequest, verifiedAccountRequest } from '#rooms/account-service/account-request.ts'
import { getRoomState, publishRoomState } from '#rooms/room-state-store.ts'
import { getSeat } from '#storage/device/seat.ts'
import { assertNotPreviewing } from '#storage/state/preview.ts'
import { roomLink } from '#storage/state/room-link.ts'
import { answerOfAccount } from '../answer-of-account.ts'
import { sendCommand } from '../run.ts'
import { getSnapshot } from '../snapshot.ts'
import { isPartySheet, partySheetId, type SheetRequests } from './sheet-requests.ts'
import { ownsPurse } from '#model/records/actor.ts'

type Operation = keyof SheetRequests
type Answers = {
  [Asked in Operation]?: (
    purseId: string,
    request: SheetRequests[Asked]['request'],
    isOwn: boolean,
  ) => Promise<SheetRequests[Asked]['answer']>
}

const loadRolls = () => import('./campaign-roll-request.ts')

/** What characters of the open campaign answer. */
const answers: Answers = {
  'sheets/save': async (purseId, { sheet, before = sheet, rests }, isOwn) => {
    must(isOwn, 'Only the DM can edit this NPC sheet.')
    const changed = withoutWeight(before, sheet)
    parseOrRefuse(characterSheetSchema, changed.sheet)
    const outcome = await sendCommand({ kind: 'character', purseId, ...changed, ...(rests && { rests }) })
    return { id: partySheetId(purseId), ...outcome }
  },
  'sheets/roll': async (purseId, { id: _, ...request }, isOwn) => {
    must(isOwn, 'Only the DM can roll for this NPC.')
    return (await loadRolls()).rollForSheet(purseId, request)
  },
  'sheets/log': async (purseId, { before }, isOwn) =>
    isOwn ? (await loadRolls()).readSheetLog(purseId, before) : { rolls: [], more: false },
}

/**
 * Leaves out what is large and stays as it is: whatever is the same in both counts as left alone. With a portrait and all
 * spells on board, each hit point would be a hundred times the size, and many may have to wait on this device.
 */
function withoutWeight(before: CharacterSheet, sheet: CharacterSheet): Record<'before' | 'sheet', CharacterSheet> {
  const left = Object.fromEntries(
    Object.entries(before).flatMap(([field, value]) => {
      const nothing = Array.isArray(value) ? [] : typeof value === 'string' && value.length > 120 ? '' : undefined
      return nothing !== undefined && sameParts(value, sheet[field as keyof CharacterSheet]) ? [[field, nothing]] : []
    }),
  )
  return { before: { ...before, ...left }, sheet: { ...sheet, ...left } }
}

const readable = new Set<Operation>(['sheets', 'sheets/log', 'sheets/detail'])

/**
 * The one door for all that is asked of a character's sheet, wherever the character is kept. What isn't a character of
 * the open campaign, the account service knows.
 */
export async function SheetRouter<Asked extends Operation>(
  operation: Asked,
  request: SheetRequests[Asked]['request'],
  signal?: AbortSignal,
): Promise<SheetRequests[Asked]['answer']> {
  const { id = '', code } = request as { id?: string; code?: string }
  if (!readable.has(operation) || !isPartySheet(id)) assertNotPreviewing()
  if (!isPartySheet(id)) {
    if (operation === 'sheets/log' && !id && code === roomLink().code)
      return (await loadRolls()).readCampaignLog((request as SheetRequests['sheets/log']['request']).before)
    const told = await askAccount(operation, request, signal)
    if (operation === 'sheets/assign' && 'pending' in told && code === getRoomState().code) noteWaitingImport()
    return told
  }
  const answer = answers[operation] ?? refuse('This character already belongs to the current campaign.')
  const purseId = id.slice('party:'.length)
  const seat = getSeat()
  const { table } = getSnapshot()
  const purse = table && findById(table.purses, purseId)
  must(
    table && purse?.kind === 'character' && canViewSheet(table, purse, seat),
    'This character is not controlled by your campaign seat.',
  )
  return answer(purseId, request, ownsPurse(seat, purseId))
}

/** A quick DM answers before the room has told this device that anything waits: nobody here would listen for the answer. */
function noteWaitingImport(): void {
  publishRoomState({ waitingImports: Math.max(1, getRoomState().waitingImports) }, false)
}

/** Whoever isn't signed in is told so by the service itself, but for the list, which every screen of characters asks for. */
function askAccount<Asked extends Operation>(
  operation: Asked,
  request: SheetRequests[Asked]['request'],
  signal: AbortSignal | undefined,
): Promise<SheetRequests[Asked]['answer']> {
  if (operation === 'sheets') return answerOfAccount(verifiedAccountRequest('sheets', undefined, signal))
  const path = operation as Exclude<Operation, 'sheets'>
  return answerOfAccount(accountRequest(path, withoutWeightInside(request) as SentTo<typeof path>, signal))
}

/** A save carries its picture only when that changed. */
function withoutWeightInside(request: object): object {
  const { before, sheet } = request as Partial<SheetRequests['sheets/save']['request']>
  return before && sheet ? { ...request, ...withoutWeight(before, sheet) } : request
}
