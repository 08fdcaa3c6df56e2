import { z } from '#model/base/schema.ts'
import type { CharacterRoll, RollLogPage } from '#model/records/characters/character-roll.ts'
import type { EncounterRoll } from '#model/records/encounters/kept-encounter.ts'
import { encounterInputs } from '../encounters/encounter-inputs.ts'
import type { EncounterDetail, EncounterRequests } from '../encounters/encounter-requests.ts'
import { answers, type AnswerOf, type InputOf, type Operations, takes } from '../operation.ts'
import {
  characterInput,
  deskRole,
  linkInput,
  lostAccountsInput,
  profileInput,
  recoverInput,
  resumeInput,
  shortcutsInput,
  signInInput,
  signUpInput,
  testModeInput,
} from './account-inputs.ts'
import { libraryOperations } from './library-operations.ts'
import { copyOperations } from './copies-operations.ts'
import { reportOperations } from './reports-operations.ts'
import { communityOperations } from './community-operations.ts'
import { staffOperations } from './staff-operations.ts'
import { monitorOperations } from './monitor-operations.ts'
import {
  type CampaignRollPolicy,
  type CharacterImport,
  type SavedSheet,
  type SheetDetail,
  sheetInputs,
  type SheetList,
} from './sheets.ts'

export type AccountRole = 'owner' | 'admin' | 'moderator' | 'member'

/** How many online campaigns an account hosts, and may host. */
export interface HostingCount {
  hosted: number
  limit: number
  /** The site's owner isn't limited. */
  exempt: boolean
}

/** One shared campaign in which the account has, or had, a seat. */
export interface LibraryMember {
  code: string
  name: string
  campaignName: string
  /** Empty when the seat is gone. */
  role: 'dm' | 'player' | ''
  seat_id: string
  archived: boolean
  closed: boolean
  viewOnly: boolean
  live?: boolean
  updated_at: number
  has_recovery: boolean
  room_revision: number
}

/** A seat that the account takes up on another device. */
export interface ResumedSeat {
  userId: string
  code: string
  token: string
  seatId: string
  /** The campaign's, in this library. */
  name: string
}

export interface AccountCharacter {
  id: string
  name: string
  description: string
  portrait: string
}

export interface LibraryBackup {
  id: string
  name: string
  created_at: number
  campaign_key: string
  shared_recovery: boolean
}

export interface MemberProfile extends z.output<typeof profileInput> {
  member_since: number
  last_online: number | null
}

/** Everything that an account keeps, newest first. */
export interface AccountLibrary {
  user: { id: string; name: string; email: string; role: AccountRole }
  notices: { created_at: number; reason: string }[]
  members: LibraryMember[]
  characters: AccountCharacter[]
  backups: LibraryBackup[]
  backupLimits: { perCampaign: number }
  hosting: HostingCount & { atLimit: boolean }
  profile: MemberProfile
  hasRecoveryKey: boolean
}

export interface DeskShortcuts {
  items: z.output<typeof shortcutsInput>['items']
  /** 0 when the account never saved any. */
  revision: number
}

type Done = Record<string, never>

/** For the device to keep, and to show when somebody signs in there again. */
type DeviceProof = { deviceProof: string }

/**
 * What the account service answers below /api/account/. A GET carries its input in the address, a POST as JSON. The
 * server's answers, in server/accounts/account-routes.ts, have the same names.
 */
export const accountOperations = {
  'GET auth/get-session': answers<{ user?: { id: string; name: string } }>(),
  /** Whether signing in needs a solved human check, and the service's public key for it. */
  'GET human-check': answers<{ required: boolean; siteKey: string }>(),
  'POST auth/sign-up/email': takes(signUpInput).answers<DeviceProof>(),
  'POST auth/sign-in/email': takes(signInInput).answers<DeviceProof>(),
  'POST auth/sign-out': answers<Done>(),
  'POST recovery-key': answers<{ key: string }>(),
  'POST recover': takes(recoverInput).answers<{ key: string } & DeviceProof>(),
  /** Devices that signed in before there were proofs get theirs here. */
  /**
   * Also when the staff last wrote to the member. For the staff also when somebody last reported a profile, until it is
   * decided about.
   */
  'GET activity': answers<DeviceProof & { noticeAt?: number; reportedAt?: number }>(),
  /** Which of these accounts are none of this server any more; ids are too long to guess. */
  'POST lost-accounts': takes(lostAccountsInput).answers<{ ids: string[] }>(),
  'POST character': takes(characterInput).answers<Done>(),
  'POST link': takes(linkInput).answers<Done>(),
  'POST resume': takes(resumeInput).answers<ResumedSeat>(),
  'POST profile': takes(profileInput).answers<MemberProfile>(),
  'GET shortcuts': takes(z.object({ role: deskRole })).answers<DeskShortcuts>(),
  'POST shortcuts': takes(shortcutsInput).answers<DeskShortcuts>(),
  'POST owner/test-mode': takes(testModeInput).answers<ResumedSeat>(),
  'GET sheets': answers<SheetList>(),
  'POST sheets/detail': takes(sheetInputs.detail).answers<SheetDetail>(),
  'POST sheets/save': takes(sheetInputs.save, 4_000_000).answers<SavedSheet>(),
  'POST sheets/assign': takes(sheetInputs.assign).answers<{ pending?: true }>(),
  'POST sheets/roll': takes(sheetInputs.roll).answers<CharacterRoll>(),
  'POST sheets/log': takes(sheetInputs.log).answers<RollLogPage>(),
  'POST sheets/campaign': takes(sheetInputs.campaign).answers<CampaignRollPolicy>(),
  'POST sheets/policy': takes(sheetInputs.policy).answers<Done>(),
  'POST sheets/imports': takes(sheetInputs.campaign).answers<{ requests: CharacterImport[] }>(),
  'POST sheets/review-import': takes(sheetInputs.review).answers<Done>(),
  'GET encounters': answers<EncounterRequests['encounters']['answer']>(),
  'POST encounters/create': takes(encounterInputs.create, 4_000_000).answers<{ id: string }>(),
  'POST encounters/detail': takes(encounterInputs.named).answers<EncounterDetail>(),
  'POST encounters/save': takes(encounterInputs.save, 4_000_000).answers<{ id: string }>(),
  'POST encounters/start': takes(encounterInputs.seen).answers<{ id: string }>(),
  'POST encounters/conclude': takes(encounterInputs.conclude).answers<{ id: string }>(),
  'POST encounters/remove': takes(encounterInputs.named).answers<Done>(),
  'POST encounters/award': takes(encounterInputs.award).answers<EncounterRequests['encounters/award']['answer']>(),
  'POST encounters/award-xp': takes(encounterInputs.awardXp).answers<EncounterRequests['encounters/award']['answer']>(),
  'POST encounters/roll': takes(encounterInputs.roll).answers<EncounterRoll>(),
  'POST encounters/log': takes(encounterInputs.log).answers<EncounterRequests['encounters/log']['answer']>(),
  ...libraryOperations,
  ...copyOperations,
  ...reportOperations,
  ...communityOperations,
  ...staffOperations,
  ...monitorOperations,
} satisfies Operations

type Table = typeof accountOperations
type PathOf<Method extends string, Name = keyof Table> = Name extends `${Method} ${infer Path}` ? Path : never

/** What an operation’s path names with a colon, its address carries. */
type AddressOf<Path extends string> = Path extends `${infer Start}:${string}` ? `${Start}${string}` : Path
type ReadAddress<Path extends string> = AddressOf<Path> | `${AddressOf<Path>}?${string}`

/** The addresses that a page reads; a query may follow. */
export type ReadPath = ReadAddress<PathOf<'GET'>>
export type AnswerAt<Address extends ReadPath> = {
  [Path in PathOf<'GET'>]: Address extends ReadAddress<Path> ? AnswerOf<Table[`GET ${Path}`]> : never
}[PathOf<'GET'>]

/** The paths to which a page sends something. */
export type SentPath = PathOf<'POST'>
export type SentTo<Path extends SentPath> = InputOf<Table[`POST ${Path}`]>
export type AnswerTo<Path extends SentPath> = AnswerOf<Table[`POST ${Path}`]>
