import type { Generated } from 'kysely'
import type { CommunityProfile } from '#contract/accounts/community-operations.ts'
import type { Flag } from '../database/schema.ts'

/** Tables of the server’s database. */
export interface CommunityTables {
  /** How a member appears in the directory, beside the name, picture and introduction of the member profile. */
  communityProfile: {
    userId: string
    /** May be empty while the profile is off. */
    handle: string
    /** The handle in small letters: no two differ by their case alone. */
    handleKey: string | null
    visibility: CommunityProfile['visibility']
    /** By the staff: whatever its member chose, nobody else sees it. */
    hidden: Generated<Flag>
    /** When it last came into the directory. */
    listedAt: number
    playRole: CommunityProfile['play_role']
    lfg: CommunityProfile['lfg']
    lfgNote: string
    /** One a line. */
    games: string
    timeZone: string
    /** The time zone by the one name that this server knows it by. */
    zoneKey: string
    playTimes: string
    discord: string
    revision: number
    /** What the picture’s address ends with, and the member profile’s revision that it was made for. */
    portraitName: Generated<string>
    portraitRevision: Generated<number>
  }
  /** What a member told the staff about another’s profile. It stays when an account goes, without its name. */
  communityReport: {
    id: string
    /** Whose profile it is about. */
    userId: string | null
    reporterId: string | null
    reason: string
    createdAt: number
    /** Until the staff has dealt with it, or the same member sent another one. */
    open: Flag
  }
}
