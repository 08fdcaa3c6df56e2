import type { Context } from 'hono'
import type { staffOperations } from '#contract/accounts/staff-operations.ts'
import type { AccountService } from '../accounts/account-service.ts'
import { assertOwner, assertStaff } from '../accounts/read-account.ts'
import type { Answers } from '../answer-operations.ts'
import { actOnMember } from './act-on-member.ts'
import { actOnProfile, listReports } from './community-reports.ts'
import { analyticsReader } from './count-rooms.ts'
import { listMembers, readMember } from './members.ts'
import { readOverview, readSiteSettings, saveAnnouncement, saveDonations } from './site-settings.ts'

export function staffAnswers({ db, signedIn }: AccountService): Answers<typeof staffOperations> {
  const readAnalytics = analyticsReader(db)
  const staff = async (context: Context) => {
    const account = await signedIn(context)
    assertStaff(account)
    return account
  }
  const owner = async (context: Context) => assertOwner(await signedIn(context))

  return {
    'GET staff/members': async (filter, context) => listMembers(db, await staff(context), filter),
    'POST staff/member': async ({ id }, context) => readMember(db, await staff(context), id),
    'POST staff/action': async (input, context) => {
      await actOnMember(db, await staff(context), input)
      return {}
    },
    'GET staff/community-reports': async (_, context) => ({ reports: await listReports(db, await staff(context)) }),
    'POST staff/community-action': async (input, context) => {
      await actOnProfile(db, await staff(context), input)
      return {}
    },

    'GET owner': async (_, context) => {
      await owner(context)
      return readOverview(db)
    },
    'POST owner/announcement': async (input, context) => {
      await owner(context)
      return saveAnnouncement(db, input)
    },
    'POST owner/donations': async (input, context) => {
      await owner(context)
      return saveDonations(db, input)
    },
    'GET owner/analytics': async (_, context) => {
      await owner(context)
      return readAnalytics()
    },

    // What follows is for everybody, signed in or not.
    'GET site-analytics': {
      here: async () => {
        const { asOf, scope, metrics } = await readAnalytics()
        return { asOf, scope, metrics: { spentCopper: metrics['spentCopper'] ?? 0 } }
      },
    },
    'GET site-announcement': {
      here: async () => {
        const { published, title, message } = await readSiteSettings(db)
        return { announcement: published ? { title, message } : null }
      },
    },
    'GET site-donations': {
      here: async () => {
        const { donationUrl } = await readSiteSettings(db)
        return { donationUrl }
      },
    },
  }
}
