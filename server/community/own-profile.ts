/*
 * Reads and saves the community profile of one member. A save is a single statement that inserts
 * the first row or updates the one with the expected revision, so two devices can't silently
 * overwrite each other. Afterwards the stored profile is read again, both to answer with it and to
 * tell a repeated save from a conflict.
 */
import type { Kysely } from 'kysely'
import { type CommunityProfile, type communityProfileInput, zoneKey } from '#contract/accounts/community-operations.ts'
import { refuse } from '#model/base/refusal.ts'
import type { z } from '#model/base/schema.ts'
import type { Schema } from '../database/schema.ts'
import { HttpRefusal } from '../http-refusal.ts'
import { isRepeat } from '../is-repeat.ts'

/**
 * Stands for a missing row. Its revision 0 comes back with the first save, which then stores 1.
 */
const neverSaved: CommunityProfile = {
  handle: '',
  visibility: 'off',
  play_role: '',
  lfg: '',
  lfg_note: '',
  games: [],
  time_zone: '',
  play_times: '',
  discord: '',
  revision: 0,
  hidden_by_staff: false,
}

export async function readOwnProfile(db: Kysely<Schema>, userId: string): Promise<CommunityProfile> {
  const saved = await db.selectFrom('communityProfile').selectAll().where('userId', '=', userId).executeTakeFirst()
  if (!saved) return neverSaved
  return {
    handle: saved.handle,
    visibility: saved.visibility,
    play_role: saved.playRole,
    lfg: saved.lfg,
    lfg_note: saved.lfgNote,
    games: gamesOf(saved),
    time_zone: saved.timeZone,
    play_times: saved.playTimes,
    discord: saved.discord,
    revision: saved.revision,
    hidden_by_staff: saved.hidden === 1,
  }
}

export function gamesOf({ games }: { games: string }): string[] {
  // Splitting an empty text would give one game without a name instead of none.
  return games ? games.split('\n') : []
}

/** Saves the whole profile, unless another device changed it since this one read it. */
export async function saveOwnProfile(
  db: Kysely<Schema>,
  userId: string,
  profile: z.output<typeof communityProfileInput>,
): Promise<CommunityProfile> {
  // Null and not empty, so that members without a handle don't hold the same key.
  const handleKey = profile.handle.toLowerCase() || null
  // Leaves out the staff's mark and the stored picture name, so a save can't undo either.
  const row = {
    handle: profile.handle,
    handleKey,
    visibility: profile.visibility,
    playRole: profile.play_role,
    lfg: profile.lfg,
    lfgNote: profile.lfg_note,
    games: profile.games.join('\n'),
    timeZone: profile.time_zone,
    zoneKey: (profile.time_zone && zoneKey(profile.time_zone)) ?? '',
    playTimes: profile.play_times,
    discord: profile.discord,
    revision: profile.revision + 1,
  }
  const listedAt = Date.now()
  // An update needs the revision that the form was read with; otherwise no row comes back and
  // saved is undefined. The listing time is renewed only if the stored profile was off, so going
  // from “members” to “public” doesn't move it to the top.
  const save = db
    .insertInto('communityProfile')
    .values({ userId, listedAt, ...row })
    .onConflict((conflict) =>
      conflict
        .column('userId')
        .doUpdateSet((eb) => ({
          ...row,
          listedAt: eb
            .case()
            .when('communityProfile.visibility', '=', 'off')
            .then(listedAt)
            .else(eb.ref('communityProfile.listedAt'))
            .end(),
        }))
        .where('communityProfile.revision', '=', profile.revision),
    )
    .returning('revision')
  // The database alone can tell which of two comes first who want one handle at the same moment.
  const saved = await save.executeTakeFirst().catch(async (error: unknown) => {
    // Looks for the cause only after the save failed. If no other member holds the handle, the
    // error was something else and is passed on.
    const holder = await db
      .selectFrom('communityProfile')
      .select('userId')
      .where('handleKey', '=', handleKey)
      .where('userId', '!=', userId)
      .executeTakeFirst()
    if (holder) refuse(`The handle “${profile.handle}” is taken. Choose another one.`)
    throw error
  })
  // A form with revision 1 that arrives twice stores 2 the first time and matches no row the
  // second. If the stored profile already says the same, that counts as saved.
  const kept = await readOwnProfile(db, userId)
  if (saved || isRepeat(profile, kept)) return kept
  throw new HttpRefusal(
    409,
    'Your community profile was changed on another device. Refresh the page; nothing was saved.',
  )
}
