/*
 * Reads the community directory, a page at a time, and single profiles by their handle. Both start
 * from the same join and the same columns, let isVisible decide in the query what the reader may
 * see, and shape their rows with listed. Reading can also write: portraitAddress stores a
 * picture's new name when the member profile has changed since the last one.
 */
import {
  type communityOperations,
  type CommunityDirectoryPage,
  type CommunityProfileAnswer,
  type ListedCommunityProfile,
  zoneKey,
} from '#contract/accounts/community-operations.ts'
import type { ParsedInputOf } from '#contract/operation.ts'
import type { Account } from '../accounts/read-account.ts'
import type { AccountService } from '../accounts/account-service.ts'
import { contains } from '../database/contains.ts'
import { HttpRefusal } from '../http-refusal.ts'
import type { CommunityTables } from './community-tables.ts'
import { gamesOf } from './own-profile.ts'
import { portraitAddress } from './portraits.ts'
import { isVisible } from './visible-profiles.ts'

/**
 * A following page is asked for by offset: 24 gives the second one.
 */
const pageSize = 24

type Service = Pick<AccountService, 'db' | 'hash'>

/** One page of the profiles that the reader may see, the newest listing first. */
export async function readDirectory(
  { db, hash }: Service,
  reader: Account | undefined,
  { role, lfg, game, tz, q, offset }: ParsedInputOf<(typeof communityOperations)['GET community/directory']>,
): Promise<CommunityDirectoryPage> {
  const signedIn = reader !== undefined
  // Visibility comes first, and the filters can only narrow it, so the total doesn't count
  // profiles that the reader may not see.
  let matching = listedProfiles(db).where(isVisible(signedIn))
  // Who does both is found under either role: “dm” matches “dm” and “both”.
  if (role) matching = matching.where('playRole', 'in', [role, 'both'])
  if (lfg) matching = matching.where('lfg', '=', lfg)
  // A zone without a key is compared as it was written, so “Nowhere” finds nobody instead of
  // dropping the filter.
  if (tz) matching = matching.where('zoneKey', '=', zoneKey(tz) ?? tz)
  if (game) matching = matching.where((eb) => contains(eb.ref('games'), game))
  if (q) matching = matching.where((eb) => contains(eb.ref('user.name'), q))

  // Counted before offset and limit apply: with 30 matches the first page has 24 profiles and a
  // total of 30.
  const { total } = await matching.select((eb) => eb.fn.countAll<number>().as('total')).executeTakeFirstOrThrow()
  // The user id settles equal listing times. Without it, a profile could show up on two pages or
  // on none.
  const rows = await matching
    .select(listedColumns)
    .orderBy('listedAt', 'desc')
    .orderBy('communityProfile.userId')
    .offset(offset)
    .limit(pageSize)
    .execute()
  const profiles = await Promise.all(rows.map(async (row) => listed(row, await portraitAddress(db, hash, row))))
  return { profiles, total, signedIn }
}

/** One profile, if the reader may see it. Its own member always does. */
export async function readCommunityProfile(
  { db, hash }: Service,
  reader: Account | undefined,
  handle: string,
): Promise<CommunityProfileAnswer> {
  const signedIn = reader !== undefined
  // The reader's own row passes even while it is off or hidden. Whether signed-in members could
  // see it is asked separately, as hasReaders, because that decides about the picture's address.
  const found = await listedProfiles(db)
    .select(listedColumns)
    .select(['playTimes', 'discord', 'user.createdAt', 'introduction', 'portrait'])
    .select((eb) => isVisible(true)(eb).as('hasReaders'))
    .where('handleKey', '=', handle.toLowerCase())
    .where((eb) => eb.or([isVisible(signedIn)(eb), eb('communityProfile.userId', '=', reader?.id ?? '')]))
    .executeTakeFirst()
  if (!found) refuseHidden()
  return {
    profile: {
      // While nobody else sees the profile, its picture has no address.
      ...listed(found, found.hasReaders ? await portraitAddress(db, hash, found) : (found.portrait ?? '')),
      introduction: found.introduction ?? '',
      play_times: found.playTimes,
      discord: found.discord,
      member_since: new Date(found.createdAt).getTime(),
    },
    self: found.userId === reader?.id,
    signedIn,
  }
}

/** A profile that isn't there and one that isn't shown sound alike. */
export function refuseHidden(): never {
  throw new HttpRefusal(404, 'No profile is visible at this address.')
}

/**
 * The left join keeps members who never saved a member profile; their introduction, picture and
 * memberRevision are then null.
 */
function listedProfiles(db: AccountService['db']) {
  return db
    .selectFrom('communityProfile')
    .innerJoin('user', 'user.id', 'communityProfile.userId')
    .leftJoin('memberProfile', 'memberProfile.userId', 'communityProfile.userId')
}

/**
 * The member profile's revision gets a name of its own, since the community profile has a revision
 * too.
 */
const listedColumns = [
  'communityProfile.userId',
  'handle',
  'user.name',
  'playRole',
  'lfg',
  'lfgNote',
  'games',
  'timeZone',
  'portraitName',
  'portraitRevision',
  'memberProfile.revision as memberRevision',
] as const

type ListedRow = { name: string } & Pick<
  CommunityTables['communityProfile'],
  'handle' | 'playRole' | 'lfg' | 'lfgNote' | 'games' | 'timeZone'
>

/**
 * The picture is handed in, as it may be an address or, for a profile without other readers, the
 * data itself.
 */
function listed(row: ListedRow, portrait: string): ListedCommunityProfile {
  return {
    handle: row.handle,
    name: row.name,
    portrait,
    play_role: row.playRole,
    lfg: row.lfg,
    lfg_note: row.lfgNote,
    games: gamesOf(row),
    time_zone: row.timeZone,
  }
}
