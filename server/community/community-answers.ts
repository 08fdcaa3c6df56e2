/*
 * Ties the community operations of the contract to the functions that answer them. A member's own
 * profile and a report go through signedIn, whose account id says whose profile or report it is.
 * The directory and single profiles take whatever readAccount makes of the header, so a stranger
 * gets an answer too.
 */
import type { Context } from 'hono'
import type { communityOperations } from '#contract/accounts/community-operations.ts'
import type { AccountService } from '../accounts/account-service.ts'
import type { Answers } from '../answer-operations.ts'
import { readCommunityProfile, readDirectory } from './directory.ts'
import { readOwnProfile, saveOwnProfile } from './own-profile.ts'
import { reportProfile } from './report-profile.ts'

export function communityAnswers(service: AccountService): Answers<typeof communityOperations> {
  const { db, readAccount, signedIn } = service
  // May give undefined, which the two readers in the directory take for a stranger.
  const readerOf = (context: Context) => readAccount(context.req.header('authorization'))
  return {
    'GET community': async (_, context) => readOwnProfile(db, (await signedIn(context)).id),
    'POST community': async (profile, context) => saveOwnProfile(db, (await signedIn(context)).id, profile),
    'GET community/directory': async (filter, context) => readDirectory(service, await readerOf(context), filter),
    'GET community/profile/:handle': async ({ handle }, context) =>
      readCommunityProfile(service, await readerOf(context), handle),
    'POST community-report': async (report, context) => {
      // Awaited before the empty answer, so that a refusal reaches the member.
      await reportProfile(db, (await signedIn(context)).id, report)
      return {}
    },
  }
}
