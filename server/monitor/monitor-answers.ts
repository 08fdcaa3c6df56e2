/*
 * Answers the monitor's operations by checking who asks and then handing the request, the database
 * and the current time to the functions that do the work. Most handlers call asOwner first, which
 * throws before anything is read or written. Two differ: plain health is open to admins too, and
 * the snapshot also accepts a widget's session.
 */
import type { Context } from 'hono'
import type { monitorOperations } from '#contract/accounts/monitor-operations.ts'
import type { AccountService } from '../accounts/account-service.ts'
import { assertOwner, assertStaff } from '../accounts/read-account.ts'
import { answeredHere, type Answers } from '../answer-operations.ts'
import { readHistory } from './journal.ts'
import { changeRetirement, readLogs, recordEntry, registerLog } from './logs.ts'
import { readReports, refreshReport } from './reports.ts'
import { readMonitorSettings, saveMonitorSettings } from './settings.ts'
import { recordTaskEvent } from './tasks.ts'
import { changeWidgetSession, readWidgetOwner } from './widget-sessions.ts'

export function monitorAnswers({ db, monitor, signedIn }: AccountService): Answers<typeof monitorOperations> {
  // Returns the account as well as checking it, for handlers that need to know which owner acts;
  // the others just await it for the refusal.
  const asOwner = async (context: Context) => {
    const account = await signedIn(context)
    assertOwner(account)
    return account
  }
  return answeredHere({
    'GET monitor': async (_, context) => {
      assertStaff(await signedIn(context), ['owner', 'admin'])
      return monitor.health()
    },
    'GET owner/monitor': async (_, context) => {
      // The widget's token has to be tried first, because it is no sign-in and asOwner would
      // refuse it. Without a widget's owner, the ordinary check decides.
      const widgetOwner = await readWidgetOwner(db, context.req.header('authorization'), Date.now())
      return monitor.snapshot(widgetOwner ?? (await asOwner(context)))
    },
    'POST owner/monitor/widget-session': async (asked, context) =>
      changeWidgetSession(db, await asOwner(context), asked, Date.now()),
    'GET owner/monitor/history': async (asked, context) => {
      await asOwner(context)
      return readHistory(db, asked)
    },
    'GET owner/monitor/registry': async (_, context) => {
      await asOwner(context)
      return { logs: await readLogs(db), settings: await readMonitorSettings(db) }
    },
    'POST owner/monitor/registry': async (log, context) => {
      await asOwner(context)
      await registerLog(db, log, Date.now())
      return {}
    },
    'POST owner/monitor/registry/retire': async (asked, context) => {
      // The flag follows the spread, so nothing in the request can turn retiring into reinstating.
      await changeRetirement(db, await asOwner(context), { ...asked, retires: true }, Date.now())
      return {}
    },
    'POST owner/monitor/registry/reinstate': async (asked, context) => {
      await changeRetirement(db, await asOwner(context), { ...asked, retires: false }, Date.now())
      return {}
    },
    'POST owner/monitor/settings': async (settings, context) => {
      await asOwner(context)
      return saveMonitorSettings(db, settings)
    },
    'POST owner/monitor/task': async (event, context) => {
      await asOwner(context)
      // Settings are read anew for each event, so a changed threshold applies from the next event
      // on.
      await recordTaskEvent(db, event, await readMonitorSettings(db), Date.now())
      return {}
    },
    'POST owner/monitor/entry': async (entry, context) => {
      await asOwner(context)
      await recordEntry(db, entry, Date.now())
      return {}
    },
    'GET owner/monitor/reports': async (page, context) => {
      await asOwner(context)
      return { reports: await readReports(db, page) }
    },
    'POST owner/monitor/report': async (asked, context) => {
      await asOwner(context)
      return refreshReport(db, asked, Date.now())
    },
  })
}
