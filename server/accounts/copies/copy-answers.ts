/*
 * Answers the requests that save, read and restore copies of campaigns and that ask for map files.
 * Each answer first gets the account from signedIn, and that account's id bounds what the rest may
 * touch. Saving and restoring go through runJob, while reading streams the stored parts from the
 * database. Restoring ends in resumeSeat, whether the room is new or was made before.
 */
import { setImmediate } from 'node:timers/promises'
import type { copyOperations } from '#contract/accounts/copies-operations.ts'
import { must } from '#model/base/refusal.ts'
import type { z } from '#model/base/schema.ts'
import type { Answers } from '../../answer-operations.ts'
import { assertDiskSpace } from '../../database/disk-space.ts'
import { FewAtATime } from '../../few-at-a-time.ts'
import { assertMayHost, assertSpaceForRoom } from '../../rooms/memberships.ts'
import type { RoomService } from '../../rooms/room-service.ts'
import { resumeSeat } from '../../rooms/resume-seat.ts'
import { sendPacked } from '../../send-answer.ts'
import type { AccountService } from '../account-service.ts'
import type { Account } from '../read-account.ts'
import { answerAccountMedia } from './account-media.ts'
import { ownCopy, packedCopy } from './kept-copies.ts'
import { roomMadeBefore } from './restore-room.ts'
import { runJob } from './run-job.ts'
import { answerSessionMedia } from './session-media.ts'

/** Accounts begin to read their copies in turn, or hundreds at once would hold up everybody. */
const readings = new FewAtATime(1)

export function copyAnswers(service: AccountService): Answers<typeof copyOperations> {
  const { db, signedIn, settings } = service
  return {
    'POST backup': {
      // The body is passed on as takeBody, after sign-in and the disk check, so a refusal by
      // either comes before the job starts.
      async toUnread(takeBody, context) {
        const { id: userId } = await signedIn(context)
        await assertDiskSpace(db)
        // Only the exact value counts: "gzip, br" or a missing header gives false.
        const isPacked = context.req.header('content-encoding') === 'gzip'
        await runJob(settings.databaseUrl, userId, 'saveCopy', { userId, isPacked }, takeBody)
        return {}
      },
    },
    'POST read-backup': {
      async here({ id }, context) {
        const account = await signedIn(context)
        return readings.run(account.id, async () => {
          await setImmediate()
          // packedCopy checks no owner. ownCopy must come first: it finds only complete copies of
          // this account and refuses any other id.
          return sendPacked(context, await packedCopy(db, (await ownCopy(db, account.id, id)).id))
        })
      },
    },
    'POST restore-backup': async (input, context, rooms) => restoreCopy(service, rooms, await signedIn(context), input),
    'POST map-assets': async ({ record, request }, context, rooms) => {
      const { id: userId } = await signedIn(context)
      return record ? answerSessionMedia(rooms, userId, record, request) : answerAccountMedia(db, userId, request)
    },
  }
}

type Restoring = z.output<(typeof copyOperations)['POST restore-backup']['input']>

/** Makes a room of what is left of a deleted one. The same request gets the same room again. */
async function restoreCopy(
  { db, settings }: AccountService,
  rooms: RoomService,
  account: Account,
  { id, requestKey }: Restoring,
) {
  // This comes before all checks, so a repeated request still gets its room when the copy has
  // since been deleted or the account has filled up.
  const made = await roomMadeBefore(db, account.id, requestKey)
  if (made !== undefined) return resumeSeat(rooms, account, { code: made })
  const copy = await ownCopy(db, account.id, id)
  must(copy.shared_recovery, 'This backup holds no shared records. Restore it as a new campaign on your device.')
  await assertMayHost(db, account)
  await assertSpaceForRoom(db, account.id)
  // The job gets the copy as ownCopy found it, without its packed text.
  const code = await runJob(settings.databaseUrl, account.id, 'restoreRoom', { account, copy, requestKey })
  return resumeSeat(rooms, account, { code })
}
