import type { reportOperations } from '#contract/accounts/reports-operations.ts'
import type { AccountService } from '../account-service.ts'
import type { Answers } from '../../answer-operations.ts'
import { listBugReports, readBugReport, sendBugReport, updateBugReport } from './bug-reports.ts'
import { listRecords, readRecord } from './records.ts'

export function reportAnswers({ db, signedIn }: AccountService): Answers<typeof reportOperations> {
  return {
    'GET records': async ({ code, id, after }, context, rooms) => {
      const account = await signedIn(context)
      if (code === undefined && id === undefined) return listRecords(db, account.id, after)
      return { reports: [await readRecord(rooms, account.id, { code: code ?? '', id: id ?? '' })] }
    },
    'GET reports': async (input, context) => listBugReports(db, await signedIn(context), input),
    'POST reports': async (report, context) => sendBugReport(db, await signedIn(context), report),
    'POST reports/detail': async ({ id }, context) => readBugReport(db, await signedIn(context), id),
    'POST reports/update': async (update, context) => {
      await updateBugReport(db, await signedIn(context), update)
      return {}
    },
  }
}
