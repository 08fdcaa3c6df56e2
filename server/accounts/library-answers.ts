/*
 * Answers the requests about what an account keeps: its library as a whole, and changes to one
 * campaign, character or backup in it. Each handler turns the request's context into an account
 * through `signedIn` before it does anything else, and passes that account's id down beside the
 * code or id that the request named. The handlers that change something answer an empty object, so
 * a client reads the library again to see the result.
 */
import type { Kysely } from 'kysely'
import type { removeInput } from '#contract/accounts/account-inputs.ts'
import type { AccountLibrary } from '#contract/accounts/account-operations.ts'
import type { libraryOperations } from '#contract/accounts/library-operations.ts'
import type { z } from '#model/base/schema.ts'
import type { Answers } from '../answer-operations.ts'
import type { Schema } from '../database/schema.ts'
import {
  changeMembership,
  readHosting,
  readMembers,
  readRecoveryRecords,
  removeMembership,
} from '../rooms/memberships.ts'
import type { AccountService } from './account-service.ts'
import { readCharacters, removeCharacter } from './characters.ts'
import { copiesPerCampaign, readCopies, removeCopy } from './copies/kept-copies.ts'
import { deleteCampaign, exportCampaign } from './copies/own-campaigns.ts'
import { sendPacked } from '../send-answer.ts'
import { readNotices } from '../staff/members.ts'
import { readProfile } from './profile.ts'
import type { Account } from './read-account.ts'

export function libraryAnswers(service: AccountService): Answers<typeof libraryOperations> {
  const { db, signedIn } = service
  // Keyed by the `kind` of the input schema: a kind added there doesn't compile until it has a
  // remover here.
  const removers: Record<z.output<typeof removeInput>['kind'], (userId: string, id: string) => Promise<void>> = {
    membership: (userId, code) => removeMembership(db, { userId, code }),
    character: (userId, id) => removeCharacter(db, userId, id),
    backup: (userId, id) => removeCopy(db, userId, id),
  }
  // `brief` counts as set with whatever value the schema lets through; only leaving it out brings
  // the pictures.
  return {
    'GET library': async ({ brief }, context) => readLibrary(db, await signedIn(context), brief !== undefined),

    'POST campaign': {
      // An export leaves through `here`, which sends its own answer with `sendPacked`. The rest
      // goes to `otherwise`, which is handed the rooms, too, as `deleteCampaign` needs them.
      when: ({ action }) => action === 'export',
      here: async ({ code }, context) =>
        sendPacked(context, await exportCampaign(service, (await signedIn(context)).id, code)),
      async otherwise(input, context, rooms) {
        const { id: userId } = await signedIn(context)
        if (input.action === 'delete') await deleteCampaign(service, rooms, userId, input)
        else if (input.action === 'rename')
          await changeMembership(db, { userId, code: input.code }, { name: input.name })
        return {}
      },
    },

    'POST archive': async ({ code, archived }, context) => {
      const { id: userId } = await signedIn(context)
      // The column holds 1 or 0, not a boolean.
      await changeMembership(db, { userId, code }, { archived: archived ? 1 : 0 })
      return {}
    },

    'POST recovery-records': async ({ code, after }, context) => {
      const { id: userId } = await signedIn(context)
      return { code, ...(await readRecoveryRecords(db, { userId, code }, after)) }
    },

    'POST remove': async ({ kind, id }, context) => {
      const { id: userId } = await signedIn(context)
      await removers[kind](userId, id)
      return {}
    },
  }
}

/** Brief: without pictures. */
async function readLibrary(db: Kysely<Schema>, account: Account, isBrief: boolean): Promise<AccountLibrary> {
  const { id, name, email, role } = account
  // Only whether there is a key matters, so its hash isn't selected.
  const recoveryKey = await db.selectFrom('recoveryKey').select('userId').where('userId', '=', id).executeTakeFirst()
  const profile = await readProfile(db, account)
  return {
    user: { id, name, email, role },
    notices: await readNotices(db, id),
    members: await readMembers(db, id),
    characters: await readCharacters(db, id, !isBrief),
    backups: await readCopies(db, id),
    backupLimits: { perCampaign: copiesPerCampaign },
    hosting: await readHosting(db, account),
    profile: isBrief ? { ...profile, portrait: '' } : profile,
    hasRecoveryKey: recoveryKey !== undefined,
  }
}
