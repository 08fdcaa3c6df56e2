import type { Kysely } from 'kysely'
import type { Schema } from '../database/schema.ts'
import { HttpRefusal } from '../http-refusal.ts'
import type { KeyedHash } from '../keyed-hash.ts'
import { isVisible } from './visible-profiles.ts'

interface NamedPortrait {
  userId: string
  portraitName: string
  portraitRevision: number
  /** The member profile's; none while it was never saved. */
  memberRevision: number | null
}

/**
 * The address of a member's picture, or nothing without one. Nobody can guess it, and another picture has another
 * one. Reading a picture takes long, so its name is kept until the member profile changes.
 */
export async function portraitAddress(db: Kysely<Schema>, hash: KeyedHash, listed: NamedPortrait): Promise<string> {
  const { userId, memberRevision } = listed
  let name = listed.portraitName
  const portraitRevision = memberRevision ?? 0
  if (listed.portraitRevision !== portraitRevision) {
    const member = await db
      .selectFrom('memberProfile')
      .select('portrait')
      .where('userId', '=', userId)
      .executeTakeFirst()
    name = nameOf(hash, userId, member?.portrait ?? '')
    await db
      .updateTable('communityProfile')
      .set({ portraitName: name, portraitRevision })
      .where('userId', '=', userId)
      .execute()
  }
  return name && `/api/portrait/${name}`
}

interface Portrait {
  type: string
  bytes: Uint8Array<ArrayBuffer>
}

/** The picture that has this name, while somebody may see the profile that shows it. */
export async function readPortrait(db: Kysely<Schema>, hash: KeyedHash, name: string): Promise<Portrait> {
  const found = await db
    .selectFrom('communityProfile')
    .innerJoin('user', 'user.id', 'communityProfile.userId')
    .innerJoin('memberProfile', 'memberProfile.userId', 'communityProfile.userId')
    .select(['communityProfile.userId', 'memberProfile.portrait'])
    .select(['communityProfile.portraitRevision', 'memberProfile.revision'])
    .where('communityProfile.portraitName', '=', name)
    .where(isVisible(true))
    .executeTakeFirst()
  // Since the member profile changed, the name may be of the picture before.
  const isNamed =
    found && (found.portraitRevision === found.revision || nameOf(hash, found.userId, found.portrait) === name)
  if (!isNamed) throw new HttpRefusal(404, 'There is no picture at this address.')
  const [, type = '', data = ''] = dataAddress.exec(found.portrait) ?? []
  return { type, bytes: new Uint8Array(Buffer.from(data, 'base64')) }
}

const dataAddress = /^data:(image\/(?:png|jpeg|webp));base64,(.+)$/

function nameOf(hash: KeyedHash, userId: string, portrait: string): string {
  return dataAddress.test(portrait) ? hash('portrait', `${userId}\0${portrait}`) : ''
}
