import { randomUUID } from 'node:crypto'
import type {
  CampaignRollPolicy,
  NamedCharacter,
  SavedSheet,
  SheetCampaign,
  SheetDetail,
  SheetInput,
  SheetList,
} from '#contract/accounts/sheets.ts'
import { findById } from '#model/base/index-of-id.ts'
import { must } from '#model/base/refusal.ts'
import type { CharacterRoll, RollLogPage } from '#model/records/characters/character-roll.ts'
import { importedSheetOf, sheetToRead } from '#model/rules/characters/character-sheet-view.ts'
import { changedElsewhere } from '#model/rules/characters/merge-sheet.ts'
import { lastRests } from '#model/rules/characters/rest.ts'
import { canViewSheet } from '#model/rules/party/can-view-sheet.ts'
import { isExchangeTreasury } from '#model/rules/party/party-funds.ts'
import {
  type AccountSeat,
  accountSeat,
  accountSeats,
  assignedPurse,
  findAccountSeat,
  refuseCampaign,
} from '../../rooms/account-seat.ts'
import { rollCampaignCharacter, rollPolicy } from '../../rooms/character-rolls.ts'
import { viewOf } from '../../rooms/seat-view.ts'
import type { RoomService } from '../../rooms/room-service.ts'
import { actorOf, assertDm } from '../../rooms/seats.ts'
import { applyBatch } from '../../rooms/submit-batch.ts'
import type { Account } from '../read-account.ts'
import {
  createCharacter,
  readPrivateLog,
  readSheet,
  refuseSheet,
  rollPrivately,
  saveCharacterSheet,
  type StoredCharacter,
  storedCharacter,
} from './stored-characters.ts'

/** A character that plays in a shared campaign: all that is asked of it goes there, with the rights of the seat. */
interface PlayingCharacter extends AccountSeat {
  purseId: string
  /** The account's character that it is, if any. */
  character?: StoredCharacter
}

/** Where a sheet is kept. `character` alone: with the account, or its campaign no longer has it. */
type Kept = PlayingCharacter | { character: StoredCharacter; purseId?: never }

async function findSheet(service: RoomService, { id: userId }: Account, id: string): Promise<Kept> {
  const [, code, purseId = ''] = /^campaign:([^:]*):(.*)$/s.exec(id) ?? []
  if (code !== undefined) {
    const own = await findAccountSeat(service, userId, code)
    if (!own) refuseSheet()
    const { room, seat } = own
    const purse = findById(viewOf(room, seat).purses, purseId)
    const mayView = purse?.kind === 'character' && canViewSheet(room.table, purse, actorOf(room, seat))
    return mayView ? { ...own, purseId } : refuseSheet()
  }
  const character = await storedCharacter(service.db, userId, id)
  const seat = character.code ? await findAccountSeat(service, userId, character.code) : undefined
  const purse = seat && assignedPurse(seat.room, character)
  return purse ? { ...seat, purseId: purse.id, character } : { character }
}

function controls({ room, seat, purseId }: PlayingCharacter): boolean {
  return seat.role === 'dm' || actorOf(room, seat).purseIds.includes(purseId)
}

/** All characters of an account, and the campaigns in which they can play. */
export async function listSheets(service: RoomService, { id: userId }: Account): Promise<SheetList> {
  const characters = await service.db
    .selectFrom('accountCharacter')
    .select(['id', 'name', 'revision', 'code', 'purseId'])
    .where('userId', '=', userId)
    .orderBy('createdAt', 'desc')
    .orderBy('id')
    .execute()
  const names = await service.db
    .selectFrom('membership')
    .select(['code', 'name'])
    .where('userId', '=', userId)
    .execute()
  const campaigns: SheetCampaign[] = []
  for await (const own of accountSeats(service, userId))
    campaigns.push({
      code: own.room.code,
      name: names.find(({ code }) => code === own.room.code)?.name || own.room.campaignName || 'Campaign',
      role: own.seat.role,
      purses: charactersOf(own).filter(({ id }) => controls({ ...own, purseId: id })),
    })
  return {
    userId,
    campaigns,
    characters: characters.map(({ id, name, revision, code, purseId }) => {
      const played = campaigns.find((campaign) => campaign.code === code)?.purses.find((purse) => purse.id === purseId)
      return { id, body: { name: played?.name ?? name }, revision, campaign_code: code, purse_id: purseId }
    }),
  }
}

function charactersOf({ room: { table } }: AccountSeat): NamedCharacter[] {
  return table.purses
    .filter(({ id, kind }) => kind === 'character' && !isExchangeTreasury(table, id))
    .map(({ id, name }) => ({ id, name }))
}

export async function readDetail(service: RoomService, account: Account, id: string): Promise<SheetDetail> {
  const kept = await findSheet(service, account, id)
  if (kept.purseId !== undefined) return playingDetail(kept, id)
  const { code, purseId, revision } = kept.character
  return {
    id,
    body: readSheet(kept.character),
    revision,
    editable: !code,
    // It may be gone there, or somebody else plays it for an evening.
    assignmentError: code
      ? 'You don’t play this character in its campaign now. If you only lent it, join there again to go on.'
      : '',
    campaign_code: code,
    purse_id: purseId,
  }
}

function playingDetail(playing: PlayingCharacter, id: string): SheetDetail {
  const { room, seat, purseId, character } = playing
  const table = viewOf(room, seat)
  const purse = findById(table.purses, purseId) ?? refuseSheet()
  const isOwn = controls(playing)
  const isDm = seat.role === 'dm'
  const body = sheetToRead(purse, table.holdings, importedSheetOf(table, purseId))
  const { attunementLimit } = purse
  return {
    id,
    body,
    revision: purse.sheetRevision ?? 0,
    editable: isOwn && !(isDm && purse.sheetReadOnlyForDm),
    assignmentError: '',
    campaign_code: room.code,
    purse_id: purseId,
    ...(character && { assignmentRevision: character.revision }),
    campaign: {
      code: room.code,
      role: seat.role,
      editingAllowed: isOwn && (isDm || purse.editingAllowed === true),
      permissions: purse.permissions ?? {},
      manualAllowed: isOwn && rollPolicy(room).manualAllowed,
      coins: body.coins,
      holdings: table.holdings.filter((holding) => holding.purseId === purseId),
      ...(attunementLimit !== undefined && { attunementLimit }),
      rests: lastRests(table, purseId),
    },
  }
}

export async function saveSheet(
  service: RoomService,
  account: Account,
  input: SheetInput<'save'>,
): Promise<SavedSheet> {
  const { id, sheet, before, revision, requestKey = randomUUID(), rests } = input
  if (id === undefined) {
    const created = await createCharacter(service.db, account, input)
    return { id: created.id, revision: created.revision }
  }
  const kept = await findSheet(service, account, id)
  if (kept.purseId === undefined)
    return { id, status: 'committed', revision: await saveCharacterSheet(service.db, account, input) }

  must(controls(kept), 'Only the DM can edit this NPC sheet.')
  const { purseId, credential } = kept
  const now = playingDetail(kept, id)
  must(before ?? now.revision === revision, changedElsewhere)
  const command = {
    id: requestKey,
    kind: 'character',
    purseId,
    before: before ?? now.body,
    sheet,
    ...(rests && { rests }),
  }
  const batch = { ...credential, batchId: randomUUID(), commands: [command], stage: true as const }
  const { room } = await applyBatch(service, batch)
  if (!room.live) return { id, status: 'pending' }
  return { id, status: 'committed', revision: findById(room.table.purses, purseId)?.sheetRevision ?? 0 }
}

export async function rollForSheet(
  service: RoomService,
  account: Account,
  { id, ...request }: SheetInput<'roll'>,
): Promise<CharacterRoll> {
  const kept = await findSheet(service, account, id)
  if (kept.purseId === undefined) return rollPrivately(service.db, account, id, request)
  must(controls(kept), 'Only the DM can roll for this NPC.')
  return (await rollCampaignCharacter(service, {
    ...kept.credential,
    ...request,
    purseId: kept.purseId,
  })) as CharacterRoll
}

export async function readLog(
  service: RoomService,
  account: Account,
  { id, code = '', before }: SheetInput<'log'>,
): Promise<RollLogPage> {
  const ask = { log: true as const, before }
  if (id === undefined) {
    const { credential } = await accountSeat(service, account.id, code)
    return (await rollCampaignCharacter(service, { ...credential, ...ask })) as RollLogPage
  }
  const kept = await findSheet(service, account, id)
  if (kept.purseId === undefined) return readPrivateLog(service.db, id, before)
  if (!controls(kept)) return { rolls: [], more: false }
  return (await rollCampaignCharacter(service, { ...kept.credential, purseId: kept.purseId, ...ask })) as RollLogPage
}

/** What the DM decides about rolls in a campaign, and whose sheets there are. */
export async function readRollPolicy(service: RoomService, { id }: Account, code: string): Promise<CampaignRollPolicy> {
  const own = await accountSeat(service, id, code)
  assertDm(own.seat)
  return { ...rollPolicy(own.room), characters: charactersOf(own) }
}

export async function setRollPolicy(
  service: RoomService,
  { id: userId }: Account,
  { code, allowed }: SheetInput<'policy'>,
): Promise<void> {
  const { seat } = await accountSeat(service, userId, code)
  assertDm(seat)
  const manualRolls = allowed ? 1 : 0
  await service.rooms.change(code, (room) => {
    const now = findById(room.seats, seat.id)
    if (room.closed || now?.userId !== userId || now.status !== 'seated') refuseCampaign()
    return room.manualRolls === manualRolls ? room : { ...room, manualRolls }
  })
}
