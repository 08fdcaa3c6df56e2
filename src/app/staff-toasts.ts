import type { AnyRouter } from '@tanstack/react-router'
import { anybodysKey, keepValue, ownersKey, readValue } from '#platform/device-values.ts'
import { toast } from '#platform/toasts.ts'
import { navigateTo } from '#shell/links/navigate-to.ts'
import { subscribeVerifiedAccount, verifiedAccountId } from '#storage/device/whose.ts'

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

const noticeId = 'staff-notice'
// Whoever has the device next is told nothing, and can't close it for the member.
subscribeVerifiedAccount(() => {
  if (!verifiedAccountId()) toast.dismiss(noticeId)
})

/** Tells a member on whatever screen that the staff wrote to them, again and again until they close it or look at it. */
export function tellNotice(router: AnyRouter, noticeAt: number): void {
  const key = ownersKey`coinreckon.staff.notice.v1.${verifiedAccountId() ?? ''}`
  if (Number(readValue(key)) >= noticeAt) return
  const remember = () => keepValue(key, String(noticeAt))
  toast('The staff of this site sent you a notice.', {
    id: noticeId,
    duration: Infinity,
    // Messages are also taken away, such as from a device that is handed over.
    onDismiss: (message) => message.delete || remember(),
    action: {
      label: 'View',
      onClick: () => {
        remember()
        navigateTo(router, '/account')
      },
    },
  })
}
