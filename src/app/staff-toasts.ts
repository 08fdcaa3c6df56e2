import type { AnyRouter } from '@tanstack/react-router'
import { anybodysKey, keepValue, readValue } from '#platform/device-values.ts'
import { toast } from '#platform/toasts.ts'
import { navigateTo } from '#shell/links/navigate-to.ts'

const toldKey = anybodysKey('coinreckon.staff.reported.v1')

/** Tells the staff on whatever screen that a reported profile waits for them: once in a window for each new report. */
export function tellReported(router: AnyRouter, reportedAt: number): void {
  if (Number(readValue(toldKey, 'sessionStorage')) >= reportedAt) return
  keepValue(toldKey, String(reportedAt), 'sessionStorage')
  toast('A reported community profile waits for the staff.', {
    duration: 20_000,
    action: { label: 'View', onClick: () => navigateTo(router, '/account#staff-reports-title') },
  })
}

/** Tells a member on whatever screen that the staff wrote to them. Nothing tells so again, so it stays until it is closed. */
export function tellNotice(router: AnyRouter): void {
  toast('The staff of this site sent you a notice.', {
    duration: Infinity,
    action: { label: 'View', onClick: () => navigateTo(router, '/account') },
  })
}
