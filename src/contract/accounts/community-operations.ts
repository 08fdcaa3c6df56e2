import { z } from '#model/base/schema.ts'
import { counter } from '#model/records/fields.ts'
import { answers, type Operations, takes } from '../operation.ts'

/** Where a profile’s address would lead elsewhere, or would seem to speak for this site. */
const reservedHandles = new Set(['index', 'new', 'edit', 'admin', 'staff', 'support', 'coinreckoner'])

const handle = z
  .string()
  .regex(
    /^(?:[A-Za-z0-9][A-Za-z0-9_-]{1,28}[A-Za-z0-9])?$/,
    'A handle has 3 to 30 letters, digits, hyphens and underscores, and begins and ends with a letter or digit.',
  )
  .refine((text) => !reservedHandles.has(text.toLowerCase()), 'This handle is reserved. Choose another one.')

const line = (most: number, sentence?: string) =>
  z
    .string()
    .transform((text) => text.trim().replaceAll(/\s+/g, ' '))
    .pipe(z.string().max(most, sentence))

const games = z
  .array(line(30, 'The name of a game has at most 30 characters.'))
  .max(100)
  .transform(withoutRepeats)
  .pipe(z.array(z.string()).max(8, 'List at most 8 games.'))

const playRole = z.enum(['', 'dm', 'player', 'both'])
const lookingFor = z.enum(['', 'players', 'group'])

export const communityProfileInput = z
  .object({
    handle,
    visibility: z.enum(['off', 'members', 'public']),
    play_role: playRole,
    lfg: lookingFor,
    lfg_note: z.string().trim().max(280),
    games,
    time_zone: z.string().refine((zone) => !zone || zoneKey(zone), 'This server doesn’t know that time zone.'),
    play_times: line(120),
    discord: line(40),
    revision: counter,
  })
  .refine(({ visibility, handle }) => visibility === 'off' || handle, 'Choose a handle for your profile’s address.')

/** What an address carries is text, and anybody may have typed it. */
const directoryFilter = z.object({
  role: z.enum(['', 'dm', 'player']).default(''),
  lfg: lookingFor.default(''),
  game: z.string().trim().max(30).default(''),
  tz: z.string().max(100).default(''),
  q: z.string().trim().max(60).default(''),
  offset: z.coerce.number().pipe(z.int().min(0).max(1_000_000)).default(0),
})

/** A member’s own profile in the directory. */
export interface CommunityProfile extends z.output<typeof communityProfileInput> {
  hidden_by_staff: boolean
}

/** A profile as others read it in the directory. */
export interface ListedCommunityProfile extends Pick<
  CommunityProfile,
  'handle' | 'play_role' | 'lfg' | 'lfg_note' | 'games' | 'time_zone'
> {
  name: string
  /** The picture’s address, or empty. */
  portrait: string
}

export interface PublicCommunityProfile
  extends ListedCommunityProfile, Pick<CommunityProfile, 'play_times' | 'discord'> {
  introduction: string
  member_since: number
}

export interface CommunityDirectoryPage {
  profiles: ListedCommunityProfile[]
  /** How many match in all. */
  total: number
  signedIn: boolean
}

export interface CommunityProfileAnswer {
  profile: PublicCommunityProfile
  /** The profile is the reader’s own. */
  self: boolean
  signedIn: boolean
}

/** Members who look for a table, or for players. */
export const communityOperations = {
  'GET community': answers<CommunityProfile>(),
  'POST community': takes(communityProfileInput).answers<CommunityProfile>(),
  'GET community/directory': takes(directoryFilter).answers<CommunityDirectoryPage>(),
  'GET community/profile/:handle': takes(z.object({ handle: z.string() })).answers<CommunityProfileAnswer>(),
  'POST community-report': takes(
    z.object({
      handle: z.string(),
      reason: z
        .string()
        .trim()
        .min(3, 'Say in a few words what is wrong.')
        .max(500, 'A report has at most 500 characters.'),
    }),
  ).answers<Record<string, never>>(),
} satisfies Operations

/** One name for each time zone: browsers call some by an older one. Nothing for a zone that isn’t known. */
export function zoneKey(zone: string): string | undefined {
  try {
    return new Intl.DateTimeFormat('en', { timeZone: zone }).resolvedOptions().timeZone
  } catch {
    return undefined
  }
}

function withoutRepeats(names: string[]): string[] {
  const keys = names.map((name) => name.toLowerCase())
  return names.filter((name, place) => name && keys.indexOf(name.toLowerCase()) === place)
}
