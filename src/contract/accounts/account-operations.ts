import type { z } from '#model/base/schema.ts'
import type {
  characterInput,
  profileInput,
  recoverInput,
  removeInput,
  shortcutsInput,
  signInInput,
  signUpInput,
} from './account-inputs.ts'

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

/** The account service's operations by their path below /api/account/. Without anything to send, a request is a GET. */
export interface AccountOperations {
  'auth/get-session': { in: undefined; out: { user?: { id: string } } }
  /** Whether signing in needs a solved human check, and the service's public key for it. */
  'human-check': { in: undefined; out: { required: boolean; siteKey: string } }
  'auth/sign-up/email': { in: z.input<typeof signUpInput>; out: Done }
  'auth/sign-in/email': { in: z.input<typeof signInInput>; out: Done }
  'auth/sign-out': { in: Done; out: Done }
  'recovery-key': { in: Done; out: { key: string } }
  recover: { in: z.input<typeof recoverInput>; out: { key: string } }
  activity: { in: undefined; out: Done }
  library: { in: undefined; out: AccountLibrary }
  character: { in: z.input<typeof characterInput>; out: Done }
  remove: { in: z.input<typeof removeInput>; out: Done }
  profile: { in: z.input<typeof profileInput>; out: MemberProfile }
  shortcuts: { in: z.input<typeof shortcutsInput> | undefined; out: DeskShortcuts }
}

/** An operation as it is asked: a query may follow its name. */
export type AccountPath = keyof AccountOperations | `${keyof AccountOperations}?${string}`

export type OperationAt<Path extends AccountPath> = AccountOperations[Path extends `${infer Name}?${string}`
  ? Name & keyof AccountOperations
  : Path & keyof AccountOperations]
